import { $ } from '../../shell/dom/query';
import { element, html, put } from '../../shell/html';
import { CATALOGO_EFEITOS, CATEGORIAS } from './catalogue';
import type { VoraleLiveEngine } from './engine';
import './gallery.css';

/** Under the camera's picture: which effect, and how strong. */
export class VoraleEffectsUI {
  readonly rootEl = element(html`
    <div class="vle-gallery" data-theme="dark">
      <div class="tabs strip" role="tablist" aria-label="Categorias de efeitos">
        ${CATEGORIAS.map(({ id, nome }) => html`<button role="tab" data-cat="${id}">${nome}</button>`)}
      </div>
      <div class="effects strip" role="tabpanel"></div>
      <label class="intensity" hidden><span>Intensidade</span><input type="range" min="0" max="100"><output></output></label>
    </div>`);
  private readonly effects = $('.effects', this.rootEl) as HTMLElement;
  private readonly slider = $('input', this.rootEl) as HTMLInputElement;

  constructor(
    readonly engine: VoraleLiveEngine,
    container: HTMLElement,
  ) {
    this.rootEl.addEventListener('click', ({ target }) => {
      const { cat, eid } = (target as Element).closest('button')?.dataset ?? {};
      if (cat) this.showCategory(cat);
      if (eid) this.choose(eid);
    });
    this.rootEl.addEventListener('keydown', moveByArrows);
    this.slider.addEventListener('input', () => {
      engine.setIntensity(this.slider.valueAsNumber / 100);
      this.showIntensity();
    });
    this.showCategory('para-voce');
    container.append(this.rootEl);
  }

  private showCategory(cat: string) {
    for (const tab of this.rootEl.querySelectorAll<HTMLElement>('[data-cat]')) {
      tab.ariaSelected = String(tab.dataset.cat === cat);
      if (tab.dataset.cat === cat) this.effects.ariaLabel = tab.textContent;
    }
    const offered = CATALOGO_EFEITOS.filter((effect) => effect.cat === cat);
    put(
      this.effects,
      html`${offered.map(
        ({ id, nome, icone }) =>
          html`<button data-eid="${id}" title="${nome}"><i aria-hidden="true">${icone}</i><span class="cut">${nome}</span></button>`,
      )}`,
    );
    for (const [i, { preview }] of offered.entries()) ($('i', this.effects.children[i]) as HTMLElement).style.background = preview;
    this.effects.scrollLeft = 0;
    this.markEffect();
  }

  private markEffect() {
    for (const button of this.effects.querySelectorAll<HTMLElement>('button'))
      button.ariaPressed = String(button.dataset.eid === this.engine.activeEffectId);
  }

  private choose(id: string) {
    this.engine.setEffect(id);
    this.markEffect();
    ($('.intensity', this.rootEl) as HTMLElement).hidden = id === 'normal';
    this.showIntensity();
  }

  private showIntensity() {
    const percent = String(Math.round(this.engine.intensity * 100));
    this.slider.value = percent;
    ($('output', this.rootEl) as HTMLElement).textContent = `${percent}%`;
  }

  destroy() {
    this.rootEl.remove();
  }
}

function moveByArrows({ key, target }: KeyboardEvent) {
  const button = target as HTMLElement;
  if (button.localName !== 'button' || !/^Arrow(Left|Right)$/.test(key)) return;
  const next = (key === 'ArrowRight' ? button.nextElementSibling : button.previousElementSibling) as HTMLElement | null;
  next?.focus();
  if (next?.role === 'tab') next.click();
}
