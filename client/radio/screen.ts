import { must } from '../shell/dom/query';
import { put } from '../shell/html';
import view from './view.html';

let wired = false;

/** Puts the screen into its view and wires its controls; once for each page. */
export function ligarInterface() {
  if (wired) return;
  wired = true;
  put(must('#view-radio'), view);
}
