/** Where a device keeps the city that an invitation named. */
export const CITY_KEY = 'vorale.city';

/** The city in which the app opens: the one in the address, or the one kept here. Whether it exists is known once the list has arrived. */
export function initialCity() {
  const named = new URLSearchParams(location.search).get('city') ?? keptCity();
  return /^[a-z0-9-]+$/.test(named) ? named : 'todas';
}

function keptCity() {
  try {
    return localStorage.getItem(CITY_KEY) ?? '';
  } catch {
    return ''; // where somebody forbids cookies
  }
}
