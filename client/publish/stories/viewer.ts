import { fmtTime } from '../../../common/dates';
import { showSignInHint } from '../../shell/account/guest';
import { changePicture } from '../../shell/dom/pictures';
import { element, html, put } from '../../shell/html';
import { api, showError } from '../../shell/request';
import { confirmarAcao, showSheet } from '../../shell/sheet';
import { state } from '../../shell/state';
import { avisoRapido } from '../../shell/toast';
import { gerarAvatar } from '../../shell/ui/avatar';
import { icon } from '../../shell/ui/icon';
import type { Story } from '../records';
import { hold, isHeld, startProgress, stopProgress, waitUnder } from './clock';
import { followFinger } from './finger';
import { currentStory, part, type Shown, viewer } from './frame';
import { drawReactions } from './reactions';
import { stillOf, stories } from './state';
import { loadStories } from './strip';

/** Opens the viewer at an item of a group. */
export function openStory(gi: number, ii = 0) {
  if (!stories.groups.length) return;
  Object.assign(stories, { gi, ii });
  if (!viewer.open) {
    document.body.append(viewer);
    showSheet(viewer);
    hold('tab', document.hidden);
  }
  renderStory();
}

export const closeStory = () => viewer.close();

/** The next item, or the next person's first; after the last one the feed is there again. */
export function nextStory() {
  const { gi, ii, groups } = stories;
  if (ii + 1 < (groups[gi]?.items.length ?? 0)) openStory(gi, ii + 1);
  else openStory(gi + 1);
}

/** The item before, or the last one of the person before; the very first starts over. */
export function prevStory() {
  const { gi, ii, groups } = stories;
  if (ii > 0 || gi === 0) openStory(gi, Math.max(0, ii - 1));
  else openStory(gi - 1, (groups[gi - 1]?.items.length ?? 1) - 1);
}

function renderStory() {
  const shown = currentStory();
  if (!shown) return closeStory();
  const { item } = shown;
  stories.seq++;
  stopProgress();
  drawHead(shown);
  play(item);
  pause(false);
  void drawReactions(shown);
  stories.seen.add(item.id);
  if (state.user && !item.synthetic) api(`/api/stories/${item.id}/view`, { method: 'POST' }).catch(() => {}); // it is one of many
  const next = stories.groups[stories.gi]?.items[stories.ii + 1] ?? stories.groups[stories.gi + 1]?.items[0];
  if (next) changePicture(new Image(), stillOf(next)); // it is there when its turn comes
}

function drawHead({ group, item }: Shown) {
  const { author_name, author_picture, isMe, items } = group;
  put(
    part('sv-progress'),
    html`${items.map((_, i) => html`<span data-past="${i < stories.ii}">${i === stories.ii && html`<i id="sv-progress-bar"></i>`}</span>`)}`,
  );
  changePicture(part('sv-avatar'), author_picture || gerarAvatar(author_name));
  put(part('sv-author'), html`<bdi>${author_name}</bdi>${isMe && ' (você)'}`);
  part('sv-time').textContent = `${fmtTime(item.created_at)} · ${placeOf(item)}`;
  part('sv-delete').hidden = !isMe || item.synthetic;
  part('sv-caption').textContent = item.caption;
  part('sv-caption').hidden = !item.caption;
}

const placeOf = ({ city }: Story) =>
  city === 'todas' ? 'todas as cidades' : (state.cities.find(({ slug }) => slug === city)?.name ?? city);

const PHOTO_TIME = 5000;
const VIDEO_TIME = 15_000;
const LONGEST = 60_000;

/** Some videos don't say how long they are. */
const timeOf = ({ duration }: HTMLVideoElement) => (Number.isFinite(duration) ? Math.min(duration * 1000, LONGEST) : VIDEO_TIME);

/** Shows the photo or the video, and starts its time. */
function play(item: Story) {
  const mine = stories.seq;
  const ifShown = (work: () => unknown) => () => void (mine === stories.seq && work());
  const place = part('sv-media');
  place.style.setProperty('--behind', `url("${stillOf(item)}")`);
  if (item.media_type === 'video') {
    const video = element<HTMLVideoElement>(
      html`<video src="${item.media}" poster="${stillOf(item)}" autoplay playsinline controls></video>`,
    );
    video.muted = true;
    video.onloadedmetadata = ifShown(() => startProgress(timeOf(video), nextStory));
    video.onended = ifShown(nextStory);
    video.onpause = video.onwaiting = ifShown(() => stories.timer?.pause());
    video.onplaying = video.onerror = ifShown(() => !isHeld() && stories.timer?.play());
    video.onseeked = ifShown(() => {
      if (stories.timer) stories.timer.currentTime = video.currentTime * 1000;
    });
    place.replaceChildren(video);
    startProgress(VIDEO_TIME, nextStory);
  } else {
    const photo = element<HTMLImageElement>(html`<img src="${item.media}" alt="${item.caption || 'Story'}">`);
    photo.onload = photo.onerror = ifShown(() => startProgress(PHOTO_TIME, nextStory));
    place.replaceChildren(photo);
  }
}

function pause(on: boolean) {
  part('sv-pause').ariaPressed = String(on);
  put(part('sv-pause'), icon(on ? 'play' : 'pause'));
  hold('button', on);
}

async function deleteStory() {
  const shown = currentStory();
  if (!shown) return;
  const { group, item } = shown;
  const answer = confirmarAcao('Excluir story?', 'Excluir o story', {
    desc: 'Ele some do seu perfil e de quem já viu.',
    cancelar: 'Manter',
  });
  waitUnder();
  if (!(await answer)) return;
  try {
    const reply = await api<{ error?: string }>(`/api/stories/${item.id}`, { method: 'DELETE' });
    if (reply.unauthorized) return void showSignInHint().then(waitUnder);
    if (reply.error) return avisoRapido(reply.error);
  } catch (error) {
    return showError(error);
  }
  if (!viewer.open) return loadStories();
  const now = currentStory();
  group.items = group.items.filter((one) => one !== item);
  // Somebody may have gone on while the server answered, and stays where they are.
  if (now?.group === group) stories.ii = now.item === item ? 0 : group.items.indexOf(now.item);
  if (now?.item === item) renderStory();
}

const taps: Record<string, () => unknown> = {
  'sv-close': closeStory,
  'sv-next': nextStory,
  'sv-prev': prevStory,
  'sv-pause': () => pause(part('sv-pause').ariaPressed !== 'true'),
  'sv-delete': deleteStory,
};
viewer.addEventListener('click', ({ target }) => taps[(target as Element).closest('button')?.id ?? '']?.());

const keys: Record<string, () => unknown> = { ArrowRight: nextStory, ArrowLeft: prevStory };
viewer.addEventListener('keydown', (event) => {
  if (!keys[event.key]) return;
  event.preventDefault(); // a video would be wound
  keys[event.key]?.();
});

followFinger(viewer, {
  hold: (down) => hold('finger', down),
  swipe: (to) => (to === 'down' ? closeStory() : openStory(Math.max(0, stories.gi + (to === 'left' ? 1 : -1)))),
});

document.addEventListener('visibilitychange', () => viewer.open && hold('tab', document.hidden));

viewer.addEventListener('close', () => {
  stories.seq++;
  stopProgress();
  part('sv-media').replaceChildren();
  void loadStories(); // what was seen has no ring any more
});
