import { max } from 'drizzle-orm';
import { DAY_MS } from '../../../common/time';
import { hasPaidBadge } from '../../accounts/badges';
import { db } from '../../core/db';
import { person, type town } from '../../demo/people';
import { keepScene } from '../../demo/scenes';
import { catPortrait } from '../../demo/scenes/animals';
import { chance, type Drawing } from '../../demo/scenes/brushes';
import { baskets, cake, lollies } from '../../demo/scenes/food';
import { chalkboard, garden, library, lifeDrawing, musician, salon, sewing, workshop } from '../../demo/scenes/life';
import { storefront } from '../../demo/scenes/streets';
import { bicycle, books, camera, display, fridge, guitar, phone, records, sneakers, sofa, surfboard } from '../../demo/scenes/things';
import { bay, hill, kites, skyline } from '../../demo/scenes/views';
import { type Listing, listings, sellerReviews } from '../schema';

type Handle = keyof typeof town;
type Offer = [by: Handle, title: string, reais: number, category: string, photos: Drawing[], body: string, more?: Partial<Listing>];

/** What is for sale without a post in the feed. The newest first. */
// biome-ignore format: one line for each is easier to read
const OFFERS: Offer[] = [
  ['marina', 'Câmera analógica verde, revisada', 520, 'Eletrônicos', [camera({ wall: '#f2d7a0', body: '#2f7f86' }), display({ thing: 'frame' })], 'Fotômetro calibrado e vedação nova. Vai com um filme de 36 poses para começar hoje.', { promo_cents: 44_900, condition: 'Ótimo estado', stock: 1, contact: '(81) 90001-1020', pickup_address: 'Rua da Aurora, 463' }],
  ['caio', 'Tênis de corrida azul, número 41', 140, 'Moda e Acessórios', [sneakers({ color: '#2f6fc0', wall: '#f2d7a0' })], 'Corri duas provas com ele. O pé cresceu, quem diria.', { contact: '(81) 90001-1021' }],
  ['gabi', 'Vestido amarelo feito sob medida', 180, 'Moda e Acessórios', [sewing({ cloth: '#8d5aa8', dress: '#f7c531' })], 'Costuro no seu tamanho em uma semana. Duas provas incluídas.', { condition: 'Novo', stock: 4 }],
  ['silvia', 'Aulas de matemática para o vestibular', 60, 'Serviços', [chalkboard({ lines: ['x² + 2x = 8', 'x = ?'] })], 'Preço por hora. Em casa, na praça ou por vídeo. A primeira conversa é de graça.', { condition: 'Novo', contact: 'silvia.aulas@exemplo.com.br' }],
  ['wilson', 'Bicicleta cargueira verde', 950, 'Veículos', [bicycle({ frame: '#2f9e6b' })], 'Leva 80 kg de feira sem reclamar. Pneu novo e freio a disco.', { contact: '(81) 90001-1022', pickup_address: 'Rua Velha, 210' }],
  ['leandro', 'Quarto mobiliado perto do metrô', 650, 'Imóveis', [garden({ wall: '#e9a08a', seed: 2 }), skyline({ light: 'day', seed: 4 })], 'Valor por mês, com água e internet. Quintal com mangueira e vizinhos que cumprimentam.', { condition: 'Novo', contact: '(81) 90001-1023' }],
  ['zeca', 'Capacete azul, tamanho 60', 120, 'Veículos', [display({ thing: 'helmet', wall: '#8fb9c9' })], 'Usado um verão. Viseira sem risco.'],
  ['luana', 'Pipas de seda, kit com cinco', 45, 'Brinquedos', [kites({ seed: 3 })], 'Faço com papel de seda e linha comum, sem cerol. Cada uma de uma cor.', { condition: 'Novo', promo_cents: 3500, stock: 12 }],
  ['socorro', 'Cestas de feira, tamanho grande', 38, 'Casa e Decoração', [baskets({ cloth: '#e2483d', seed: 2 })], 'As mesmas que uso desde 1981. Aguentam macaxeira, jerimum e neto pequeno.', { condition: 'Novo', stock: 9, pickup_address: 'Mercado de Casa Amarela, banca 12' }],
  ['davi', 'Celular laranja, 64 GB', 430, 'Eletrônicos', [phone({ color: '#e8833a', wall: '#8fb9c9' })], 'Bateria em 86%. Tela inteira, capinha inclusa, histórico apagado.', { stock: 0 }],
  ['joao', 'Prancha amarela para iniciante', 480, 'Esportes e Lazer', [surfboard({ color: '#f7c531' })], 'Boia bem e perdoa erro. Deixo o estrepe e uma dica de maré.', { condition: 'Ótimo estado' }],
  ['antonio', 'Jogo de vasos de barro', 210, 'Casa e Decoração', [storefront({ name: 'BARRO', sells: 'vases', color: '#b5533a' }), display({ thing: 'vase', wall: '#f2a65a' })], 'Três tamanhos, queimados no mesmo forno. Faço mais se você avisar antes.', { condition: 'Novo', stock: 6, contact: '(81) 90001-1024', pickup_address: 'Ladeira da Sé, 88' }],
  ['ceica', 'Bolo de chocolate com morango', 95, 'Outros', [cake({ icing: '#f5c9c0', sponge: '#8a4f26', candles: 1 })], 'Serve doze pessoas educadas ou seis com fome. Encomende dois dias antes.', { condition: 'Novo' }],
  ['tiago', 'Coleção de vinil, vinte discos', 380, 'Livros e Música', [records({ wall: '#f2d7a0', label: '#2f9e6b' })], 'Frevo, samba e um disco de baleias que ninguém explica.', { promo_cents: 32_000 }],
  ['renata', 'Aula de desenho com modelo vivo', 50, 'Serviços', [lifeDrawing({})], 'Toda quinta à noite. Papel e carvão por nossa conta.', { condition: 'Novo' }],
  ['biu', 'Aulas de sanfona para quem nunca tocou', 80, 'Serviços', [musician({ plays: 'sanfona' })], 'Em um mês você toca um xote inteiro. Empresto a sanfona nas três primeiras aulas.', { condition: 'Novo', contact: '(81) 90001-1025' }],
  ['rosa', 'Manta de retalhos, casal', 230, 'Casa e Decoração', [display({ thing: 'blanket', wall: '#e9a08a' }), sewing({ cloth: '#2f7f86', dress: '#e2483d' })], 'Cada retalho tem uma história, e eu conto todas na entrega.', { condition: 'Novo', stock: 2 }],
  ['dandara', 'Violão vermelho, cordas novas', 620, 'Livros e Música', [guitar({ body: '#b5533a', wall: '#8fc9d2' })], 'Afinado e com capa. Bom para roda, quintal e começo de namoro.', { condition: 'Ótimo estado', contact: '(71) 90001-1026' }],
  ['dandara', 'Casa de temporada com vista para a baía', 280, 'Imóveis', [bay({ light: 'day' }), garden({ seed: 4 })], 'Valor por noite, até quatro pessoas. O pôr do sol está incluído.', { condition: 'Novo', plan: 'selo' }],
  ['edite', 'Tabuleiro de doces para festa', 150, 'Outros', [lollies({ seed: 2 })], 'Cem unidades, três sabores. Entrego montado.', { condition: 'Novo', stock: 3 }],
  ['jorge', 'Conserto de rádio e som antigo', 70, 'Serviços', [workshop({ mends: 'radio', seed: 4 })], 'Se chiar, eu ouço. Se não chiar, também. Orçamento de graça.', { condition: 'Novo' }],
  ['naiara', 'Binóculo compacto para trilha', 190, 'Esportes e Lazer', [display({ thing: 'binoculars', wall: '#f2d7a0' })], 'Cabe no bolso e alcança o farol.'],
  ['bruno', 'Geladeira vermelha pequena', 540, 'Casa e Decoração', [fridge({ color: '#e2483d', wall: '#cfe3e6' })], 'Gela bem e faz menos barulho que eu. 127 V.', { condition: 'Precisa de reparo', promo_cents: 46_000 }],
  ['yumi', 'Livros de arte, dez volumes', 260, 'Livros e Música', [books({ seed: 5, wall: '#8fb9c9' })], 'Papel bom, capa dura, nenhum riscado. Vendo só o conjunto.', { condition: 'Ótimo estado' }],
  ['layla', 'Sofá roxo de dois lugares', 720, 'Casa e Decoração', [sofa({ color: '#8d5aa8', wall: '#cfe3e6', cushions: ['#f7c531', '#2f9e6b'], guest: false })], 'Comprei para o apartamento e ele não passou no corredor. Está novo.', { condition: 'Novo' }],
  ['emerson', 'Controle sem fio azul', 130, 'Eletrônicos', [display({ thing: 'gamepad', wall: '#e9a08a' })], 'Responde na hora. Já ganhou campeonato de condomínio.'],
  ['bruna', 'Sala comercial para aluguel por hora', 45, 'Imóveis', [storefront({ name: 'SALA', sells: 'books', color: '#2f6fc0', wall: '#cfe3e6' })], 'Mesa para seis, café passado e silêncio depois das duas.', { condition: 'Novo', plan: 'selo', contact: '(11) 90001-1027' }],
  ['otavio', 'Telescópio? Não: binóculo dos bons', 410, 'Esportes e Lazer', [display({ thing: 'binoculars', wall: '#8fb9c9' })], 'Vejo sabiá a duzentos metros. Acompanha o caderno de anotações, em branco.', { condition: 'Ótimo estado' }],
  ['thais', 'Prancha branca e verde, 5’10”', 690, 'Esportes e Lazer', [surfboard({ color: '#2f9e6b', wall: '#f2d7a0' })], 'Rápida e leve. Um conserto bem feito na borda, que mostro na foto e ao vivo.'],
  ['walmir', 'Dominó, caixa e quatro cadeiras', 160, 'Brinquedos', [workshop({ mends: 'chair', wall: '#f2d7a0', seed: 5 })], 'O dominó é de osso, as cadeiras são de bar. Juntos funcionam melhor.'],
  ['nina', 'Moldura dourada para pôster', 55, 'Casa e Decoração', [display({ thing: 'frame', wall: '#8d5aa8' })], 'Cabe um pôster de cinema. O pôster fica comigo.'],
  ['igor', 'Mochila, caixa e corda de acampamento', 240, 'Esportes e Lazer', [display({ thing: 'boxes', wall: '#2f9e6b' })], 'Tudo limpo e seco. Já dormiu em seis serras.'],
  ['raissa', 'Tênis amarelo de palco, número 37', 110, 'Moda e Acessórios', [sneakers({ color: '#f7c531', wall: '#e9a08a' })], 'Fez rir em três cidades. Sola boa.'],
  ['lucas', 'Toca-discos portátil e caixa de som', 470, 'Livros e Música', [records({ wall: '#e8c1b4', label: '#8d5aa8' })], 'Gira reto e soa quente. Testo na sua frente com o disco que você trouxer.', { plan: 'pago' }],
  ['anelise', 'Gorro e manta de tricô', 130, 'Moda e Acessórios', [storefront({ name: 'LÃ', sells: 'wool', color: '#b5474a' })], 'Lã merino. Escolha a cor e espere cinco dias, que o inverno espera também.', { condition: 'Novo' }],
  ['martim', 'Cuia de chimarrão entalhada', 85, 'Outros', [display({ thing: 'mate', wall: '#8fb9c9' })], 'Curada e pronta. A bomba vai junto.', { condition: 'Novo', stock: 5 }],
  ['jaciara', 'Gatinha laranja para adoção', 0, 'Outros', [catPortrait({})], 'Vacinada, castrada e dona da casa desde o primeiro dia. Conversa antes, para ela aprovar você.', { condition: 'Ótimo estado' }],
  ['jurema', 'Estante cheia: leve os livros por quilo', 12, 'Livros e Música', [library({ seed: 4 })], 'Preço por quilo. Traga sacola e tempo.', { stock: 80 }],
  ['tita', 'Corte e penteado em casa', 55, 'Serviços', [salon({ color: '#e2483d', visitor: 2 })], 'Levo a cadeira, o espelho e a conversa.', { condition: 'Novo' }],
  ['helena', 'Casa de dois quartos no morro', 1200, 'Imóveis', [hill({ first: 3 }), garden({ seed: 6 })], 'Valor por mês. Ventilada, com escada e com vista. A escada explica a vista.', { condition: 'Novo' }],
];

