import { showSignInHint } from '../../shell/account/guest';
import { deviceStorage } from '../../shell/device/storage';
import { must } from '../../shell/dom/query';
import { state } from '../../shell/state';
import { estado, isLeftByHand } from '../state';
import { nomeDoCanal } from './channels';
import { definirEscuta, rescan } from './scan';

/** Draws the switch of automatic listening. */
export function atualizarEscuta() {
  const { ouvindo, escopo } = estado;
  const button = must('#radio-escuta-btn');
  button.ariaChecked = String(ouvindo);
  button.ariaLabel = ouvindo ? 'Desligar a rádio' : 'Ligar a rádio';
  must('#radio-escuta-titulo').textContent = ouvindo ? 'Rádio ligada' : 'Rádio desligada';
  must('#radio-escuta-sub').textContent = describe();
  must<HTMLSelectElement>('#radio-escuta-escopo').value = escopo;
}

function describe() {
  const { ouvindo, escopo, sala, sub } = estado;
  const name = nomeDoCanal(estado.canal);
  if (!ouvindo) return 'Ligue para ouvir quem está no ar';
  if (!name) return 'Sintonizando uma rádio com gente falando…';
  if (escopo === 'fixo' || isLeftByHand(estado.canal)) return `Ouvindo ${name} · sem trocar de canal`;
  if (sala?.falanteSub) return `Ouvindo ${name} · ${sala.falanteSub === sub ? 'você' : 'alguém'} está no ar`;
  return `${name} · procurando alguém no ar`;
}

export function wireListening() {
  must('#radio-escuta-btn').addEventListener('click', () => (state.user ? definirEscuta(!estado.ouvindo) : showSignInHint()));
  must<HTMLSelectElement>('#radio-escuta-escopo').addEventListener('change', ({ target }) => {
    estado.escopo = (target as HTMLSelectElement).value as typeof estado.escopo;
    deviceStorage.set('radio.escopo', estado.escopo);
    atualizarEscuta();
    if (estado.ouvindo) rescan();
  });
}
