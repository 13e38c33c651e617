import { avisoRapido } from '../shell/toast';

/** The toast of direct messages: it stays longer than the app's. */
export const prToast = (text: string) => avisoRapido(text, 3200);

/** The toast of rooms and groups. */
export const salaAviso = (text: string) => avisoRapido(text, 4200);
