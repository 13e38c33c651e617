import { and, eq, isNotNull } from 'drizzle-orm';
import type { HireStatus, Service } from '../../../client/market/creators/records';
import { HOUR_MS } from '../../../common/time';
import { cityOf } from '../../accounts/cities';
import { db } from '../../core/db';
import { keepClip } from '../../demo/clips';
import { person } from '../../demo/people';
import { posts } from '../../feed/schema';
import { media } from '../../media/schema';
import { sellerReviews } from '../schema';
import { applications, creators, hires, opportunities } from './schema';

type Maker = [categorias: string[], seguidores: number, views: number, producao: number, campanha: number, bio: string];

const makers: Record<string, Maker> = {
  nina: [
    ['Gastronomia', 'Eventos'],
    3400,
    2100,
    180,
    320,
    'Vídeo de 30 segundos, luz boa e nenhuma dancinha que você não queira. Entrego em três dias.',
  ],
  yumi: [['Gastronomia', 'Moda'], 15_200, 8700, 350, 620, 'Animo seus desenhos e os meus. Cardápio que se mexe vende mais.'],
  raissa: [
    ['Humor', 'Eventos'],
    48_000,
    31_000,
    500,
    1100,
    'Escrevo e gravo esquete pro seu comércio. Se o cliente não rir, pelo menos lembra.',
  ],
  marina: [
    ['Turismo', 'Gastronomia'],
    9800,
    5200,
    280,
    480,
    'Filmo o Recife a pé. Seu negócio aparece como ele é, só que com a luz das cinco da tarde.',
  ],
  gabi: [['Esportes', 'Moda'], 1500, 980, 120, 210, 'Câmera na mão, skate no pé. Tremido só quando combina.'],
  davi: [['Tecnologia', 'Música'], 620, 410, 90, 160, 'Faço a trilha também. Prazo curto fora da semana de prova.'],
  naiara: [['Beleza', 'Moda'], 2300, 1700, 150, 260, 'Figurino, maquiagem e câmera: você recebe pronto.'],
  tita: [['Eventos', 'Música', 'Turismo'], 21_000, 12_500, 420, 780, 'Conto pra cidade o que vai acontecer antes que aconteça.'],
};

type Vacancy = [
  owner: string,
  negocio: string,
  titulo: string,
  categoria: string,
  valor: number,
  servico: Service,
  descricao: string,
  applicants: [who: string, message: string][],
];

const vacancies: Vacancy[] = [
  [
    'marina',
    'Foto na Rua',
    'Alguém que mostre a loja em 20 segundos',
    'Turismo',
    200,
    'campanha',
    'Quero as molduras na parede e a rua na porta. Gravação na Boa Vista, qualquer manhã.',
    [
      ['gabi', 'Eu faria num plano só, entrando de skate pela porta.'],
      ['davi', 'Faço com som da rua e uma batida por baixo.'],
    ],
  ],
  [
    'leandro',
    'Peixe do Leandro',
    'Vídeo do prato de sexta',
    'Gastronomia',
    250,
    'campanha',
    'Moqueca saindo do fogo. Almoço por minha conta, com farofa.',
    [['nina', 'Gravo o vapor contra a luz. Preciso de uma janela e de fome.']],
  ],
  [
    'rafael',
    'Oficina do Rafael',
    'Antes e depois de uma bicicleta',
    'Esportes',
    180,
    'producao',
    'Tenho a bicicleta, a ferrugem e a paciência. Falta quem filme.',
    [['marina', 'Posso ir na terça cedo, quando o sol entra na garagem.']],
  ],
  ['edite', 'Acarajé da Edite', 'Uma receita sem contar o segredo', 'Gastronomia', 300, 'campanha', 'Mostra tudo, menos o tempero.', []],
];

