import { openLayer } from '../../shell/dom/layers';
import { $ } from '../../shell/dom/query';
import { element } from '../../shell/html';
import { avisoRapido } from '../../shell/toast';
import { withBusyButton } from '../../shell/ui/busy-button';
import { type Design, drawSticker } from './draw';
import view from './editor.html';
import './editor.css';

export interface StickerDetails {
  width: number;
  height: number;
  name?: string;
  category?: string;
  is_public: '0' | '1';
}

interface Order {
  /** Gets the finished picture and says whether it is kept. Until it is, the editor stays open with all that was done in it. */
  onPronto(image: Blob, details: StickerDetails): Promise<boolean>;
}

const editor = element<HTMLDialogElement>(view);
const form = $<HTMLFormElement>('form', editor) as HTMLFormElement;
const canvas = $<HTMLCanvasElement>('canvas', editor) as HTMLCanvasElement;
const send = $<HTMLButtonElement>('[data-do="export"]', editor) as HTMLButtonElement;

const estado = {
  order: null as Order | null,
  img: null as ImageBitmap | null,
  rot: 0,
  /** Grows with each picture that is chosen and each opening: a picture that arrives late knows it. */
  asked: 0,
};

/** Opens the editor that makes a sticker of a picture from the device. */
export function abrirEditorFigurinha(order: Order) {
  Object.assign(estado, { order, rot: 0 });
  // Colours, the size of letters and the format stay as they were for the last sticker.
  for (const field of ['escala', 'x', 'y', 'w', 'h', 'texto', 'nome', 'categoria', 'publica']) {
    const input = form.elements.namedItem(field) as HTMLInputElement;
    input.value = input.defaultValue;
    input.checked = input.defaultChecked;
  }
  takePicture(null);
  document.body.append(editor);
  editor.showModal();
  editor.scrollTop = 0;
  const closed = openLayer(() => editor.close());
  editor.addEventListener('close', closed, { once: true });
}

function takePicture(img: ImageBitmap | null) {
  estado.asked++;
  estado.img?.close();
  estado.img = img;
  canvas.hidden = !img;
  renderizar();
}

async function choose(files: FileList | undefined | null) {
  const file = files?.[0];
  if (!file) return;
  const mine = ++estado.asked;
  const img = await createImageBitmap(file).catch(() => null);
  if (mine !== estado.asked) return img?.close();
  if (img) takePicture(img);
  else avisoRapido('Não foi possível carregar essa imagem.');
}

function renderizar() {
  const { img, rot } = estado;
  if (img) drawSticker(canvas, { img, rot, ...readDesign(new FormData(form)) });
}

function readDesign(fields: FormData): Omit<Design, 'img' | 'rot'> {
  const text = (name: string) => String(fields.get(name) ?? '');
  const part = (name: string) => Number(text(name)) / 100;
  return {
    escala: part('escala'),
    crop: { x: part('x'), y: part('y'), w: part('w'), h: part('h') },
    texto: text('texto'),
    tamanho: Number(text('tamanho')),
    cor: text('cor'),
    contorno: fields.has('contorno') ? text('corContorno') : null,
  };
}

function rotacionar(degrees: number) {
  estado.rot = (estado.rot + degrees) % 360;
  renderizar();
}

async function exportar() {
  if (!estado.img) return avisoRapido('Selecione uma imagem primeiro.');
  const mine = ++estado.asked;
  const fields = new FormData(form);
  const text = (name: string) => String(fields.get(name) ?? '').trim() || undefined;
  const { width, height } = canvas;
  const image = (await encode(text('formato'))) ?? (await encode('image/png'));
  if (mine !== estado.asked) return; // closed meanwhile, or tapped again
  if (!image) return avisoRapido('Não foi possível exportar a figurinha.');
  const is_public = fields.has('publica') ? '1' : '0';
  const details = { width, height, name: text('nome'), category: text('categoria'), is_public } as const;
  const kept = await withBusyButton(send, async () => estado.order?.onPronto(image, details));
  if (kept && mine === estado.asked) editor.close();
}

const encode = (type?: string) => new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, type, 0.92));

const taps: Record<string, () => unknown> = {
  close: () => editor.close(),
  left: () => rotacionar(-90),
  right: () => rotacionar(90),
  export: exportar,
};

editor.addEventListener('click', ({ target }) => taps[(target as Element).closest<HTMLElement>('[data-do]')?.dataset.do ?? '']?.());
editor.addEventListener('close', () => takePicture(null));
form.addEventListener('input', renderizar);
form.addEventListener('submit', (event) => event.preventDefault());

const chooser = $<HTMLInputElement>('[type=file]', editor) as HTMLInputElement;
chooser.addEventListener('change', async () => {
  await choose(chooser.files);
  chooser.value = ''; // the same picture can be chosen again
});
editor.addEventListener('paste', ({ clipboardData }) => choose(clipboardData?.files));
editor.addEventListener('dragover', (event) => event.preventDefault());
editor.addEventListener('drop', (event) => {
  event.preventDefault();
  void choose(event.dataTransfer?.files);
});
