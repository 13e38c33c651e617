import { distanceKm } from '../../common/geo';
import { findAddresses, nearestAddress } from '../../server/map/streets';
import { signUp } from '../server/requests';
import { expect, test } from '../support/fixtures';

test('every house of the town is found again by its address, on its street', () => {
  const seen = new Set<string>();
  for (let n = 0; n < 300; n++) {
    const place = { lat: -8.04 - (n % 20) * 0.0021, lng: -34.94 + Math.floor(n / 20) * 0.0033 };
    const house = nearestAddress(place);
    if (!house) continue;
    const { street, number, neighbourhood, city } = house;
    const [found] = findAddresses({ street, number, neighbourhood }, { city, near: house, whole: true, limit: 1 });
    expect(found, `${street}, ${number}`).toMatchObject({ street, number, neighbourhood, precision: number ? 'numero' : 'rua' });
    if (number) expect(distanceKm(house, found as typeof house), `${street}, ${number}`).toBeLessThan(0.002);
    const [unknown] = findAddresses({ street, number: '121', neighbourhood }, { city, near: house, whole: true, limit: 1 });
    seen.add(unknown?.precision ?? '');
  }
  expect([...seen].sort()).toEqual(['interpolado', 'rua']);
});

test('a confirmed door is found first, for everybody, and only beside its street', async ({ town }) => {
  const [ana, beto] = [await signUp(town), await signUp(town)];
  const read = async (path: string, cookie = '') => (await fetch(`${town.url}/api/trazi/${path}`, { headers: { cookie } })).json();
  const search = () => read('geocode?q=Rua%20do%20Sol&numero=121&cidade=recife-pe');
  const { suggestions } = await search();
  const last = suggestions.at(-1);
  expect(last.precisao).not.toBe('numero');
  const [bairro, cidade] = last.sub.split(' · ');
  const confirm = async (lat: number) =>
    (await ana.send('/api/trazi/geocode/correct', JSON.stringify({ rua: 'r. do sol', numero: '121', bairro, cidade, lat, lng: last.lng })))
      .status;
  expect(await confirm(last.lat + 0.01), 'a pin a kilometre away').toBe(409);
  expect(await confirm(last.lat + 0.0001)).toBe(200);

  const [first] = (await search()).suggestions;
  expect(first).toMatchObject({ main: 'Rua do Sol, 121', sub: last.sub, precisao: 'numero', lat: last.lat + 0.0001 });
  expect((await read('enderecos', ana.cookie)).itens).toMatchObject([{ main: 'Rua do Sol, 121', numero: '121', precisao: 'pino' }]);
  expect((await read('enderecos', beto.cookie)).itens).toEqual([]);
});
