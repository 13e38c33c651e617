import { formatDayAndClock } from '../../../../common/dates';
import { deviceStorage } from '../../../shell/device/storage';
import { must } from '../../../shell/dom/query';
import { html, put } from '../../../shell/html';
import { icon } from '../../../shell/ui/icon';
import { chaveDaConta, contaConhecida } from '../account';
import { esquecerCopia, isWaiting } from './file';
import './library.css';

const CHAVE_GRAVACOES = 'estudio-gravacoes';
const MAX_ENTRIES = 50;

/** A finished recording, as the start screen lists it. Its file is wherever the director saved it. */
interface GravacaoEstudio {
  titulo: string;
  /** When it was finished. */
  em: number;
  canais: string;
  mb: string;
}

function lerGravacoes(): GravacaoEstudio[] {
  const stored = deviceStorage.getJson<GravacaoEstudio[]>(chaveDaConta(CHAVE_GRAVACOES));
  return Array.isArray(stored) ? stored : [];
}

/** Newest first. */
const salvarGravacoes = (lista: GravacaoEstudio[]) => deviceStorage.setJson(chaveDaConta(CHAVE_GRAVACOES), lista.slice(0, MAX_ENTRIES));

export function registrarGravacao(titulo: string, em: number, mb: string) {
  salvarGravacoes([{ titulo: titulo || 'Gravação sem título', em, canais: 'Local', mb }, ...lerGravacoes()]);
  renderBiblioteca();
}

/** The first one that was finished after a certain moment, by its own. */
export const registradaDesde = (inicio: number) => lerGravacoes().findLast(({ em }) => em >= inicio)?.em;

const formatarData = (ms: number) => (Number.isNaN(new Date(ms).getTime()) ? '' : formatDayAndClock(ms));

function renderBiblioteca() {
  const rows = lerGravacoes().map(
    ({ titulo, em, canais }) => html`
      <tr data-em="${em}">
        <td><button type="button" class="name">${icon('clapperboard', 'small')}<bdi>${titulo}</bdi></button></td>
        <td class="meta">${formatarData(em)}</td>
        <td class="meta">${canais || 'Local'}</td>
      </tr>`,
  );
  const none = html`<tr><td colspan="3" class="meta">Nenhuma gravação ainda. Suas gravações aparecem aqui depois de finalizadas.</td></tr>`;
  put(must('#listaGravacoes'), rows.length ? html`${rows}` : none);
}

const detalhe = () => must('#detalheGravacao');

function mostrarDetalhe(em: number) {
  const entry = lerGravacoes().find((one) => one.em === em);
  if (!entry) return;
  const where = isWaiting(em) ? 'ainda não baixada' : 'arquivo salvo no aparelho';
  put(
    detalhe(),
    html`
      <p><b><bdi>${entry.titulo}</bdi></b></p>
      <p class="meta">${[formatarData(em), entry.canais || 'Local', where].join(' · ')}</p>
      <p class="buttons">
        <button type="button" class="btn quiet small" data-gravacao="repetir">Gravar com este nome</button>
        <button type="button" class="btn quiet danger small" data-gravacao="remover">Remover</button>
      </p>`,
  );
  detalhe().dataset.em = String(em);
  detalhe().hidden = false;
  must('[data-gravacao="repetir"]').addEventListener('click', () => {
    detalhe().hidden = true;
    must<HTMLInputElement>('#titulo').value = entry.titulo;
    must('#opcaoGravar').click(); // opens the form of a new programme, with the cursor in its title
  });
  must('[data-gravacao="remover"]').addEventListener('click', () => {
    esquecerCopia(em);
    salvarGravacoes(lerGravacoes().filter((one) => one.em !== em));
    detalhe().hidden = true;
    renderBiblioteca();
  });
}

export function wireLibrary() {
  must('#listaGravacoes').addEventListener('click', ({ target }) => {
    const row = (target as Element).closest<HTMLElement>('[data-em]');
    if (row) mostrarDetalhe(Number(row.dataset.em));
  });
  must('#baixarInicio').addEventListener('click', () => detalhe().hidden || mostrarDetalhe(Number(detalhe().dataset.em)));
  void contaConhecida.then(renderBiblioteca);
}
