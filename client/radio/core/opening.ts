import { citiesLoaded } from '../../shell/city';
import { deviceStorage } from '../../shell/device/storage';
import { $ } from '../../shell/dom/query';
import { post, refusalText } from '../../shell/request';
import { carregarIce } from '../../shell/rtc/ice';
import { sessionKnown } from '../../shell/session';
import { state } from '../../shell/state';
import { draw, estado } from '../state';
import { entrar } from './channel';
import { carregarCanais } from './directory';
import { iniciarPoll, lineBack, lineLost } from './events';
import { aviso } from './notice';
import { iniciarPresenca } from './presence';

/** The invitation in the page's address. It is sent once, and only for somebody who is signed in. */
let invitation = new URLSearchParams(location.search).get('convite');

/** Opens the radio; also each time that its view is shown again. */
export async function abrir() {
  const dot = $('#nav-radio-dot');
  if (dot) dot.hidden = true;
  await Promise.all([sessionKnown, citiesLoaded()]);
  estado.sub ??= state.user?.sub ?? null;
  estado.cidades = state.cities;
  estado.regiao = deviceStorage.get('radio.regiao') || estado.regiao;
  const scope = deviceStorage.get('radio.escopo');
  if (scope === 'regiao' || scope === 'aleatorio' || scope === 'fixo') estado.escopo = scope;
  draw('screen');
  await carregarIce();
  await carregarCanais();
  iniciarPoll();
  iniciarPresenca();
  await acceptInvitation();
}

async function acceptInvitation() {
  const token = invitation;
  if (!token || !state.user) return;
  invitation = null;
  try {
    const { canal, nome } = await post<{ canal: string; nome?: string }>('/api/radio/convite/aceitar', { token });
    await carregarCanais();
    void entrar(canal);
    aviso(`Convite aceito — você entrou em ${nome || 'a sala'}.`);
  } catch (error) {
    aviso(refusalText(error, 'Convite inválido ou expirado.'));
  }
  history.replaceState(history.state, '', location.pathname);
}

addEventListener('online', lineBack);
addEventListener('offline', lineLost);
