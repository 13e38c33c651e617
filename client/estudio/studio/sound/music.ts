import { must } from '../../../shell/dom/query';
import { avisar } from '../notice';
import { canalSom } from './mix';
import { SILENCE, startOscillator } from './synth';

/** Each chord is five MIDI notes, the bass first, and sounds for `duracao` seconds. */
const FAIXAS = {
  cinematografica: {
    nome: 'Cinematográfica',
    duracao: 6,
    acordes: [
      [48, 55, 60, 63, 67],
      [44, 51, 56, 59, 63],
      [41, 48, 53, 60, 64],
      [46, 53, 58, 61, 65],
    ],
  },
  lofi: {
    nome: 'Lo-fi calmo',
    duracao: 7,
    acordes: [
      [45, 52, 57, 60, 64],
      [41, 48, 53, 57, 60],
      [48, 55, 60, 64, 67],
      [43, 50, 55, 58, 62],
    ],
  },
  sonhando: {
    nome: 'Sonhando acordado',
    duracao: 8,
    acordes: [
      [50, 57, 61, 64, 69],
      [47, 54, 58, 61, 66],
      [43, 50, 54, 57, 62],
      [45, 52, 56, 59, 64],
    ],
  },
};

type Faixa = keyof typeof FAIXAS;

const [ATTACK_S, RELEASE_S] = [1.4, 1.5];
const [BASS_VOLUME, NOTE_VOLUME] = [0.09, 0.045];
/** So long after a chord is due it starts: its notes begin together. */
const CHORD_DELAY_S = 0.05;

interface Playing {
  ganho: GainNode;
  timer: number;
  /** Oscillators that have not ended yet. */
  nos: Set<OscillatorNode>;
}

/** The chosen track; it outlives a room. */
let musicaAtual: Faixa | null = null;
let playing: Playing | null = null;

/** Half of what the slider says: music lies below the voices. */
const volume = () => (must<HTMLInputElement>('#musicaVolume').valueAsNumber / 100) * 0.5;

/** Plays the chosen track into the programme, over and over, from its first chord. */
function tocarMusica() {
  if (!musicaAtual) return avisar('Escolha uma faixa primeiro.');
  const ganho = canalSom(volume());
  if (!ganho) return;
  const { duracao, acordes } = FAIXAS[musicaAtual];
  const nos = new Set<OscillatorNode>();
  let indice = 0;
  const agendarAcorde = () => {
    const acorde = acordes[indice++ % acordes.length] ?? [];
    for (const [i, note] of acorde.entries()) {
      const oscillator = playNote(ganho, note, i === 0, duracao);
      nos.add(oscillator);
      oscillator.onended = () => nos.delete(oscillator);
    }
  };
  agendarAcorde();
  playing = { ganho, nos, timer: window.setInterval(agendarAcorde, duracao * 1000) };
  desenharBotao();
}

function playNote(saida: GainNode, note: number, isBass: boolean, duration: number) {
  const start = saida.context.currentTime + CHORD_DELAY_S;
  const peak = isBass ? BASS_VOLUME : NOTE_VOLUME;
  const options: OscillatorOptions = { type: isBass ? 'sine' : 'triangle', frequency: 440 * 2 ** ((note - 69) / 12) };
  const { oscillator, volume } = startOscillator(saida, options, start, start + duration + 0.1);
  volume.setValueAtTime(SILENCE, start);
  volume.exponentialRampToValueAtTime(peak, start + ATTACK_S);
  volume.setValueAtTime(peak, start + duration - RELEASE_S);
  volume.exponentialRampToValueAtTime(SILENCE, start + duration);
  return oscillator;
}

/** Stops the music at once. */
export function pararMusica() {
  if (!playing) return;
  window.clearInterval(playing.timer);
  for (const oscillator of playing.nos) oscillator.stop();
  playing.ganho.disconnect();
  playing = null;
  desenharBotao();
}

function desenharBotao() {
  const label = playing ? 'Parar' : 'Tocar';
  Object.assign(must('#musicaPlay'), { ariaPressed: String(!!playing), title: label, ariaLabel: label });
}

function escolherFaixa(faixa: Faixa) {
  musicaAtual = faixa;
  must('#musicaTitulo').textContent = FAIXAS[faixa].nome;
  for (const button of trackButtons()) button.ariaPressed = String(button.dataset.faixa === faixa);
  if (!playing) return;
  pararMusica();
  tocarMusica();
}

const trackButtons = () => document.querySelectorAll<HTMLElement>('[data-faixa]');

export function wireMusic() {
  must('#musicaPlay').addEventListener('click', () => (playing ? pararMusica() : tocarMusica()));
  for (const button of trackButtons()) button.addEventListener('click', () => escolherFaixa(button.dataset.faixa as Faixa));
  must('#musicaVolume').addEventListener('input', () => {
    if (playing) playing.ganho.gain.value = volume();
  });
}
