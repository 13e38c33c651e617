import { applications, creators, hires, opportunities } from '../../../server/market/creators/schema';
import { type Fill, insertRows } from '../town';

const CATEGORIES = ['Gastronomia', 'Moda', 'Humor', 'Música'];

/** Part of the market's. */
export const fillCreators: Fill = ({ scale, people, me, pick }) => {
  const place = { cidade: 'Recife', uf: 'PE' };
  // Everybody makes videos.
  insertRows(creators, people.length, (i) => ({
    ...place,
    account_sub: people[i]?.id ?? '',
    nome: people[i]?.name ?? '',
    categorias: [pick(CATEGORIES)],
    seguidores: 900,
    media_views: 400,
    preco_producao: 200,
    preco_campanha: 350,
    bio: 'Gravo, edito e entrego em três dias.',
  }));
  insertRows(opportunities, 100 * scale, (i) => ({
    ...place,
    owner_sub: (i < 20 ? me : pick(people)).id,
    negocio: 'Padaria da esquina',
    titulo: 'Vídeo do pão',
    descricao: 'Saindo do forno às quatro.',
    categoria: pick(CATEGORIES),
    valor: 250,
    servico: 'campanha',
    status: i % 3 ? 'aberta' : 'encerrada',
  }));
  insertRows(applications, 100 * scale, (i) => ({ opportunity_id: i + 1, account_sub: pick(people).id, message: 'Eu faço.' }));
  insertRows(hires, 100 * scale, () => ({
    creator_sub: pick(people).id,
    client_sub: pick(people).id,
    servico: 'campanha',
    negocio: 'Padaria da esquina',
    valor: 250,
  }));
  return [
    { name: 'creators: home', path: '/api/vezoruvaveru/home?city=todas&cat=&q=' },
    { name: 'creators: category', path: '/api/vezoruvaveru/home?city=Recife&cat=Moda&q=' },
    { name: 'creators: search', path: '/api/vezoruvaveru/home?city=todas&cat=&q=pao' },
    { name: 'creators: own panel', path: '/api/vezoruvaveru/me' },
    { name: "creators: seller's panel", path: '/api/market/minha-loja' },
  ];
};
