import { element } from '../../../shell/html';
import markup from './courier.html';

/** All of a courier's panel. */
export const root = element(markup);
