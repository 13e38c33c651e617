import type { Feature } from '../shell/feature';
import { type Route, runIsolated } from '../shell/router';
import { citiesLoaded } from '../shell/session';
import { startPostTaps } from './card/taps';
import { showFeed } from './list';
import { startFeed } from './start';

/** The feed; an address may name the post that somebody was sent. */
async function showPlaza({ query }: Route) {
  const list = showFeed();
  const post = Number(query.get('post'));
  if (post) runIsolated(async () => (await import('./share/linked-post')).abrirPostDoLink(post, list));
  await list;
}

/** The first screen is the feed, so its list and cards are in the main script. */
export const feed: Feature = {
  views: [
    { name: 'plaza', title: 'Vedaz Idezave', path: /^\/$/, nav: '/', open: showPlaza },
    {
      name: 'post',
      title: 'Publicação',
      path: /^\/post\/(?<id>\d+)$/,
      nav: '/',
      async open({ params, signal }) {
        const { abrirPublicacao } = await import('./thread');
        if (!signal.aborted) await abrirPublicacao(Number(params.id));
      },
    },
    {
      name: 'cidade',
      title: 'Cidade',
      path: /^\/cidade\/(?<slug>[a-z0-9-]+)$/,
      nav: '/',
      open: async ({ params }) => (await import('./cities/page')).showCidadeView(params.slug ?? ''),
    },
  ],
  taps: {
    '#btn-trending': async () => (await import('./trending')).abrirTrending,
    '#btn-column': async () => (await import('./column')).abrirColuna,
    '[data-search]': async () => (await import('./search')).toggleSearch,
    '[data-tag]': async () => (await import('./search')).searchTag,
  },
  start() {
    startFeed();
    startPostTaps();
  },
  deferred: [
    async () => {
      await citiesLoaded();
      if (/[?&](invite|city)=/.test(location.search)) await (await import('./column/invites')).aceitarConviteDaUrl();
    },
    () => citiesLoaded().then(async () => (await import('./column')).carregarAside()),
    async () => (await import('./guest/start')).startGuests(),
    () => import('./search'), // so that it opens at once
    () => import('./actions'), // the same for a first like
  ],
};
