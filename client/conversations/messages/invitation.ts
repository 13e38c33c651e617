import { html } from '../../shell/html';
import { emptyBlock } from '../../shell/ui/list';

/** What a guest finds in place of conversations, and of one that a link names. */
export const guestInvitation = emptyBlock(html`
  <span aria-hidden="true">💬</span><h3>Entre para conversar</h3>
  <p class="meta">O Devu Vave é o mensageiro da Voralê: texto, voz, foto e documento — mídia só abre uma vez.</p>
  <a class="btn" href="/entrar">Entrar com minha conta</a>`);
