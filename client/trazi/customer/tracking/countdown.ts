import { fmtRelogio } from '../../../shell/format';
import { serverNow } from '../../../shell/net/clock';
import type { TraziRide } from '../../records';
import { part, show, write } from './view';

const URGENT_S = 10;
let timer = 0;

export const stopCountdown = () => window.clearInterval(timer);

/** Counts down to the moment when the next driver is called. */
export function traziTrackPrazo({ statusInterno, offerExpiresAt = 0, offerSemMotorista, whatsappFallback }: TraziRide) {
  stopCountdown();
  const isSearching = statusInterno === 'procurando';
  show({ 'track-search-prazo': isSearching, 'track-search-wait': !offerSemMotorista, 'track-wa': isSearching && !!whatsappFallback });
  if (whatsappFallback) part<HTMLAnchorElement>('track-wa').href = whatsappFallback;
  if (!isSearching) return;

  const draw = () => {
    const left = Math.max(0, Math.ceil((offerExpiresAt - serverNow()) / 1000));
    part('track-search-prazo').classList.toggle('urgente', left > 0 && left <= URGENT_S);
    write({ 'track-search-prazo': textFor(left) });
  };
  const textFor = (left: number) => {
    if (offerExpiresAt && left) return `Chamando o próximo motorista em ${fmtRelogio(left)}`;
    if (offerExpiresAt) return 'Chamando o próximo motorista…';
    return offerSemMotorista
      ? 'Nenhum motorista livre agora. Seguimos chamando — você pode cancelar sem custo.'
      : 'Chamando os motoristas mais próximos…';
  };
  draw();
  if (offerExpiresAt) timer = window.setInterval(draw, 1000);
}
