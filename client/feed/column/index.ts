import { cityQuery, onCity } from '../../shell/city';
import { $ } from '../../shell/dom/query';
import { html, put } from '../../shell/html';
import { api } from '../../shell/request';
import { runIsolated } from '../../shell/router';
import { cidadeLabel, onSession } from '../../shell/session';
import { state } from '../../shell/state';
import { initDescubra } from '../discover';
import { initMarcas, initPracaHub } from '../hub';
import { drawTrendingCard, loadTrending } from '../trending';
import { initFabVorale } from './contact';
import { convidarNoWhatsApp, initConvites } from './invites';
import { column } from './markup';
import { loadDestaques, loadOnline, loadSuggestions } from './people';
import { sendHeartbeat } from './presence';
import { showBoostRules } from './rules';
import './column.css';

const MINUTE = 60_000;
/** How soon somebody who came is seen. */
const GLANCE = 10_000;

/** Here the blocks stand beside the feed; on narrower screens they come as a sheet. */
const WIDE = matchMedia('(width >= 75rem)');
const aside = $('#column') as HTMLElement;
const isShown = () => WIDE.matches || aside.matches(':popover-open');

let asideCarregado = false;

/** Fills the right column, and says from then on that this person is here. Once for each page. */
export function carregarAside() {
  if (asideCarregado) return;
  asideCarregado = true;
  put(aside, column);
  initDescubra();
  drawTrendingCard();
  initPracaHub();
  runIsolated(initMarcas);
  settle();
  WIDE.addEventListener('change', () => {
    settle();
    draw();
  });
  aside.addEventListener('toggle', draw);
  onSession(greet);
  onCity(draw);
  greet();

  window.setInterval(sendHeartbeat, MINUTE);
  window.setInterval(() => document.hidden || loadOnline(), GLANCE);
  $('#btn-convidar-wa')?.addEventListener('click', convidarNoWhatsApp);
  $('#btn-boost-rules')?.addEventListener('click', showBoostRules);
  initFabVorale();
}

/** Opens the column where it is a sheet. */
export function abrirColuna() {
  carregarAside();
  aside.showPopover();
}

function settle() {
  aside.popover = WIDE.matches ? null : 'auto';
  aside.classList.toggle('sheet', !WIDE.matches);
}

/** Whoever signed in is seen at once, and sees the others. */
async function greet() {
  draw();
  await sendHeartbeat();
  await loadOnline();
}

let trendsAsked = false;
const hasTrends = matchMedia('(width >= 48rem)');

/** Draws the blocks for who reads now and for the chosen city, while somebody can see them. */
function draw() {
  runIsolated(loadOnline);
  if (!trendsAsked && hasTrends.matches) {
    trendsAsked = true;
    runIsolated(loadTrending);
  }
  if (!isShown()) return;
  for (const load of [loadDestaques, loadSuggestions, initConvites, drawContact]) runIsolated(load);
  drawWelcome();
  const query = cityQuery();
  ($('#aside-eventos-link') as HTMLAnchorElement).href = `/eventos${query}`;
  ($('#aside-negocios-link') as HTMLAnchorElement).href = `/profissionais${query}`;
}

let farewell = 0;

/** Welcomes people to a city, once on each device. */
function drawWelcome() {
  window.clearTimeout(farewell);
  const card = $('#aside-onboarding') as HTMLElement;
  const seen = `onboarding_dismissed_${state.city}`;
  card.hidden = state.city === 'todas' || localStorage.getItem(seen) !== null;
  if (card.hidden) return;
  const text = $('#onboarding-texto') as HTMLElement;
  text.textContent = `Você está em ${cidadeLabel(state.city)}. Encontre vizinhos, grupos e eventos perto de você.`;
  farewell = window.setTimeout(() => {
    card.hidden = true;
    localStorage.setItem(seen, '1');
  }, 30_000);
}

/** The addresses of the network, as this server's settings say. */
async function drawContact() {
  const { contato, sac } = await api('/api/auth/providers');
  const address = (mail: string) => mail && html`<a href="mailto:${mail}">${mail}</a>`;
  put($('#about-contact') as HTMLElement, html`Contato: ${address(contato)}<br>Atendimento: ${address(sac)}`);
}
