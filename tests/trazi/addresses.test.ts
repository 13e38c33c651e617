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
    const [found] = findAddresses({ street, number, neighbourhoods: [neighbourhood] }, { city, near: house, whole: true, limit: 1 });
    expect(found, `${street}, ${number}`).toMatchObject({ street, number, neighbourhood, precision: number ? 'numero' : 'rua' });
    if (number) expect(distanceKm(house, found as typeof house), `${street}, ${number}`).toBeLessThan(0.002);
    const [unknown] = findAddresses(
      { street, number: '121', neighbourhoods: [neighbourhood] },
      { city, near: house, whole: true, limit: 1 },
    );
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

test("one person's pin moves no door that the map knows, except for themselves", async ({ town }) => {
  const people = [await signUp(town), await signUp(town), await signUp(town)] as const;
  const find = async (numero: string, { cookie } = people[2], q = 'rua do sol boa vista') => {
    const query = new URLSearchParams({ q, numero, cidade: 'recife-pe' }); // typed without a comma
    const { suggestions } = await (await fetch(`${town.url}/api/trazi/geocode?${query}`, { headers: { cookie } })).json();
    expect(suggestions).toHaveLength(1);
    return suggestions[0];
  };
  const known = await find('120');
  expect(known).toMatchObject({ main: 'Rua do Sol, 120', sub: 'Boa Vista · Recife', precisao: 'numero' });
  expect(await find('', people[2], 'rua do sol 120 ap 301 boa vista'), 'with a flat').toEqual(known);
  const pin = { lat: known.lat + 0.0003, lng: known.lng };
  const confirm = async (who: (typeof people)[number], numero: string) => {
    const address = { rua: 'Rua do Sol', numero, bairro: 'Boa Vista', cidade: 'Recife', ...pin };
    expect((await who.send('/api/trazi/geocode/correct', JSON.stringify(address))).status).toBe(200);
  };
  await confirm(people[0], '120');
  expect(await find('120')).toEqual(known);
  expect(await find('120', people[0])).toMatchObject(pin);
  await confirm(people[1], '120');
  expect(await find('120')).toMatchObject(pin);

  await confirm(people[0], 'S/N');
  expect(await find('S/N'), 'many houses have no number').toMatchObject({ precisao: 'rua' });
});
