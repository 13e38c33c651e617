import type { town } from '../../demo/people';

type Handle = keyof typeof town | 'vorale';

interface Talk {
  /** Who writes with whom. */
  between: [Handle, Handle];
  /** Hours since the last message. */
  quiet: number;
  /** How many of the last ones the first of the two has not read. */
  unread?: number;
  /** The oldest first; ">" marks what the first of the two wrote. "[foto]" and "[voz]" stand for files that wait to be opened. */
  said: string[];
}

/** What the neighbours of Marina and Caio write to them. */
export const talks: Talk[] = [
  {
    between: ['marina', 'rafael'],
    quiet: 0.2,
    unread: 2,
    said: [
      '> Oi, Rafael! A urbana aro 28 ainda tá disponível?',
      'Tá sim! Revisei faz pouco, câmbio e freio novinhos.',
      '> Posso ver no sábado?',
      'Pode. Abro a garagem às nove, o café sai às nove e cinco.',
      '> Levo o pão doce da Socorro então',
      'Aí a bicicleta baixa dez reais 😄',
      'Se chover, a gente testa dentro da garagem mesmo.',
    ],
  },
  {
    between: ['marina', 'bia'],
    quiet: 1.1,
    unread: 1,
    said: [
      'Achei um muro novo na Rua da Aurora. Parece que foi pintado pra você fotografar.',
      '> Que lado? De manhã bate sol até as dez',
      'Perto do cinema. Te mostro, mas só uma vez 👀',
      '[foto]',
    ],
  },
  {
    between: ['marina', 'caio'],
    quiet: 2.4,
    said: [
      '> Terça tem ensaio?',
      'Tem! 19h no Marco Zero. Chega antes que a luz tá linda.',
      '> Chego 18h30 com a câmera',
      'Traz água. E joelho de reserva.',
      '> Só tenho esses dois',
      'Então alonga 😂',
    ],
  },
  {
    between: ['marina', 'helena'],
    quiet: 7,
    said: [
      'Separei o livro de fotos do porto antigo pra você.',
      '> Mentira! Passo aí hoje ainda',
      'Fecho às seis. Pra você, seis e dez.',
      '> 💚',
    ],
  },
  {
    between: ['marina', 'socorro'],
    quiet: 27,
    said: [
      'Minha filha, a foto da barraca ficou um espetáculo.',
      '> A tapioca ajudou, Dona Socorro',
      'Sábado tem uma guardada no seu nome.',
    ],
  },
  {
    between: ['marina', 'vorale'],
    quiet: 120,
    said: ['Oi, Marina! Seu selo está ativo. Qualquer dúvida, é só escrever por aqui.', '> Obrigada!'],
  },
  {
    between: ['caio', 'tita'],
    quiet: 0.5,
    unread: 2,
    said: [
      'Caio, o bloco precisa de dois passistas pra sexta',
      '> Eu vou. O Leandro também, mas ele ainda não sabe',
      'Perfeito, assim é que se convida',
      'A sombrinha verde é sua, não deixa ninguém pegar',
    ],
  },
  {
    between: ['caio', 'joao'],
    quiet: 3,
    unread: 1,
    said: ['Gravei a introdução do frevo novo no pífano.', '> Manda!', '[voz]'],
  },
  {
    between: ['caio', 'luana'],
    quiet: 20,
    said: [
      'Torci o pé na escada. Você é professor, me diz que passa',
      '> Passa. Gelo, pé pra cima e nada de ladeira até domingo.',
      'Moro em Recife, a ladeira é só sábado 😌',
    ],
  },
  {
    between: ['caio', 'davi'],
    quiet: 50,
    said: ['> Me empresta a caixa de som na terça?', 'Empresto, mas ela só toca forró depois das dez.', '> Fechado'],
  },
];
