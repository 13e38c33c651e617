import { must } from '../../../shell/dom/query';
import { canalSom } from './mix';
import { bumbo, ruido, tom } from './synth';

const EFFECTS = {
  aplausos: (saida) => {
    for (let i = 0; i < 7; i++) ruido(saida, { dur: 0.5, pico: 0.16, atraso: i * 0.12 });
  },
  rebote: (saida) => {
    tom(saida, { tipo: 'triangle', freq: 620, dur: 0.16, pico: 0.22 });
    tom(saida, { tipo: 'triangle', freq: 930, dur: 0.2, pico: 0.16, atraso: 0.14 });
  },
  batida: (saida) => {
    for (const atraso of [0, 0.28, 0.56]) bumbo(saida, atraso);
  },
  rolo: (saida) => {
    ruido(saida, { dur: 0.9, pico: 0.12 });
    ruido(saida, { dur: 0.5, pico: 0.2, atraso: 0.65 });
  },
  gongo: (saida) => {
    tom(saida, { freq: 110, dur: 3, pico: 0.28 });
    tom(saida, { freq: 165, dur: 2.4, pico: 0.16, atraso: 0.02 });
    tom(saida, { freq: 220, dur: 1.6, pico: 0.08, atraso: 0.01 });
  },
  sino: (saida) => {
    tom(saida, { freq: 880, dur: 1.4, pico: 0.2 });
    tom(saida, { freq: 1320, dur: 1, pico: 0.1 });
  },
} satisfies Record<string, (saida: GainNode) => void>;

/** Plays an effect into the programme. */
function tocarSom(id: string) {
  const channel = Object.hasOwn(EFFECTS, id) && canalSom(must<HTMLInputElement>('#somVolume').valueAsNumber / 100);
  if (channel) EFFECTS[id as keyof typeof EFFECTS](channel);
}

export function wireEffects() {
  for (const button of document.querySelectorAll<HTMLElement>('[data-som]'))
    button.addEventListener('click', () => tocarSom(button.dataset.som ?? ''));
}
