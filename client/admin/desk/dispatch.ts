import { formatClock } from '../../../common/dates';
import { inQuotes } from '../../../common/text';
import { must } from '../../shell/dom/query';
import { redraw } from '../../shell/dom/redraw';
import { html } from '../../shell/html';
import { latest } from '../../shell/net/latest';
import { poll } from '../../shell/net/poll';
import { isAbort } from '../../shell/request';
import { onAction } from '../frame/actions';
import { mark, nothing, table } from '../frame/pieces';
import { api, errorText } from '../frame/request';
import { confirmarAdmin, toast } from '../frame/sheets';
import { abaAtiva, onLoad } from '../frame/tabs';
import { distancia, esperaBonita, reaisDespacho, telefoneBonito, telefoneHref, whatsappHref } from './format';
import type { CorridaDespacho, Despacho, MotoristaDespacho } from './records';
import { onReload } from './reload';
import { TRAZI_CATEGORIA_NOME } from './state';
import './desk.css';

const box = must('#trazi-despacho');
const summary = must('#trazi-despacho-resumo');
const REFRESH_MS = 15_000;

const newest = latest();

/** Gives whether the rides could be read. Only the newest request counts: a late reply would bring back one that was given away. */
async function carregarDespacho() {
  try {
    renderDespacho(await api<Despacho>('/api/trazi/ops/despacho', { signal: newest() }));
    return true;
  } catch (error) {
    if (isAbort(error)) return false;
    summary.textContent = '';
    redraw(box, nothing(errorText(error, 'Falha ao carregar o despacho.')));
    return false;
  }
}

function renderDespacho({ totalProcurando, corridas }: Despacho) {
  summary.textContent = `${totalProcurando} corrida(s) procurando motorista agora · ${corridas.length} esperando há mais de 1 minuto`;
  const empty = 'Nenhuma corrida esperando motorista há mais de 1 minuto. Quando houver, ela aparece aqui com os motoristas para chamar.';
  redraw(box, corridas.length ? html`${corridas.map(rideCard)}` : nothing(empty));
}

function rideCard(ride: CorridaDespacho) {
  const { code, esperandoSeg, esgotado, de, para, veiculo, preco, km, passageiro, rodada, avisados, prazoSeg, motoristas } = ride;
  const chat = whatsappHref(passageiro.contato);
  return html`
    <article class="waiting-ride ${esgotado && 'exhausted'}" aria-label="Corrida #${code}">
      <h3>#${code} ${mark(`esperando ${esperaBonita(esperandoSeg)}`, 'bad')} ${esgotado && mark('todos já avisados', 'warn')}</h3>
      <p><bdi>${inQuotes(de || 'Partida')}</bdi> → <bdi>${inQuotes(para || 'Destino')}</bdi> · ${veiculo} · ${reaisDespacho(preco)} · ${km.toFixed(1)} km</p>
      <p class="meta">Cliente: <bdi>${passageiro.nome || 'Passageiro'}</bdi> · ${telefoneBonito(passageiro.contato)}${chat && html` · <a class="link" href="${chat}" target="_blank" rel="noopener">chamar no WhatsApp</a>`}</p>
      <p class="meta">${rodada ? `Rodada ${rodada}` : 'Nenhuma rodada ainda'} · ${avisados} motorista(s) avisado(s)${prazoSeg !== null && ` · próximo em ${esperaBonita(prazoSeg)}`}</p>
      <button class="btn small quiet" data-reofertar="${code}">Chamar mais motoristas</button>
      ${
        motoristas.length
          ? table(
              ['Motorista', 'Situação', 'Contato', 'Ações'],
              motoristas.map((driver) => driverCells(code, driver)),
            )
          : nothing(
              'Nenhum motorista verificado nessa cidade pode pegar esta corrida agora. Para chamar outro, aprove o cadastro na fila abaixo e verifique o motorista.',
            )
      }
    </article>`;
}

function driverCells(code: string, driver: MotoristaDespacho) {
  const { sub, nome, veiculo, placa, km, online, compativel, categoria, jaAvisado, ultimaOfertaEm, contato } = driver;
  const chat = whatsappHref(contato);
  const phone = telefoneHref(contato);
  return [
    html`<b><bdi>${nome}</bdi></b><span class="meta">${veiculo || 'veículo'}${placa && ` · ${placa}`} · ${distancia(km)} do embarque</span>`,
    html`
      ${online ? mark('online', 'good') : mark('offline')}
      ${!compativel && mark(TRAZI_CATEGORIA_NOME[categoria] ?? categoria, 'bad')}
      ${jaAvisado ? mark(`já avisado${ultimaOfertaEm ? ` às ${formatClock(ultimaOfertaEm)}` : ''}`, 'info') : mark('não avisado')}`,
    telefoneBonito(contato),
    html`
      ${chat && html`<a class="btn small quiet" href="${chat}" target="_blank" rel="noopener">WhatsApp</a>`}
      ${!chat && phone && html`<a class="btn small quiet" href="${phone}">Ligar</a>`}
      <button class="btn small" data-atribuir="${code}" data-sub="${sub}" data-nome="${nome}" ${!compativel && html`disabled`}>Atribuir</button>`,
  ];
}

const rideCall = (code: string, name: string) => `/api/trazi/ops/rides/${encodeURIComponent(code)}/${name}`;

onAction(
  'data-atribuir',
  async (code, { dataset: { sub, nome } }) => {
    const what = `#${code} para ${nome}. O motorista recebe no celular e o passageiro é avisado.`;
    if (!(await confirmarAdmin('Atribuir esta corrida?', 'Atribuir', what))) return;
    await api(rideCall(code, 'assign'), { method: 'POST', body: { sub } });
    toast(`Corrida #${code} atribuída a ${nome}.`);
    await carregarDespacho();
  },
  'Não foi possível atribuir.',
);

onAction(
  'data-reofertar',
  async (code) => {
    const { rodada } = await api<{ rodada?: { avisados?: number } }>(rideCall(code, 'reofertar'), { method: 'POST' });
    const called = rodada?.avisados ?? 0;
    toast(called > 0 ? `${called} motorista(s) chamado(s) agora.` : 'Todos os motoristas disponíveis já foram avisados.');
    await carregarDespacho();
  },
  'Não foi possível chamar de novo.',
);

onReload('#trazi-despacho-atualizar', carregarDespacho, 'Despacho atualizado.');
onLoad('trazi', carregarDespacho);

// Whoever calls a driver looks at the phone, not at this page.
poll(() => abaAtiva() === 'trazi' && carregarDespacho(), { everyMs: REFRESH_MS, immediate: false, whileHidden: true });
