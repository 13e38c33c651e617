import { photo } from '../support/files';
import { expect, test } from '../support/fixtures';

test('the photos of a listing become a short video that sells it', async ({ someone }) => {
  const { page, context } = await someone('Ana');
  const imageKeys = [await photo(context.request, 900, 900, 'red'), await photo(context.request, 600, 900, 'blue')];
  const listing = {
    title: 'Bicicleta aro 29 com bagageiro, cesta e uma campainha que assusta os pombos',
    price: 450,
    category: 'Esportes e Lazer',
    condition: 'Usado',
    city: 'recife-pe',
    contact: '(81) 98765-4321',
    imageKey: imageKeys[0],
    imageKeys,
    plan: 'free',
  };
  const reply = await context.request.post('/api/market', { data: listing });
  expect(reply.ok(), await reply.text()).toBe(true);
  const [item] = (await (await context.request.get('/api/market?city=recife-pe')).json()).items;

  await page.goto(`/anuncio/${item.id}`);
  await page.getByRole('button', { name: 'Gerar Rivir' }).click();
  await expect(page.getByRole('button', { name: 'Montando…' })).toBeVisible();
  const recorder = page.getByRole('dialog', { name: 'Novo Rivir' });
  await expect(recorder.getByText('Slideshow do anúncio pronto. Confira a legenda e publique.')).toBeVisible({ timeout: 60_000 });
  await expect(page).toHaveURL(/\/flash$/);
  await expect(recorder.getByLabel('Legenda')).toHaveValue(`${listing.title} — R$\u00a0450,00`);
  await expect(recorder.getByLabel('Cidade do Rivir')).toHaveValue('recife-pe');
  await recorder.getByRole('button', { name: 'Publicar Rivir' }).click();
  await expect(page.getByText('Rivir publicado! Ele já está no feed.')).toBeVisible({ timeout: 60_000 });

  const [clip] = (await (await context.request.get('/api/flash')).json()).flashes;
  expect(clip).toMatchObject({ largura: 720, altura: 1280, product: { id: item.id } });
  const scenes = await page.evaluate(async (address) => {
    const video = Object.assign(document.createElement('video'), { src: address, muted: true });
    await new Promise((resolve) => video.addEventListener('loadeddata', resolve));
    const context = new OffscreenCanvas(720, 1280).getContext('2d') as OffscreenCanvasRenderingContext2D;
    const colours: string[] = [];
    for (const moment of [1, 3, 5, 7]) {
      const painted = new Promise((resolve) => video.requestVideoFrameCallback(resolve)); // "seeked" comes before the frame is there
      video.currentTime = moment;
      await painted;
      context.drawImage(video, 0, 0);
      const [red = 0, , blue = 0] = context.getImageData(360, 200, 1, 1).data;
      colours.push(red > blue ? 'red' : 'blue');
    }
    return { colours, duration: video.duration };
  }, clip.video);
  expect(scenes.colours).toEqual(['red', 'blue', 'red', 'blue']);
  expect(scenes.duration).toBeCloseTo(8, 1);
});
