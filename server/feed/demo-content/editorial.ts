import { square } from '../../demo/scenes/brushes';
import { sign } from '../../demo/scenes/letters';

/** What the staff put on air: tips for the hub, sponsors, and what the network itself announces. */
export const demoTips = [
  {
    nome: 'Trazi',
    oque: 'Carro, moto e entrega com gente da sua cidade.',
    como: ['Diga aonde vai.', 'Veja o preço antes.', 'Acompanhe no mapa.'],
    rota: '/trazi',
    cta: 'Pedir um Trazi',
    ico: 'i-flash',
  },
  {
    nome: 'Dirar Ovovuz',
    oque: 'Rádio de bairro: segure o botão e fale com quem está por perto.',
    como: ['Escolha um canal.', 'Segure para falar.', 'Solte para ouvir.'],
    rota: '/radio',
    cta: 'Ouvir a cidade',
    ico: 'i-volume',
  },
  {
    nome: 'Viviz od Evoz',
    oque: 'O que sobra na sua casa falta na de alguém aqui perto.',
    como: ['Tire uma foto.', 'Diga o preço, ou doe.', 'Combine no Devu Vave.'],
    rota: '/feira',
    cta: 'Ver a feira',
    ico: 'i-bag',
  },
  {
    nome: 'Eventos',
    oque: 'Ciranda, feira de vinil, roda de capoeira: a agenda é de quem faz.',
    como: [],
    rota: '/eventos',
    cta: 'Ver a agenda',
    ico: 'i-calendar',
  },
];

/** A house's name and its mark, in its colours. */
const plate = (color: string, ink: string, mark: string, ...lines: string[]) =>
  square(
    `<rect width="400" height="400" fill="${color}"/>`,
    `<path d="${mark}" fill="none" stroke="${ink}" stroke-width="14" stroke-linecap="round" stroke-linejoin="round"/>`,
    ...lines.map((line, i) => sign(200, 224 + 74 * i, line, 44, ink, 3.4)),
  );

const steam = 'M150 150q-22-22 0-44t0-44M200 150q-22-22 0-44t0-44M250 150q-22-22 0-44t0-44';
const bridge = 'M90 150h220M110 150q0-70 45-70t45 70q0-70 45-70t45 70';
const wave = 'M90 130q28-50 55 0t55 0 55 0 55 0';

export const demoSponsors = [
  {
    name: 'Café do Arrecife',
    slot: 'canto' as const,
    link: 'https://cafe-do-arrecife.example',
    logo: plate('#5b3522', '#f7dc8b', steam, 'CAFÉ DO', 'ARRECIFE'),
  },
  {
    name: 'Livraria da Ponte',
    slot: 'canto' as const,
    link: 'https://livraria-da-ponte.example',
    logo: plate('#2f6fa8', '#fbf4e8', bridge, 'LIVRARIA', 'DA PONTE'),
  },
  {
    name: 'Sorvetes Maré Cheia',
    slot: 'entrada' as const,
    link: 'https://mare-cheia.example',
    logo: plate('#f6c9d6', '#8d2f52', wave, 'MARÉ', 'CHEIA'),
  },
];

export const demoPromotions = [
  {
    id: 'feira',
    titulo: 'Tem coisa parada em casa?',
    texto: 'Anuncie em um minuto e combine a entrega com alguém do seu bairro.',
    href: '/feira',
    cta: 'Ver a feira',
    icone: '🛍️',
    kicker: 'Viviz od Evoz',
  },
  {
    id: 'radio',
    titulo: 'A cidade também se ouve',
    texto: 'Escolha um canal do seu bairro, segure o botão e fale.',
    href: '/radio',
    cta: 'Ouvir agora',
    icone: '📻',
    kicker: 'Dirar Ovovuz',
  },
];
