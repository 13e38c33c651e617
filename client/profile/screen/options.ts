import { announceHidden, mutePerson } from '../../shell/account/hidden';
import { asOneWish, post } from '../../shell/request';
import { reopenView } from '../../shell/router';
import { abrirSheetAcoes, confirmarAcao } from '../../shell/sheet';
import { avisoRapido } from '../../shell/toast';
import type { Profile } from '../records';

type Person = Profile['profile'];

/** Also for whoever has never published anything: they may write, call, comment and order all the same. */
export async function openPersonOptions(person: Person, button: HTMLElement) {
  const choice = await abrirSheetAcoes(person.name, [
    { id: 'mute', rotulo: 'Silenciar', desc: 'Os posts dessa pessoa somem do seu feed, e ela não fica sabendo' },
    { id: 'block', rotulo: 'Bloquear', desc: 'Vocês deixam de se ver em toda a Voralê', perigo: true },
  ]);
  await asOneWish(button, async () => {
    if (choice === 'mute') await mutePerson(person.sub);
    if (choice === 'block') await block(person);
  });
}

async function block({ sub, name }: Person) {
  const desc = 'Essa pessoa não vê mais seu perfil nem fala com você. Para desfazer, abra Configurações.';
  if (!(await confirmarAcao(`Bloquear ${name}?`, 'Bloquear pessoa', { desc }))) return;
  await post(`/api/users/${encodeURIComponent(sub)}/block`);
  announceHidden(sub);
  await reopenView();
  avisoRapido('Pessoa bloqueada.');
}
