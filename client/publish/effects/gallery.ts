/*
 * Builds category tabs, a row of effect buttons and an intensity slider, and turns clicks and
 * drags into calls on an engine. The engine holds the active effect and the intensity, and the
 * pressed button and the slider's position are read back from it after a change. Switching
 * category replaces the buttons but leaves the effect alone, while choosing an effect also resets
 * the slider.
 */
import { must } from '../../shell/dom/query';
import { element, html, put } from '../../shell/html';
import { tabs } from '../../shell/ui/tabs';
import { CATALOGO_EFEITOS, CATEGORIAS } from './catalogue';
import type { VoraleLiveEngine } from './engine';
import './gallery.css';

/** The controls that choose an engine's effect and its intensity. */
export class VoraleEffectsUI {
  private readonly rowId = `vle-effects-${crypto.randomUUID()}`; // a page may hold two galleries
  readonly rootEl = element(html`
    <div class="vle-gallery" data-theme="dark">
      <div class="tabs strip" aria-label="Categorias de efeitos">
        ${CATEGORIAS.map(({ id, nome }) => html`<button data-tab="${id}" data-cat="${id}" aria-controls="${this.rowId}">${nome}</button>`)}
      </div>
      <div class="effects strip" id="${this.rowId}"></div>
      <label class="intensity" hidden><span>Intensidade</span><input type="range" min="0" max="100"><output></output></label>
    </div>`);
  private readonly effects = must('.effects', this.rootEl);
  private readonly slider = must<HTMLInputElement>('input', this.rootEl);

  constructor(
    readonly engine: VoraleLiveEngine,
    container: HTMLElement,
  ) {
    // One listener on the root keeps working when a category change replaces the buttons. Tab
    // buttons carry no `data-eid`, so a click on one chooses nothing here.
    this.rootEl.addEventListener('click', ({ target }) => {
      const { eid } = (target as Element).closest('button')?.dataset ?? {};
      if (eid) this.choose(eid);
    });
    this.effects.addEventListener('keydown', moveByArrows);
    this.slider.addEventListener('input', () => {
      engine.setIntensity(this.slider.valueAsNumber / 100);
      this.showIntensity();
    });
    const selectTab = tabs(must('.tabs', this.rootEl), (cat) => this.showCategory(cat));
    selectTab('para-voce');
    this.showCategory('para-voce');
    container.append(this.rootEl);
  }

  private showCategory(cat: string) {
    const offered = CATALOGO_EFEITOS.filter((effect) => effect.cat === cat);
    put(
      this.effects,
      html`${offered.map(
        ({ id, nome, icone }) =>
          html`<button data-eid="${id}" title="${nome}"><i aria-hidden="true">${icone}</i><span class="cut">${nome}</span></button>`,
      )}`,
    );
    // The buttons were made in the order of `offered`, so the same index pairs each icon with its
    // own background.
    for (const [i, { preview }] of offered.entries()) must('i', this.effects.children[i]).style.background = preview;
    this.effects.scrollLeft = 0;
    // Fresh buttons have no pressed state, so it has to be set again after each replacement.
    this.markEffect();
  }

  private markEffect() {
    for (const button of this.effects.querySelectorAll<HTMLElement>('button'))
      button.ariaPressed = String(button.dataset.eid === this.engine.activeEffectId);
  }

  private choose(id: string) {
    // This must come first: for an id in the catalogue it also resets the intensity, and the steps
    // below read the engine's new state.
    this.engine.setEffect(id);
    this.markEffect();
    must('.intensity', this.rootEl).hidden = id === 'normal';
    this.showIntensity();
  }

  private showIntensity() {
    const percent = String(Math.round(this.engine.intensity * 100));
    this.slider.value = percent;
    must('output', this.rootEl).textContent = `${percent}%`;
  }

  /**
   * Removes the controls only; the engine keeps running until its owner destroys it.
   */
  destroy() {
    this.rootEl.remove();
  }
}

function moveByArrows({ key, target }: KeyboardEvent) {
  const { nextElementSibling, previousElementSibling } = target as HTMLElement;
  // At either end the sibling is null, and other keys give undefined, so focus stays where it is.
  const next = { ArrowRight: nextElementSibling, ArrowLeft: previousElementSibling }[key];
  (next as HTMLElement | null | undefined)?.focus();
}
