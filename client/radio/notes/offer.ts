import { blockReload } from '../../shell/boot/reload-guard';
import type { Recorded } from '../../shell/device/record';
import { must } from '../../shell/dom/query';
import { showSheet } from '../../shell/sheet';
import { avisoRapido } from '../../shell/toast';
import { withBusyButton } from '../../shell/ui/busy-button';
import { aviso } from '../core/notice';
import { loadSound, unloadSound } from './player';
import { chosenTheme, publishNote, selectChip, wireChips } from './publish';
import { onNote } from './turn';

/** The member's last turn on the air, until it is published or dropped. It lives in this page alone. */
let recado: Recorded | null = null;

export const isNoteOnOffer = () => !!recado;

/** Whether the member is at it: leaving the channel would take the note from under their hands. */
export const isPublishing = () => must<HTMLDialogElement>('#recado-sheet').open;

function mostrarOfertaRecado(note: Recorded) {
  recado = note;
  loadSound(must<HTMLAudioElement>('#radio-recado-audio'), note.blob);
  must('#radio-recado-oferta').hidden = false;
}

function abrirSheetRecado() {
  if (!recado) return;
  loadSound(must<HTMLAudioElement>('#recado-audio'), recado.blob);
  const sheet = must<HTMLDialogElement>('#recado-sheet');
  showSheet(sheet);
  sheet.addEventListener('close', blockReload('writing'), { once: true });
  must('#recado-texto').focus();
}

/** Drops the note. The text that was written for it stays for the next one. */
function limparRecado() {
  recado = null;
  must('#radio-recado-oferta').hidden = true;
  must<HTMLDialogElement>('#recado-sheet').close();
  unloadSound(must<HTMLAudioElement>('#radio-recado-audio'));
  unloadSound(must<HTMLAudioElement>('#recado-audio'));
  selectChip(must('#recado-temas'));
}

async function publicarRecado() {
  if (!recado) return;
  const theme = chosenTheme('#recado-temas');
  await publishNote(recado, must<HTMLTextAreaElement>('#recado-texto').value, theme);
  must<HTMLTextAreaElement>('#recado-texto').value = '';
  limparRecado();
  avisoRapido(`Recado no ar na Zazur${theme ? ' no tema escolhido' : ''}!`, 7000);
}

export function wireOffer() {
  onNote((note) => (note ? mostrarOfertaRecado(note) : limparRecado()));
  must('#radio-recado-publicar').addEventListener('click', abrirSheetRecado);
  must('#radio-recado-descartar').addEventListener('click', limparRecado);
  must('#recado-fechar').addEventListener('click', () => must<HTMLDialogElement>('#recado-sheet').close());
  must('#recado-cancelar').addEventListener('click', limparRecado);
  must('#recado-sheet').addEventListener('close', () => must<HTMLAudioElement>('#recado-audio').pause()); // its controls are hidden now
  wireChips(must('#recado-temas'));
  const send = must<HTMLButtonElement>('#recado-enviar');
  send.addEventListener('click', () => withBusyButton(send, publicarRecado, (error) => aviso((error as Error).message)));
}
