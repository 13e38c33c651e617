import { must } from '../../dom/query';
import { html, put } from '../../html';
import type { ProvidersReply } from '../../records';
import { get } from '../../request';
import { returnToDoFormulario } from '../return';

/** The providers whose names and marks are built in. */
const PROVEDOR_UI = new Map([
  [
    'google',
    {
      nome: 'Google',
      mark: 'M12.48 10.92v3.28h7.84c-.24 1.84-.853 3.187-1.787 4.133-1.147 1.147-2.933 2.4-6.053 2.4-4.827 0-8.6-3.893-8.6-8.72s3.773-8.72 8.6-8.72c2.6 0 4.507 1.027 5.907 2.347l2.307-2.307C18.747 1.44 16.133 0 12.48 0 5.867 0 .307 5.387.307 12s5.56 12 12.173 12c3.573 0 6.267-1.173 8.373-3.36 2.16-2.16 2.84-5.213 2.84-7.667 0-.76-.053-1.467-.173-2.053H12.48z',
    },
  ],
  [
    'x',
    {
      nome: 'X',
      mark: 'M14.234 10.162 22.977 0h-2.072l-7.591 8.824L7.251 0H.258l9.168 13.343L.258 24H2.33l8.016-9.318L16.749 24h6.993zm-2.837 3.299-.929-1.329L3.076 1.56h3.182l5.965 8.532.929 1.329 7.754 11.09h-3.182z',
    },
  ],
  [
    'facebook',
    {
      nome: 'Facebook',
      mark: 'M9.1 23.69v-7.98H6.63v-3.67H9.1v-1.58c0-4.08 1.85-5.98 5.86-5.98.4 0 .95.04 1.47.1a8.68 8.68 0 0 1 1.14.2V8.1a8.6 8.6 0 0 0-1.39-.05c-1.9 0-2.73.9-2.73 2.69v1.3h3.92l-.67 3.67h-3.25v8.24A12 12 0 1 0 9.1 23.7z',
    },
  ],
  [
    'tiktok',
    {
      nome: 'TikTok',
      mark: 'M12.525.02c1.31-.02 2.61-.01 3.91-.02.08 1.53.63 3.09 1.75 4.17 1.12 1.11 2.7 1.62 4.24 1.79v4.03c-1.44-.05-2.89-.35-4.2-.97-.57-.26-1.1-.59-1.62-.93-.01 2.92.01 5.84-.02 8.75-.08 1.4-.54 2.79-1.35 3.94-1.31 1.92-3.58 3.17-5.91 3.21-1.43.08-2.86-.31-4.08-1.03-2.02-1.19-3.44-3.37-3.65-5.71-.02-.5-.03-1-.01-1.49.18-1.9 1.12-3.72 2.58-4.96 1.66-1.44 3.98-2.13 6.15-1.72.02 1.48-.04 2.96-.04 4.44-.99-.32-2.15-.23-3.02.37-.63.41-1.11 1.04-1.36 1.75-.21.51-.15 1.07-.14 1.61.24 1.64 1.82 3.02 3.5 2.87 1.12-.01 2.19-.66 2.77-1.61.19-.33.4-.67.41-1.06.1-1.79.06-3.57.07-5.36.01-4.03-.01-8.05.02-12.07z',
    },
  ],
  [
    'instagram',
    {
      nome: 'Instagram',
      mark: 'M7 0h10a7 7 0 0 1 7 7v10a7 7 0 0 1-7 7H7a7 7 0 0 1-7-7V7a7 7 0 0 1 7-7zm0 2.2A4.8 4.8 0 0 0 2.2 7v10A4.8 4.8 0 0 0 7 21.8h10a4.8 4.8 0 0 0 4.8-4.8V7A4.8 4.8 0 0 0 17 2.2zm5 3.6a6.2 6.2 0 1 1 0 12.4 6.2 6.2 0 0 1 0-12.4zM12 8a4 4 0 1 0 0 8 4 4 0 0 0 0-8zm6.4-3.9a1.45 1.45 0 1 1 0 2.9 1.45 1.45 0 0 1 0-2.9z',
    },
  ],
]);

export const providerMark = (id: string) => {
  const path = PROVEDOR_UI.get(id)?.mark;
  return path && html`<svg class="mark" viewBox="0 0 24 24" aria-hidden="true"><path d="${path}"/></svg>`;
};

/** Loads the sign-in providers and the contact addresses. A button is shown only when a real sign-in stands behind it. */
export async function drawProviders(page: HTMLElement) {
  const reply = await get<ProvidersReply>('/api/auth/providers').catch(() => null);
  if (!page.firstElementChild) return; // signed in meanwhile
  const { providers = [], brenmoor = false, contato, sac } = reply ?? {};
  const returnTo = encodeURIComponent(returnToDoFormulario());
  const google = providers.some(({ id }) => id === 'google');

  for (const link of page.querySelectorAll<HTMLAnchorElement>('[data-google]')) {
    link.hidden = !google && !brenmoor;
    link.href = `/auth/${google ? 'google/start' : 'brenmoor/signin'}?returnTo=${returnTo}`;
    put(link, google ? html`${providerMark('google')}${link.dataset.google}` : html`${link.dataset.brenmoor}`);
  }
  put(
    must('#signin-providers', page),
    html`${providers
      .filter(({ id }) => id !== 'google')
      .map(
        ({ id, nome, rotulo }) => html`
          <a class="btn quiet wide" data-provider="${id}" href="/auth/${encodeURIComponent(id)}/start?returnTo=${returnTo}">
            ${providerMark(id)}${rotulo || `Continuar com ${PROVEDOR_UI.get(id)?.nome ?? nome}`}
          </a>`,
      )}`,
  );

  const contact = must('#signin-contact', page);
  contact.hidden = !contato || !sac;
  for (const [i, link] of contact.querySelectorAll('a').entries()) {
    link.textContent = [contato, sac][i] ?? '';
    link.href = `mailto:${link.textContent}`;
  }
}
