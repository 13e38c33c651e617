import { garantirScript } from '../../shell/boot/modules';

/** Starts a voice call. False when calls could not be loaded. */
export async function ligarVoz(sub: string, name: string, picture: string | null): Promise<boolean> {
  void import('../../shell/push').then(({ pedirAvisosNoMomento }) => pedirAvisosNoMomento()); // whoever calls wants to be called back
  await garantirScript('voz');
  if (!window.Voz?.ligar) return false;
  void window.Voz.ligar(sub, name, picture);
  return true;
}
