import { conversationPath } from '../../../../common/routes';
import { ligarVoz } from '../../../conversations';
import type { ConvAbertura } from '../../../conversations/records';
import { postSurely } from '../../../shell/net/reachable';
import { rememberPlace } from '../../../shell/place';
import { asOneWish, isUnauthorized, post, refusalText, showError } from '../../../shell/request';
import { confirmarAcao } from '../../../shell/sheet';
import { avisoRapido } from '../../../shell/toast';
import { withBusyButton } from '../../../shell/ui/busy-button';
import { takeStep } from '../../step';
import { leaveRide, openRide, showForm, traziTrackAtualizar } from './follow';
import { findAwaitedRide, putRideAside } from './last-ride';
import { say } from './message';
import { openDriverDetails } from './panel';
import { copyPixCode, reportPaid } from './payment';
import { openRideReceipt } from './receipt';
import { copyLink, traziShareEnviar, traziShareParar } from './share';
import { ridePath, TRAZI_TRACK } from './state';
import { isFinal } from './status';
import { panel, part } from './view';

/** Says why something could not be done. Whoever is signed out is invited to sign in, and the ride stays as it is. */
const refuse = (otherwise: string) => (error: unknown) =>
  isUnauthorized(error) ? showError(error) : say(refusalText(error, otherwise), 'erro');

/** Changes the ride on the server and draws it anew. */
const change = (button: HTMLButtonElement, action: string, body: object, done: string, otherwise: string) =>
  withBusyButton(
    button,
    async () => {
      await takeStep(ridePath(action), body, {
        done,
        refresh: traziTrackAtualizar,
        isTaken: () => !!TRAZI_TRACK.estado && isFinal(TRAZI_TRACK.estado),
      });
      await traziTrackAtualizar();
    },
    refuse(otherwise),
  );

const openConversation = (button: HTMLButtonElement) =>
  withBusyButton(
    button,
    async () => {
      const place = rememberPlace();
      const { convId } = await post<Partial<ConvAbertura>>(ridePath('chat'), {});
      await place.goOn(conversationPath(convId), 'A conversa com o motorista está pronta.');
    },
    refuse('Não foi possível abrir o Devu Vave agora.'),
  );

async function callDriver() {
  const { driver } = TRAZI_TRACK.ride ?? {};
  if (driver && !(await ligarVoz(driver.sub, driver.name || 'Motorista', driver.picture))) say('A ligação não pôde ser iniciada agora.');
}

async function cancel(button: HTMLButtonElement) {
  const isSure = await confirmarAcao('Cancelar corrida?', 'Cancelar a corrida', {
    desc: 'O motorista é avisado e a corrida encerra.',
  });
  const body = { motivo: 'cancelada pelo passageiro' };
  if (isSure) await change(button, 'cancel', body, 'Sua corrida foi cancelada.', 'Não foi possível cancelar.');
}

async function reportNoShow(button: HTMLButtonElement) {
  const isSure = await confirmarAcao('Motorista não apareceu?', 'Registrar não comparecimento', {
    desc:
      TRAZI_TRACK.estado === 'chegou'
        ? 'Ele avisou que chegou. Procure por perto e ligue antes: isso encerra a corrida.'
        : 'Use só se ele aceitou a corrida e não chegou ao embarque. Isso encerra a corrida e conta no histórico dele.',
  });
  const [done, otherwise] = ['O não comparecimento foi registrado.', 'Não foi possível registrar o não comparecimento.'];
  if (isSure) await change(button, 'no-show', { motivo: 'motorista não apareceu' }, done, otherwise);
}

async function rate(star: HTMLButtonElement) {
  const stars = [...part('track-rate-stars').querySelectorAll('button')];
  const nota = Number(star.dataset.nota);
  const mark = (rating: number) => {
    for (const one of stars) one.classList.toggle('on', Number(one.dataset.nota) <= rating);
  };
  for (const one of stars) one.disabled = true;
  mark(nota);
  try {
    await asOneWish(part('track-rate-stars'), () => postSurely(ridePath('rate'), { nota }));
    await traziTrackAtualizar();
  } catch (error) {
    mark(0);
    for (const one of stars) one.disabled = false;
    refuse('Não foi possível avaliar.')(error);
  }
}

/** Brings the form back, or the ride that was asked for on another device meanwhile. */
async function askForAnother() {
  const { ride } = TRAZI_TRACK;
  if (!ride) return leaveRide();
  if (!isFinal(ride.statusInterno)) return showForm();
  if (ride.pagamento && !ride.pagamento.clientPaidAt && !ride.pagamento.driverReceivedAt)
    avisoRapido('O código para pagar o motorista continua em Pedidos e corridas.', 4000);
  putRideAside(ride.code);
  leaveRide();
  const awaited = await findAwaitedRide();
  if (awaited) await openRide(awaited);
}

const taps: Record<string, (button: HTMLButtonElement) => unknown> = {
  'driver-card': (card) => openDriverDetails(card.ariaExpanded !== 'true'),
  'track-btn-msg': openConversation,
  'track-btn-call': callDriver,
  'track-btn-cancel': cancel,
  'track-btn-no-show': reportNoShow,
  'track-btn-recibo': () => TRAZI_TRACK.ride && openRideReceipt(TRAZI_TRACK.ride),
  'track-btn-outra': askForAnother,
  'track-pay-paguei': (button) => reportPaid(button, traziTrackAtualizar),
  'track-pay-copiar': copyPixCode,
  'track-share-btn': traziShareEnviar,
  'track-share-copiar': copyLink,
  'track-share-parar': traziShareParar,
};

let isWired = false;

/** Wires the panel, once for the page. */
export function initTraziTracking() {
  if (isWired) return;
  isWired = true;
  panel.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest('button');
    if (!button || !TRAZI_TRACK.code) return;
    if (button.dataset.nota) void rate(button);
    else taps[button.id]?.(button);
  });
}
