import sharp from 'sharp';
import type { VovovoDeck, VovovoInteracoes } from '../../client/vovovo/records';
import { type Account, expect } from '../support/fixtures';

/** Puts somebody into the dating section. */
export async function joinDating({ context }: Account, profile: object = {}) {
  const reply = await context.request.post('/api/vovovo/profile', { data: { enabled: true, age: 30, ...profile } });
  expect(reply.ok(), await reply.text()).toBe(true);
}

/** A lasting photo of the profile, or a story. */
export async function addPhoto({ context }: Account, background: string, path = '/api/vovovo/photos') {
  const buffer = await sharp({ create: { width: 300, height: 400, channels: 3, background } })
    .png()
    .toBuffer();
  const media = { name: 'eu.png', mimeType: 'image/png', buffer };
  const reply = await context.request.post(path, { multipart: { media } });
  expect(reply.ok(), await reply.text()).toBe(true);
}

export async function readDeck({ context }: Account, filters = ''): Promise<VovovoDeck> {
  const reply = await context.request.get(`/api/vovovo/deck?km=500&${filters}`);
  expect(reply.ok(), await reply.text()).toBe(true);
  return reply.json();
}

export const readInteractions = async ({ context }: Account): Promise<VovovoInteracoes> =>
  (await context.request.get('/api/vovovo/interactions')).json();

export const react = async (from: Account, to: Account, kind: 'curtida' | 'flechada') =>
  (await from.context.request.post('/api/vovovo/like', { data: { toSub: to.user.sub, kind } })).json();

export const names = (cards: { name: string }[]) => cards.map(({ name }) => name);
