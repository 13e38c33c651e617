import { garantirScript } from '../../shell/boot/modules';

/** Starts a voice call. False when the voice module could not be loaded. */
export async function ligarVoz(sub: string, name: string, picture: string | null): Promise<boolean> {
  void import('../../shell/push').then(({ pedirAvisosNoMomento }) => pedirAvisosNoMomento()); // a caller wants to know when they are called back
  await garantirScript('voz');
  if (!window.Voz?.ligar) return false;
  void window.Voz.ligar(sub, name, picture);
  return true;
}
