import { HOUR_MS, MINUTE_MS } from '../../../common/time';
import { db } from '../../core/db';
import { person, type town } from '../../demo/people';
import { debateMessages, debateParticipants, debates, debateVotes } from './schema';

type Handle = keyof typeof town;

interface DemoDebate extends Pick<typeof debates.$inferInsert, 'code' | 'title' | 'description' | 'category' | 'side_a' | 'side_b'> {
  by: Handle;
  hoursAgo: number;
  ended?: true;
  votes: { A: Handle[]; B: Handle[] };
  /** "handle: text", the oldest first. */
  questions: string[];
  chat: string[];
}

const all: DemoDebate[] = [
  {
    code: 'bolo-de-rolo',
    title: 'Bolo de rolo é sobremesa ou café da manhã?',
    description: 'Vale argumento de avó.',
    category: 'Comida',
    side_a: 'Sobremesa',
    side_b: 'Café da manhã',
    by: 'rosa',
    hoursAgo: 50,
    ended: true,
    votes: { A: ['caio', 'davi', 'luana'], B: ['rosa', 'socorro', 'biu', 'helena', 'wilson', 'marina'] },
    questions: ['davi: E no lanche da tarde, pode?'],
    chat: [
      'rosa: Na minha casa ele acorda antes de mim.',
      'caio: Sobremesa. Café da manhã é cuscuz.',
      'socorro: Meu filho, cabe os dois no prato.',
      'biu: Encerrado. Vou comprar um.',
    ],
  },
  {
    code: 'orla-sem-carro',
    title: 'A orla deve fechar para carros todo domingo?',
    description: 'Boa Viagem e Pina, das 6h às 18h.',
    category: 'Cidade',
    side_a: 'Fecha',
    side_b: 'Deixa aberta',
    by: 'bia',
    hoursAgo: 27,
    ended: true,
    votes: { A: ['bia', 'caio', 'rafael', 'helena', 'gabi', 'luana', 'tita'], B: ['zeca', 'leandro', 'wilson', 'antonio'] },
    questions: ['leandro: E quem mora na orla, sai de casa por onde?', 'silvia: Dá pra começar com um domingo por mês?'],
    chat: [
      'gabi: Domingo passado teve até patins na avenida.',
      'zeca: E eu dei a volta no mundo pra levar um passageiro ao aeroporto.',
      'rafael: De bicicleta o senhor chegava antes, seu Zeca!',
      'zeca: Com duas malas?',
      'helena: Eu levo uma.',
      'luana: Acabou minha pipoca. Domingo que vem tem mais!',
    ],
  },
];

export function fillDebates() {
  for (const debate of all) addDebate(debate);
}

function addDebate({ by, hoursAgo, ended, votes, questions, chat, ...texts }: DemoDebate) {
  const created_at = Math.round(Date.now() - hoursAgo * HOUR_MS);
  const { id: debate_id } = db
    .insert(debates)
    .values({ ...texts, creator_sub: person(by).id, status: ended ? 'ended' : 'live', created_at })
    .returning()
    .get();
  const voters = [
    ...votes.A.map((handle) => ({ handle, side: 'A' as const })),
    ...votes.B.map((handle) => ({ handle, side: 'B' as const })),
  ];
  const lines = [
    ...questions.map((line) => ({ line, kind: 'question' as const })),
    ...chat.map((line) => ({ line, kind: 'chat' as const })),
  ];
  const messages = lines.map(({ line, kind }, i) => {
    const [handle = '', text = ''] = line.split(/: (.*)/s);
    return { debate_id, author_sub: person(handle).id, kind, text, created_at: created_at + (i + 1) * MINUTE_MS };
  });
  db.insert(debateVotes)
    .values(voters.map(({ handle, side }) => ({ debate_id, account_sub: person(handle).id, side })))
    .run();
  db.insert(debateMessages).values(messages).run();
  const subs = new Set([...voters.map(({ handle }) => person(handle).id), ...messages.map(({ author_sub }) => author_sub)]);
  db.insert(debateParticipants)
    .values([...subs].map((account_sub) => ({ debate_id, account_sub })))
    .run();
}
