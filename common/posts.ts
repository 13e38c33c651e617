/** Requests and warnings to the city: their author can mark them as resolved and choose the best answer. */
const REQUESTS = ['pergunta', 'procura', 'indicacao', 'alerta', 'achados', 'publicidade'] as const;

/** What else a post can be about. */
const TOPICS = ['humor', 'curiosidade', 'noticia', 'descoberta', 'educativo'] as const;

export type RequestKind = (typeof REQUESTS)[number];
export type TopicKind = (typeof TOPICS)[number];
/** "post" is a plain one. */
export type PostKind = 'post' | TopicKind | RequestKind;

/** The kinds that people choose from. "publicidade", the advertisement of a hired creator, is not among them. */
export const CHOSEN_KINDS = (['post', ...TOPICS, ...REQUESTS] as const).filter((kind) => kind !== 'publicidade');
export type ChosenKind = (typeof CHOSEN_KINDS)[number];

export const isRequest = (kind: PostKind) => REQUESTS.some((request) => request === kind);
