import { linkEntrar } from '../../shell/account/return';
import { $, must } from '../../shell/dom/query';
import { element, html, type Markup, put } from '../../shell/html';
import { isUnauthorized, refusalText } from '../../shell/request';
import { withBusyButton } from '../../shell/ui/busy-button';
import { icon } from '../../shell/ui/icon';
import { retryBlock } from '../../shell/ui/retry';
import { tabs } from '../../shell/ui/tabs';
import { tocarAlertaServico } from './alert';
import { abrirPapoVorale } from './talk';
import './panels.css';

interface Head {
  title: string;
  about: string;
  /** The button for what somebody does first. */
  dock?: Markup;
}

/**
 * Fills the view of a panel: a head with the ways out and a chip that says whether somebody is at work, and below it one of
 * three: that it loads or could not, the form for whoever is not registered yet, or the work. Their ids begin with `prefix`.
 */
export function fillPanel(view: HTMLElement, prefix: 'mot' | 'par', { title, about, dock }: Head, markup: Markup) {
  view.classList.add('paper');
  put(
    view,
    html`
      <header class="panel-top">
        <a class="icon-btn" href="/trazi" aria-label="Voltar ao Trazi" title="Voltar ao Trazi">${icon('arrow-left')}</a>
        <div class="grow"><h1>${title}</h1><p class="meta only-desk">${about}</p></div>
        <span class="panel-chip" id="${prefix}-chip" role="status" hidden></span>
        <a class="icon-btn" href="/" aria-label="Rede social" title="Rede social">${icon('house')}</a>
        ${dock}
      </header>
      <div id="${prefix}-loading" role="status"></div>
      ${markup}`,
  );
  const [chip, loading, signUp, work] = [
    must(`#${prefix}-chip`, view),
    must(`#${prefix}-loading`, view),
    must(`#${prefix}-cadastro`, view),
    must(`#${prefix}-painel`, view),
  ];

  function show(part: HTMLElement) {
    for (const one of [loading, signUp, work]) one.hidden = one !== part;
  }

  view.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest<HTMLButtonElement>('button[data-central]');
    if (button) void withBusyButton(button, abrirPapoVorale);
  });

  return {
    work,
    showWork: () => show(work),
    showSignUp: () => show(signUp),
    showLoading() {
      loading.className = 'loading';
      loading.textContent = 'Carregando painel…';
      show(loading);
    },
    /** In place of the work: whoever is signed out gets no more of it, so nothing may look as if they were at work. */
    showFailure(error: unknown, retry: () => unknown) {
      const isNews = work.hidden === false;
      const block = retryBlock(refusalText(error, 'Não foi possível carregar o painel.'), retry);
      if (isUnauthorized(error)) must('button', block).replaceWith(element(html`<a class="btn" href="${linkEntrar()}">Entrar</a>`));
      loading.replaceChildren(block);
      chip.hidden = true;
      show(loading);
      if (isNews) void tocarAlertaServico(); // they may hear it, and look elsewhere
    },
    showChip(tone: 'on' | 'warn' | 'off', text: string) {
      chip.className = `panel-chip ${tone}`;
      if (chip.textContent !== text) chip.textContent = text; // it is announced when it changes
      chip.hidden = false;
    },
    hideChip() {
      chip.hidden = true;
    },
  };
}

/**
 * The tabs of a panel: on a phone one part of it is on screen, on a wide window all of them. Gives what opens a part; whoever is
 * `returning` finds the one that they left. `onShown` is for what is loaded only while it is on screen.
 */
export function partTabs(view: HTMLElement, root: ParentNode, onShown = () => {}) {
  const showPart = (part: string) => {
    view.dataset.part = part;
    onShown();
  };
  const selectTab = tabs<string>(must('.tabs', root), showPart);
  return (part: string, returning = false) => {
    if (returning && $(`.tabs [data-tab="${view.dataset.part}"]`, root)) return;
    selectTab(part);
    showPart(part);
  };
}

/** How much new work a tab holds: whoever hears it ring while they look at another one sees where. */
export function showCount(tabCount: HTMLElement, count: number) {
  tabCount.textContent = String(count);
  tabCount.hidden = !count;
}

/** Opens the conversation with the central, like every button with `data-central`. */
export const centralButton = html`<button type="button" class="btn quiet wide" data-central>💬 Falar com a Voralê no Devu Vave</button>`;

/** In place of the rides or deliveries of somebody whom the central has not let in yet. */
export const waitForRelease = (what: string) => html`
  <div class="waiting">
    <p>${what} aparecem aqui assim que a central liberar seu cadastro.</p>
    <button type="button" class="btn quiet" data-central>Falar com a Voralê no Devu Vave</button>
  </div>`;
