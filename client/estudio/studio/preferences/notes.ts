import { deviceStorage } from '../../../shell/device/storage';
import { must } from '../../../shell/dom/query';

const NOTES_KEY = 'estudio-notas';

const field = () => must<HTMLTextAreaElement>('#notasPrograma');

/** Counts the notes, keeps them on the device and puts them on the teleprompter. */
function atualizarNotas() {
  const text = field().value;
  const words = text.match(/\S+/g)?.length ?? 0;
  must('#contadorNotas').textContent =
    `${words} ${words === 1 ? 'palavra' : 'palavras'} • ${text.length} ${text.length === 1 ? 'caractere' : 'caracteres'}`;
  must('#roteiroPalco').textContent = text;
  deviceStorage.set(NOTES_KEY, text);
}

/** The teleprompter lies over the stage on the director's screen alone: neither the file nor the cameras get it. */
export function wireNotes() {
  field().value = deviceStorage.get(NOTES_KEY) ?? '';
  atualizarNotas();
  field().addEventListener('input', atualizarNotas);
  const toggle = must<HTMLInputElement>('#toggleRoteiro');
  toggle.addEventListener('change', () => {
    must('#roteiroPalco').hidden = !toggle.checked;
  });
}
