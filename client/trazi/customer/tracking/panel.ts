import { isPlace } from '../../../../common/geo';
import { initials } from '../../../../common/text';
import { MINUTE_MS } from '../../../../common/time';
import { VEHICLE_NAMES } from '../../../../common/vehicles';
import { serverNow } from '../../../shell/net/clock';
import { traziMin } from '../../format';
import type { StatusCorrida, TraziRide } from '../../records';
import { traziQuandoLongo } from '../schedule';
import { traziDinheiro } from '../text';
import { traziTrackPrazo } from './countdown';
import { traziTrackDesenhar } from './drawing';
import { drawStatusNote, type Note } from './message';
import { drawPayment } from './payment';
import { drawShare } from './share';
import { TRAZI_TRACK } from './state';
import { DRIVER_AWAY, isFinal, isUnderWay, TRAZI_TRACK_VISUAL } from './status';
import { form, panel, part, show, write, writeBadge } from './view';

/** The step under way of the three that the panel shows. */
const STEPS: Partial<Record<StatusCorrida, number>> = { aceita: 0, chegou: 0, em_viagem: 1, concluida: 2 };

const hasPins = ({ localConfirmado, origin, destination }: TraziRide) =>
  localConfirmado !== false && isPlace(origin) && isPlace(destination);

const vehicleOf = ({ driver, vehicle }: TraziRide) => driver?.vehicle || VEHICLE_NAMES[vehicle] || 'Veículo';

/** Draws the ride as the server has just described it. */
export function traziTrackRender(ride: TraziRide) {
  const status = ride.statusInterno || 'procurando';
  const look = ride.motoristaFora ? DRIVER_AWAY : (TRAZI_TRACK_VISUAL[status] ?? TRAZI_TRACK_VISUAL.procurando);
  const isNew = status !== TRAZI_TRACK.estado;
  TRAZI_TRACK.ride = ride;
  TRAZI_TRACK.estado = status;
  form.hidden = true;
  panel.hidden = false;
  panel.dataset.estado = status === 'procurando' ? 'buscando' : status;

  const eta = look.chip && status !== 'chegou' && ride.etaSeconds > 0 ? `${look.chip} em ${traziMin(ride.etaSeconds)}` : '';
  write({
    'track-status-pill': look.pill,
    'track-eta-title': look.titulo,
    'track-code': `#${ride.code}`,
    'track-eta-chip': eta,
    'track-agendada-quando': `Reservada para ${traziQuandoLongo(ride.scheduledAt)}.`,
    'track-from-text': ride.from || 'Sua localização',
    'track-to-text': ride.to || 'Destino',
    'track-fare-valor': traziDinheiro(ride.price),
    'track-fare-desloc-valor': traziDinheiro(ride.pickupCents / 100),
  });
  part('track-status-pill').classList.toggle('ok', ['aceita', 'chegou', 'concluida'].includes(status) && !ride.motoristaFora);

  const isReachable = isUnderWay(status) && !ride.motoristaFora;
  const isLate = !!ride.noShow?.motoristaEm && serverNow() >= ride.noShow.motoristaEm;
  show({
    'track-eta-chip': !!eta,
    'track-search': status === 'procurando',
    'track-agendada': !!ride.scheduledAt && status !== 'em_viagem' && !isFinal(status),
    'track-agendada-oferta': status === 'agendada',
    'track-fare': ride.price > 0 && hasPins(ride),
    'track-fare-desloc': ride.pickupCents > 0,
    'track-btn-msg': isReachable || !!ride.conversa,
    'track-btn-call': isReachable,
    'track-btn-no-show': (status === 'aceita' || status === 'chegou') && isLate,
    'track-btn-cancel': status !== 'em_viagem' && !isFinal(status),
    'track-btn-recibo': status === 'concluida',
    // A driver whose phone has died does not end the trip, and she has to come home.
    'track-btn-outra': isFinal(status) || status === 'agendada' || (status === 'em_viagem' && !eta),
  });

  traziTrackPrazo(ride);
  drawProgress(ride, status);
  drawDriver(ride, isUnderWay(status) || status === 'concluida', isNew);
  drawPin(ride, status);
  drawShare(ride, status);
  drawPayment(ride);
  drawRating(ride);
  drawStatusNote(noteOf(ride, status), status);
  window.traziRenderTimeline?.(ride);
  drawBadge(ride, look.badge);
  traziTrackDesenhar(ride);
}

function drawProgress({ progress }: TraziRide, status: StatusCorrida) {
  const percent = Math.min(100, Math.max(6, Number(progress) || 0));
  const fill = part('track-progress-fill');
  fill.style.width = `${percent}%`;
  fill.parentElement?.setAttribute('aria-valuenow', String(Math.round(percent)));
  const current = STEPS[status] ?? -1;
  for (const step of part('track-steps').children) {
    const at = Number((step as HTMLElement).dataset.passo);
    step.classList.toggle('on', at === current);
    step.classList.toggle('done', at < current);
    step.ariaCurrent = at === current ? 'step' : null;
  }
}

