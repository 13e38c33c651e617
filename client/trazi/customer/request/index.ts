import { garantirScript } from '../../../shell/boot/modules';
import { must } from '../../../shell/dom/query';
import type { Route } from '../../../shell/router';
import { traziMapaReserva } from '../map';
import { traziPrepararAgenda } from '../schedule';
import { initTraziTracking, traziTrackRetomar } from '../tracking';
import { traziFecharConfirmacao } from './confirmation';
import { traziAplicarDestinoDaUrl, traziCarregarRecentes, traziLigarRecentes } from './destinations';
import { formMap, onPinDropped, syncPin, traziAtualizarRota, traziEnquadrarPontos } from './map-layers';
import { traziAtualizarBotaoAvisos, traziLigarAvisos } from './notices';
import { type PointName, TRAZI_LOCAL } from './points';
import { restoreVehicle, scheduleQuote, traziDesenharVeiculos, traziEscolherVeiculo } from './quote';
import { scheduleNumberSearch, traziAutocomplete } from './search';
import { traziEnviarCorrida, traziPedirCorrida } from './send';
import { clearPoint, placeByHand, retypeStreet, traziCorrigirPonto, traziUsarGPS, typeNumber } from './set-point';
import { traziAtualizarResumo, traziDefinirModo, traziInputDe, traziNumDe } from './summary';
import { view } from './view';

const panel = must('#ride-booking-panel', view);

/** Every button of the form, by the attribute that names what it does. */
const taps: Record<string, (value: string, button: HTMLButtonElement) => unknown> = {
  veiculo: traziEscolherVeiculo,
  pick: traziDefinirModo,
  corrigir: (name) => traziCorrigirPonto(name as PointName),
  gps: (inputId) => traziUsarGPS(inputId),
  request: (_, button) => traziPedirCorrida(button),
  confirm: (_, button) => traziEnviarCorrida(button),
  back: traziFecharConfirmacao,
};

view.addEventListener('click', ({ target }) => {
  const button = (target as Element).closest('button');
  for (const [name, value] of Object.entries(button?.dataset ?? {})) if (button) taps[name]?.(value ?? '', button);
});

function wirePoint(name: PointName, inputId: string) {
  const [street, number] = [traziInputDe(name), traziNumDe(name)];
  street.addEventListener('input', () => {
    retypeStreet(name);
    scheduleQuote(500);
  });
  traziAutocomplete(inputId, `${inputId}-sugg`);
  number.addEventListener('input', () => typeNumber(name));
  number.addEventListener('change', () => scheduleNumberSearch(name));
}

let isWired = false;

/** Wires the form, once for each page. */
export function initTraziCorrida() {
  if (isWired) return traziDesenharVeiculos();
  isWired = true;
  restoreVehicle();
  traziDesenharVeiculos();
  traziPrepararAgenda('ride-agendar');
  traziDefinirModo(TRAZI_LOCAL.destino ? 'destino' : 'origem');
  traziAtualizarResumo();
  wirePoint('origem', 'ride-from');
  wirePoint('destino', 'ride-to');
  onPinDropped(placeByHand);
  traziLigarRecentes();
  traziLigarAvisos();
}

/** Draws the map once its library is there. The form does not wait for it: all of it works by typing. */
async function initMap() {
  await garantirScript('trazi');
  const map = formMap();
  if (!map || map === drawnMap) return;
  drawnMap = map;
  map.on('click', async ({ latlng }) => {
    if (panel.hidden) return;
    const name = TRAZI_LOCAL.modo;
    await placeByHand(name, latlng);
    if (name === 'origem') traziDefinirModo('destino');
  });
  traziMapaReserva();
  syncPin('origem');
  syncPin('destino');
  traziEnquadrarPontos();
  void traziAtualizarRota();
}

let drawnMap: ReturnType<typeof formMap> = null;

/** Opens the screen: with the ride that is under way, or else with the form. */
export async function initTraziCorridaTela({ query, signal }: Route) {
  initTraziCorrida();
  void traziCarregarRecentes();
  traziAtualizarBotaoAvisos();
  initTraziTracking();
  void initMap();
  await traziTrackRetomar();
  // A followed ride has the map to itself.
  if (signal.aborted || panel.hidden) return;
  if (!TRAZI_LOCAL.origem || TRAZI_LOCAL.origem.auto) {
    clearPoint('origem');
    void traziUsarGPS('ride-from', { silencioso: true });
  }
  void traziAplicarDestinoDaUrl(query);
}
