import type { Page } from '@playwright/test';
import type { Town } from '../support/fixtures';
import { HOSTILE } from '../support/hostile';
import { type Screen, testScreens } from '../support/screens';
import { openProgramme } from './programme';

/** The studio is dark unless it is told to follow the device. */
const followTheme = (page: Page) => page.addInitScript(() => localStorage.setItem('estudio-ajustes', '{"tema":"automatico"}'));

const studio = (screen: Screen): Screen => ({ at: '/estudio/', prepare: followTheme, userText: false, ...screen });

const tap = (page: Page, name: string) => page.getByRole('button', { name }).first().click();

/** Follows the invitation of somebody who directs a programme. */
async function join(page: Page, { account }: Town) {
  const director = await account('Ana');
  const { codigo } = await (await director.context.request.post('/api/estudio/salas', { data: { titulo: 'Piloto' } })).json();
  await page.goto(`/estudio/?sala=${codigo}`);
  await page.getByText('Câmera conectada').waitFor();
}

testScreens([
  studio({ name: 'start', root: 'body' }),
  studio({ name: 'new programme', root: '#novoPrograma', open: (page) => tap(page, 'Criar novo programa') }),
  studio({
    name: 'open programmes',
    root: '#areaAndamento',
    userText: undefined,
    async open(page) {
      await page.request.post('/api/estudio/salas', { data: { titulo: `Piloto ${HOSTILE}` } });
      await tap(page, 'Programas em andamento');
      await page.getByRole('button', { name: 'Entrar' }).waitFor();
    },
  }),
  studio({
    name: 'library with a recording',
    root: '#areaGravacoes',
    userText: undefined,
    async prepare(page) {
      await followTheme(page);
      const recording = JSON.stringify([{ titulo: `Piloto ${HOSTILE}`, em: Date.now(), canais: 'Local', mb: '12.3' }]);
      await page.addInitScript((stored) => localStorage.setItem('estudio-gravacoes', stored), recording);
    },
    open: (page) => tap(page, 'Piloto'),
  }),
  ...['Geral', 'Câmera', 'Áudio', 'Gravação'].map((tab) =>
    studio({
      name: `settings: ${tab}`,
      root: '#modalConfig',
      async open(page) {
        await tap(page, 'Configurações');
        await page.getByRole('tab', { name: tab }).click();
      },
    }),
  ),
  studio({ name: 'director', root: '#diretor', userText: undefined, open: (page) => openProgramme(page, HOSTILE) }),
  studio({
    name: 'panels of the director, all at once',
    root: '#diretor',
    async open(page) {
      await openProgramme(page);
      for (const panel of await page.locator('.panel').all()) await panel.evaluate((element) => element.removeAttribute('hidden'));
    },
  }),
  studio({ name: 'invitation', root: '#modalConvite', open: (page) => openProgramme(page).then(() => tap(page, 'Convidar')) }),
  studio({
    name: 'lobby with its options',
    root: '#lobby',
    userText: 'attributes',
    open: (page, town) => join(page, town).then(() => tap(page, 'Configuração')),
  }),
  studio({ name: 'camera', root: '#camera', open: (page, town) => join(page, town).then(() => tap(page, 'Entrar no estúdio →')) }),
  {
    name: 'studio not installed',
    at: '/estudio',
    prepare: (page) => page.route('**/estudio/?embed=1', (route) => route.fulfill({ status: 404 })),
    root: '#view-estudio:has(.empty)',
    userText: false,
  },
]);
