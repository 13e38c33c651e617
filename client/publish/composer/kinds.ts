import { tipoDoPost } from '../../feed';
import { composer, part, text } from '../field';
import { pending } from './pending';

export const CAPTION = 'Escreva uma legenda para o clipe…';

/** What a post can be, by its key, in the order of the chips. */
export const KINDS = {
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
export function aplicarTipo(kind: string) {
  const known = tipoDoPost(kind);
  pending.kind = known ? kind : 'post';
  for (const chip of composer.querySelectorAll<HTMLButtonElement>('[name=kind]')) chip.ariaPressed = String(chip.value === pending.kind);
  part('.kind-hint').textContent = known?.dica ?? '';
  part('.kind-hint').hidden = part('.neighborhood').hidden = !known;
  if (known) text.placeholder = `${known.rotulo} — escreva aqui…`;
  else text.placeholder = pending.clip?.key ? CAPTION : 'No que você está pensando?';
}
