import { element } from '../../../shell/html';
import markup from './desk.html';

/** All of a store's panel. */
export const root = element(markup);
