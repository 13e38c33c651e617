import { must } from '../../../shell/dom/query';
import { element, html, put } from '../../../shell/html';
import { icon } from '../../../shell/ui/icon';
import { fmtDur } from '../conversation/bubbles';

const BAR_COUNT = 34;

/** Plays a voice note in `box`, starting at once. Its <audio> is in the page, so `shell/device/playback` lets it take turns. */
export function playVoiceNote(box: HTMLElement, url: string) {
  const player = element(html`
    <div class="voice-note">
      <button class="icon-btn filled" aria-label="Tocar nota de voz">${icon('play')}</button>
      <span class="bars" aria-hidden="true">${Array.from({ length: BAR_COUNT }, () => html`<i></i>`)}</span>
      <span class="time">0:00</span>
      <small>Nota de voz · some ao fechar</small>
      <audio src="${url}"></audio>
    </div>`);
  box.replaceChildren(player);
  const audio = must<HTMLAudioElement>('audio', player);
  const button = must('button', player);
  const bars = [...player.querySelectorAll<HTMLElement>('.bars i')];
  for (const [i, bar] of bars.entries()) bar.style.height = `${22 + Math.round(58 * Math.abs(Math.sin(i * 1.7 + 0.6)))}%`;

  function drawProgress() {
    const played = audio.duration ? audio.currentTime / audio.duration : 0;
    must('.time', player).textContent = fmtDur(audio.currentTime * 1000);
    for (const [i, bar] of bars.entries()) bar.classList.toggle('played', played > 0 && i / BAR_COUNT <= played);
  }

  function drawButton() {
    put(button, icon(audio.paused ? 'play' : 'pause'));
    button.ariaPressed = String(!audio.paused);
  }

  const play = () => void audio.play().catch(() => {}); // autoplay may be refused: the button remains
  audio.addEventListener('timeupdate', drawProgress);
  audio.addEventListener('play', drawButton);
  audio.addEventListener('pause', drawButton);
  audio.addEventListener('ended', () => (audio.currentTime = 0));
  button.addEventListener('click', () => (audio.paused ? play() : audio.pause()));
  play();
}
