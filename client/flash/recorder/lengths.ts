import { carregarSelo, limiteDeClipe } from '../../shell/device/video';
import { fmtDuracao } from '../../shell/format';
import { avisoRapido } from '../../shell/toast';
import { panel } from './panel';

/** The length that is chosen at first, in seconds. */
const FLASH_MAX_S = 8;

/** After how many seconds a recording stops by itself. */
export let flashDuracao = FLASH_MAX_S;

function drawLengths() {
  for (const chip of panel.querySelectorAll<HTMLButtonElement>('[name=length]')) {
    const seconds = Number(chip.value);
    chip.ariaDisabled = String(seconds > limiteDeClipe());
    chip.ariaPressed = String(seconds === flashDuracao);
  }
}

/** Draws the lengths, and once more when it is known whether the badge allows the longest. */
export function offerLengths() {
  if (flashDuracao > limiteDeClipe()) flashDuracao = FLASH_MAX_S; // another account may have signed in
  drawLengths();
  void carregarSelo().then(drawLengths);
}

export function chooseLength(seconds: number, isRecording: boolean) {
  const limit = limiteDeClipe();
  if (seconds > limit) return avisoRapido(`Até 3 minutos é benefício de quem tem Selo. No seu caso o limite é ${fmtDuracao(limit)}.`, 4000);
  if (isRecording) return avisoRapido('Pare a gravação para trocar o tempo.');
  flashDuracao = seconds;
  drawLengths();
}
