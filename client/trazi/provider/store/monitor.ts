import type { Map as LeafletMap } from 'leaflet';
import { isPlace } from '../../../../common/geo';
import { must } from '../../../shell/dom/query';
import { html } from '../../../shell/html';
import { failureText, get, isAbort } from '../../../shell/request';
import type { CorridaNoMonitor } from '../../records';
import { drawCard } from '../card';
import { drawMarks, framePoints, type Mark, mapaEm } from '../map';
import { root } from './root';

const MAX_LISTED = 6;

const card = must('#par-monitor', root);
const frame = must('.operation > .map-frame', root);
let map: LeafletMap | null = null;
/** The rides that the map was framed for. Until they change, the person moves it. */
let framed = '';

/** Shows the rides under way in the store's city while somebody can see them: the first few as a list, all of them on the map. */
export async function carregarMonitor(signal: AbortSignal, isReleased: boolean) {
  if (document.hidden || !card.checkVisibility()) return;
  frame.hidden = !isReleased;
  if (!isReleased) return drawCard(card, failed('A operação ao vivo aparece aqui quando a central liberar seu cadastro.'));
  try {
    const { corridas } = await get<{ corridas: CorridaNoMonitor[] }>('/api/trazi/ops/rides', { signal });
    drawCard(card, listOf(corridas));
    drawMap(corridas);
  } catch (error) {
    if (!isAbort(error)) drawCard(card, failed(failureText(error)));
  }
}

const failed = (text: string) => html`<h2>Operação agora</h2><p class="meta">${text}</p>`;

const listOf = (rides: CorridaNoMonitor[]) => html`
  <div class="card-head"><h2>Operação agora</h2><span class="meta">${rides.length} em andamento</span></div>
  <ul>
    ${
      rides.length
        ? rides
            .slice(0, MAX_LISTED)
            .map(
              ({ code, status, driver }) =>
                html`<li><b>${code}</b> <span class="meta">${status} · ${driver?.name || 'sem motorista'}</span></li>`,
            )
        : html`<li class="meta">Nenhuma corrida em andamento.</li>`
    }
  </ul>`;

function drawMap(rides: CorridaNoMonitor[]) {
  map ??= mapaEm('par-map');
  if (!map) return;
  const marks = rides.flatMap(({ code, status, vehicle, currentLocation, origin }): Mark[] => {
    const at = isPlace(currentLocation) ? currentLocation : origin;
    return isPlace(at) ? [{ key: code, at, look: vehicle === 'Moto' ? 'moto' : 'carro', label: `${code} · ${status}` }] : [];
  });
  drawMarks(map, marks);
  const key = marks.map((mark) => mark.key).join();
  if (key === framed) return;
  framed = key;
  framePoints(
    map,
    marks.map(({ at }) => at),
  );
}
