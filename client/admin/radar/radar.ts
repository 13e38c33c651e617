import { formatClock } from '../../../common/dates';
import { must } from '../../shell/dom/query';
import { redraw } from '../../shell/dom/redraw';
import { html } from '../../shell/html';
import { chart } from '../frame/charts';
import { data, quando, thousands } from '../frame/format';
import { block, figures, mark, nothing, table } from '../frame/pieces';
import { api } from '../frame/request';
import { toast } from '../frame/sheets';
import { onLoad } from '../frame/tabs';
import type { Radar, RespostaRadar } from './records';

const NO_CITY =
  'Nenhuma cidade com dados gravados ainda. O radar aparece quando houver posts, grupos, motoristas, marcas ou contas com cidade preenchida.';

/** The city whose figures are on the screen. The server picks the first one. */
let radarCidade = '';

const panel = must('#panel-radar');
const select = must<HTMLSelectElement>('#radar-cidade');

async function carregarRadar() {
  const asked = select.value;
  const { cidades, cidade, radar } = await api<RespostaRadar>(`/api/admin/radar${asked && `?city=${encodeURIComponent(asked)}`}`);
  if (asked !== select.value) return; // another city was chosen meanwhile
  redraw(select, html`${cidades.map(({ slug, nome }) => html`<option value="${slug}">${nome}</option>`)}`);
  const shown = cidade ?? cidades[0];
  if (!shown || !radar) {
    must('#radar-nota').textContent = '';
    redraw(must('#radar-cards'), html``);
    redraw(must('#radar-detalhe'), nothing(NO_CITY));
    return;
  }
  radarCidade = select.value = shown.slug;
  must('#radar-nota').textContent = `${shown.nome || shown.slug} · lido às ${formatClock(Date.now())}`;
  redraw(must('#radar-cards'), cards(radar));
  redraw(must('#radar-detalhe'), details(radar));
}

const cards = ({ grupos, radio, trazi, marcas, posts, novos }: Radar) =>
  figures([
    ['Grupos ativos', thousands(grupos.ativos), `${thousands(grupos.total)} grupos · ${thousands(grupos.membros)} membros`],
    ['Ouvintes no Rádio', thousands(radio.ouvintes), 'ouvindo agora (últimos 90s)'],
    ['Motoristas livres', thousands(trazi.livres), `${thousands(trazi.online)} online na cidade`],
    ['Views das marcas', thousands(marcas.views), `${thousands(marcas.no_ar)} marcas no ar`],
    [
      'Cliques nas marcas',
      thousands(marcas.cliques),
      marcas.views > 0 ? `${Math.round((marcas.cliques * 1000) / marcas.views) / 10}% das views` : 'sem views ainda',
    ],
    ['Posts em 24h', thousands(posts.ultimas24), `${thousands(posts.hoje)} desde 0h`],
    ['Novos usuários', thousands(novos.ultimas24), `${thousands(novos.dias7)} em 7 dias · ${thousands(novos.dias30)} em 30 dias`],
  ]);

const details = ({ grupos, radio, trazi, marcas, posts }: Radar) => html`
  <div class="whole">${hourlyPosts(posts)}</div>
  ${block(
    'Grupos em movimento',
    `${grupos.ativos} ativos`,
    grupos.lista.length
      ? table(
          ['Grupo', 'Membros', 'Agora', 'Última conversa'],
          grupos.lista.map(({ nome, membros, presentes, ultima }) => [
            html`<bdi>${nome}</bdi>`,
            thousands(membros),
            thousands(presentes),
            ultima ? quando(ultima) : 'sem mensagens',
          ]),
        )
      : nothing('Nenhum grupo desta cidade.'),
  )}
  ${block('Rádio', `${radio.ouvintes} ouvindo agora`, html`<p class="meta">${listeners(radio)}</p>`)}
  ${block(
    'Marcas',
    `${thousands(marcas.views)} views · ${thousands(marcas.cliques)} cliques`,
    marcas.lista.length
      ? table(
          ['Marca', 'Views', 'Cliques', 'Até'],
          marcas.lista.map(({ nome, slot, views, cliques, fim }) => [
            html`<bdi>${nome}</bdi> ${mark(slot)}`,
            thousands(views),
            thousands(cliques),
            data(fim),
          ]),
        )
      : nothing('Nenhuma marca no ar nesta cidade.'),
  )}
  ${block(
    'Trazi',
    `${trazi.online} online`,
    html`<p class="meta">${trazi.livres} motorista(s) livre(s) para pegar corrida agora; ${Math.max(0, trazi.online - trazi.livres)} em corrida.</p>`,
  )}`;

function hourlyPosts({ porHora }: Radar['posts']) {
  const peak = Math.max(1, ...porHora.map(({ n }) => n));
  const columns = porHora.map(({ hora, n }) => ({ values: [n], text: `${hora}h: ${n} post(s)` }));
  const ends: [string, string] = [`${porHora[0]?.hora ?? 0}h`, `${porHora.at(-1)?.hora ?? 0}h`];
  return block('Posts por hora', `últimas 24h · pico de ${peak}`, chart(columns, { max: peak, least: 3, ends, label: 'Posts por hora' }));
}

function listeners({ ouvintes, canais }: Radar['radio']) {
  if (!ouvintes) return 'Ninguém ouvindo nesta cidade agora.';
  return canais.map(({ canal, ouvintes: n }) => `${canal} (${n})`).join(' · ') || 'Ouvintes em canais sem cidade definida.';
}

select.addEventListener('change', async () => {
  const chosen = select.value;
  panel.ariaBusy = 'true';
  try {
    await carregarRadar();
  } catch {
    toast('Não foi possível carregar o radar.');
    if (chosen === select.value) select.value = radarCidade;
  }
  if (select.value === radarCidade) panel.ariaBusy = null;
});

onLoad('radar', carregarRadar);
