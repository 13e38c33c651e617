import { must } from '../../shell/dom/query';

export type Tela = 'inicio' | 'lobby' | 'diretor' | 'camera';
const TELAS: Tela[] = ['inicio', 'lobby', 'diretor', 'camera'];

/** Shows one of the studio's screens. */
export function abrirTela(qual: Tela) {
  for (const tela of TELAS) must(`#${tela}`).classList.toggle('oculto', tela !== qual);
}

export function abrirModal(id: string) {
  const dialog = must<HTMLDialogElement>(`#${id}`);
  if (dialog.open) return;
  must('.notice-line', dialog).textContent = '';
  dialog.showModal();
}

export const fecharModal = (id: string) => must<HTMLDialogElement>(`#${id}`).close();

/** Escape closes a dialog by itself. */
export function wireScreens() {
  document.addEventListener('click', ({ target }) => {
    const pressed = target as Element;
    const closes = pressed.closest<HTMLElement>('[data-fechar]')?.dataset.fechar;
    if (closes) fecharModal(closes);
    else if (pressed.matches('dialog[id^="modal"]')) fecharModal(pressed.id); // beside its content, on the backdrop
    const painel = pressed.closest<HTMLElement>('[data-painel]');
    if (painel) abrirPainel(painel);
  });
}

const painelDe = ({ dataset: { painel = '' } }: HTMLElement) => must(`#painel${painel.charAt(0).toUpperCase()}${painel.slice(1)}`);

function abrirPainel(pressed: HTMLElement) {
  for (const button of document.querySelectorAll<HTMLElement>('[data-painel]')) {
    button.ariaPressed = String(button === pressed);
    painelDe(button).hidden = button !== pressed;
  }
}
