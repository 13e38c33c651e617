import type { User } from '../records';
import { api } from '../request';
import { onNavigation } from '../router';
import { onSession } from '../session';
import { state } from '../state';

/** How somebody found the app. The first touch stays for good; a later campaign replaces only `utm`. */
interface OrigemDeAcesso {
  referrer: string;
  /** The first page, with what its address said of where they came from. */
  path: string;
  utm: { utm_source: string; utm_medium: string; utm_campaign: string } | null;
  em: number;
}

/** Counts visits without knowing who comes: a random id stays in the browser, and another one in the tab. */
export function startAudience() {
  onNavigation(visita);
  onSession(ligarCadastro);
  visita(location.pathname);
  return ligarCadastro(state.user);
}

const randomId = (kind: string) => `${kind}_${crypto.randomUUID().replaceAll('-', '')}`;

function kept(storage: Storage, key: string, kind: string) {
  const id = storage.getItem(key) ?? randomId(kind);
  storage.setItem(key, id);
  return id;
}

const visitante = () => kept(localStorage, 'vorale_vid', 'v');
const sessao = () => kept(sessionStorage, 'vorale_sid', 's');

/** Whoever has a ticket's code, a door's or a parcel's can use it, so none of them is told. */
const withoutCode = (path: string) => path.replace(/^(\/(?:ingresso|checkin|viagem|(?:trazi\/)?pedido))\/.*/, '$1');

/** What an address may say of an arrival; anything else in a query can be somebody's key. */
const TOLD = ['utm_source', 'utm_medium', 'utm_campaign', 'ref', 'convite', 'indicacao', 'city'];

/** The address at which this page was loaded: the one on screen may have moved on before this script came. */
const landing = new URL(performance.getEntriesByType('navigation')[0]?.name ?? location.href);
const said = (name: string) => landing.searchParams.get(name) ?? '';

function landingPath() {
  const query = new URLSearchParams(TOLD.filter(said).map((name) => [name, said(name)]));
  return withoutCode(landing.pathname) + (query.size ? `?${query}` : '');
}

function landingReferrer() {
  if (!URL.canParse(document.referrer)) return '';
  const { origin, pathname } = new URL(document.referrer);
  return origin === location.origin ? '' : origin + pathname; // a page of our own is no origin, and its address may hold a key
}

function capturarOrigem(): OrigemDeAcesso {
  const utm = {
    utm_source: said('utm_source') || said('ref'),
    utm_medium: said('utm_medium'),
    utm_campaign: said('utm_campaign'),
  };
  const campaign = Object.values(utm).some(Boolean) ? utm : null;
  const stored = readOrigin();
  if (stored && !campaign) return stored;
  const origin = {
    referrer: stored?.referrer || landingReferrer(),
    path: stored?.path || landingPath(),
    utm: campaign,
    em: stored?.em ?? Date.now(),
  };
  localStorage.setItem('vorale_acq', JSON.stringify(origin));
  return origin;
}

function readOrigin(): OrigemDeAcesso | null {
  try {
    return JSON.parse(localStorage.getItem('vorale_acq') ?? 'null');
  } catch {
    return null; // something else wrote there
  }
}

const last = { path: '', at: 0 };
let waiting = 0;

/** Counts a look at a page, once somebody stays there. The app draws the same page several times. */
function visita(path: string) {
  if (path === last.path && Date.now() - last.at < 60_000) return;
  Object.assign(last, { path, at: Date.now() });
  window.clearTimeout(waiting);
  waiting = window.setTimeout(() => {
    const { referrer, utm } = capturarOrigem();
    const body = JSON.stringify({ path: withoutCode(path), vid: visitante(), sid: sessao(), referrer, utm });
    // It may outlive the page. Nobody waits for it, so it fails in silence.
    fetch('/api/hit', { method: 'POST', keepalive: true, headers: { 'Content-Type': 'application/json' }, body }).catch(() => {});
  }, 700);
}

/** Tells once for each account and browser where the account came from. What fails is told at the next start. */
async function ligarCadastro(user: User | null) {
  const key = `vorale_acq_ok:${user?.sub}`;
  if (!user || localStorage.getItem(key)) return;
  const { referrer, path, utm } = capturarOrigem();
  const invitedBy = said('convite') || said('indicacao');
  const reply = await api('/api/me/acquisition', {
    method: 'POST',
    body: JSON.stringify({ referrer, path, utm, vid: visitante(), invitedBy }),
  });
  if (!reply?.unauthorized) localStorage.setItem(key, String(Date.now()));
}
