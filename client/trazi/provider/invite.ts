import { tabStorage } from '../../shell/device/storage';

const CONVITE_KEY = 'trazi-convite';

/** The code of the driver who invited this one, or "". It comes in the address and stays with the tab, through sign-up and reloads. */
export function conviteAtual() {
  const code = new URLSearchParams(location.search)
    .get('convite')
    ?.toUpperCase()
    .replace(/[^\w-]/g, '')
    .slice(0, 24); // no words: the form repeats it
  if (code) tabStorage.set(CONVITE_KEY, code);
  return code || (tabStorage.get(CONVITE_KEY) ?? '');
}