type Review = [seller: Handle, author: Handle, stars: number, comment?: string];

const REVIEWS: Review[] = [
  ['bia', 'marina', 5, 'Sofá limpo e gente boa.'],
  ['bia', 'helena', 4, 'Atrasou meia hora, mas avisou.'],
  ['marina', 'caio', 5, 'Explicou a câmera inteira, com paciência.'],
  ['marina', 'silvia', 5],
  ['antonio', 'tita', 5, 'Os vasos são lindos.'],
  ['antonio', 'renata', 5],
  ['antonio', 'joao', 4, 'Um veio trincado e ele trocou na hora.'],
  ['kenji', 'yumi', 5, 'Som de outro mundo.'],
  ['dandara', 'edite', 5],
  ['dandara', 'bruno', 4],
  ['socorro', 'zeca', 5, 'Cesta para a vida toda.'],
  ['davi', 'luana', 3, 'Funciona, mas a bateria dura menos do que ele disse.'],
];

export async function addListings() {
  const photos = await Promise.all(
    OFFERS.map(([, , , , drawings]) => Promise.all(drawings.map((drawing) => keepScene(drawing, 'market')))),
  );
  // Lists go by number, so these are all newer than the listings that came with posts.
  const newest =
    db
      .select({ time: max(listings.created_at) })
      .from(listings)
      .get()?.time ?? 0;
  const step = (Date.now() - newest) / (OFFERS.length + 1);
  for (const [i, [by, title, reais, category, , body, more]] of [...OFFERS.entries()].reverse()) {
    const seller = person(by);
    const [image_r2_key, ...others] = photos[i] ?? [];
    const created_at = Math.round(Date.now() - step * (i + 1));
    db.insert(listings)
      .values({
        seller_sub: seller.id,
        title,
        body,
        city: seller.city,
        category,
        condition: 'Usado',
        price_cents: reais * 100,
        image_r2_key,
        photos: others,
        plan: hasPaidBadge(seller) ? 'selo' : 'free',
        views: Math.round(12 + 160 * chance(i, 7) ** 2),
        created_at,
        ends_at: created_at + 30 * DAY_MS,
        ...more,
      })
      .run();
  }
}

export function addReviews() {
  const rows = REVIEWS.map(([seller, author, rating, comment = '']) => {
    return { seller_sub: person(seller).id, author_sub: person(author).id, rating, comment };
  });
  db.insert(sellerReviews).values(rows).run();
}
