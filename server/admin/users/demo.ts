import { DAY_MS } from '../../../common/time';
import { updateAccount } from '../../accounts/accounts';
import { addPeople, type Person } from '../../demo/people';

/** Two whom the staff have dealt with already. */
// biome-ignore format: a person is easier to read as three full lines
const dealtWith = {
  ofertaja: { name: 'Oferta Já', city: 'recife-pe', neighborhood: 'Centro', born: '1991-05-05', joined: 12,
    bio: 'Ingressos com desconto. Pagamento antes, entrega depois.',
    face: { skin: 3, hair: ['buzz', '#1f1512'], wears: ['tee', '#e2483d', '#b8352c'], backdrop: ['zigzag', '#f7c531', '#e0ab22'], mouth: 'grin' } },
  valdir: { name: 'Valdir Pacheco', city: 'olinda-pe', neighborhood: 'Carmo', born: '1956-02-17', gender: 'masculino', joined: 600,
    bio: 'Mudei para o interior. Obrigado por tudo, Olinda.',
    face: { skin: 5, hair: ['balding', '#b8b0a6'], wears: ['vneck', '#4f8a69', '#3f7257'], backdrop: ['leaves', '#dfe8c9', '#a9c08a', '#c3d3a3'], mouth: 'smile' } },
} satisfies Record<string, Person>;

export async function fillDemo() {
  const [suspended, archived] = await addPeople(dealtWith);
  if (suspended) updateAccount(suspended.id, { blocked: true, blocked_reason: 'Golpe: vendia ingressos que não existem' });
  if (archived) updateAccount(archived.id, { archived_at: Date.now() - 20 * DAY_MS });
}
