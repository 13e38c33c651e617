import { formatClock } from '../../../common/dates';
import { initials, joined } from '../../../common/text';
import { MINUTE_MS } from '../../../common/time';
import { must } from '../../shell/dom/query';
import { serverNow } from '../../shell/net/clock';
import { poll } from '../../shell/net/poll';
import { get, statusOf, wasAnswered } from '../../shell/request';
import type { CorridaCompartilhada, StatusCorrida } from '../records';
import { desenhar, removerMapa } from './map';
import './shared-ride.css';

const POLL_MS = 5000;
/** From this age on a position is no longer where the driver is. */
const OLD_POSITION_MS = 2 * MINUTE_MS;

/** What follows "viagem" in the path, or else `t` in the query. */
const token = (/^\/viagem\/([^/]+)/.exec(location.pathname)?.[1] || new URLSearchParams(location.search).get('t') || '')
  .replace(/%../g, '')
  .replace(/[^\w-]/g, '');

const TEXTS: Partial<Record<StatusCorrida, [title: string, detail: string]>> = {
  procurando: ['Procurando motorista', 'Assim que alguém aceitar, nome e placa aparecem aqui.'],
  aceita: ['Motorista a caminho', 'Ele está indo para o ponto de partida.'],
  chegou: ['Motorista no ponto', 'Confira a placa e o nome antes de entrar.'],
  em_viagem: ['Em viagem', 'A rota até o destino está sendo acompanhada ao vivo.'],
};

const DRIVER_AWAY = ['Sem motorista', 'O motorista saiu do Trazi. Se não voltar em alguns minutos, chamamos outro.'] as const;

const statusTexto = ({ status, statusLabel, motoristaFora }: CorridaCompartilhada) =>
  motoristaFora ? DRIVER_AWAY : (TEXTS[status] ?? [statusLabel || 'Viagem', 'Acompanhe a posição mais recente.']);

/** Changes a text only where it differs: a screen reader would say it again. */
function write(id: string, text: string) {
  const target = must(`#${id}`);
  if (target.textContent !== text) target.textContent = text;
}

const stopped = new AbortController();
let failures = 0;

async function consultar() {
  try {
    const ride = await get<CorridaCompartilhada>(`/api/trazi/share/${token}`, { signal: stopped.signal });
    if (!ride?.ok) throw new TypeError('This is no ride.');
    failures = 0;
    pintar(ride);
  } catch (error) {
    const status = statusOf(error);
    if (status === 410) {
      if (wasAnswered(error) && error.data?.porMotorista) write('encerrada-texto', error.message);
      return end('encerrada', 'Encerrado');
    }
    if (status === 404 || status === 400) return end('invalida', 'Indisponível');
    if (++failures <= 1) return;
    write('detalhe', 'Sem conexão agora. Tentando de novo…');
    must('#ao-vivo').classList.remove('now');
  }
}

/** The link shows nothing any more, for good. */
function end(card: 'encerrada' | 'invalida', badge: string) {
  stopped.abort();
  for (const id of ['carregando', 'painel', 'mapa-area']) must(`#${id}`).hidden = true;
  must(`#${card}`).hidden = false;
  removerMapa();
  must('#ao-vivo').classList.remove('now');
  write('ao-vivo', badge);
}

function pintar(ride: CorridaCompartilhada) {
  must('#carregando').hidden = true;
  must('#painel').hidden = false;
  const [title, detail] = statusTexto(ride);
  write('titulo', title);
  write('detalhe', detail);
  write('codigo', `#${ride.code || '—'}`);
  write('partida', ride.from || 'Ponto de partida');
  write('destino', ride.to || 'Destino');
  must<HTMLProgressElement>('#progresso').value = Math.min(100, Math.max(6, Number(ride.progress) || 0));
  const seenAt = ride.currentLocationAt ?? serverNow();
  const isOld = serverNow() - seenAt > OLD_POSITION_MS;
  must('#ao-vivo').classList.toggle('now', !isOld);
  write('atualizado', isOld ? `Posição das ${formatClock(seenAt)}` : `Atualizado às ${new Date(serverNow()).toLocaleTimeString('pt-BR')}`);
  pintarMotorista(ride);
  void desenhar(ride);
}

function pintarMotorista({ driver, status, motoristaFora }: CorridaCompartilhada) {
  must('#motorista').hidden = !driver?.name;
  if (!driver?.name) return;
  const { name, vehicle, rating, plate, fundador } = driver;
  write('iniciais', initials(name) || 'M');
  write('nome', name);
  write('veiculo', joined(vehicle, rating && `★ ${rating.toFixed(2)}`));
  write('placa', plate || '—');
  must('#fundador').hidden = !fundador;
  must('#aviso-placa').hidden = motoristaFora || (status !== 'aceita' && status !== 'chegou');
}

// Map tiles have a theme of their own to ask for.
const dark = matchMedia('(prefers-color-scheme: dark)');
const followTheme = () => (document.documentElement.dataset.theme = dark.matches ? 'dark' : 'light');
followTheme();
dark.addEventListener('change', followTheme);

if (token) poll(consultar, { everyMs: POLL_MS, signal: stopped.signal });
else end('invalida', 'Indisponível');
