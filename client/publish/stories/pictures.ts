import { changePicture } from '../../shell/dom/pictures';
import { gerarAvatar } from '../../shell/ui/avatar';

/** Replaces any picture under `root` that fails to load with the letter avatar of its `data-name`. */
export function showLetterOnError(root: HTMLElement) {
  const showLetter = ({ target }: Event) => {
    if (target instanceof HTMLImageElement) changePicture(target, gerarAvatar(target.dataset.name || 'Alguém'));
  };
  root.addEventListener('error', showLetter, true);
}
