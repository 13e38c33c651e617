import { must } from '../../../shell/dom/query';
import { html } from '../../../shell/html';
import { get } from '../../../shell/request';
import { icon } from '../../../shell/ui/icon';
import type { TicketAnalytics } from '../records';
import type { Panel } from '.';

const hourFormat = new Intl.DateTimeFormat('pt-BR', { day: '2-digit', month: '2-digit', hour: '2-digit' });

/** How many came, when, and past whom. */
export async function showNumbers({ path, signal, draw, reload }: Panel) {
  const { analytics } = await get<{ analytics?: TicketAnalytics }>(`${path}/tickets/analytics`, { signal });
  const box = draw(html`
    ${analytics ? figures(analytics) : html`<p class="meta">Sem números ainda.</p>`}
    <button type="button" class="btn quiet wide" data-do="refresh">${icon('refresh-cw')}Atualizar</button>`);
  must('[data-do=refresh]', box).addEventListener('click', reload);
}

const figure = (value: string | number, label: string) => html`<p><b>${value}</b><span class="meta">${label}</span></p>`;

function figures({ por_hora, por_lote, por_operador, media_minutos, ...numbers }: TicketAnalytics) {
  const most = Math.max(1, ...por_hora.map(({ n }) => n));
  return html`
    <div class="figures">
      ${figure(numbers.entradas, 'entradas')}${figure(`${numbers.presenca_pct}%`, 'presença')}
      ${figure(numbers.emitidos, 'ingresso(s)')}${figure(numbers.no_show, 'lugar(es) sem entrada')}
    </div>
    <p class="hint">${numbers.lugares} lugar(es) vendidos · ${numbers.cancelados} cancelado(s) · ${numbers.reembolsados} reembolsado(s) · ${numbers.tentativas_duplicadas} tentativa(s) de entrar duas vezes${media_minutos !== undefined && ` · média de ${media_minutos} min entre emissão e entrada`}.</p>
    ${
      por_hora.length > 0 &&
      html`<h3>Entradas por hora</h3>
        <ul class="hours">
          ${por_hora.map(({ hora, n }) => {
            const label = `${hourFormat.format(new Date(hora)).replace(',', '')}h`;
            return html`<li><span>${label}</span><progress class="meter" max="100" value="${Math.round((n / most) * 100)}" aria-label="${label}"></progress><b>${n}</b></li>`;
          })}
        </ul>`
    }
    ${
      por_lote.length > 0 &&
      html`<h3>Por lote</h3>
        ${por_lote.map(
          ({ nome, emitidos, lugares, usados }) => html`
            <div class="row"><p class="grow"><b class="name"><bdi>${nome}</bdi></b><span class="meta">${emitidos} ingresso(s) · ${lugares ?? 0} lugar(es)</span></p><span>${usados ?? 0} entrada(s)</span></div>`,
        )}`
    }
    ${
      por_operador.length > 0 &&
      html`<h3>Por operador de portaria</h3>
        ${por_operador.map(({ name, n }) => html`<div class="row"><p class="grow"><b class="name"><bdi>${name}</bdi></b></p><span>${n} validações</span></div>`)}`
    }`;
}
