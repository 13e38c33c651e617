import { must } from '../../shell/dom/query';
import { add } from '../../shell/html';
import { view } from '../browse/view';
import markup from './form.html';
import './composer.css';

add(view, markup);

export const sheet = must<HTMLDialogElement>('#feira-form-card', view);
export const form = must<HTMLFormElement>('#feira-form', sheet);
export const publishButton = must<HTMLButtonElement>('#feira-publish', sheet);
