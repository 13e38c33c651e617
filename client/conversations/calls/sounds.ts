import { loadScript } from '../../shell/boot/load';
import type { Sons } from '../sounds/sons.module';

const { vSons, build = '0' } = document.documentElement.dataset;
let loading: Promise<unknown> | undefined;

/** The sound player, or undefined when it could not be loaded. */
export async function garantirSons(): Promise<Sons | undefined> {
  loading ??= window.Sons ? Promise.resolve() : loadScript(`/sons.js?v=${vSons ?? build}`);
  await loading;
  return window.Sons;
}

/** Plays or stops a sound, loading the player first if need be. */
export const som = (name: keyof Sons) => void garantirSons().then((sons) => sons?.[name]());
