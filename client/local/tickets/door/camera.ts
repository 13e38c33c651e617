import { canCapture } from '../../../shell/device/capture';
import { must } from '../../../shell/dom/query';
import { isAbort } from '../../../shell/request';
import { tkLerPayload } from './payload';
import { readCodes } from './reader';
import type { FoundCode } from './reader-worker';
import { RESULT_MS } from './results';

export { READER_FILES } from './reader';

const PHOTO_WIDTH_PX = 480;
const PHOTO_QUALITY = 0.55;
/** The server takes no longer request, and an entry must not fail for its photo. */
const MAX_PHOTO_LENGTH = 200_000;
/** A ticket that has been out of the picture for this long is meant to be read again, for its next place. */
const GONE_MS = 1200;

/** What browsers say in English. */
const PROBLEMS: Record<string, string> = {
  NotAllowedError: 'ela está bloqueada para este site. Libere a permissão no navegador, ou digite o código.',
  NotFoundError: 'este aparelho não tem uma. Digite o código.',
  NotReadableError: 'ela está em uso por outro aplicativo.',
};

interface CameraOptions {
  takesPhotos: boolean;
  signal: AbortSignal;
  validar(texto: string, photo: string | null): Promise<boolean>;
}

/** Wires the camera's button, picture and status line. */
export function startCamera(page: HTMLElement, { takesPhotos, signal, validar }: CameraOptions) {
  const box = must('.camera', page);
  const picture = must('.picture', box);
  const video = must<HTMLVideoElement>('video', picture);
  const outline = must('polygon', picture);
  const status = must('.status', box);
  const button = must('[data-do=camera]', box);
  const stopButton = must('[data-do=stop]', box);
  const hint = takesPhotos
    ? 'Aponte para o QR. Cada leitura válida guarda uma foto da pessoa.'
    : 'Aponte a câmera para o QR Code do ingresso.';
  let running: AbortController | undefined;
  /** The ticket that was read last, and since when pictures are without it. Only they tell: a slow phone has few of them. */
  let held = { code: '', missingSince: 0 };

  function say(text: string) {
    status.textContent = text;
    status.hidden = !text;
  }

  function pararCamera() {
    held.code = '';
    running?.abort();
    running = undefined;
    picture.hidden = true;
    stopButton.hidden = true;
    button.textContent = '📷 Câmera';
    say('');
  }

  async function iniciarCamera() {
    if (!canCapture()) return say('Câmera não suportada neste navegador. Use o código digitado.');
    running = new AbortController();
    const reader = { signal: AbortSignal.any([signal, running.signal]), onTaken: pararCamera, onPicture };
    button.textContent = '📷 Lendo…';
    try {
      if (!(await readCodes(video, reader))) {
        pararCamera();
        return say('Leitor de QR não carregado. Use o código digitado.');
      }
      picture.hidden = false;
      stopButton.hidden = false;
      say(hint);
    } catch (error) {
      if (isAbort(error)) return;
      pararCamera();
      const { name, message } = error as Error;
      say(`Não foi possível acessar a câmera: ${PROBLEMS[name] ?? message}`);
    }
  }

  function onPicture(found: FoundCode | null) {
    outline.setAttribute('points', found?.corners ?? '');
    if (found) outline.parentElement?.setAttribute('viewBox', `0 0 ${found.width} ${found.height}`);
    const code = found?.text && tkLerPayload(found.text).code;
    if (!found || !code) {
      held.missingSince ||= performance.now();
      if (performance.now() - held.missingSince >= GONE_MS) held.code = '';
      return 0;
    }
    if (code === held.code) {
      // A ticket for several people must not lose a place because somebody holds it up for long.
      held.missingSince = 0;
      say('Este ingresso já foi lido. Para contar mais uma pessoa, tire o QR da frente e mostre de novo.');
      return 0;
    }
    held = { code, missingSince: 0 };
    say('Validando…');
    void validar(found.text, takesPhotos ? fotoDoVideo(video) : null).then((read) => {
      if (!read)
        held.code = ''; // the one before has no answer yet
      else if (running) say(hint);
    });
    return RESULT_MS;
  }

  button.addEventListener('click', () => (running ? pararCamera() : iniciarCamera()));
  stopButton.addEventListener('click', pararCamera);
}

/** A small picture of what the camera sees, as a data address; null where there is none. */
function fotoDoVideo(video: HTMLVideoElement) {
  try {
    const scale = Math.min(1, PHOTO_WIDTH_PX / video.videoWidth);
    const canvas = document.createElement('canvas');
    canvas.width = Math.round(video.videoWidth * scale);
    canvas.height = Math.round(video.videoHeight * scale);
    canvas.getContext('2d')?.drawImage(video, 0, 0, canvas.width, canvas.height);
    const photo = canvas.toDataURL('image/jpeg', PHOTO_QUALITY);
    return photo.startsWith('data:image/jpeg') && photo.length <= MAX_PHOTO_LENGTH ? photo : null;
  } catch {
    return null; // the entry counts without it
  }
}
