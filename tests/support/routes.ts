import { ARROW, HEART } from '../../common/stories';
import { DAY_MS } from '../../common/time';
import type { Access } from '../../server/accounts/access';

/** The names under which an id travels, in a query or a body. */
const ROW_FIELDS = ['id', 'chamada', 'conv', 'grupo', 'key', 'postId', 'commentId', 'messageId'];
const PERSON_FIELDS = ['sub', 'toSub', 'alvo', 'target'];

/**
 * What a changing route needs beyond the ids that every attempt carries, so that it gets past the validation to
 * the question of whose row it is. Each entry of a list is one attempt.
 */
export const VALID_FIELDS: Record<string, object[]> = {
  'POST /api/admin/debate-reports/:id/resolve': [{ action: 'end' }, { action: 'block' }, { action: 'dismiss' }],
  'POST /api/admin/group-reports/:id/resolve': [{ action: 'block' }, { action: 'dismiss' }, { action: 'unblock' }],
  'POST /api/admin/papo/:id': [{ texto: 'Oi' }],
  'POST /api/admin/reports/:id/resolve': [{ action: 'block' }, { action: 'dismiss' }],
  'POST /api/auth/forgot': [{ login: 'marina' }],
  'POST /api/boost/criar-pix': [
    { kind: 'market', refId: '1', cpfCnpj: '12345678909' },
    { kind: 'event', refId: '1', cpfCnpj: '12345678909' },
  ],
  'POST /api/estudio/salas/:codigo/corte': [{ para: 'x' }],
  'POST /api/estudio/salas/:codigo/formato': [{ formato: 'vertical' }],
  'POST /api/estudio/salas/:codigo/sinal': [{ para: 'x', tipo: 'oferta', dados: {} }],
  'POST /api/events': [{ title: 'Festa de estranhos' }],
  'POST /api/events/:id/door/staff': [{ name: 'Estranha' }],
  'POST /api/events/:id/tickets': [{ count: 1, seats: 1 }],
  'POST /api/events/:id/tiers': [{ name: 'VIP' }],
  'POST /api/events/:id/clone': [{ startsAt: Date.now() + DAY_MS }],
  'POST /api/flash': [{ videoKey: 'flash/de-outra-pessoa.mp4', productId: 1 }],
  'POST /api/flash-debates': [{ title: 'Debate de estranhos' }],
  'POST /api/flash-debates/:code/join': [{ side: 'A' }],
  'POST /api/flash-debates/:code/queue': [{ action: 'join' }],
  'POST /api/flash-debates/:code/report': [{ reason: 'spam' }],
  'POST /api/flash-debates/:code/signal': [{ type: 'offer', payload: {} }],
  'POST /api/flash-debates/:code/turn': [{ action: 'end' }],
  'POST /api/flash-debates/:code/vote': [{ side: 'A' }],
  'POST /api/groups': [{ name: 'Sala de estranhos' }],
  'POST /api/groups/:id/convidar': [{ ident: 'caio' }],
  'POST /api/groups/:id/events': [{ title: 'Encontro', place: 'Praça', startsAt: Date.now() + DAY_MS }],
  'POST /api/groups/:id/report': [{ reason: 'spam' }],
  'POST /api/groups/events/:id/rsvp': [{ answer: 'vou' }],
  'POST /api/market': [{ title: 'Bicicleta', category: 'Outros' }],
  'POST /api/market/pedidos/:id/avaliar': [{ rating: 1 }],
  'POST /api/me/media-download': [{ allow: false }],
  'POST /api/market/:id{\\d+}/estado': [{ ativo: true }, { ativo: false }],
  'POST /api/me/profile': [{ nome: 'Ana', email: 'estranha@exemplo.com.br' }],
  'POST /api/polls/:id/vote': [{ optionId: 1 }],
  'POST /api/posts/:id/report': [{ reason: 'spam' }],
  'POST /api/posts/:id/resolve': [{ resolved: true }, { resolved: false }],
  'POST /api/selo/criar-pix': [{ plano: 'mensal', cpfCnpj: '12345678909' }],
  'POST /api/selo/simular-pagamento': [{ paymentId: '1' }],
  'POST /api/stories/:id/react': [{ emoji: HEART }, { emoji: ARROW }],
  'POST /api/vovovo/like': [{ kind: 'curtida' }, { kind: 'flechada' }],
  'POST /api/vovovo/profile': [{ tagline: 'De outra pessoa' }],
  'POST /api/vovovo/verify': [{ selfieKey: 'story/de-outra-pessoa.jpg', pose: 'joinha' }],
  'POST /api/vezoruvaveru/applications': [1, 2, 3, 4, 5, 6, 7, 8].map((opportunityId) => ({ opportunityId, message: 'Oi' })),
  'POST /api/vezoruvaveru/creators': [{ nome: 'Ana', cidade: 'Recife', uf: 'PE' }],
  'POST /api/vezoruvaveru/hires': [{ creatorId: 1, servico: 'producao', negocio: 'Padaria', brief: 'Pão' }],
  'POST /api/vezoruvaveru/hires/:id/adjust': [{ note: 'Mais curto' }],
  'POST /api/vezoruvaveru/hires/:id/delivery': [{ videoKey: 'vezoruvaveru/a.mp4' }],
  'POST /api/vezoruvaveru/hires/:id/status': ['aceita', 'recusada', 'concluida'].map((status) => ({ status })),
  'POST /api/vezoruvaveru/opportunities': [
    { negocio: 'Padaria', titulo: 'Vídeo', cidade: 'Recife', uf: 'PE', categoria: 'Moda', valor: 1, servico: 'producao', descricao: 'Pão' },
  ],
  'POST /api/admin/trazi/liberar': [{ papel: 'motorista' }, { papel: 'passageiro' }],
  'POST /api/admin/trazi/motoristas': [{ categoria: 'moto' }, { verificado: 1 }],
  'POST /api/trazi/driver/pix': [{ chave: 'estranha@exemplo.com.br' }],
  'POST /api/trazi/fundador/:code/pago': [{ semana: 1 }],
  'POST /api/trazi/geocode/correct': [{ rua: 'Rua do Sol', numero: '120', cidade: 'Recife', lat: -8.06, lng: -34.88 }],
  'POST /api/loja/:slug/pedido': [
    { items: [{ id: 1, qtd: 1 }], endereco: 'Rua da Aurora, 325', nome: 'Ana', telefone: '(81) 90000-0000', payment: 'pix' },
  ],
  'POST /api/trazi/orders': [{ storeId: 1, items: [{ id: 1, qtd: 1 }], endereco: 'Rua da Aurora, 325' }],
  'POST /api/trazi/orders/:code/chat': [{ com: 'cliente' }, { com: 'comercio' }],
  'POST /api/trazi/orders/:code/courier': ['aceitar', 'coletar', 'entregar'].map((acao) => ({ acao })),
  'POST /api/trazi/orders/:code/rate': [{ nota: 1 }],
  'POST /api/trazi/orders/:code/reply': [{ texto: 'Oi' }],
  'POST /api/trazi/orders/:code/status': [{ status: 'aceito' }, { status: 'preparando' }],
  'POST /api/trazi/partner/menu/import': [{ texto: 'Pão 1,00' }, { aplicar: true, itens: [{ nome: 'Pão', preco: 1 }] }],
  'POST /api/trazi/partner/products': [{ nome: 'Pão', preco: 1 }],
  'POST /api/trazi/partner/store': [{ nome: 'Padaria', categoria: 'Padaria', cidade: 'Recife', endereco: 'Rua do Sol, 120' }],
  'POST /api/trazi/partners': [{ role: 'motorista', name: 'Ana', contact: 'ana', city: 'Recife', plate: 'ABC1D23' }],
  'POST /api/trazi/rides': [
    { from: 'Aqui', to: 'Ali', vehicle: 'moto', origin: { lat: -8.05, lng: -34.88 }, destination: { lat: -8.03, lng: -34.9 } },
  ],
  'POST /api/trazi/rides/:code/payment': [{ acao: 'paguei' }, { acao: 'recebi' }],
  'POST /api/trazi/rides/:code/rate': [{ nota: 1 }],
  'POST /api/trazi/rides/:code/start': [{ pin: '4821' }],
  'POST /api/voz/sinal': [
    ...['aceitar', 'recusar', 'encerrar'].map((acao) => ({ tipo: 'ligacao', acao })),
    ...['entrar', 'liberar', 'papel', 'limite'].map((acao) => ({ tipo: 'sala', acao, papel: 'moderador', valor: 1 })),
  ],
  'POST /api/profissionais': [
    { name: 'Ana', category: 'obras', title: 'Pintora', phoneWhatsapp: '81 99999-0000', city: 'Recife - PE', bio: 'Pinto casas' },
  ],
  'POST /api/radio/canal': [{ cidade: 'recife-pe', bairro: 'Centro' }],
  'POST /api/radio/convite/aceitar': [{ token: 'estranha' }],
  'POST /api/radio/favorito': [{ canal: 'sala:1', ativo: true }],
  'POST /api/radio/sala': [{ nome: 'Sala de estranhos' }],
  'POST /api/radio/sinal': [
    { acao: 'entrar', canal: 'sala:1' },
    { acao: 'entrar', canal: 'bairro:recife-pe:boa-vista' },
    { acao: 'moderar', canal: 'bairro:recife-pe:boa-vista', op: 'bloquear' },
  ],
  'POST /api/reviews': [{ rating: 1 }],
  'POST /api/servicos/pedidos/:id/propostas': [{ message: 'Faço amanhã' }],
  'POST /api/servicos/solicitar': [{ category: 'obras', description: 'Pintar um quarto', urgency: 'semana' }],
  'POST /api/tickets/:code/redeem': [{ scanId: 'a' }],
  'POST /api/tickets/:code/transfer': [{ buyerName: 'Estranha' }],
  'PUT /api/market/:id{\\d+}': [{ title: 'Bicicleta' }],
  'PUT /api/market/minha-loja': [{ nome: 'Loja' }],
  'PATCH /api/distribuidor/sources/:id/settings': [{ modo: 'auto' }],
  'POST /api/distribuidor/sources/connect': [{ canal: '@agenda' }],
  'POST /api/transposicao/destinos/telegram': [{ canal: '@agenda' }],
  'POST /api/transposicao/fontes': [{ url: 'http://127.0.0.1/feed' }],
  'POST /api/transposicao/fontes/descobrir': [{ url: 'http://127.0.0.1/feed' }],
  'POST /api/transposicao/publicar': [{ texto: 'Oi', destinos: [{ tipo: 'praca' }] }],
  'PUT /api/dm/prefs': [{ contact_filter: 'seguindo' }],
};

