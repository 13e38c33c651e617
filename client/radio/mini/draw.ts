import { must } from '../../shell/dom/query';
import { estado } from '../state';
import { initRadioMini } from '.';

/** Draws the mini player; its style hides it in the radio's own view. */
export function sincronizarMini() {
  const { canal, sala, mudo } = estado;
  const bar = initRadioMini();
  bar.hidden = !canal || !sala;
  if (!sala) return;
  const { nome, falanteSub, falante, ouvintes } = sala;
  must('#ra-mini-nome', bar).textContent = nome || 'Rádio';
  must('#ra-mini-sub', bar).textContent = falanteSub
    ? `${falante || 'Alguém'} falando · ${ouvintes.length} ouvindo`
    : `${ouvintes.length} ouvindo · canal livre`;
  bar.classList.toggle('on-air', !!falanteSub);
  const label = mudo ? 'Voltar o som' : 'Silenciar';
  Object.assign(must('#ra-mini-mudo', bar), { ariaPressed: String(mudo), title: label });
}
