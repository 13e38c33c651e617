import { showSignedOut, showSignInHint } from './account/guest';
import { setSignedOutNotice } from './account/page-account';
import { submitSignOut } from './account/sign-out';
import { loadFonts } from './boot/fonts';
import { loadIcons } from './boot/icons';
import { citiesArrived, citiesLoaded } from './city';
import { startPlayback } from './device/playback';
import type { Feature } from './feature';
import { setUnauthorizedHandler } from './request';
import { navigateTo } from './router';
import { forMembers } from './session';
import { state } from './state';
import { startMenu } from './ui/menu';
import { startTheme } from './ui/theme';
import type { MensagemSw } from './worker/messages';

export const shell: Feature = {
  views: [
    {
      name: 'entrar',
      title: 'Entrar',
      path: /^\/(entrar|cadastro)$/,
      section: 'entrar-page',
      nav: '/entrar',
      mode: 'entrar-mode',
      open: async () => (await import('./account/signin')).showEntrarView(),
    },
  ],
  taps: {
    '#btn-signout, #btn-signout-nav': async () => submitSignOut, // in the main script: it must answer without a connection
    '#nav-contas': async () => (await import('./account/connected')).abrirModalContas,
    '[data-abrir-baixar-app]': async () => {
      const { abrirModalBaixarApp } = await import('./install/installer');
      return () => abrirModalBaixarApp();
    },
  },
  start() {
    startTheme();
    setUnauthorizedHandler(showSignInHint);
    setSignedOutNotice(showSignedOut);
    startMenu();
    startPlayback();
    // From the start, because a notification may be tapped while the page still loads. Features listen for their own messages.
    navigator.serviceWorker?.addEventListener('message', ({ data }: MessageEvent<MensagemSw | null>) => {
      if (data?.tipo === 'abrir-url' && data.url) void navigateTo(data.url);
    });
    if (DEV) void import('./boot/dev').then(({ followChanges }) => followChanges());
  },
  deferred: [
    () => citiesLoaded().then(citiesArrived),
    async () => (await import('./dom/wheel-scroll')).enableHorizontalWheelScroll(),
    async () => (await import('./dom/sheet-drag')).enableSheetDrag(),
    async () => (await import('./dom/dialogs')).closeOnOutsideTap(),
    async () => (await import('./dom/field-height')).fitFieldHeights(),
    loadIcons,
    loadFonts,
    async () => (await import('./net/audience')).startAudience(),
    async () => state.user?.profileDone === false && (await import('./account/profile-form')).abrirPerfilObrigatorio(),
    async () => state.user && (await import('./account/connected')).carregarContasConectadas(),
    async () => (await import('./net/offline')).startOffline(),
    async () => {
      await (await import('./install')).startInstall();
      (await import('./tour')).VoraleTour.pronto(); // after it, because it keeps away from what is open
    },
    () => forMembers(async () => (await import('./push')).garantirPush()),
    async () => DEV || (await import('./boot/updates')).startUpdates(),
  ],
};
