import { startOfBrazilianDay } from '../../../common/dates';
import { HOUR_MS } from '../../../common/time';
import { db } from '../../core/db';
import { person, type town } from '../../demo/people';
import { chance } from '../../demo/scenes/brushes';
import { event } from '../../feed/demo-content/texts/entry';
import { placeIn } from '../places';
import { eventCheckins, events } from '../schema';

/** Events that no post announces: those of the last days, one that is going on as the town opens, and some to come. */
export function fillEvents() {
  for (const [by, occasion, came] of occasions) {
    const organizer = person(by);
    const place = placeIn(organizer.city, organizer.address, occasion.title.length);
    const { id: event_id, starts_at } = db
      .insert(events)
      .values({ city: organizer.city, author_sub: organizer.id, ...place, ...occasion })
      .returning()
      .get();
    for (const [i, handle] of came.entries()) {
      const guest = { event_id, account_sub: person(handle).id };
      const created_at = Math.min(Date.now(), Math.round(starts_at + HOUR_MS * chance(i)));
      db.insert(eventCheckins)
        .values({ ...guest, created_at })
        .run();
    }
  }
}

const now = Math.floor((Date.now() - startOfBrazilianDay(Date.now())) / HOUR_MS);

const occasions: [by: keyof typeof town, occasion: ReturnType<typeof event>, came: (keyof typeof town)[]][] = [
  [
    'socorro',
    event('Feira de orgânicos de Casa Amarela', 'Largo da feira', 0, now, { kind: 'feira', lat: -8.0262, lng: -34.9171 }),
    ['bia', 'rafael', 'leandro', 'luana', 'renata', 'davi'],
  ],
  [
    'wilson',
    event('Audição de vinil: coco e ciranda', 'Mercado da Boa Vista', -3, 19, { kind: 'show' }),
    ['tita', 'marina', 'joao', 'caio'],
  ],
  ['ceica', event('Cortejo dos bonecos', 'Rua do Amparo', -6, 16), ['antonio', 'tiago', 'renata', 'tita', 'joao']],
  ['dandara', event('Oficina de alfaia', 'Largo do Pelourinho', -4, 15), ['jorge', 'edite', 'naiara']],
  ['layla', event('Noite de esfiha e histórias', 'Bela Vista', -5, 19, { kind: 'festa' }), ['yumi', 'kenji', 'bruna', 'emerson']],
  [
    'marina',
    event('Caminhada fotográfica: pontes ao amanhecer', 'Marco Zero', -9, 5, {
      description: 'Saímos com a maré baixa e voltamos com café.',
    }),
    ['caio', 'bia', 'gabi', 'helena', 'tita'],
  ],
  [
    'caio',
    event('Aulão de frevo na rua', 'Rua da Aurora', 3, 17, {
      kind: 'esporte',
      description: 'Para quem nunca segurou uma sombrinha. Leve água e tênis velho.',
    }),
    [],
  ],
  [
    'tita',
    event('Feira de discos e bordados', 'Largo do Amparo', 9, 10, { kind: 'feira', description: 'Quarenta bancas, uma radiola e sombra.' }),
    [],
  ],
  [
    'marina',
    event('Exposição “Maré e fachada”: noite de abertura', 'Galeria da Rua do Bom Jesus, 180', 6, 19, {
      description: 'Vinte fotografias grandes do Recife a pé, com caldinho e música baixa. A entrada é com ingresso digital.',
      ticket_enabled: true,
      ticket_price: 'R$ 20',
      ticket_qty: 120,
      ticket_custom: 'Chegue até as 19h30 para a visita guiada.',
      ticket_color: '#8d447f',
      ticket_sponsor: 'Livraria do Espinheiro',
      ticket_rotating: true,
    }),
    [],
  ],
];
