import type { APIRequestContext } from '@playwright/test';
import type { Point } from '../../common/geo';
import { expect } from '../support/fixtures';

export const HERE = { lat: -8.0571, lng: -34.8829 };
export const THERE = { lat: -8.0391, lng: -34.8949 };

export async function call<T = Record<string, never>>(request: APIRequestContext, path: string, data: object = {}): Promise<T> {
  const reply = await request.post(`/api/trazi/${path}`, { data, headers: { 'Idempotency-Key': crypto.randomUUID() } });
  expect(reply.ok(), `${path}: ${await reply.text()}`).toBe(true);
  return reply.json();
}

/** Asks for a ride without the form. */
export async function askForRide(passenger: APIRequestContext, more: object = {}) {
  const places = { from: 'Rua da Aurora, 120', to: 'Rua das Flores, 9', origin: HERE, destination: THERE };
  return (await call<{ ride: { code: string; pin: string } }>(passenger, 'rides', { ...places, vehicle: 'carro', ...more })).ride;
}

/** What a driver does with a ride, without a page. */
export function atTheWheel(driver: APIRequestContext, { code, pin }: { code: string; pin: string }) {
  const move = (name: string) => call(driver, `rides/${code}/${name}`, { pin });
  return {
    async accept() {
      await call(driver, 'driver/status', { online: true, ...HERE });
      // An offer goes out within seconds, and maybe to somebody else first.
      await expect.poll(async () => (await driver.post(`/api/trazi/rides/${code}/accept`, { data: {} })).status()).toBe(200);
    },
    arrive: () => move('arrive'),
    start: () => move('start'),
    finish: () => move('finish'),
    received: () => call(driver, `rides/${code}/payment`, { acao: 'recebi' }),
    driveTo: (place: Point) => call(driver, 'driver/ping', { ...place, code }),
  };
}
