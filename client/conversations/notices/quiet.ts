import { $ } from '../../shell/dom/query';
import { AVISOS, savePreferences } from './choices';
import type { Silencio } from './records';

/** A time of day in minutes after midnight, or null where there is none. */
export function hhmmParaMinutos(text: string) {
  const [, hour, minute] = /^(\d{1,2}):(\d\d)$/.exec(text) ?? [];
  return hour && minute && Number(hour) < 24 && Number(minute) < 60 ? Number(hour) * 60 + Number(minute) : null;
}

const twoDigits = (count: number) => String(count).padStart(2, '0');

export const minutosParaHHMM = (minutes: number | null) =>
  minutes === null ? '' : `${twoDigits(Math.floor(minutes / 60))}:${twoDigits(minutes % 60)}`;

const field = (name: 'inicio' | 'fim') => $<HTMLInputElement>(`#cfg-silencio-${name}`);

/** Shows the quiet hours in the settings. */
export function atualizarSilencioUI() {
  const [start, end, status] = [field('inicio'), field('fim'), $('#cfg-silencio-status')];
  if (!start || !end || !status) return;
  start.value = minutosParaHHMM(AVISOS.silencio_inicio);
  end.value = minutosParaHHMM(AVISOS.silencio_fim);
  status.textContent =
    start.value && end.value
      ? `Silencio das ${start.value} as ${end.value}. Avisos pausados nessa janela.`
      : 'Sem silencio. Avisos chegam a qualquer hora.';
}

/** Saves the hours that the person has filled in. */
export async function salvarSilencio() {
  const [silencio_inicio, silencio_fim] = [hhmmParaMinutos(field('inicio')?.value ?? ''), hhmmParaMinutos(field('fim')?.value ?? '')];
  if (silencio_inicio === null || silencio_fim === null) return alert('Preencha inicio e fim do silencio.');
  if (silencio_inicio === silencio_fim) return alert('Inicio e fim nao podem ser iguais.');
  await saveHours({ silencio_inicio, silencio_fim });
}

export const limparSilencio = () => saveHours({ silencio_inicio: null, silencio_fim: null });

async function saveHours(wanted: Silencio) {
  const before = { ...AVISOS };
  showHours(wanted);
  const reply = await savePreferences(wanted);
  showHours(reply ?? before);
}

function showHours({ silencio_inicio, silencio_fim }: Silencio) {
  Object.assign(AVISOS, { silencio_inicio, silencio_fim });
  atualizarSilencioUI();
}
