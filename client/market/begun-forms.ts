import { state } from '../shell/state';

/**
 * Keeps the forms in `box` that somebody has begun to fill in, by their id, while the page lives: `restore` puts them in
 * place of those that were just drawn, until `forget` says that one was saved or given up. Each account has its own.
 */
export function keepBegunForms(box: HTMLElement) {
  const begun = new Map<string, HTMLFormElement>();
  const keyOf = (id: string) => `${state.user?.sub} ${id}`;

  box.addEventListener('input', ({ target }) => {
    const form = (target as Element).closest('form');
    if (form) begun.set(keyOf(form.id), form);
  });

  return {
    restore() {
      for (const drawn of box.querySelectorAll('form')) {
        const kept = begun.get(keyOf(drawn.id));
        if (kept && kept !== drawn) drawn.replaceWith(kept);
      }
    },
    forget: (id: string) => begun.delete(keyOf(id)),
  };
}
