import type { ChosenKind } from '../../../common/posts';
import { tipoDoPost } from '../../feed';
import { composer, inComposer, textField } from '../field';
import { pending } from './pending';

export const CLIP_PLACEHOLDER = 'Escreva uma legenda para o clipe…';

/** What the chips say, in their order. */
export const KINDS: Record<ChosenKind, string> = {
  post: 'Conversa',
  humor: 'Humor',
  curiosidade: 'Curiosidade',
  noticia: 'Notícia',
  descoberta: 'Descoberta',
  educativo: 'Aprender',
  pergunta: 'Pergunta à cidade',
  procura: 'Estou procurando',
  indicacao: 'Indique aí',
  alerta: 'Alerta',
  achados: 'Achados e perdidos',
};

/** Makes the post one of a kind, with a hint and a neighbourhood; "post" is a plain one. */
export function aplicarTipo(kind: ChosenKind) {
  const known = tipoDoPost(kind);
  pending.kind = known ? kind : 'post';
  for (const chip of composer.querySelectorAll<HTMLButtonElement>('[name=kind]')) chip.ariaPressed = String(chip.value === pending.kind);
  inComposer('.kind-hint').textContent = known?.dica ?? '';
  inComposer('.kind-hint').hidden = inComposer('.neighborhood').hidden = !known;
  if (known) textField.placeholder = `${known.rotulo} — escreva aqui…`;
  else textField.placeholder = pending.clip?.key ? CLIP_PLACEHOLDER : 'No que você está pensando?';
}
