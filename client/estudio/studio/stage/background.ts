import { must } from '../../../shell/dom/query';
import { element, html } from '../../../shell/html';
import { avisar } from '../notice';

export interface Fundo {
  id: string;
  nome: string;
  tipo: 'ondas' | 'contorno' | 'gradiente';
  /** From the top left corner to the bottom right one. */
  cores: string[];
}

const FUNDOS: Fundo[] = [
  { id: 'ondas-azuis', nome: 'Ondas azuis', tipo: 'ondas', cores: ['#0b2f7a', '#1d4ed8', '#60a5fa'] },
  { id: 'montanhas-negras', nome: 'Montanhas negras', tipo: 'contorno', cores: ['#05070a', '#0b1220', '#111827'] },
  { id: 'ondas-roxas', nome: 'Ondas roxas', tipo: 'ondas', cores: ['#3b0764', '#7c3aed', '#c4b5fd'] },
  { id: 'ceu-ciano', nome: 'Céu ciano', tipo: 'gradiente', cores: ['#0e7490', '#22d3ee', '#a5f3fc'] },
  { id: 'ondas-ciano', nome: 'Ondas ciano', tipo: 'ondas', cores: ['#0a4f63', '#0891b2', '#67e8f9'] },
  { id: 'azul-rosa', nome: 'Gradiente azul rosa', tipo: 'gradiente', cores: ['#1e3a8a', '#2563eb', '#ec4899'] },
  { id: 'roxo', nome: 'Gradiente roxo', tipo: 'gradiente', cores: ['#2e1065', '#7e22ce', '#c026d3'] },
  { id: 'ciano', nome: 'Gradiente ciano', tipo: 'gradiente', cores: ['#115e59', '#14b8a6', '#67e8f9'] },
];

let fundoAtual = FUNDOS[0] as Fundo;
/** A picture of the director's own, in place of the preset. */
let imagemFundo: HTMLImageElement | null = null;

function cssDoFundo({ cores }: Pick<Fundo, 'cores'>) {
  const stops = cores.map((cor, i) => `${cor} ${Math.round((i / Math.max(1, cores.length - 1)) * 100)}%`);
  return `linear-gradient(135deg, ${stops.join(', ') || '#0b1220, #1e293b'})`;
}

export function renderFundos() {
  must('#gradeFundos').replaceChildren(
    ...FUNDOS.map((fundo) => {
      const button = element(html`
        <button type="button" data-fundo="${fundo.id}" aria-pressed="${!imagemFundo && fundo === fundoAtual}"><i></i>${fundo.nome}</button>`);
      (button.firstElementChild as HTMLElement).style.background = cssDoFundo(fundo);
      return button;
    }),
  );
}

export function wireBackgrounds() {
  must('#gradeFundos').addEventListener('click', ({ target }) => {
    const id = (target as Element).closest<HTMLElement>('[data-fundo]')?.dataset.fundo;
    const chosen = FUNDOS.find((fundo) => fundo.id === id);
    if (!chosen) return;
    imagemFundo = null;
    fundoAtual = chosen;
    renderFundos();
    must(`[data-fundo="${id}"]`).focus();
  });
  const field = must<HTMLInputElement>('#fundoArquivo');
  field.addEventListener('change', () => {
    const file = field.files?.[0];
    field.value = ''; // the same file can be chosen again
    if (file) void carregarImagem(file);
  });
}

async function carregarImagem(file: File) {
  const image = new Image();
  image.src = URL.createObjectURL(file);
  try {
    await image.decode();
    imagemFundo = image;
    renderFundos();
  } catch {
    avisar('Não consegui abrir essa imagem. Escolha outra.');
  }
}

/** Draws what stands behind the cameras, at the time `agora` of `performance.now()`. */
export function desenharFundo(g: CanvasRenderingContext2D, larg: number, alt: number, agora: number) {
  if (imagemFundo) return desenharImagem(g, larg, alt, imagemFundo);
  const gradient = g.createLinearGradient(0, 0, larg, alt);
  for (const [i, cor] of fundoAtual.cores.entries()) gradient.addColorStop(i / (fundoAtual.cores.length - 1), cor);
  g.fillStyle = gradient;
  g.fillRect(0, 0, larg, alt);
  if (fundoAtual.tipo === 'ondas') desenharOndas(g, larg, alt, agora / 1000);
  if (fundoAtual.tipo === 'contorno') desenharContorno(g, larg, alt, agora / 1000);
}

/** The picture covers the whole frame. */
function desenharImagem(g: CanvasRenderingContext2D, larg: number, alt: number, image: HTMLImageElement) {
  const scale = Math.max(larg / image.naturalWidth, alt / image.naturalHeight);
  const [w, h] = [image.naturalWidth * scale, image.naturalHeight * scale];
  g.drawImage(image, (larg - w) / 2, (alt - h) / 2, w, h);
}

/** 0, one step, two steps and so on up to the right edge. Adding up the steps would miss the edge by a fraction. */
const samples = (larg: number, step: number) => Array.from({ length: Math.floor(larg / step + 0.001) + 1 }, (_, i) => i * step);

function desenharOndas(g: CanvasRenderingContext2D, larg: number, alt: number, t: number) {
  const step = Math.max(8, larg / 48);
  for (let k = 0; k < 3; k++) {
    g.beginPath();
    g.moveTo(0, alt);
    for (const x of samples(larg, step)) {
      const slow = Math.sin((x / larg) * 3.14 + 0.16 * t + k) * 0.03;
      const wave = Math.sin((x / larg) * 6.283 + 0.28 * t + 1.3 * k) * 0.055;
      g.lineTo(x, alt * (0.58 + 0.12 * k + wave + slow));
    }
    g.lineTo(larg, alt);
    g.fillStyle = `rgba(255,255,255,${0.1 - 0.025 * k})`;
    g.fill();
  }
}

function desenharContorno(g: CanvasRenderingContext2D, larg: number, alt: number, t: number) {
  const step = Math.max(10, larg / 30);
  g.strokeStyle = 'rgba(255,255,255,.22)';
  g.lineWidth = Math.max(1, 0.0015 * alt);
  g.beginPath();
  for (let i = 0; i <= 10; i++) {
    for (const x of samples(larg, step)) {
      const u = x / larg;
      const y = alt * (0.24 + 0.072 * i + Math.sin(9 * u + 0.7 * i + 0.1 * t) * 0.035 + Math.sin(23 * u + i) * 0.012);
      if (x === 0) g.moveTo(x, y);
      else g.lineTo(x, y);
    }
  }
  g.stroke();
}
