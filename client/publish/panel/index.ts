import { $, urlBandeira } from '../../shell/helpers';
import { element, html, type Markup, put } from '../../shell/html';
import { icon } from '../../shell/icon';
import { BANDEIRAS_PRACA, EMOJIS_PRACA } from './art';
import './panel.css';

type Aba = 'emoji' | 'praca' | 'minhas';

interface Opener {
  /** The tab to open. */
  aba?: Aba;
  /** For a field that takes no stickers. */
  apenasEmoji?: boolean;
  onEmoji?(emoji: string): unknown;
  onFigurinha?(key: string): unknown;
}

const midiaEstado: { ancora?: HTMLElement; opener: Opener } = { opener: {} };

/** Made for the first button that opens it. It stays outside the form of that button, which is drawn anew with every comment. */
let midiaPainel: HTMLElement | undefined;

/** Opens the panel of emoji, flags and stickers at a button. */
export function abrirMidiaPop(button: HTMLElement, opener: Opener) {
  midiaPainel ??= criarPainel();
  Object.assign(midiaEstado, { ancora: button, opener });
  for (const tab of midiaPainel.querySelectorAll<HTMLElement>('[data-aba]:not([data-aba="emoji"])')) tab.hidden = !!opener.apenasEmoji;
  // Whatever lies outside an open dialog cannot be tapped.
  (button.closest('dialog') ?? document.body).append(midiaPainel);
  midiaPainel.showPopover({ source: button });
  mostrarAbaMidia((!opener.apenasEmoji && opener.aba) || 'emoji');
  posicionarMidiaPop();
  $('[aria-selected="true"]', midiaPainel)?.focus();
}

export function fecharMidiaPainel() {
  midiaPainel?.hidePopover();
}

/** Puts a text where a field's caret is, in place of what is selected there. */
export function inserirNoCampo(field: HTMLTextAreaElement | HTMLInputElement | null, text: string) {
  field?.focus();
  // Unlike `setRangeText` this counts as typing: it can be undone, keeps to the field's longest text, and drafts hear of it.
  if (field) document.execCommand('insertText', false, text);
}

/** Where a sticker is: one of the town's open set, or a picture that somebody made. */
export function urlFigurinha(key: string | null | undefined) {
  const path = (key ?? '').split('/').map(encodeURIComponent).join('/');
  return (path.startsWith('praca/') ? '/stickers/' : '/media/') + path;
}

const tab = (aba: Aba, name: string) => html`<button role="tab" data-aba="${aba}">${name}</button>`;

function criarPainel() {
  const panel = element(html`
    <div class="media-pop" id="media-pop" popover>
      <header>
        <div class="tabs" role="tablist" aria-label="Emojis e figurinhas">
          ${tab('emoji', 'Emojis')}${tab('praca', 'Figurinhas')}${tab('minhas', 'Minhas')}
        </div>
        <button class="icon-btn" popovertarget="media-pop" aria-label="Fechar">${icon('x')}</button>
      </header>
      <div class="body" role="tabpanel"></div>
    </div>`);
  panel.addEventListener('click', ({ target }) => {
    const { aba, emoji } = (target as Element).closest('button')?.dataset ?? {};
    if (aba) mostrarAbaMidia(aba as Aba);
    if (emoji) {
      midiaEstado.opener.onEmoji?.(emoji);
      fecharMidiaPainel();
    }
  });
  panel.addEventListener('keydown', moveByArrows);
  addEventListener('resize', posicionarMidiaPop); // a phone's keyboard comes and goes
  return panel;
}

/** Above the button, or below it where there is no room, and whole on the screen. */
function posicionarMidiaPop() {
  if (!midiaPainel || !midiaEstado.ancora?.isConnected) return;
  const { right, top, bottom } = midiaEstado.ancora.getBoundingClientRect();
  const { offsetWidth: width, offsetHeight: height } = midiaPainel;
  const { clientWidth, clientHeight } = document.documentElement;
  const left = Math.min(Math.max(8, right - width), Math.max(8, clientWidth - width - 8));
  const above = top - height - 8;
  const place = Math.max(8, Math.min(above < 8 ? bottom + 8 : above, clientHeight - height - 8));
  Object.assign(midiaPainel.style, { left: `${Math.round(left)}px`, top: `${Math.round(place)}px` });
}

const abas: Record<Aba, () => Markup> = {
  emoji: () => html`
    <p class="hint">Toque para inserir no texto.</p>
    <h3>Emojis</h3>
    <div class="signs">${EMOJIS_PRACA.map((emoji) => html`<button data-emoji="${emoji}">${emoji}</button>`)}</div>
    <h3>Bandeiras</h3>
    <div class="signs">${Object.entries(BANDEIRAS_PRACA).map(
      ([flag, name]) =>
        html`<button data-emoji="${flag}" title="${name}" aria-label="${name}"><img src="${urlBandeira(flag)}" alt="${name}" width="28" height="28" loading="lazy" decoding="async"></button>`,
    )}</div>`,
  praca: () => html``,
  minhas: () => html``,
};

export function mostrarAbaMidia(aba: Aba) {
  if (!midiaPainel) return;
  for (const tab of midiaPainel.querySelectorAll<HTMLElement>('[data-aba]')) tab.ariaSelected = String(tab.dataset.aba === aba);
  const body = $('.body', midiaPainel) as HTMLElement;
  put(body, abas[aba]());
  body.scrollTop = 0;
}

/** Moves the focus to the next button in the direction of an arrow key. */
function moveByArrows(event: KeyboardEvent) {
  const back = event.key === 'ArrowLeft' || event.key === 'ArrowUp';
  if (!midiaPainel || !(back || event.key === 'ArrowRight' || event.key === 'ArrowDown')) return;
  event.preventDefault();
  const buttons = [...midiaPainel.querySelectorAll<HTMLElement>('button:not([hidden])')];
  if (back) buttons.reverse();
  const here = document.activeElement as HTMLElement;
  const after = buttons.slice(buttons.indexOf(here) + 1);
  const { left, top, width } = here.getBoundingClientRect();
  const inColumn = (button: HTMLElement) => {
    const other = button.getBoundingClientRect();
    return Math.abs(other.top - top) > 1 && Math.abs(other.left - left) < width / 2;
  };
  (/Up|Down/.test(event.key) ? after.find(inColumn) : after[0])?.focus();
}
