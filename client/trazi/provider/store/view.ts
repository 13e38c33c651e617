import { must } from '../../../shell/dom/query';
import { fillPanel } from '../frame';
import markup from './view.html';
import './store.css';

/** The section that stores and couriers share. Importing it fills it. */
export const view = must('#view-parceiro');

export const panel = fillPanel(
  view,
  'par',
  { title: 'Painel do parceiro', about: 'Pedidos, faturamento e monitoramento da operação' },
  markup,
);
panel.showChip('off', 'Cadastro');
