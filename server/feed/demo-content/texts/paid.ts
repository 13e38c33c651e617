import type { Entry } from './entry';

/** What creators filmed for a business, from the town's first days. */
export const paid: Entry[] = [
  {
    by: 'yumi',
    clip: 'cameras',
    body: 'Parceria paga com Foto na Rua. Três câmeras na vitrine, e uma delas piscou pra mim.',
    loved: 27,
  },
  {
    by: 'nina',
    clip: 'lollies',
    body: 'Parceria paga com Doces da Edite. Cem unidades, três sabores e nenhuma sobra para a equipe.',
    loved: 24,
  },
  {
    by: 'tita',
    clip: 'dolls',
    body: 'Parceria paga com Bonecos da Ceiça. Ensaio no Carmo, sexta às sete. Eles vão na frente, que são mais altos.',
    loved: 31,
  },
  {
    by: 'davi',
    clip: 'radio',
    body: 'Parceria paga com a oficina do Jorge. O chiado é dele, a batida é minha.',
    loved: 18,
  },
  {
    by: 'naiara',
    clip: 'salon',
    body: 'Parceria paga com a Tita. Ela leva a cadeira, o espelho e a conversa.',
    loved: 20,
  },
  {
    by: 'marina',
    clip: 'vases',
    body: 'Parceria paga com o Barro do Antônio. Às cinco da tarde, até vaso posa.',
    loved: 29,
  },
].map((entry) => ({ ...entry, kind: 'publicidade' }) as Entry);
