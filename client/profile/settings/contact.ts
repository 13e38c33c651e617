import { html, type Markup, put } from '../../shell/html';
import type { ProvidersReply } from '../../shell/records';
import { get } from '../../shell/request';
import { icon } from '../../shell/ui/icon';
import { retryBlock } from '../../shell/ui/retry';
import { part } from './view';

const mailRow = (label: string, address: string | undefined): Markup | false =>
  !!address &&
  html`
    <a class="row" href="mailto:${address}">
      ${icon('send')}<span class="grow"><span class="name">${label}</span><span class="meta">${address}</span></span>
    </a>`;

/** The addresses of this network, as its server's settings say. */
export async function loadContact(signal?: AbortSignal) {
  const box = part('cfg-contato');
  try {
    const { contato, sac } = await get<ProvidersReply>('/api/auth/providers', { signal });
    put(box, html`${mailRow('Suporte e sugestões', contato)}${mailRow('Reclamações e SAC', sac)}`);
  } catch {
    if (!signal?.aborted && !box.querySelector('a')) box.replaceChildren(retryBlock('Os endereços não chegaram agora.', loadContact));
  }
}
