import { dateTimeValue } from '../../../../common/dates';
import { HOUR_MS, WEEK_MS } from '../../../../common/time';
import { must } from '../../../shell/dom/query';
import { html } from '../../../shell/html';
import { serverNow } from '../../../shell/net/clock';
import { postOnce } from '../../../shell/net/post-once';
import { post } from '../../../shell/request';
import { reopenView } from '../../../shell/router';
import { avisoRapido } from '../../../shell/toast';
import { icon } from '../../../shell/ui/icon';
import type { Panel } from '.';
import { tkAgir, tkDialogo } from './dialog';

/** What happens rarely: taking the data along, repeating the event, and calling it off. */
export function showSettings(panel: Panel) {
  const box = panel.draw(html`
    <section><h3>Levar os dados</h3><p class="hint">Baixa a lista completa (nome, telefone, lote, status) em CSV, pronta para Excel ou Google Sheets.</p>
      <a class="btn quiet" href="${panel.path}/tickets/export" download>${icon('download')}Baixar CSV</a></section>
    <section><h3>Repetir o evento</h3><p class="hint">Cria uma cópia com os mesmos lotes e configurações do ingresso, em outra data.</p>
      <button type="button" class="btn quiet" data-do="clone">Clonar evento</button></section>
    <section><h3>Cancelar o evento</h3><p class="hint">Marca o evento como cancelado e invalida todos os ingressos ainda não usados. Não dá para desfazer.</p>
      <button type="button" class="btn danger quiet" data-do="cancel">Cancelar evento</button></section>`);
  for (const [name, action] of [
    ['clone', cloneEvent],
    ['cancel', cancelEvent],
  ] as const) {
    const button = must<HTMLButtonElement>(`[data-do=${name}]`, box);
    button.addEventListener('click', () => action(panel, button));
  }
}

async function cloneEvent({ path, close }: Panel) {
  const nextWeek = Math.floor((serverNow() + WEEK_MS) / HOUR_MS) * HOUR_MS;
  const isCloned = await tkDialogo({
    titulo: 'Clonar evento',
    dica: 'A nova data precisa ser no futuro. Os ingressos emitidos não são copiados.',
    campos: [{ name: 'startsAt', label: 'Nova data e hora', type: 'datetime-local', value: dateTimeValue(nextWeek) }],
    confirmar: 'Clonar',
    async agir(typed, button) {
      const startsAt = new Date(typed.startsAt ?? '').getTime();
      const clone = () => postOnce(`${path}/clone`, { startsAt });
      if (startsAt > serverNow()) return tkAgir(button, clone, 'Evento clonado. Ele já está na Zazur.', 'Erro ao clonar.');
      avisoRapido('Escolha uma data futura.');
      return false;
    },
  });
  if (!isCloned) return;
  close();
  await reopenView();
}

async function cancelEvent({ path, close }: Panel, button: HTMLButtonElement) {
  if (!window.confirm('Cancelar o evento e invalidar todos os ingressos não usados?')) return;
  let outcome = '';
  const cancel = async () => {
    const { already, cancelados } = await post<{ already: boolean; cancelados: number }>(`${path}/cancel`, {});
    outcome = already ? 'Este evento já estava cancelado.' : `Evento cancelado. ${cancelados || 0} ingresso(s) invalidado(s).`;
  };
  if (!(await tkAgir(button, cancel, () => outcome, 'Erro ao cancelar.'))) return;
  close();
  await reopenView();
}
