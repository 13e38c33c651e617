import type { StoryGroup } from '../publish/records';
import { element, html } from '../shell/html';
import { showSheet } from '../shell/sheet';
import { state } from '../shell/state';
import { face } from '../shell/ui/avatar';
import { vovovoApp } from './state';
import './match.css';

/** Shows the match of two people who sent each other an arrow, with a button that opens their conversation. */
export function mostrarVovovoMatch(
  { author_sub, author_name, author_picture }: Pick<StoryGroup, 'author_sub' | 'author_name' | 'author_picture'>,
  match: { name?: string; picture?: string | null } = {},
) {
  const name = match.name || author_name;
  const overlay = element<HTMLDialogElement>(html`
    <dialog class="sheet" id="vovovo-match-overlay" aria-labelledby="vovovo-match-title">
      <form method="dialog">
        <p aria-hidden="true">💘 🏹 💘</p>
        <h2 class="warm" id="vovovo-match-title">Deu match!</h2>
        <p>Você e <b id="vovovo-match-name"><bdi>${name}</bdi></b> se flecharam — agora é chamar no Devu Vave.</p>
        <div class="couple" aria-hidden="true">
          <span class="avatar">${face(state.user?.name || 'Você', vovovoApp.photos[0]?.url || state.user?.picture, 96)}</span>
          <span>❤️</span>
          <span class="avatar">${face(name, match.picture || author_picture, 96)}</span>
        </div>
        <button class="btn wide" type="button" data-papo-sub="${author_sub}">💬 Chamar no Devu Vave</button>
        <button class="btn quiet wide">Continuar no Vovovo</button>
      </form>
    </dialog>`);
  document.body.append(overlay);
  overlay.addEventListener('close', () => window.setTimeout(() => overlay.remove(), 300)); // it slides away first
  showSheet(overlay);
}
