import { $, must } from '../../shell/dom/query';
import { abrirBuscaVorale } from '../search';

const shownCards = () => [...document.querySelectorAll<HTMLElement>('[data-descubra]')].filter((card) => card.checkVisibility());

/** Brings a section of Discover into view, open: beside the feed or, where there is no room for it, in the search. */
export function abrirDescubra(id: string) {
  if (!shownCards().length) abrirBuscaVorale(true);
  const card = shownCards()[0];
  const section = card && $<HTMLDetailsElement>(`[data-secao="${id}"]`, card);
  if (!section) return;
  section.open = true;
  must('summary', section).focus({ preventScroll: true }); // on the search field a phone's keyboard would cover the section
  // To center it in the search, the page behind would have to scroll.
  section.scrollIntoView({ behavior: 'smooth', block: card.closest('#search-panel') ? 'nearest' : 'center' });
}
