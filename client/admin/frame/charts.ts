import { html, type Value } from '../../shell/html';
import './charts.css';

/** One place on the axis, and what it says in words. */
export interface Column {
  values: number[];
  text: string;
}

/** The charts whose numbers somebody has unfolded: they stay so when the chart is drawn anew. */
const unfolded = new Set<string>();

const HEIGHT = 100;
const WIDTH = 10;

/** The height of a bar in percent: nothing for none, and else enough to be seen. */
const barHeight = (value: number, max: number, least: number) => (value > 0 ? Math.max(least, Math.round((value / max) * HEIGHT)) : 0);

/**
 * Bars side by side in each column, measured against `max`. Below them stand the numbers of the last column, or of the one that
 * is pointed at or touched; a list holds them all as text.
 */
export function chart(
  columns: Column[],
  { max, least, ends, label, legend = [] }: { max: number; least: number; ends: [Value, Value]; label: string; legend?: string[] },
) {
  const bars = ({ values }: Column, at: number) =>
    values.map((value, i) => {
      const width = (WIDTH - 2) / values.length;
      const height = barHeight(value, max, least);
      return html`<rect class="bar-${legend.length ? i : 1}" x="${at * WIDTH + 1 + i * width}" y="${HEIGHT - height}" width="${width}" height="${height}"/>`;
    });
  return html`
    <div class="chart">
      <svg viewBox="0 0 ${columns.length * WIDTH} ${HEIGHT}" preserveAspectRatio="none" role="img" aria-label="${label}">
        ${columns.map((column, at) => html`<rect class="column ${column === columns.at(-1) && 'chosen'}" data-chart-text="${column.text}" x="${at * WIDTH}" y="0" width="${WIDTH}" height="${HEIGHT}"><title>${column.text}</title></rect>${bars(column, at)}`)}
      </svg>
      <div class="ends meta"><span>${ends[0]}</span><span>${ends[1]}</span></div>
      ${legend.length > 0 && html`<div class="legend meta">${legend.map((name, i) => html`<span><svg viewBox="0 0 1 1" aria-hidden="true"><rect class="bar-${i}" width="1" height="1"/></svg>${name}</span>`)}</div>`}
      <output class="meta">${columns.at(-1)?.text}</output>
      <details data-numbers="${label}" ${unfolded.has(label) && html`open`}><summary class="meta">Ver os números</summary><ul class="meta">${columns.map(({ text }) => html`<li>${text}</li>`)}</ul></details>
    </div>`;
}

// It does not bubble.
document.addEventListener(
  'toggle',
  ({ target }) => {
    const { dataset, open } = target as HTMLDetailsElement;
    if (dataset.numbers) unfolded[open ? 'add' : 'delete'](dataset.numbers);
  },
  { capture: true },
);

// Hover text comes late, and not at all for a finger.
document.addEventListener('pointerover', ({ target }) => {
  const column = (target as Element).closest<SVGElement>('[data-chart-text]');
  const box = column?.closest('.chart');
  if (!column || !box) return;
  for (const other of box.querySelectorAll('.column')) other.classList.toggle('chosen', other === column);
  const output = box.querySelector('output');
  if (output) output.textContent = column.dataset.chartText ?? '';
});

/** A line of a ranked list: a name, its bar against the largest, and the count. */
export const rankedLine = (name: string, n: number, max: number, count: Value) =>
  html`<li><span class="name" title="${name}">${name}</span><span>${count}</span><progress class="meter" max="100" value="${Math.max(3, Math.round((n / max) * 100))}" aria-hidden="true"></progress></li>`;
