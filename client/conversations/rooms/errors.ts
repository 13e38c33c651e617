import { failureText, isAbort, isUnauthorized, showError } from '../../shell/request';
import { salaAviso } from '../toasts';

/** `showError` with the rooms' longer toast. */
export const showRoomError = (error: unknown) =>
  isAbort(error) || isUnauthorized(error) ? showError(error) : salaAviso(failureText(error));
