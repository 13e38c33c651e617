/*
 * Fills the paid places of the feed: a boost for the last event in the list, one ad, and the
 * promotions in house. Events have to be added first, because with an empty list no boost is made.
 */
import { ads, promotions } from '../feed/ads';
import { events } from '../local/events';
import { boosts } from '../market/boosts';

const DAY = 24 * 3_600_000;

/** What somebody paid for in the feed, and what the house itself has to say there. */
export function promoted() {
  const party = events.all().at(-1);
  if (party) {
    boosts.add({
      kind: 'event',
      ref_id: String(party.id),
      title: party.title,
      owner_sub: party.author_sub,
      views: 1240,
      target_views: 5000,
      ends_at: Date.now() + 12 * DAY,
    });
  }
  // It starts a day back, so the ad's period already includes the moment it is added.
  ads.add({
    title: 'Padaria Sol Nascente: pão quente às 6h e às 16h',
    body: 'Rua da Aurora, 325. Mostre este anúncio e o café é por nossa conta.',
    link: '/profissionais',
    city: 'recife-pe',
    amount_cents: 15_000,
    starts_at: Date.now() - DAY,
    ends_at: Date.now() + 365 * DAY,
    active: true,
  });
  for (const promotion of house) promotions.add(promotion);
}

/**
 * Declared below its reader, which works because promoted is called only once the module has
 * loaded.
 */
const house = [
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
