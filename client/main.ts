import { showFeed, startFeed } from './feed';
import { startPostTaps } from './feed/card/taps';
import { loadComposer, startComposer } from './publish';
import { linkEntrar } from './shell/account/return';
import { documents } from './shell/boot/documents';
import { loadFonts } from './shell/boot/fonts';
import { loadIcons } from './shell/boot/icons';
import { initialCity } from './shell/boot/initial-city';
import { citiesArrived } from './shell/city';
import { onTap } from './shell/dom/taps';
import { wait } from './shell/dom/timing';
import { navigateTo, type Route, runIsolated, startRouter, type View } from './shell/router';
import { loadCities, loadSession, onSession, startMenu } from './shell/session';
import { soon } from './shell/soon';
import { state } from './shell/state';
import { startTheme } from './shell/ui/theme';

/** A view whose feature is still to come. */
const later = (
  name: string,
  title: string,
  path: RegExp,
  nav: string,
  sentence: string,
  mode?: string,
  section = `view-${name}`,
): View => ({
  name,
  title,
  path,
  section,
  nav,
  mode,
  open: soon(section, title, sentence),
});

/** Those who sell and those who serve already see what the city is looking for. */
const withRequests = (box: 'feira-pedidos' | 'pros-pedidos', view: View): View => ({
  ...view,
  async open(place) {
    view.open(place);
    const { addRequestsBox } = await import('./feed/requests');
    await addRequestsBox(document.getElementById(view.section) as HTMLElement, box);
  },
});

