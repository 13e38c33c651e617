import { $ } from '../../shell/dom/query';
import { element, html } from '../../shell/html';
import { showSheet } from '../../shell/sheet';
import { avisoRapido } from '../../shell/toast';
import {
  centralizar,
  cutOfFrame,
  escalaAtual,
  FORMATS,
  type Framing,
  frameFor,
  moveTo,
  type Proporcao,
  proporcaoDe,
  zoomTo,
} from './frame';
import { cutPhoto } from './prepare';
import './framing.css';

export interface FramedPhoto {
  foto: Blob;
  proporcao: Proporcao;
}

const STEP = 16;
const STEPS: Record<string, [x: number, y: number]> = {
  ArrowLeft: [-STEP, 0],
  ArrowRight: [STEP, 0],
  ArrowUp: [0, -STEP],
  ArrowDown: [0, STEP],
};

/** Lets somebody choose what of a photo is seen. None when they change their mind, or when the photo cannot be read. */
export function tkEnquadrarFoto(photo: Blob): Promise<FramedPhoto | null> {
  const address = URL.createObjectURL(photo);
  const dialog = element<HTMLDialogElement>(html`
    <dialog class="sheet framing" closedby="any" aria-label="Enquadrar foto">
      <h2>Enquadrar foto</h2>
      <p class="meta">Arraste a foto e ajuste o zoom. O formato escolhido vale para as outras fotos desta publicação.</p>
      <div class="stage" tabindex="0" role="group" aria-label="Foto no quadro, mova com as setas"><img src="${address}" alt="" draggable="false"></div>
      <div class="formats" role="group" aria-label="Formato da foto">
        ${Object.entries(FORMATS).map(([value, text]) => html`<button class="chip" name="format" value="${value}" aria-pressed="${value === '4:5'}">${text}</button>`)}
      </div>
      <label class="zoom">Zoom<input type="range" min="1" max="3" step="0.01" value="1"></label>
      <footer><button class="btn quiet" name="cancel">Cancelar</button><button class="btn" name="use">Usar esta foto</button></footer>
    </dialog>`);
  const stage = $('.stage', dialog) as HTMLElement;
  const image = $<HTMLImageElement>('img', stage) as HTMLImageElement;
  const slider = $<HTMLInputElement>('input', dialog) as HTMLInputElement;

  let proporcao: Proporcao = '4:5';
  let framing: Framing = { photo: { width: 0, height: 0 }, frame: { width: 300, height: 375 }, zoom: 1, x: 0, y: 0 };
  const loaded = () => framing.photo.width > 0;

  const desenhar = (next: Framing) => {
    framing = next;
    image.style.width = `${framing.photo.width * escalaAtual(framing)}px`;
    image.style.translate = `${framing.x}px ${framing.y}px`;
  };
  const medir = () => {
    const { width, height } = framing.photo;
    const ratio = proporcao === 'original' && width ? width / height : proporcaoDe(proporcao);
    framing.frame = frameFor(ratio, { width: innerWidth, height: innerHeight });
    stage.style.width = `${framing.frame.width}px`;
    stage.style.height = `${framing.frame.height}px`;
    if (loaded()) desenhar(centralizar(framing));
  };
  const zoom = (factor: number) => {
    if (loaded()) desenhar(zoomTo(framing, factor));
    else framing.zoom = factor;
    slider.value = String(framing.zoom);
  };

  image.onload = () => {
    framing.photo = { width: image.naturalWidth, height: image.naturalHeight };
    medir();
  };
  image.onerror = () => {
    avisoRapido('Não deu para abrir esta foto. Escolha uma em JPEG, PNG ou WebP.');
    dialog.close();
  };
  slider.oninput = () => zoom(slider.valueAsNumber);
  handle(stage, { now: () => framing, move: (x, y) => loaded() && desenhar(moveTo(framing, x, y)), zoom });

  return new Promise((resolve) => {
    let framed: FramedPhoto | null = null;
    dialog.addEventListener('click', async ({ target }) => {
      const button = (target as Element).closest('button');
      if (button?.name === 'format') {
        proporcao = button.value as Proporcao;
        for (const chip of dialog.querySelectorAll('.chip')) chip.ariaPressed = String(chip === button);
        medir();
      } else if (button) {
        if (button.name === 'use' && loaded()) {
          button.ariaBusy = 'true';
          const foto = await cutPhoto({ photo, cut: cutOfFrame(framing), quality: 0.88 });
          framed = foto && { foto, proporcao };
        }
        dialog.close();
      }
    });
    dialog.addEventListener('close', () => {
      resolve(framed);
      URL.revokeObjectURL(address);
      window.setTimeout(() => dialog.remove(), 300); // it slides away first
    });
    document.body.append(dialog);
    medir();
    showSheet(dialog);
    stage.focus();
  });
}

interface Handles {
  now(): Framing;
  move(x: number, y: number): void;
  zoom(factor: number): void;
}

/** One finger or the mouse moves the photo, two fingers or the wheel zoom, and so do the arrow keys and the slider. */
function handle(stage: HTMLElement, { now, move, zoom }: Handles) {
  const fingers = new Map<number, PointerEvent>();
  const spread = () => {
    const [one, two] = [...fingers.values()];
    return one && two ? Math.hypot(one.clientX - two.clientX, one.clientY - two.clientY) : 1;
  };
  let grip = { x: 0, y: 0, zoom: 1 };
  const takeHold = () => {
    const [finger] = fingers.values();
    if (finger) grip = { x: now().x - finger.clientX, y: now().y - finger.clientY, zoom: now().zoom / spread() };
  };

  stage.addEventListener('pointerdown', (event) => {
    stage.setPointerCapture(event.pointerId);
    fingers.set(event.pointerId, event);
    takeHold();
  });
  stage.addEventListener('pointermove', (event) => {
    if (!fingers.has(event.pointerId)) return;
    fingers.set(event.pointerId, event);
    if (fingers.size > 1) zoom(grip.zoom * spread());
    else move(grip.x + event.clientX, grip.y + event.clientY);
  });
  stage.addEventListener('lostpointercapture', ({ pointerId }) => {
    fingers.delete(pointerId);
    takeHold();
  });
  stage.addEventListener('wheel', (event) => {
    event.preventDefault();
    zoom(now().zoom * Math.exp(-event.deltaY / 500));
  });
  stage.addEventListener('keydown', (event) => {
    const [x, y] = STEPS[event.key] ?? [];
    if (x === undefined || y === undefined) return;
    event.preventDefault();
    move(now().x + x, now().y + y);
  });
}
