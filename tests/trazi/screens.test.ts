import type { Page } from '@playwright/test';
import { expect, type Town } from '../support/fixtures';
import { HOSTILE } from '../support/hostile';
import { testScreens } from '../support/screens';

const HERE = { lat: -8.0571, lng: -34.8829 };
const options = { permissions: ['geolocation'], geolocation: { latitude: HERE.lat, longitude: HERE.lng } };

/** Puts the demo's driver online and sends them a ride, which they carry on by these steps. */
const withRide =
  (...steps: string[]) =>
  async (page: Page, { resident }: Town) => {
    const post = async (who: Page, path: string, data: object = {}) => {
      const reply = await who.request.post(`/api/trazi/${path}`, { data });
      expect(reply.ok(), await reply.text()).toBe(true);
      return reply.json();
    };
    await post(page, 'driver/status', { online: true, ...HERE });
    const { page: passenger } = await resident('marina');
    const from = `Rua da Aurora, 325 · Boa Vista · Recife ${HOSTILE}`;
    const to = 'Praça do Coreto, em frente à padaria · Graças · Recife';
    const trip = { from, to, vehicle: 'carro', origin: { lat: -8.06, lng: -34.881 }, destination: { lat: -8.0391, lng: -34.8949 } };
    const { ride } = await post(passenger, 'rides', trip);
    for (const step of steps) await post(page, `rides/${ride.code}/${step}`);
  };

const openTab = (name: string) => (page: Page) => page.getByRole('tab', { name }).click();
const driver = { as: 'motorista', at: '/motorista', root: '#view-motorista', options };

testScreens([
  { ...driver, name: 'driver, offline', userText: false },
  { ...driver, name: 'driver with a ride on offer', prepare: withRide(), open: (page) => expect(page.getByText('Aceitar')).toBeVisible() },
  { ...driver, name: 'driver on the way', prepare: withRide('accept') },
  { ...driver, name: 'driver at the door', prepare: withRide('accept', 'arrive') },
  {
    ...driver,
    name: 'boarding code',
    prepare: withRide('accept', 'arrive'),
    open: (page) => page.locator('#mot-acao').click(),
    root: '#trazi-pin-sheet',
    userText: false,
  },
  {
    ...driver,
    name: "driver's money",
    async open(page) {
      await openTab('Dinheiro')(page);
      await page.getByText(/^Chave Pix: /).click();
      await page.getByText('Semanas anteriores').click();
    },
  },
  { ...driver, name: "driver's account", open: openTab('Conta') },
  { ...driver, name: 'programme for the first drivers', as: 'motorista2', open: openTab('Dinheiro'), userText: false },
  { ...driver, name: 'driver at a desk', desktop: true, prepare: withRide('accept') },
  { ...driver, name: 'sign-up of a driver', as: 'caio', userText: 'attributes' },
  { ...driver, name: 'sign-up of a driver, for guests', as: null, userText: false },
]);
