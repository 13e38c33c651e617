import { joined } from '../../../../common/text';
import { cityOf } from '../../../shell/city';
import { changePicture } from '../../../shell/dom/pictures';
import { fmtTime } from '../../../shell/format';
import { element, html, put } from '../../../shell/html';
import { asOneWish, del, post, showError } from '../../../shell/request';
import { confirmarAcao, showSheet } from '../../../shell/sheet';
import { state } from '../../../shell/state';
import { gerarAvatar } from '../../../shell/ui/avatar';
import { icon } from '../../../shell/ui/icon';
import type { Story } from '../../records';
import { stories, thumbnailUrl } from '../state';
import { loadStories } from '../strip';
import { type CurrentStory, currentStory, el, viewer } from './dialog';
import { listenForGestures } from './gestures';
import { isPaused, setPaused, startProgress, stopProgress } from './progress';
import { drawReactions } from './reactions';

/** Opens the viewer at an item of a group. */
export function openStory(gi: number, ii = 0) {
  if (!stories.groups.length) return;
  Object.assign(stories, { gi, ii });
  if (!viewer.open) {
    document.body.append(viewer);
    showSheet(viewer);
    setPaused('tab', document.hidden);
  }
  renderStory();
}

const closeStory = () => viewer.close();

/** The next item, or the next person's first; after the last one the feed is there again. */
function nextStory() {
  const { gi, ii, groups } = stories;
  if (ii + 1 < (groups[gi]?.items.length ?? 0)) openStory(gi, ii + 1);
  else openStory(gi + 1);
}

/** The item before, or the last one of the person before; the very first starts over. */
function prevStory() {
  const { gi, ii, groups } = stories;
  if (ii > 0 || gi === 0) openStory(gi, Math.max(0, ii - 1));
  else openStory(gi - 1, (groups[gi - 1]?.items.length ?? 1) - 1);
}

function renderStory() {
  const current = currentStory();
  if (!current) return closeStory();
  const { item } = current;
  stories.seq++;
  stopProgress();
  drawHead(current);
  showMedia(item);
  setPauseButton(false);
  void drawReactions(current);
  stories.seen.add(item.id);
  if (state.user && !item.synthetic) post(`/api/stories/${item.id}/view`).catch(() => {}); // a lost view is not worth a message
  const next = stories.groups[stories.gi]?.items[stories.ii + 1] ?? stories.groups[stories.gi + 1]?.items[0];
  if (next) changePicture(new Image(), thumbnailUrl(next)); // preloaded
}

function drawHead({ group, item }: CurrentStory) {
  const { author_name, author_handle, author_picture, isMe, items } = group;
  put(
    el('sv-progress'),
    html`${items.map((_, i) => html`<span data-past="${i < stories.ii}">${i === stories.ii && html`<i id="sv-progress-bar"></i>`}</span>`)}`,
  );
  changePicture(el('sv-avatar'), author_picture || gerarAvatar(author_name));
  put(el('sv-author'), html`<bdi>${author_name}</bdi>${isMe && ' (você)'}`);
  el('sv-time').textContent = joined(author_handle && `@${author_handle}`, fmtTime(item.created_at), cityLabelOf(item));
  el('sv-delete').hidden = !isMe || item.synthetic;
  el('sv-caption').textContent = item.caption;
  el('sv-caption').hidden = !item.caption;
}

const cityLabelOf = ({ city }: Story) => (city === 'todas' ? 'todas as cidades' : (cityOf(city)?.name ?? city));

const PHOTO_MS = 5000;
const UNKNOWN_VIDEO_MS = 15_000;
const MAX_VIDEO_MS = 60_000;

/** Some videos state no duration. */
const durationMsOf = ({ duration }: HTMLVideoElement) =>
  Number.isFinite(duration) ? Math.min(duration * 1000, MAX_VIDEO_MS) : UNKNOWN_VIDEO_MS;

/** Shows the photo or the video, and starts its progress. */
function showMedia(item: Story) {
  const { seq } = stories;
  const ifCurrent = (work: () => unknown) => () => void (seq === stories.seq && work());
  const box = el('sv-media');
  box.style.setProperty('--behind', `url("${thumbnailUrl(item)}")`);
  if (item.media_type === 'video') {
    const video = element<HTMLVideoElement>(
      html`<video src="${item.media}" poster="${thumbnailUrl(item)}" autoplay playsinline controls></video>`,
    );
    video.muted = true;
    video.onloadedmetadata = ifCurrent(() => startProgress(durationMsOf(video), nextStory));
    video.onended = ifCurrent(nextStory);
    video.onpause = video.onwaiting = ifCurrent(() => stories.timer?.pause());
    video.onplaying = video.onerror = ifCurrent(() => !isPaused() && stories.timer?.play());
    video.onseeked = ifCurrent(() => {
      if (stories.timer) stories.timer.currentTime = video.currentTime * 1000;
    });
    box.replaceChildren(video);
    startProgress(UNKNOWN_VIDEO_MS, nextStory);
  } else {
    const photo = element<HTMLImageElement>(html`<img src="${item.media}" alt="${item.caption || 'Story'}">`);
    photo.onload = photo.onerror = ifCurrent(() => startProgress(PHOTO_MS, nextStory));
    box.replaceChildren(photo);
  }
}

function setPauseButton(on: boolean) {
  el('sv-pause').ariaPressed = String(on);
  put(el('sv-pause'), icon(on ? 'play' : 'pause'));
  setPaused('button', on);
}

async function deleteStory() {
  const current = currentStory();
  if (!current) return;
  const { group, item } = current;
  const confirmed = await confirmarAcao('Excluir story?', 'Excluir o story', {
    desc: 'Ele some do seu perfil e de quem já viu.',
    cancelar: 'Manter',
  });
  if (!confirmed) return;
  try {
    await asOneWish(el('sv-delete'), () => del(`/api/stories/${item.id}`));
  } catch (error) {
    return showError(error);
  }
  if (!viewer.open) return loadStories();
  const now = currentStory();
  group.items = group.items.filter((one) => one !== item);
  // The viewer may have moved on during the request, and then stays where it is.
  if (now?.group === group) stories.ii = now.item === item ? 0 : group.items.indexOf(now.item);
  if (now?.item === item) renderStory();
}

const taps: Record<string, () => unknown> = {
  'sv-close': closeStory,
  'sv-next': nextStory,
  'sv-prev': prevStory,
  'sv-pause': () => setPauseButton(el('sv-pause').ariaPressed !== 'true'),
  'sv-delete': deleteStory,
};
viewer.addEventListener('click', ({ target }) => taps[(target as Element).closest('button')?.id ?? '']?.());

const keys: Record<string, () => unknown> = { ArrowRight: nextStory, ArrowLeft: prevStory };
viewer.addEventListener('keydown', (event) => {
  if (!keys[event.key]) return;
  event.preventDefault(); // a focused video would seek
  keys[event.key]?.();
});

listenForGestures(viewer, {
  onHold: (down) => setPaused('pointer', down),
  onSwipe: (to) => (to === 'down' ? closeStory() : openStory(Math.max(0, stories.gi + (to === 'left' ? 1 : -1)))),
});

document.addEventListener('visibilitychange', () => viewer.open && setPaused('tab', document.hidden));

viewer.addEventListener('close', () => {
  stories.seq++;
  stopProgress();
  el('sv-media').replaceChildren();
  void loadStories(); // removes the rings of what was viewed
});
