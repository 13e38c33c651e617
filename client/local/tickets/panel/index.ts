import { must } from '../../../shell/dom/query';
import { html, type Markup, put } from '../../../shell/html';
import { latest } from '../../../shell/net/latest';
import { failureText } from '../../../shell/request';
import { openSheet } from '../../../shell/sheet';
import { retryBlock } from '../../../shell/ui/retry';
import { tabs } from '../../../shell/ui/tabs';
import type { Evento } from '../../records';
import { tkCopiar } from '../ticket';
import { showDoor } from './door';
import { showIssueForm } from './issue';
import { showTickets } from './list';
import { showNumbers } from './numbers';
import { showSettings } from './settings';
import { showStaff } from './staff';
import { showTiers } from './tiers';
import '../ticket.css';
import './panel.css';

/** What a tab gets to work with. */
export interface Panel {
  event: Pick<Evento, 'id' | 'title'>;
  /** The address that the event's calls begin with. */
  path: string;
  /** Ends with the tab. */
  signal: AbortSignal;
  /** Shows the tab's content and gives the box that holds it. Throws once another tab is open, so that a late reply draws nothing. */
  draw(content: Markup): HTMLElement;
  /** Loads the tab anew. */
  reload(): Promise<void>;
  close(): void;
}

const TABS: Record<string, [label: string, show: (panel: Panel) => unknown]> = {
  emitir: ['Emitir', showIssueForm],
  lista: ['Lista', showTickets],
  numeros: ['Números', showNumbers],
  lotes: ['Lotes', showTiers],
  equipe: ['Equipe', showStaff],
  porta: ['Portaria', showDoor],
  ajustes: ['Ajustes', showSettings],
};

/** Opens the sheet from which an organiser runs all that has to do with the tickets of an event. */
export function gerenciarIngressosEvento(event: Panel['event']) {
  const sheet = openSheet(
    `🎟️ ${event.title || 'Evento'}`,
    html`
      <div class="tabs strip" aria-label="Ingressos do evento">
        ${Object.entries(TABS).map(([id, [label]]) => html`<button type="button" data-tab="${id}" aria-controls="tk-aba">${label}</button>`)}
      </div>
      <div id="tk-aba"></div>`,
  );
  sheet.classList.add('ticket-panel');
  const box = must('#tk-aba', sheet);
  const open = new AbortController();
  const nextTab = latest();
  sheet.addEventListener('close', () => open.abort());

  async function openTab(id: string): Promise<void> {
    const signal = nextTab(open.signal);
    const panel: Panel = {
      event,
      path: `/api/events/${Number(event.id)}`,
      signal,
      draw(content) {
        signal.throwIfAborted();
        put(box, content);
        return box;
      },
      reload: () => openTab(id),
      close: () => sheet.close(),
    };
    put(box, html`<p class="loading">Carregando…</p>`);
    must(`[data-tab=${id}]`, sheet).scrollIntoView({ inline: 'center', block: 'nearest' });
    try {
      await TABS[id]?.[1](panel);
    } catch (error) {
      if (!signal.aborted) box.replaceChildren(retryBlock(failureText(error) || 'Não foi possível carregar.', panel.reload));
    }
  }

  sheet.addEventListener('click', ({ target }) => {
    const link = (target as Element).closest<HTMLElement>('[data-copia]')?.dataset.copia;
    if (link) void tkCopiar(link);
  });
  tabs(must('.tabs', sheet), openTab)('emitir');
  void openTab('emitir');
}