/** After them the caller is nobody. */
export const ENDS_SESSION = /^(POST (\/sair|.*\/desconectar)|DELETE \/api\/account)$/;

/** The routes of a server as somebody can call them: how to write the path of each with an id, and with a person's. */
export function callableRoutes(routeTable: Iterable<[route: string, access: Access]>) {
  return [...routeTable].flatMap(([route, access]) => {
    const [method = '', declared = ''] = route.split(' ');
    // A parameter that is one of some words makes a route for each.
    const [parameter = '', words = ''] = /:\w+\{([\w|-]+)\}/.exec(declared) ?? [];
    return words.split('|').map((word) => {
      const pattern = declared.replace(parameter, word);
      const pathWith = (value: string, sub = value) =>
        pattern.replace(':sub', sub).replace(/:\w+(\{(?:[^{}]|\{[^}]*\})*\})?/g, encodeURIComponent(value));
      return { route, access, method, pathWith, hasParams: pattern.includes(':') };
    });
  });
}

/** The ids that every attempt carries, in its query and in its body. */
export const idFields = (value: string, person: string): Record<string, string> =>
  Object.fromEntries([...ROW_FIELDS.map((name) => [name, value]), ...PERSON_FIELDS.map((name) => [name, person])]);

/** The body of a changing call: the ids, what many routes ask for, and what this one does. */
export const bodyWith = (ids: object, fields: object) =>
  JSON.stringify({ ...ids, body: 'Oi', text: 'Oi', guestId: 'g-0123456789abcdef', ...fields });
