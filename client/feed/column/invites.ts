import { showSignInHint } from '../../shell/account/guest';
import { setStartCity, startCity } from '../../shell/boot/initial-city';
import { cidadeLabel, cityOf } from '../../shell/city';
import { must } from '../../shell/dom/query';
import { html, put } from '../../shell/html';
import { get, isUnauthorized, post, showError } from '../../shell/request';
import { state } from '../../shell/state';
import { shareOnWhatsApp } from '../../shell/ui/phone-links';
import { showLoadFailure } from '../failure';
import type { ConviteStats } from '../records';

/** Draws how many friends came, and who brings most. */
export async function initConvites() {
  const box = must('#convite-ranking');
  const { user } = state;
  const stats = user && (await get<ConviteStats>('/api/invites/stats').catch(() => null));
  if (user && !stats) return showLoadFailure(box, initConvites);
  const top = stats?.top ?? [];
  put(
    box,
    html`
      ${user && progress(stats?.accepted ?? 0, stats?.meta || 3)}
      <p class="meta">${
        top.length
          ? `Top convites: ${top
              .slice(0, 3)
              .map(({ name, n }) => `${name} (${n})`)
              .join(' · ')}`
          : 'Seja o primeiro a convidar amigos!'
      }</p>`,
  );
}

const progress = (accepted: number, meta: number) =>
  accepted >= meta
    ? html`<p class="name">🏅 Você é Embaixador da Cidade! (${accepted} amigos)</p>`
    : html`<p class="goal"><span>Meta 🏅 Embaixador</span><b>${accepted}/${meta}</b></p><progress class="meter" value="${accepted}" max="${meta}" aria-label="Amigos que entraram"></progress>`;

/** Writes the invitation and hands it to WhatsApp. */
export async function convidarNoWhatsApp() {
  if (!state.user) return showSignInHint();
  // Browsers open a window only during the tap; its address follows when it is known.
  const tab = window.open('', '_blank');
  if (tab) tab.opener = null;
  try {
    const { link } = await post<{ link?: string }>('/api/invites');
    const address = shareOnWhatsApp(invitation(link ?? location.origin));
    if (tab) tab.location.href = address;
    else location.href = address;
  } catch (error) {
    tab?.close();
    showError(error, 'Não foi possível gerar o convite agora.');
  }
}

function invitation(link: string) {
  const who = state.user?.name.trim().split(/\s+/)[0] || 'Alguém';
  if (state.city === 'todas') return `${who} te chamou para a Voralê. ${link}`;
  const address = `${link}${link.includes('?') ? '&' : '?'}city=${state.city}`;
  return `${who} te chamou para os recados de ${cidadeLabel(state.city)} na Voralê. ${address}`;
}

/** Keeps the city that the link of an invitation names for a guest, and lets the one who sent it know. Runs once the cities are known. */
export async function aceitarConviteDaUrl() {
  const query = new URLSearchParams(location.search);
  const city = query.get('city');
  if (city && cityOf(city) && !startCity()?.sub) setStartCity({ city });
  const code = query.get('invite');
  if (!code) return;
  await get(`/api/invites/accept?code=${encodeURIComponent(code)}`).catch((error) => {
    if (!isUnauthorized(error)) throw error; // for a guest the server keeps the code until the sign-up
  });
  const address = new URL(location.href);
  address.searchParams.delete('invite');
  history.replaceState(history.state, '', address);
}