/** The creator, the client and their business, how it stands, and how many hours ago it began. */
const works: [creator: string, client: string, negocio: string, status: HireStatus, hours: number, brief: string, ajuste?: string][] = [
  ['raissa', 'leandro', 'Feira de sexta', 'publicada', 200, 'Barraca, luzinha e pastel.'],
  ['tita', 'ceica', 'Bonecos da Ceiça', 'concluida', 260, 'Chamar para o ensaio no Carmo.'],
  ['yumi', 'marina', 'Foto na Rua', 'concluida', 400, 'As três câmeras da vitrine.'],
  ['nina', 'edite', 'Doces da Edite', 'publicada', 380, 'O tabuleiro cheio, antes da festa.'],
  ['davi', 'jorge', 'Oficina do Jorge', 'concluida', 420, 'Um rádio que volta a tocar.'],
  ['naiara', 'tita', 'Cabelo em casa', 'concluida', 440, 'Corte e penteado, do começo ao fim.'],
  ['marina', 'antonio', 'Barro do Antônio', 'concluida', 460, 'Os vasos na luz da tarde.'],
  ['tita', 'marina', 'Foto na Rua', 'aceita', 30, 'Exposição de sábado, das 15h às 19h.'],
  ['nina', 'marina', 'Foto na Rua', 'entregue', 52, 'Mostrar as molduras e o endereço no fim.'],
  ['marina', 'rafael', 'Oficina do Rafael', 'aguardando', 2, 'Revisão em um dia, com café.'],
  ['marina', 'tiago', 'Ateliê do Tiago', 'ajuste', 60, 'Uma gravura do começo ao fim.', 'Cortar a primeira cena e mostrar o endereço.'],
  ['marina', 'leandro', 'Peixe do Leandro', 'recusada', 90, 'Prato de domingo.'],
  ['gabi', 'caio', 'Aulão de frevo', 'aceita', 12, 'Chamar pro ensaio de terça.'],
];

const reviews: [creator: string, author: string, rating: number, comment: string][] = [
  ['raissa', 'leandro', 5, 'Rimos nós, riu o cliente, vendeu o pastel.'],
  ['raissa', 'edite', 4, ''],
  ['tita', 'ceica', 5, 'Encheu a ladeira.'],
  ['yumi', 'marina', 5, 'Entregou antes do prazo.'],
  ['nina', 'helena', 4, 'Luz linda.'],
  ['gabi', 'rafael', 4, ''],
];

/** The clip that a client has paid this creator for. */
const paidClipOf = (author_sub: string) =>
  db
    .select({ id: posts.id })
    .from(posts)
    .where(and(eq(posts.author_sub, author_sub), eq(posts.media_type, 'video'), eq(posts.kind, 'publicidade')))
    .get()?.id;

/** Eight creators, open opportunities, and hires in every state. */
export async function fillCreators() {
  for (const [handle, [categorias, seguidores, media_views, preco_producao, preco_campanha, bio]] of Object.entries(makers)) {
    const { id: account_sub, name: nome, city } = person(handle);
    const { name: cidade = '', uf = '' } = cityOf(city) ?? {};
    db.insert(creators)
      .values({ account_sub, nome, handle, cidade, uf, categorias, seguidores, media_views, preco_producao, preco_campanha, bio })
      .run();
    // Some have told the feed already.
    db.update(posts)
      .set({ blg_creator: { name: nome, handle, categories: categorias.join(', '), city: cidade, uf } })
      .where(and(eq(posts.author_sub, account_sub), isNotNull(posts.blg_creator)))
      .run();
  }

  for (const [owner, negocio, titulo, categoria, valor, servico, descricao, applicants] of vacancies) {
    const { id: owner_sub, city } = person(owner);
    const { name: cidade = '', uf = '' } = cityOf(city) ?? {};
    const { id: opportunity_id } = db
      .insert(opportunities)
      .values({ owner_sub, negocio, titulo, descricao, cidade, uf, categoria, valor, servico })
      .returning()
      .get();
    for (const [who, message] of applicants) {
      db.insert(applications)
        .values({ opportunity_id, account_sub: person(who).id, message })
        .run();
    }
  }

  const delivered = await keepClip('stall');
  db.update(media)
    .set({ owner_sub: person('nina').id })
    .where(eq(media.key, delivered))
    .run();
  for (const [creator, client, negocio, status, hours, brief, ajuste] of works) {
    const { id: creator_sub } = person(creator);
    db.insert(hires)
      .values({
        creator_sub,
        client_sub: person(client).id,
        servico: 'campanha',
        negocio,
        brief,
        valor: makers[creator]?.[4] ?? 0,
        status,
        ajuste,
        delivery_key: status === 'entregue' || status === 'ajuste' ? delivered : null,
        post_id: status === 'publicada' || status === 'concluida' ? paidClipOf(creator_sub) : null,
        created_at: Date.now() - hours * HOUR_MS,
      })
      .run();
  }
  for (const [creator, author, rating, comment] of reviews) {
    db.insert(sellerReviews)
      .values({ seller_sub: person(creator).id, author_sub: person(author).id, rating, comment })
      .run();
  }
}