/** Every view: the first whose path fits an address opens it, and the last is the one for all others. */
const views: View[] = [
  withRequests('feira-pedidos', later('feira', 'Viviz od Evoz', /^\/feira$/, '/feira', 'A feira de usados da sua cidade abre em breve.')),
  later('anuncio', 'Anúncio', /^\/anuncio\/(\d+)/, '/feira', 'Os anúncios da feira chegam em breve.'),
  later('loja', 'Loja', /^\/loja\/(.+)/, '/feira', 'As lojas de quem vende chegam em breve.', undefined, 'view-loja-publica'),
  later('minhaloja', 'Minha Loja', /^\/minha-loja$/, '/feira', 'O painel de quem vende chega em breve.', undefined, 'view-minha-loja'),
  withRequests(
    'pros-pedidos',
    later(
      'profissionais',
      'Profissionais & Empresas',
      /^\/profissionais$/,
      '/profissionais',
      'Quem resolve na sua cidade aparece aqui em breve.',
    ),
  ),
  later('flash', 'Rivir', /^\/(flash|reels)$/, '/flash', 'Os vídeos curtos chegam em breve.', 'flash-aberto'),
  later('duelo', 'Duelo', /^\/(duelos?|debates)$/, '/flash', 'Os duelos de vídeos chegam em breve.', 'flash-aberto'),
  later('debate', 'Debate', /^\/(debate|flash-debate)$/, '/flash', 'Os debates ao vivo chegam em breve.', 'flash-aberto'),
  later('perfil', 'Perfil', /^\/perfil$/, '/perfil', 'Os perfis chegam em breve.'),
  {
    name: 'grupos',
    title: 'Grupos',
    path: /^\/grupos$/,
    section: 'view-grupos',
    nav: '/grupos',
    mode: 'papo',
    open: async () => (await import('./conversations/rooms')).showGruposView(),
  },
  {
    name: 'grupo',
    title: 'Grupo',
    path: /^\/grupos\/(\d+)/,
    section: 'view-grupo',
    nav: '/grupos',
    mode: 'papo',
    open: async () => (await import('./conversations/rooms')).showGrupoView(),
    leave: () => import('./conversations/rooms').then(({ leaveGrupo }) => leaveGrupo()),
  },
  {
    name: 'mensagens',
    title: 'Devu Vave',
    path: /^\/devu-vave$/,
    section: 'view-mensagens',
    nav: '/devu-vave',
    mode: 'papo',
    open: async () => (await import('./conversations/messages')).showMensagensView(),
  },
  {
    name: 'conversa',
    title: 'Conversa',
    path: /^\/devu-vave\/(\d+)/,
    section: 'view-conversa',
    nav: '/devu-vave',
    mode: 'papo',
    async open() {
      const { showConversaView } = await import('./conversations/messages');
      await showConversaView(Number(location.pathname.split('/')[2])); // somebody may have gone on to another one meanwhile
    },
    leave: () => import('./conversations/messages').then(({ leaveConversa }) => leaveConversa()),
  },
  later('selo', 'Rove Divi Pro', /^\/(selo|verificado|selo-azul)$/, '/selo', 'O selo de verificação chega em breve.'),
  {
    name: 'entrar',
    title: 'Entrar',
    path: /^\/(entrar|cadastro)$/,
    section: 'entrar-page',
    nav: '/entrar',
    mode: 'entrar-mode',
    open: async () => (await import('./shell/account/signin')).showEntrarView(),
  },
  later('pedidos', 'Seus pedidos', /^\/(trazi\/)?pedidos$/, '/trazi', 'Suas corridas e entregas aparecem aqui em breve.', 'trazi-page'),
  later('trazi', 'Trazi', /^\/trazi$/, '/trazi', 'Corridas e entregas na sua cidade começam em breve.', 'trazi-page'),
  {
    name: 'post',
    title: 'Publicação',
    path: /^\/post\/(\d+)$/,
    section: 'view-post',
    nav: '/',
    async open() {
      const { abrirPublicacao } = await import('./feed/thread');
      await abrirPublicacao(Number(location.pathname.split('/')[2])); // somebody may have gone on to another post meanwhile
    },
  },
  later('motorista', 'Motorista', /^\/(trazi\/)?motorista$/, '/motorista', 'O painel de quem dirige chega em breve.'),
  later('parceiro', 'Parceiro', /^\/(trazi\/)?parceiro$/, '/parceiro', 'O painel das lojas parceiras chega em breve.'),
  later('eventos', 'Eventos', /^\/eventos$/, '/eventos', 'A agenda da sua cidade chega em breve.'),
  later('radio', 'Dirar Ovovuz', /^\/radio$/, '/radio', 'Os canais de rádio da cidade entram no ar em breve.'),
  {
    name: 'config',
    title: 'Configurações',
    path: /^\/config(uracoes)?$/,
    section: 'view-config',
    nav: '/configuracoes',
    open: async () => (await import('./conversations/notices/settings')).showSettings(),
  },
  later(
    'transpor',
    'Transposição de Conteúdos',
    /^\/(transposicao|transpor)$/,
    '/transposicao',
    'Publicar em outras redes daqui mesmo: em breve.',
  ),
  {
    name: 'estudio',
    title: 'Estúdio',
    path: /^\/estudio$/,
    section: 'view-estudio',
    nav: '/estudio',
    open: async () => (await import('./estudio')).showStudio(),
  },
  later('vovovo', 'Vovovo', /^\/vovovo$/, '/vovovo', 'Gente para conhecer na sua cidade: em breve.'),
  later(
    'vezoruvaveru',
    'Vezoruvaveru',
    /^\/vezoruvaveru$/,
    '/vezoruvaveru',
    'Criadores e quem procura por eles se encontram aqui em breve.',
  ),
  later('corrida', 'Corrida', /^\/(trazi\/corrida|corrida$)/, '/trazi', 'Pedir um carro pela Voralê: em breve.', 'trazi-page'),
  later('pedido', 'Pedido', /^\/((trazi\/)?pedido$|pedido\/)/, '/trazi', 'Acompanhar uma entrega pela Voralê: em breve.', 'trazi-page'),
  {
    name: 'cidade',
    title: 'Cidade',
    path: /^\/cidade\/([a-z0-9-]+)$/,
    section: 'view-cidade',
    nav: '/',
    open: async ({ found }) => (await import('./feed/cities/page')).showCidadeView(found[0] ?? ''),
  },
  later('checkin', 'Check-in', /^\/checkin\/([\w-]{6,64})$/, '/eventos', 'Confirmar presença em eventos: em breve.'),
  later('ticket', 'Ingresso', /^\/ingresso\/([\w-]{6,20})$/, '/eventos', 'Os ingressos chegam em breve.'),
  later('portaria', 'Portaria', /^\/portaria\/(\d+)$/, '/eventos', 'A leitura de ingressos na porta chega em breve.'),
  later(
    'organizador',
    'Organizador',
    /^\/organizador\/([\w.-]{2,32})$/,
    '/eventos',
    'As páginas de quem organiza eventos chegam em breve.',
  ),
  { name: 'plaza', title: 'Vedaz Idezave', path: /^/, section: 'view-plaza', nav: '/', open: showPlaza },
];

