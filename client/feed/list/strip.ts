import type { CheckinsHoje } from '../../local/records';
import type { CanaisRadio, RadioCanal } from '../../radio/records';
import { cityQuery } from '../../shell/city';
import { $ } from '../../shell/dom/query';
import { element, html, Markup } from '../../shell/html';
import { api } from '../../shell/request';
import { cidadeLabel } from '../../shell/session';
import { state } from '../../shell/state';
import { icon } from '../../shell/ui/icon';
import type { MotoristasLivres } from '../../trazi/records';
import type { GrupoResumo } from '../records';
import { addUnseen } from './insert';
import './strip.css';

const FOLDED = 'vorale_praca_eco_recolhido';

/** The channel to show while somebody speaks: the city's own, else the first that is on air. */
export function canalAoVivo(radio: (Partial<CanaisRadio> & { unauthorized?: boolean }) | null, city: string): RadioCanal | undefined {
  if (!radio || radio.unauthorized) return undefined;
  const { nacional, estados = [], cidades = [], bairros = [], privadas = [] } = radio;
  const live = [nacional, ...estados, ...cidades, ...bairros, ...privadas].filter((channel) => channel?.aoVivo);
  return live.find((channel) => channel?.chave === `cidade:${city}`) ?? live[0];
}

/** What is on air and who drives right now, asked for together; what fails is left out. */
export async function askWhatIsLive(city: string) {
  const [radio, drivers] = await Promise.all([
    state.user && api<CanaisRadio>('/api/radio/canais').catch(() => null),
    city ? api<MotoristasLivres>(`/api/trazi/livres?city=${encodeURIComponent(city)}`).catch(() => null) : null,
  ]);
  return { channel: canalAoVivo(radio, city), free: Number(drivers?.livres) || 0, place: drivers?.cidade };
}

const plural = (count: number, one: string, many: string) => (count === 1 ? one : many);

const item = (href: string, mark: Markup | string, title: Markup, detail: string, act: string) => html`
  <a class="eco-item" href="${href}"><span class="mark" aria-hidden="true">${mark}</span><span class="grow"><span class="name">${title}</span><span class="meta">${detail}</span></span><b>${act}</b></a>`;

export const radioItem = ({ falante, nome, chave, ouvintes }: RadioCanal) =>
  item(
    '/radio',
    html`<span class="now"></span>`,
    html`Ao vivo no Rádio`,
    `${falante || 'Alguém'} está com a palavra em ${nome || chave}${ouvintes > 1 ? ` · ${ouvintes} pessoas ouvindo` : ''}`,
    'Ouvir',
  );

export const driversItem = (free: number, place: string) =>
  item(
    '/trazi',
    '🚗',
    html`${free} ${plural(free, 'motorista livre', 'motoristas livres')} agora`,
    `Trazi em ${place} · corrida e entrega na hora`,
    'Pedir',
  );

function doorItem({ hoje, eventos, proximo }: CheckinsHoje) {
  const more = eventos > 1 ? ` e mais ${eventos - 1} evento(s)` : '';
  const where = proximo ? `em ${proximo.title}${more}` : `${eventos || 0} evento(s) com presença confirmada`;
  return item('/eventos', '✅', html`${hoje} ${plural(hoje, 'check-in', 'check-ins')} na porta hoje`, where, 'Ver');
}

/** How many are in a group, and how much they say. */
export const groupLine = ({ online, membros, mensagens }: GrupoResumo, period = '') =>
  [
    online ? `${online} online` : `${membros} ${plural(membros, 'membro', 'membros')}`,
    mensagens && `${mensagens} ${plural(mensagens, 'mensagem', 'mensagens')}${period}`,
  ]
    .filter(Boolean)
    .join(' · ');

const groupItem = (group: GrupoResumo) => html`
  <a class="eco-item" href="/grupos/${group.id}">
    <span class="grow">
      <span class="name">${group.nome}</span>
      <span class="meta">${groupLine(group)}</span>
      <span class="meta">${
        group.previa
          ? html`${group.autor && html`<bdi>${group.autor}</bdi>: `}<bdi>${group.previa}</bdi>`
          : 'Conversa de membros — entre no grupo para ler'
      }</span>
    </span>
  </a>`;

let asked = 0;

/** Shows among the first posts what else is alive in the chosen city. */
export async function montarFaixaEcossistema(groups: GrupoResumo[] = []) {
  const mine = ++asked;
  const city = state.city === 'todas' ? '' : state.city;
  const [{ channel, free, place }, door] = await Promise.all([
    askWhatIsLive(city),
    api<CheckinsHoje>(`/api/events/checkins/hoje${cityQuery()}`).catch(() => null),
  ]);
  const feed = $('#feed');
  if (mine !== asked || !feed) return;

  $('.eco', feed)?.remove();
  const live = [
    channel && radioItem(channel),
    free > 0 && driversItem(free, place || 'sua cidade'),
    door && door.hoje > 0 && doorItem(door),
  ].filter((item) => item instanceof Markup);
  if (!groups.length && !live.length) return;

  const folded = [channel && 'Rádio ao vivo', free > 0 && `${free} Trazi livres`, 'Grupos'].filter(Boolean).join(', ');
  const strip = element(html`
    <section class="eco ${localStorage.getItem(FOLDED) === '1' && 'folded'}" aria-label="O que a rede está fazendo agora">
      <p class="eco-top">
        ${icon('map-pin')}<span class="cut"><b>${city ? cidadeLabel(city) : 'Sua cidade'}</b> agora · Ecossistema integrado</span>
        ${city && html`<a href="/cidade/${city}">ver cidade →</a>`}
        <button title="Recolher ecossistema" aria-label="Recolher ecossistema integrado"><span class="only-desk">Recolher</span> ▲</button>
      </p>
      <p class="eco-folded">
        <span class="cut">🌐 <b>Ecossistema integrado</b> (${folded})</span><button title="Expandir ecossistema da cidade">Expandir ▼</button>
      </p>
      <div class="strip">
        ${live}
        ${groups.length > 0 && html`<p class="eco-groups"><b>Nos grupos</b><a href="/grupos">ver todos</a></p>${groups.map(groupItem)}`}
      </div>
    </section>`);
  strip.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest('button');
    if (!button) return;
    const folds = !!button.closest('.eco-top');
    if (folds) localStorage.setItem(FOLDED, '1');
    else localStorage.removeItem(FOLDED);
    strip.classList.toggle('folded', folds);
    $(folds ? '.eco-folded button' : '.eco-top button', strip)?.focus();
  });
  addUnseen(feed, strip, 1);
}
