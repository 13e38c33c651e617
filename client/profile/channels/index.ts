import { must } from '../../shell/dom/query';
import { redraw } from '../../shell/dom/redraw';
import { html, put } from '../../shell/html';
import { get } from '../../shell/request';
import { state } from '../../shell/state';
import { retryBlock } from '../../shell/ui/retry';
import type { DistFonte, DistPost } from '../records';
import { initDistribuidor } from './actions';
import { distCardFonte, reviewCard } from './cards';

/** Fills the settings' card of partner channels, each time the settings open and after every change. */
export async function carregarDistribuidor(card: HTMLElement) {
  const reload = () => carregarDistribuidor(card);
  initDistribuidor(card, reload);
  const list = must('#dist-fontes', card);
  const review = must('#dist-revisao-wrap', card);
  await showBot(card);
  if (!state.user) {
    put(list, html`<p class="meta">Entre na Voralê para conectar seu canal.</p>`);
    review.hidden = true;
    return;
  }
  try {
    const { fontes } = await get<{ fontes: DistFonte[] }>('/api/distribuidor/sources');
    const none = 'Nenhum canal conectado ainda. Comece pelo campo acima: leva um minuto.';
    redraw(list, fontes.length ? html`${fontes.map(distCardFonte)}` : html`<p class="meta">${none}</p>`);
    const steps = must('#dist-passos', card);
    const code = steps.querySelector('.code')?.textContent;
    if (!fontes.some(({ verificacao }) => verificacao && verificacao === code)) steps.hidden = true; // confirmed since, or given up
    const { posts } = await get<{ posts: DistPost[] }>('/api/distribuidor/posts?status=pending_review');
    review.hidden = !posts.length;
    redraw(must('#dist-revisao', card), html`${posts.map(reviewCard)}`);
  } catch {
    list.replaceChildren(retryBlock('Seus canais não chegaram agora.', reload));
  }
}

async function showBot(card: HTMLElement) {
  const reply = await get<{ ativo: boolean; bot: string }>('/api/distribuidor/config').catch(() => null);
  const { ativo = false, bot = '' } = reply ?? {};
  must('#dist-bot-status', card).textContent = !reply
    ? 'Não deu para verificar a integração agora.'
    : !ativo
      ? 'A integração com o Telegram ainda não está configurada neste servidor.'
      : bot
        ? `@${bot} pronto para receber as publicações dos canais.`
        : 'Bot configurado e pronto para receber publicações.';
  must('#dist-bot-pill', card).hidden = !ativo;
  must<HTMLButtonElement>('#dist-conectar-btn', card).disabled = !ativo;
}
