import { accounts, newSub } from '../accounts/accounts';
import { inviteOf, welcome } from '../feed/invites';
import { drivers } from '../trazi/drivers';
import { person } from './people';

/** What goes on in the cities besides what people write: who drives, and who brought whom. */
export function cityLife() {
  // The network's own account opens like everybody's, so that a question to it can be answered.
  accounts.add({
    ...person('silvia'),
    id: newSub(),
    name: 'Voralê',
    username: 'vorale',
    email: 'vorale@vorale.example',
    phone: '',
    picture: '/favicon.svg',
    bio: 'A rede da sua cidade. Escreva pra gente quando precisar.',
    permissions: null,
    official: true,
  });

  const { id, city } = person('zeca');
  drivers.add({ id, city });

  const friends = { socorro: ['rafael', 'luana', 'davi', 'zeca'], tita: ['renata', 'tiago', 'joao'], jurema: ['nina', 'igor', 'walmir'] };
  for (const [inviter, newcomers] of Object.entries(friends))
    for (const newcomer of newcomers) welcome(inviteOf(person(inviter).id), person(newcomer));
}
