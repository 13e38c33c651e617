import { must } from '../../../shell/dom/query';
import { html } from '../../../shell/html';
import { fillPanel } from '../frame';
import markup from './view.html';

/** The section of the driver's panel. Importing it fills it. */
export const view = must('#view-motorista');

export const panel = fillPanel(
  view,
  'mot',
  {
    title: 'Painel do motorista',
    about: 'Corridas, ganhos e localização ao vivo',
    dock: html`<div class="panel-dock" id="mot-dock" hidden><button class="btn wide" id="mot-online-btn">Ficar online</button></div>`,
  },
  markup,
);
