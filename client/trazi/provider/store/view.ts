import { must } from '../../../shell/dom/query';
import { put } from '../../../shell/html';
import markup from './view.html';
import '../panels.css';
import './store.css';

/** The section that stores and couriers share. Importing it fills it. */
export const view = must('#view-parceiro');
view.classList.add('paper');
put(view, markup);

const chip = must('#par-chip', view);

export function showChip(tone: 'on' | 'warn' | 'off', text: string) {
  chip.className = `panel-chip ${tone}`;
  chip.textContent = text;
}
