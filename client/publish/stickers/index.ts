import { must } from '../../shell/dom/query';
import { element } from '../../shell/html';
import { latest } from '../../shell/net/latest';
import { showSheet } from '../../shell/sheet';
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

interface EditorOptions {
  /** Gets the exported picture and resolves with whether it was saved. If not, the editor stays open, unchanged. */
  onPronto(image: Blob, details: StickerDetails): Promise<boolean>;
  /** Runs after the editor has closed on a sticker that was saved. */
  onSaved?(): unknown;
}

const editor = element<HTMLDialogElement>(view);
const form = must<HTMLFormElement>('form', editor);
const canvas = must<HTMLCanvasElement>('canvas', editor);
const exportButton = must<HTMLButtonElement>('[data-do="export"]', editor);

const estado = {
  options: null as EditorOptions | null,
  img: null as ImageBitmap | null,
  rot: 0,
};

/** Choosing a picture, exporting, opening and closing each cancel what was pending. */
const nextTask = latest();

/** Opens the editor that makes a sticker of a picture from the device. */
export function abrirEditorFigurinha(options: EditorOptions) {
  Object.assign(estado, { options, rot: 0 });
  // Colours, the size of letters and the format stay as they were for the last sticker.
  for (const field of ['escala', 'x', 'y', 'w', 'h', 'texto', 'nome', 'categoria', 'publica']) {
    const input = form.elements.namedItem(field) as HTMLInputElement;
    input.value = input.defaultValue;
    input.checked = input.defaultChecked;
  }
  setPicture(null);
  document.body.append(editor);
  showSheet(editor);
  editor.scrollTop = 0;
}

function setPicture(img: ImageBitmap | null) {
  nextTask();
  estado.img?.close();
  estado.img = img;
  canvas.hidden = !img;
  renderizar();
}

async function loadPicture(files: FileList | undefined | null) {
  const file = files?.[0];
  if (!file) return;
  const signal = nextTask();
  const img = await createImageBitmap(file).catch(() => null);
  if (signal.aborted) return img?.close();
  if (img) setPicture(img);
  else avisoRapido('Não foi possível carregar essa imagem.');
}

function renderizar() {
  const { img, rot } = estado;
  if (img) drawSticker(canvas, { img, rot, ...readDesign(new FormData(form)) });
}

function readDesign(fields: FormData): Omit<Design, 'img' | 'rot'> {
  const text = (name: string) => String(fields.get(name) ?? '');
  const fraction = (name: string) => Number(text(name)) / 100;
  return {
    escala: fraction('escala'),
    crop: { x: fraction('x'), y: fraction('y'), w: fraction('w'), h: fraction('h') },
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
  const signal = nextTask();
  const fields = new FormData(form);
  const text = (name: string) => String(fields.get(name) ?? '').trim() || undefined;
  const { width, height } = canvas;
  const image = (await encode(text('formato'))) ?? (await encode('image/png'));
  if (signal.aborted) return; // closed meanwhile, or tapped again
  if (!image) return avisoRapido('Não foi possível exportar a figurinha.');
  const is_public = fields.has('publica') ? '1' : '0';
  const details = { width, height, name: text('nome'), category: text('categoria'), is_public } as const;
  const saved = await withBusyButton(exportButton, async () => estado.options?.onPronto(image, details));
  if (!saved || signal.aborted) return;
  editor.close();
  estado.options?.onSaved?.();
}

const encode = (type?: string) => new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, type, 0.92));

const taps: Record<string, () => unknown> = {
  close: () => editor.close(),
  left: () => rotacionar(-90),
  right: () => rotacionar(90),
  export: exportar,
};

editor.addEventListener('click', ({ target }) => taps[(target as Element).closest<HTMLElement>('[data-do]')?.dataset.do ?? '']?.());
editor.addEventListener('close', () => setPicture(null));
form.addEventListener('input', renderizar);
form.addEventListener('submit', (event) => event.preventDefault());

const chooser = must<HTMLInputElement>('[type=file]', editor);
chooser.addEventListener('change', async () => {
  await loadPicture(chooser.files);
  chooser.value = ''; // the same picture can be chosen again
});
editor.addEventListener('paste', ({ clipboardData }) => loadPicture(clipboardData?.files));
editor.addEventListener('dragover', (event) => event.preventDefault());
editor.addEventListener('drop', (event) => {
  event.preventDefault();
  void loadPicture(event.dataTransfer?.files);
});
