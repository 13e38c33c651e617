import { HOUR_MS } from '../../common/time';
import { db } from '../core/db';
import { person, type town } from '../demo/people';
import { chance } from '../demo/scenes/brushes';
import { event } from '../feed/demo-content/texts/entry';
import { eventCheckins, eventInterests, events } from './schema';

/** Events that no post announces: those of the last days, and one that is going on as the town opens. */
export function fillDemo() {
  for (const [by, occasion, came] of occasions) {
    const organizer = person(by);
    const { id: event_id, starts_at } = db
      .insert(events)
      .values({ city: organizer.city, author_sub: organizer.id, ...occasion })
      .returning()
      .get();
    for (const [i, handle] of came.entries()) {
      const guest = { event_id, account_sub: person(handle).id };
      const created_at = Math.min(Date.now(), Math.round(starts_at + HOUR_MS * chance(i)));
      db.insert(eventInterests).values(guest).run();
      db.insert(eventCheckins)
        .values({ ...guest, created_at })
        .run();
    }
  }
}

const now = new Date().getHours();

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
];
