import { must } from '../../../shell/dom/query';
import { html } from '../../../shell/html';
import { get } from '../../../shell/request';
import { icon } from '../../../shell/ui/icon';
import type { Door, DoorScan } from '../records';
import { tkCopiar, tkQuando } from '../ticket';
import type { Panel } from '.';

/** The link to the door's page, and what was read there last. */
export async function showDoor({ path, signal, draw, reload }: Panel) {
  const door = await get<Door>(`${path}/door`, { signal });
  const address = `${path}/door/scans?k=${encodeURIComponent(door.door_token)}`;
  const { scans } = await get<{ scans: DoorScan[] }>(address, { signal }).catch(() => ({ scans: [] }));
  const box = draw(html`
    <p class="hint">Abra este link no celular da portaria. Funciona sem internet: as leituras sobem depois, sem contar duas vezes.</p>
    <p><a class="link door-link" href="${door.url}" target="_blank">${door.url}</a></p>
    <div class="buttons answers">
      <button type="button" class="btn quiet" data-do="copy">${icon('copy')}Copiar link</button>
      <a class="btn" href="${door.url}" target="_blank">Abrir portaria</a>
    </div>
    <p class="hint">${door.rotating ? 'QR rotativo ligado (renova a cada 2 minutos).' : 'QR rotativo desligado.'}${door.photo && ' Foto no momento da leitura ligada.'}</p>
    <h3>Últimas leituras</h3>
    ${scans.length ? html`<ul>${scans.map(scanRow)}</ul>` : html`<p class="meta">Nenhuma leitura ainda.</p>`}
    <button type="button" class="btn quiet wide" data-do="refresh">${icon('refresh-cw')}Atualizar</button>`);
  must('[data-do=copy]', box).addEventListener('click', () => tkCopiar(door.url, 'Link da portaria copiado.'));
  must('[data-do=refresh]', box).addEventListener('click', reload);
}

const scanRow = ({ code, nome, resultado, operador, offline, quando, foto }: DoorScan) => html`
  <li class="row">
    ${foto && html`<img src="${foto}" alt="Foto da leitura" width="48" height="48" loading="lazy">`}
    <p class="grow">
      <b class="name"><span class="code">${code}</span>${nome && html` · <bdi>${nome}</bdi>`}</b>
      <span class="meta">${resultado}${operador && html` · <bdi>${operador}</bdi>`}${offline && ' · offline'}</span>
      <span class="meta">${tkQuando(quando, true)}</span>
    </p>
  </li>`;
