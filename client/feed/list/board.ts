import type { PostKind } from '../../../common/posts';
import { must } from '../../shell/dom/query';
import { html, put } from '../../shell/html';
import { navigateTo } from '../../shell/router';
import { state } from '../../shell/state';
import { tabs } from '../../shell/ui/tabs';
import { loadFeed } from '.';

type Scope = typeof state.feedScope;
/** The feed's word for it, and what people read. */
type Filter = [value: string, name: string];

const FILTERS: Filter[] = [
  ['', 'Tudo'],
  ['social', 'Conversas'],
  ['flash', 'Vídeos'],
  ['feira', 'Feira'],
  ['trazi', 'Trazi & Delivery'],
  ['eventos', 'Eventos'],
];

/** The filters that show one kind of posts, in their order; null for a kind without one. */
const KIND_FILTERS: Record<Exclude<PostKind, 'post'>, Filter | null> = {
  pergunta: ['pergunta', 'Perguntas'],
  procura: ['procura', 'Procura-se'],
  indicacao: ['indicacao', 'Indicações'],
  alerta: ['alerta', 'Alertas'],
  achados: ['achados', 'Achados'],
  humor: ['humor', 'Humor'],
  noticia: ['noticia', 'Notícias'],
  descoberta: ['descobrir', 'Descobrir'],
  educativo: ['aprender', 'Aprender'],
  curiosidade: null,
  publicidade: null,
};

let selectScope: (scope: Scope) => void;

/** Lets people choose whose posts they read. */
export function initPlazaTabs() {
  const load = (scope: Scope) => {
    state.feedScope = scope;
    return loadFeed(true);
  };
  selectScope = tabs(must('#plaza-tabs'), load);
  selectScope(state.feedScope);
  must('#feed').addEventListener('click', ({ target }) => {
    if ((target as Element).closest('[data-explore]')) must('#plaza-tabs [data-tab="todas"]').click();
  });
}

/** Lets people choose which kind of posts they read. */
export function initMuralDaCidade() {
  const filters = [...FILTERS, ...Object.values(KIND_FILTERS).filter((filter) => filter !== null)];
  put(
    must('#board-tabs'),
    html`${filters.map(([value, name]) => html`<button class="chip" data-board="${value}" aria-pressed="${value === state.boardKind}">${name}</button>`)}`,
  );
  must('#board-tabs').addEventListener('click', ({ target }) => {
    const chip = (target as Element).closest<HTMLElement>('[data-board]');
    if (!chip) return;
    must('#board-sheet').hidePopover();
    setBoardKind(chip.dataset.board ?? '');
    void loadFeed(true, 'Carregando o mural…');
  });
}

/** Shows the feed with nothing but one kind of posts, from everybody. */
export async function irParaMural(kind: string) {
  state.feedScope = 'todas';
  selectScope('todas');
  setBoardKind(kind);
  await navigateTo('/'); // which loads what the list does not show yet
}

/** Marks the filter in its sheet, and names it on the button that opens the sheet. */
function setBoardKind(kind: string) {
  state.boardKind = kind;
  const button = must('#btn-board');
  button.classList.toggle('chosen', !!kind);
  for (const chip of must('#board-tabs').querySelectorAll<HTMLElement>('[data-board]')) {
    const chosen = chip.dataset.board === kind;
    chip.ariaPressed = String(chosen);
    if (chosen) must('#board-current').textContent = chip.textContent;
  }
}
