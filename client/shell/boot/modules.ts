import { loadScript } from './load';

/** Features that come as scripts of their own when something needs them first, and their files without ".module.ts". */
const SCRIPTS_POR_VIEW: Record<string, string> = {
  radio: 'radio',
  trazi: 'trazi',
  vezoruvaveru: 'vezoruvaveru',
  voz: 'voice',
  vovovo: 'vovovo',
};

const root = document.documentElement;

export const carimboBuild = () => root.dataset.build || '0';

/** The page's root says which version of each it was built with. */
const carimboDoScript = (name: string) => root.getAttribute(`data-v-${name}`) || carimboBuild();

const scriptsBaixados = new Map<string, Promise<boolean>>();

/** Resolves when a feature's script has run: true, or false when there is none or it could not be loaded this time. */
export async function garantirScript(name: string): Promise<boolean> {
  if (!Object.hasOwn(SCRIPTS_POR_VIEW, name)) return false;
  const load = scriptsBaixados.get(name) ?? loadScript(`/${SCRIPTS_POR_VIEW[name]}.js?v=${carimboDoScript(name)}`);
  scriptsBaixados.set(name, load);
  const loaded = await load;
  if (!loaded && scriptsBaixados.get(name) === load) scriptsBaixados.delete(name); // the next visit tries again
  return loaded;
}
