import { VOVOVO_INTENTS } from '../../../common/dating';
import { datingArrows, datingLikes, datingProfiles } from '../../../server/vovovo/schema';
import { type Fill, insertRows } from '../town';

export const fill: Fill = ({ people, me, pick, random }) => {
  insertRows(datingProfiles, people.length, (i) => ({
    account_sub: (people[i] ?? me).id,
    enabled: true,
    age: 30,
    gender: pick(['mulher', 'homem']),
    intent: pick(VOVOVO_INTENTS).id,
  }));
  // In a large town the others are liked by more people, and the one who looks by as many as in a small one.
  const others = people.slice(1);
  for (const table of [datingLikes, datingArrows])
    insertRows(table, others.length * 10, () => ({
      from_sub: pick(others).id,
      to_sub: (others[Math.floor(others.length * random() ** 3)] ?? me).id,
    }));
  insertRows(datingArrows, 10, (i) => ({ from_sub: people[i + 1]?.id ?? '', to_sub: me.id }));
  return [
    { name: 'vovovo: own profile', path: '/api/vovovo/profile' },
    { name: 'vovovo: deck', path: '/api/vovovo/deck?pref=ambos&intent=todos&km=100&city=todas' },
    { name: 'vovovo: deck, whole country', path: '/api/vovovo/deck?pref=ambos&intent=todos&km=500&city=todas' },
    { name: 'vovovo: filtered deck', path: '/api/vovovo/deck?pref=mulheres&intent=amizade&km=100&city=todas' },
    { name: 'vovovo: matches and likes', path: '/api/vovovo/interactions' },
  ];
};
