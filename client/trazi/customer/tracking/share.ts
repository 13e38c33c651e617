import { copyText, offerSystemShare } from '../../../shell/device/share';
import { del, isUnauthorized, post, refusalText, showError } from '../../../shell/request';
import { confirmarAcao } from '../../../shell/sheet';
import { withBusyButton } from '../../../shell/ui/busy-button';
import type { StatusCorrida, TraziRide } from '../../records';
import { say } from './message';
import { ridePath, TRAZI_TRACK } from './state';
import { isUnderWay } from './status';
import { part, show, write } from './view';

const COPIED = 'Link copiado. Cole no WhatsApp de quem vai acompanhar.';

/** Draws whether somebody can follow the ride by its link. */
export function drawShare({ compartilhamento }: TraziRide, status: StatusCorrida) {
  const isActive = !!compartilhamento?.url;
  show({ 'track-share': status === 'procurando' || isUnderWay(status), 'track-share-copiar': isActive, 'track-share-parar': isActive });
  part('track-share-dot').classList.toggle('on', isActive);
  write({
    'track-share-status': isActive
      ? 'Link ativo. Quem receber acompanha placa, motorista e rota em tempo real. Ele expira sozinho no fim da corrida.'
      : 'Mande um link para um contato acompanhar placa, motorista e rota. Expira sozinho no fim da corrida.',
    'track-share-btn': isActive ? 'Enviar link' : 'Compartilhar viagem',
  });
}

/** Keeps what the server has just said about the link, and draws it. */
function setShare(ride: TraziRide, compartilhamento: TraziRide['compartilhamento']) {
  ride.compartilhamento = compartilhamento;
  if (ride === TRAZI_TRACK.ride) drawShare(ride, ride.statusInterno);
}

/** The link to the ride, made if there is none. A refusal is said, and gives nothing. */
async function traziShareGarantir(): Promise<string | undefined> {
  const { ride } = TRAZI_TRACK;
  if (!ride || ride.compartilhamento) return ride?.compartilhamento?.url;
  try {
    const { compartilhamento } = await post<Pick<TraziRide, 'compartilhamento'>>(ridePath('share'), {});
    setShare(TRAZI_TRACK.ride ?? ride, compartilhamento);
    return compartilhamento?.url;
  } catch (error) {
    if (isUnauthorized(error)) showError(error);
    else say(refusalText(error, 'Não foi possível criar o link agora.'), 'erro');
  }
}

function traziShareMensagem(url: string) {
  const { driver, from, to } = TRAZI_TRACK.ride ?? {};
  return [
    `Acompanhe minha viagem no Trazi${driver?.name ? ` com ${driver.name}` : ''}.`,
    driver?.plate && `Placa ${driver.plate}.`,
    from && to && `${from} → ${to}.`,
    `Ao vivo: ${url}`,
  ]
    .filter(Boolean)
    .join(' ');
}

export const traziShareEnviar = (button: HTMLButtonElement) =>
  withBusyButton(button, async () => {
    const url = await traziShareGarantir();
    if (!url) return;
    if ('share' in navigator) {
      const outcome = await offerSystemShare({ title: 'Minha viagem no Trazi', text: traziShareMensagem(url), url });
      if (outcome !== 'failed') return;
    }
    if (await copyText(url)) say(COPIED, 'ok');
    else say(url); // to copy by hand
  });

export async function copyLink() {
  const url = await traziShareGarantir();
  if (!url) return;
  if (await copyText(url)) say(COPIED, 'ok');
  else say('Não foi possível copiar. Toque em Compartilhar viagem.', 'erro');
}

export async function traziShareParar(button: HTMLButtonElement) {
  const { ride } = TRAZI_TRACK;
  const isSure = await confirmarAcao('Parar de compartilhar?', 'Parar compartilhamento', {
    desc: 'Quem recebeu o link deixa de ver a viagem na hora. Você pode gerar outro depois.',
    cancelar: 'Continuar',
  });
  if (!ride || !isSure) return;
  await withBusyButton(
    button,
    async () => {
      await del(ridePath('share'));
      setShare(TRAZI_TRACK.ride ?? ride, undefined);
    },
    (error) => {
      if (isUnauthorized(error)) showError(error);
      else say(refusalText(error, 'Não foi possível parar o compartilhamento.'), 'erro');
    },
  );
}
