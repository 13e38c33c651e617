import { addPeople, person, town } from '../demo/people';
import { createAccount } from './accounts';

export async function fillDemo() {
  await addPeople(town);
  // The network's own account opens like everybody's, so that a question to it can be answered.
  const { city, state, birthdate, password, created_at } = person('silvia');
  createAccount({
    name: 'Voralê',
    username: 'vorale',
    email: 'vorale@vorale.example',
    picture: '/favicon.svg',
    badge: 'azul',
    bio: 'A rede da sua cidade. Escreva pra gente quando precisar.',
    official: true,
    demo: true,
    city,
    state,
    birthdate,
    password,
    created_at,
  });
}
