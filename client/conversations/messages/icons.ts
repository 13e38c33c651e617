import { icon } from '../../shell/ui/icon';

/** The kinds of media, and the eye that marks what opens once. */
export const PA_ICONE = {
  image: icon('image'),
  audio: icon('audio-lines'),
  file: icon('file-text'),
  olho: icon('eye'),
};
