import { events as held } from '../local/events';
import { person, type town } from './people';
import { chance } from './scenes/brushes';
import { event } from './texts/entry';

/** Events that no post announces: those of the last days, and one that is going on as the town opens. */
export function events() {
  for (const [by, occasion, came] of occasions) {
    const organizer = person(by);
    const guests = came.map((handle) => person(handle).id);
    const started = occasion.starts_at;
    held.add({
      city: organizer.city,
      lat: null,
      lng: null,
      description: '',
      author_sub: organizer.id,
      interested: guests,
      checkins: guests.map((sub, i) => ({ sub, at: Math.min(Date.now(), started + 3_600_000 * chance(i)) })),
      ...occasion,
    });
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
