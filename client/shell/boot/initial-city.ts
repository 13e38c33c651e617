import { deviceStorage } from '../device/storage';

/** Holds the city that an invitation named, or what was chosen in its place. */
export const CITY_KEY = 'vorale.city';

/** Holds the city that somebody has chosen in the settings. */
export const DEFAULT_CITY_KEY = 'vorale.city.padrao';

/** The city in which the app opens where the address names none. */
export const defaultCity = () => deviceStorage.get(DEFAULT_CITY_KEY) ?? deviceStorage.get(CITY_KEY) ?? 'todas';

/** The city in which the app opens: the one in the address, or a stored one. Whether it exists is known once the list has arrived. */
export function initialCity() {
  const slug = new URLSearchParams(location.search).get('city') ?? defaultCity();
  return /^[a-z0-9-]+$/.test(slug) ? slug : 'todas';
}
