import { html, type Markup, type Value } from '../../shell/html';
import { thousands } from './format';

/** Numbers at a glance: what each counts, how many, and what else there is to say about it. */
export const figures = (list: [label: string, value: Value, hint: Value][]) =>
  html`<dl class="figures" tabindex="0">${list.map(([label, value, hint]) => html`<div><dt>${label}</dt><dd><b>${value}</b> <span class="meta">${hint}</span></dd></div>`)}</dl>`;

/** A number, a date, an amount: what may not break in the middle. */
const isShort = (cell: Value) => typeof cell !== 'object' && String(cell).length <= 18;

const hasFewNumbers = (columns: string[], rows: Value[][]) => columns.length <= 4 && rows.every((cells) => cells.slice(1).every(isShort));

/** A table, of which each row is a card where the columns have no room. A slim one stays a table everywhere. */
export function table(columns: string[], rows: Value[][], isSlim = hasFewNumbers(columns, rows)) {
  const cell = (value: Value, at: number) => html`<td data-label="${columns[at]}" class="${isShort(value) ? 'short' : ''}">${value}</td>`;
  return html`
    <div class="table-room">
      <table class="data ${isSlim && 'slim'}">
        <thead><tr>${columns.map((column) => html`<th scope="col">${column}</th>`)}</tr></thead>
        <tbody>${rows.map((cells) => html`<tr>${cells.map(cell)}</tr>`)}</tbody>
      </table>
    </div>`;
}

export type Tone = '' | 'good' | 'bad' | 'warn' | 'info';

/** A state in a word or two. */
export const mark = (text: Value, tone: Tone = '') => html`<span class="mark ${tone}">${text}</span>`;

/** Somebody whom the staff decide about: of two people with one name, the handle says who it is. */
export const personName = (name: Value, username?: string | null) =>
  html`<bdi>${name}</bdi>${username && html` <span class="meta">@${username}</span>`}`;

/** What stands where a list is empty. */
export const nothing = (text: string) => html`<p class="meta nothing">${text}</p>`;

/** What stands above a list that does not hold all that there is. */
export const firstOf = (shown: number, total: number, what: string) =>
  shown < total && html`<p class="meta">Os primeiros ${shown} de ${thousands(total)} ${what}.</p>`;

/** A headed part of a panel, with a small note beside its title. */
export const block = (title: string, note: Value, content: Markup) =>
  html`<section class="card"><div class="card-head"><h3>${title}</h3>${note && html`<span class="meta">${note}</span>`}</div>${content}</section>`;
