import type { RequestKind, TopicKind } from '../../../common/posts';
import type { Markup } from '../../shell/html';
import { icon } from '../../shell/ui/icon';

interface KindRecord {
  rotulo: string;
  ico: Markup;
  /** What the composer says to whoever chooses it. */
  dica: string;
  /** What the card says below the name. */
  nota?: string;
}

/** What people ask of their city. Its author can mark it as resolved. */
const MURAL: Record<RequestKind, KindRecord> = {
  pergunta: {
    rotulo: 'Pergunta à cidade',
    ico: icon('message-circle'),
    dica: 'Pergunte algo para a cidade — quem souber responde.',
  },
  procura: {
    rotulo: 'Procurando',
    ico: icon('search'),
    dica: '🔎 Diga o que você procura (serviço, profissional, produto, emprego) e informe o bairro abaixo:',
  },
  indicacao: { rotulo: 'Indique aí', ico: icon('star'), dica: 'Peça ou dê indicação de quem resolve bem na cidade.' },
  alerta: {
    rotulo: 'Alerta comunitário',
    ico: icon('bell'),
    dica: 'Água, energia, trânsito, animal perdido, ocorrência.',
    nota: 'Aviso da comunidade · informação não verificada.',
  },
  achados: { rotulo: 'Achados e perdidos', ico: icon('search'), dica: 'Perdeu ou achou algo? A comunidade ajuda a devolver.' },
  publicidade: {
    rotulo: 'Publicidade',
    ico: icon('star'),
    dica: 'Vídeo produzido na Vezoruvaveru e aprovado por quem contratou.',
    nota: 'Conteúdo publicitário · vídeo da Vezoruvaveru, aprovado por quem contratou.',
  },
};

/** What a post is about. */
const CONTEUDO: Record<TopicKind, KindRecord> = {
  humor: { rotulo: 'Humor', ico: icon('flame'), dica: 'Meme, zoeira e o riso da cidade. Sem ataque a ninguém.' },
  curiosidade: { rotulo: 'Curiosidade', ico: icon('search'), dica: 'Aquilo que você descobriu e dá vontade de contar.' },
  noticia: { rotulo: 'Notícia', ico: icon('bell'), dica: 'O que aconteceu na cidade. Cite a fonte quando tiver.' },
  descoberta: { rotulo: 'Descoberta', ico: icon('map-pin'), dica: 'Um lugar, talento ou serviço que vale a pena conhecer.' },
  educativo: { rotulo: 'Aprender', ico: icon('bookmark'), dica: 'Ensine algo útil: ofício, dica, aula, passo a passo.' },
};

const kinds = new Map<string, KindRecord>(Object.entries({ ...MURAL, ...CONTEUDO }));

/** What a kind is called and looks like; none for a plain post. */
export const tipoDoPost = (kind: string) => kinds.get(kind);
