import { must } from '../../shell/dom/query';
import { html, type Markup } from '../../shell/html';
import { openSheet } from '../../shell/sheet';
import { avisoRapido } from '../../shell/toast';

const TOAST_MS = 2600;

export const toast = (text: string) => avisoRapido(text, TOAST_MS);

/**
 * Asks over the page: the text of its one field, "sim" where it has none, or null when it was dismissed. `body` brings the
 * field and two buttons, of which the confirming one has the value "sim" and comes first, for Enter. One sheet is open at a time.
 */
function folhaAdmin(title: string, body: Markup): Promise<string | null> {
  const sheet = openSheet(title, html`<form class="ask-text" method="dialog">${body}</form>`);
  const field = sheet.querySelector<HTMLInputElement>('.ask-text input');
  field?.focus();
  field?.select();
  return new Promise((resolve) =>
    sheet.addEventListener('close', () => resolve(sheet.returnValue === 'sim' ? (field?.value.trim() ?? 'sim') : null)),
  );
}

/**
 * Asks for one text; null when the sheet was dismissed. It may be empty, unless the attributes in `field` say otherwise: until it is as
 * they want it, the sheet stays.
 */
export const pedirValor = (title: string, value = '', desc = '', confirm = 'Confirmar', field = html`autocomplete="off"`) =>
  folhaAdmin(
    title,
    html`
      ${desc && html`<p class="meta">${desc}</p>`}
      <p class="field"><input value="${value}" maxlength="500" aria-label="${title}" ${field}></p>
      <div class="buttons"><button class="btn" value="sim">${confirm}</button><button class="btn quiet" value="" formnovalidate>Cancelar</button></div>`,
  );

export const confirmarAdmin = async (title: string, label: string, desc: string) =>
  (await folhaAdmin(
    title,
    html`<p class="meta">${desc}</p><div class="buttons"><button class="btn danger" value="sim">${label}</button><button class="btn quiet" value="">Voltar</button></div>`,
  )) !== null;

/** The record window: wide, and scrolling by itself. A sheet that is opened from it takes its place. */
export function modalAdmin(title: string, body: Markup) {
  const sheet = openSheet(title, html`<div class="record">${body}</div>`);
  sheet.id = 'adm-modal';
  return must('.record', sheet);
}