function drawDriver(ride: TraziRide, isFound: boolean, isNew: boolean) {
  const { driver } = ride;
  const card = part('driver-card');
  const photo = part<HTMLImageElement>('driver-photo');
  const picture = driver?.picture;
  if (!picture) photo.removeAttribute('src');
  else if (photo.getAttribute('src') !== picture) photo.src = picture;
  photo.hidden = !picture;
  if (!isFound) openDriverDetails(false);
  if (isFound && isNew) {
    // Taken off and on again, so that it moves anew with each state.
    card.classList.remove('encontrado');
    card.getBoundingClientRect();
  }
  card.classList.toggle('encontrado', isFound);

  const rating = driver?.rating ? driver.rating.toFixed(2) : '—';
  write({
    'driver-avatar': initials(driver?.name || 'Voralê'),
    'driver-name': driver?.name || 'Aguardando motorista',
    'driver-rating-num': rating,
    'driver-vehicle': vehicleOf(ride),
    'driver-color': driver?.color ? ` · ${driver.color}` : '',
    'driver-plate': driver?.plate || '—',
    'driver-detail-veiculo': vehicleOf(ride),
    'driver-detail-cor': driver?.color || '—',
    'driver-detail-placa': driver?.plate || '—',
    'driver-detail-corridas': driver?.rides ?? '—',
    'driver-detail-nota': rating,
  });
  show({ 'track-driver': !!driver, 'driver-avatar': !picture, 'driver-fundador': !!driver?.fundador });
}

export function openDriverDetails(open: boolean) {
  part('driver-card').ariaExpanded = String(open);
  show({ 'driver-detail': open });
}

function drawPin({ pin, motoristaFora }: TraziRide, status: StatusCorrida) {
  // As a number it would have lost its zeros, and the driver could never start.
  const digits = pin ? String(pin).padStart(4, '0') : '';
  write({ 'track-pin-code': digits });
  part('track-pin-code').ariaLabel = `Código de embarque: ${[...digits].join(' ')}`;
  show({ 'track-pin': !!digits && (status === 'aceita' || status === 'chegou') && !motoristaFora });
}

function drawRating({ rating = 0, avaliavel }: TraziRide) {
  show({ 'track-rate': !!avaliavel });
  write({ 'track-rate-label': rating ? `Sua nota: ${rating} de 5` : 'Como foi a corrida?' });
  for (const star of part('track-rate-stars').querySelectorAll('button')) {
    star.classList.toggle('on', Number(star.dataset.nota) <= rating);
    star.disabled = !!rating;
  }
}

function noteOf(ride: TraziRide, status: StatusCorrida): Note | undefined {
  const { driver, motoristaFora } = ride;
  if (motoristaFora) return { text: 'Não embarque com ele. Se não voltar em alguns minutos, chamamos outro motorista.', tone: 'erro' };
  const notes: Partial<Record<StatusCorrida, Note>> = {
    concluida: { text: `Corrida concluída · ${traziDinheiro(ride.price)}. Obrigado por ir com o Trazi!`, tone: 'ok' },
    cancelada: {
      text: ride.avaliavel
        ? 'O motorista cancelou a corrida no caminho. Conte como foi: a sua nota vale como a de qualquer viagem.'
        : hasPins(ride)
          ? 'Nenhum valor foi cobrado por esta corrida.'
          : 'Nenhum valor foi cobrado. Esta corrida ficou sem os dois pinos confirmados, então o valor e o trajeto não valem como referência.',
    },
    agendada: { text: 'Reserva confirmada. A oferta sai para os motoristas 30 min antes do horário escolhido.' },
    procurando: { text: 'Assim que um motorista aceitar, você vê aqui o nome, a placa e o contato dele.' },
    chegou: {
      text: `Procure ${driver?.name || 'o motorista'} em ${vehicleOf(ride)} · placa ${driver?.plate || '—'}.`,
      tone: 'ok',
    },
  };
  return notes[status];
}

/** The badge over the map also says when what it shows is old. */
function drawBadge({ currentLocation, currentLocationAt, statusInterno, motoristaFora }: TraziRide, badge: string) {
  const age = currentLocation && currentLocationAt && isUnderWay(statusInterno) ? serverNow() - currentLocationAt : 0;
  if (age > MINUTE_MS) writeBadge(`Posição de há ${traziMin(age / 1000)}`, false);
  else writeBadge(badge, !motoristaFora && (statusInterno === 'procurando' || isUnderWay(statusInterno)));
}
