import type { Page } from '@playwright/test';
import { type Screen, testScreens } from '../support/screens';

/** The studio is dark unless it is told to follow the device. */
const followTheme = (page: Page) => page.addInitScript(() => localStorage.setItem('estudio-ajustes', '{"tema":"automatico"}'));

const studio = (screen: Omit<Screen, 'userText'>): Screen => ({ at: '/estudio/', prepare: followTheme, userText: false, ...screen });

const tap = (page: Page, name: string) => page.getByRole('button', { name }).first().click();

testScreens([
  studio({ name: 'start', root: 'body' }),
  studio({ name: 'new programme', root: '#novoPrograma', open: (page) => tap(page, 'Criar novo programa') }),
  {
    name: 'studio not installed',
    at: '/estudio',
    prepare: (page) => page.route('**/estudio/?embed=1', (route) => route.fulfill({ status: 404 })),
    root: '#view-estudio:has(.empty)',
    userText: false,
  },
]);
