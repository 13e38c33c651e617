import { deviceStorage } from '../../shell/device/storage';
import { $, must } from '../../shell/dom/query';
import { element, put } from '../../shell/html';
import { showSheet } from '../../shell/sheet';
import { hubRow, hubSheet, reopenButton } from './markup';
import { initPracaMomento, offerTips } from './tips';
import './hub.css';

const COLLAPSED_KEY = 'vorale_praca_hub_recolhido';
const SHORTCUTS_COLLAPSED_KEY = 'vorale_atalhos_recolhido';

const row = must('#praca-destaque-hub');
const reopenBar = must('#praca-hub-reabrir-bar');
let sheet: HTMLDialogElement | undefined;
let tipsDrawn: Promise<unknown> | undefined;

/** Draws the doors to the rest of the network: as many as fit in one row above the feed, and all of them in a sheet. */
export function initPracaHub() {
  put(row, hubRow);
  put(reopenBar, reopenButton);
  row.addEventListener('click', openDoor);
  must('#btn-praca-hub-tudo').addEventListener('click', openHubSheet);
  initPracaHubToggle();
  void offerTips(reopenBar, async () => {
    openHubSheet();
    await tipsDrawn;
    must('#praca-momento').scrollIntoView({ block: 'center' });
  });
}

function initPracaHubToggle() {
  must('#btn-fechar-praca-hub').addEventListener('click', () => setCollapsed(true));
  must('#btn-reabrir-praca-hub').addEventListener('click', () => {
    setCollapsed(false);
    if (!row.checkVisibility()) openHubSheet(); // a guest has the welcome card in the row's place
  });
}

/** The mark on the root is also set before the first frame, which then leaves no room for a collapsed row. */
function setCollapsed(collapsed: boolean) {
  document.documentElement.toggleAttribute('data-hub-closed', collapsed);
  deviceStorage.set(COLLAPSED_KEY, collapsed ? '1' : '0');
  if (collapsed) deviceStorage.set(SHORTCUTS_COLLAPSED_KEY, '1');
  else deviceStorage.remove(SHORTCUTS_COLLAPSED_KEY);
  must('button', collapsed ? reopenBar : row).focus({ preventScroll: true });
}

function openHubSheet() {
  if (!sheet) {
    sheet = document.body.appendChild(element<HTMLDialogElement>(hubSheet));
    sheet.addEventListener('click', openDoor);
    tipsDrawn = initPracaMomento();
  }
  showSheet(sheet);
}

/** Two doors are buttons. People to follow stand beside the feed; without that column, Discover shows who is active. */
async function openDoor({ target }: Event) {
  const door = (target as Element).closest<HTMLElement>('[data-eco]')?.dataset.eco;
  if (!door) return;
  sheet?.close();
  const people = $('#aside-quem-seguir');
  if (door === 'pessoas' && people?.checkVisibility()) people.scrollIntoView({ behavior: 'smooth', block: 'center' });
  else (await import('../discover/open')).abrirDescubra(door === 'perto' ? 'perto' : 'acontecendo');
}
