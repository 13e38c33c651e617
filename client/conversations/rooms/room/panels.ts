import { openLayer } from '../../../shell/dom/layers';
import { must } from '../../../shell/dom/query';
import { tabs } from '../../../shell/ui/tabs';
import type { GrupoDetalhe } from '../records';
import { view } from './view';

type Panel = 'conversa' | 'voz' | 'encontros' | 'membros' | 'presentes' | 'admin';

const bar = must('#grupo-abas', view);
const tabOf = (panel: Panel) => must(`[data-tab="${panel}"]`, bar);
const selectTab = tabs<Panel>(bar, showPanel);

let shown: Panel = 'conversa';
let releaseLayer: (() => void) | undefined;

/** Shows the chat or another panel. Going back and Escape return to the chat. */
export function showPanel(panel: Panel) {
  if (shown === 'conversa' && panel !== 'conversa') releaseLayer = openLayer(() => showPanel('conversa'));
  if (shown !== 'conversa' && panel === 'conversa') releaseLayer?.();
  shown = panel;
  selectTab(panel);
}

/** Offers the panels that this viewer has in this room, and leaves one that they no longer have. */
export function drawTabs({ group, isMember, viewerCanModerate, pedidos }: GrupoDetalhe, voiceOn: boolean) {
  const isPrivate = group.tipo === 'privada';
  const offered: Record<Panel, boolean> = {
    conversa: true,
    voz: voiceOn,
    encontros: isPrivate,
    membros: isPrivate && isMember, // the server names them to members only
    presentes: !isPrivate,
    admin: isPrivate && viewerCanModerate,
  };
  for (const [panel, isOffered] of Object.entries(offered)) tabOf(panel as Panel).hidden = !isOffered;
  must('#grupo-pedidos-count', bar).textContent = pedidos.length ? String(pedidos.length) : '';
  showPanel(offered[shown] ? shown : 'conversa');
}

view.addEventListener('keydown', ({ key }) => {
  if (key !== 'Escape' || shown === 'conversa') return;
  showPanel('conversa');
  tabOf('conversa').focus();
});

// The strip above the messages leads to the voice room.
must('#grupo-voz-strip', view).addEventListener('click', ({ target }) => {
  if ((target as Element).closest('[data-open-voice]')) showPanel('voz');
});
