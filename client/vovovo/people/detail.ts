import { vovovoIntentMeta } from '../../../common/dating';
import { inQuotes, joined } from '../../../common/text';
import { announceHidden } from '../../shell/account/hidden';
import { redraw } from '../../shell/dom/redraw';
import { html } from '../../shell/html';
import { post, showError } from '../../shell/request';
import { confirmarAcao, showSheet } from '../../shell/sheet';
import { avisoRapido } from '../../shell/toast';
import { withBusyButton } from '../../shell/ui/busy-button';
import { icon } from '../../shell/ui/icon';
import { atualizarBadgesVovovo } from '../frame';
import { acaoPerfilVovovo, type Kind } from '../like';
import { cityAndDistance, interestTags, nameAndAge, photoSteps, picturesOf, verifiedMark } from '../person';
import type { VovovoCard } from '../records';
import { draw, vovovoApp } from '../state';
import { el } from '../view';

const modal = el<HTMLDialogElement>('cd-detail-modal');

export function abrirDetalheVovovo(person: VovovoCard | undefined) {
  if (!person) return;
  Object.assign(vovovoApp, { detailCard: person, detailPhotoIdx: 0 });
  renderDetalheVovovo();
  if (!modal.open) showSheet(modal);
  modal.scrollTop = el('cd-detail-body').scrollTop = 0;
}

const fecharDetalheVovovo = () => modal.close();

modal.addEventListener('close', () => {
  vovovoApp.detailCard = null;
});

function renderDetalheVovovo() {
  const person = vovovoApp.detailCard;
  if (!person) return;
  redraw(el('cd-detail-photos'), photoFrame(person));
  redraw(el('cd-detail-body'), about(person));
  showPhoto();
}

/** All photos lie on each other, so that the next one is there when it is asked for. */
const photoFrame = (person: VovovoCard) => html`
  ${picturesOf(person).map((address) => html`<img src="${address}" alt="Foto de ${person.name}" data-person="${person.name}" sizes="(width < 48rem) 100vw, 480px">`)}
  ${photoSteps({ total: picturesOf(person).length, shown: 0 })}
  <button class="icon-btn" data-do="close" aria-label="Fechar">${icon('x')}</button>`;

function showPhoto() {
  const photos = modal.querySelectorAll('img');
  const shown = Math.min(Math.max(vovovoApp.detailPhotoIdx, 0), photos.length - 1);
  vovovoApp.detailPhotoIdx = shown;
  for (const [i, photo] of photos.entries()) photo.classList.toggle('later', i !== shown);
  for (const [i, bar] of modal.querySelectorAll('.bars > i').entries()) bar.classList.toggle('lit', i === shown);
}

function about(person: VovovoCard) {
  const { sub, online, work, tagline, bio, interests, curtidaPorMim, flechadaPorMim, matchComigo } = person;
  const intent = vovovoIntentMeta(person.intent);
  return html`
    <h2>${nameAndAge(person)}${verifiedMark(person)}</h2>
    ${online && html`<p class="now">Online agora</p>`}
    <p class="meta">📍 ${joined(cityAndDistance(person), work && `💼 ${work}`)}</p>
    ${intent && html`<p>${intent.emoji} Procura: <b>${intent.label}</b></p>`}
    ${tagline && html`<p class="motto">${inQuotes(tagline)}</p>`}
    ${bio && html`<p class="bio">${inQuotes(bio)}</p>`}
    ${interests.length > 0 && html`<h3>Interesses</h3>${interestTags(person)}`}
    <div class="buttons">
      <button class="btn quiet" data-do="curtida" aria-pressed="${curtidaPorMim}">❤ ${curtidaPorMim ? 'Curtido' : 'Curtir'}</button>
      <button class="btn quiet" data-do="flechada" aria-pressed="${flechadaPorMim}">🏹 ${flechadaPorMim ? 'Flechada ✓' : 'Flechada'}</button>
      ${
        matchComigo
          ? html`<button class="btn" data-papo-sub="${sub}">💬 Devu Vave</button>`
          : html`<button class="btn quiet" data-do="block" title="Bloquear esta pessoa">🚫 Bloquear</button>`
      }
    </div>
    ${matchComigo && html`<button class="link" data-do="block">Bloquear ou desfazer match</button>`}`;
}

const actions: Record<string, (person: VovovoCard, button: HTMLButtonElement) => unknown> = {
  close: fecharDetalheVovovo,
  curtida: (person, button) => react(person, 'curtida', button),
  flechada: (person, button) => react(person, 'flechada', button),
  block,
};

async function react(person: VovovoCard, kind: Kind, button: HTMLButtonElement) {
  await withBusyButton(button, () => acaoPerfilVovovo(person, kind));
  renderDetalheVovovo();
  drawBehind();
}

/** Draws what lies under the sheet, where the same people stand. */
const drawBehind = () => draw('descobrir', 'explorar', 'matches');

async function block({ sub, name }: VovovoCard) {
  const desc = 'Vocês não aparecerão mais um para o outro no Vovovo nem na Zazur.';
  if (!(await confirmarAcao(`Bloquear ${name}?`, 'Bloquear pessoa', { desc }))) return;
  try {
    await post(`/api/users/${encodeURIComponent(sub)}/block`);
  } catch (error) {
    return showError(error, 'Não foi possível bloquear agora.');
  }
  announceHidden(sub);
  const place = vovovoApp.cards.findIndex((one) => one.sub === sub);
  if (place >= 0) {
    vovovoApp.cards.splice(place, 1);
    vovovoApp.total--;
  }
  if (place >= 0 && place < vovovoApp.i) vovovoApp.i--;
  else if (place === vovovoApp.i) vovovoApp.photoIdx = 0;
  atualizarBadgesVovovo();
  fecharDetalheVovovo();
  drawBehind();
  avisoRapido('Pessoa bloqueada.');
}

modal.addEventListener('click', ({ target }) => {
  const button = (target as Element).closest<HTMLButtonElement>('[data-do], [data-photo-step]');
  const person = vovovoApp.detailCard;
  if (!button || !person) return;
  if (button.dataset.do) return void actions[button.dataset.do]?.(person, button);
  vovovoApp.detailPhotoIdx += Number(button.dataset.photoStep);
  showPhoto();
});