/** The feed; an address may name the post that somebody was sent. */
async function showPlaza({ query }: Route) {
  const list = showFeed();
  const post = Number(query.get('post'));
  if (post) runIsolated(async () => (await import('./feed/share/linked-post')).abrirPostDoLink(post, list));
  await list;
}

const cities = loadCities().catch(() => {}); // without them there is the whole country

/** Runs for whoever is signed in, now or later. */
function forMembers(start: () => unknown) {
  onSession((user) => user && start());
  return state.user && start();
}

/** What comes once the first screen stands. One that fails does not stop the others. */
const features = [
  () => cities.then(citiesArrived),
  async () => {
    await cities;
    if (/[?&](invite|city)=/.test(location.search)) await (await import('./feed/invites')).aceitarConviteDaUrl();
  },
  () => cities.then(async () => (await import('./feed/column')).carregarAside()),
  async () => (await import('./shell/dom/wheel-scroll')).enableHorizontalWheelScroll(),
  async () => (await import('./publish/stories')).startStories(),
  loadIcons,
  loadFonts,
  async () => (await import('./shell/account/guest/start')).startGuests(),
  async () => (await import('./shell/net/audience')).startAudience(),
  async () => state.user?.profileDone === false && (await import('./shell/account/profile-form')).abrirPerfilObrigatorio(),
  async () => state.user && (await import('./shell/account/connected')).carregarContasConectadas(),
  () => import('./feed/search'), // so that it opens at once
  () => import('./feed/actions'), // the same for a first like
  () => state.user && loadComposer(),
  async () => (await import('./shell/net/offline')).startOffline(),
  async () => {
    await (await import('./shell/install')).startInstall();
    (await import('./shell/tour')).startTour(); // after it, because it keeps away from what is open
  },
  () => forMembers(async () => (await import('./shell/push')).garantirPush()),
  () => forMembers(async () => (await (await import('./shell/boot/modules')).garantirScript('voz')) && window.Voz?.iniciar?.()),
  () => forMembers(async () => (await import('./conversations/messages/start')).startMessages()),
  () => forMembers(async () => (await import('./conversations/monitor')).iniciarMonitorPapo()),
  () => forMembers(async () => (await import('./conversations/notices')).pollNotifications()),
  async () => DEV || (await import('./shell/boot/updates')).startUpdates(),
];

onTap('#nav-contas', async () => (await import('./shell/account/connected')).abrirModalContas);
onTap('#btn-trending', async () => (await import('./feed/trending')).abrirTrending);
onTap('[data-abrir-baixar-app]', async () => (await import('./shell/install')).abrirModalBaixarApp);
onTap('#btn-notifs', async () => (await import('./conversations/notices')).abrirNotificacoes);
onTap('#btn-column', async () => (await import('./feed/column')).abrirColuna);

// From the start, because a notice may be tapped while the page still loads.
navigator.serviceWorker?.addEventListener('message', async ({ data }) => (await import('./shell/push/messages')).handleWorkerMessage(data));

if (location.search.includes('chamada=')) forMembers(async () => (await import('./shell/push/calls')).responderChamadaDaUrl());

state.city = initialCity();
startTheme();
startMenu();
startFeed();
startPostTaps();
startComposer();
onTap('[data-search]', async () => (await import('./feed/search')).toggleSearch);
onTap('[data-tag]', async () => (await import('./feed/search')).searchTag);
startRouter(views, documents, (screen) => navigateTo(linkEntrar(undefined, screen)));

const here = () => location.pathname + location.search + location.hash;

async function boot() {
  const session = loadSession().then(() => {
    if (!state.user && sessionStorage.getItem('vorale_troca_de') !== null && location.pathname !== '/entrar')
      history.replaceState(history.state, '', '/entrar'); // somebody is changing accounts
    return true;
  });
  // The feed is drawn at once: the server knows whose cookie asks. Other views want to know who looks, and the answer is
  // nearly always here before this script is.
  const known = location.pathname !== '/' && (await Promise.race([session, wait(1000)]));
  const firstScreen = navigateTo(here(), false).catch(() => {});
  await session;
  if (!known) runIsolated(() => navigateTo(here(), false)); // again, for the person whom we know now

  await Promise.race([firstScreen, wait(5000)]); // it may hang
  for (const start of features) runIsolated(start);
}

void boot();
if (DEV) void import('./shell/boot/dev').then(({ followChanges }) => followChanges());
