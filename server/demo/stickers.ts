import { comments } from '../feed/posts';
import { storeMedia } from '../media/media';
import { stickers as collections } from '../publish/stickers';
import { person } from './people';
import { render } from './scenes';
import { at, type Drawing } from './scenes/brushes';
import { capybara, cat, dog } from './scenes/figures';
import { sign } from './scenes/letters';

/** What Gabi draws for the town's conversations. */
const drawn: Record<string, Drawing> = {
  'Capivara no frevo': sticker(capybara(150, 210, 2.3) + parasol(78, 118), 'TESOURA', '#f7c531'),
  'Caramelo pontual': sticker(dog(152, 218, 2.9), 'CHEGUEI', '#8fc9d2'),
  'Gato de segunda': sticker(cat(160, 222, 3.4), 'SÓ MAIS 5 MIN', '#f3a9b5'),
  'Gata informada': sticker(cat(160, 222, 3.4, '#5b5148'), 'CONTA TUDO', '#b9cfa8'),
};

function sticker(figure: string, words: string, color: string): Drawing {
  const text = (ink: string, weight: number) => sign(160, 268, words, words.length > 9 ? 24 : 34, ink, weight);
  const art = `<circle cx="160" cy="140" r="120" fill="${color}"/>${figure}${text('#22301f', 9)}${text('#ffffff', 4)}`;
  return { width: 320, height: 320, art };
}

function parasol(x: number, y: number) {
  const slices = ['#e2483d', '#f7f4ee', '#2f6fc0', '#f7f4ee', '#2f9e6b'];
  const art = slices.map((slice, i) => `<path d="M0-34L${-40 + i * 16} 0h16z" fill="${slice}"/>`);
  return at(x, y, `<path d="M0-34V40" stroke="#22301f" stroke-width="4" stroke-linecap="round"/>${art.join('')}`, 1, -12);
}

/** Gabi's stickers: in their own collection, in those of some friends, and in a conversation. */
export async function stickers() {
  for (const [name, drawing] of Object.entries(drawn)) {
    const { key } = await storeMedia(await render(drawing, 480).png().toBuffer(), 'sticker');
    for (const friend of ['gabi', 'marina', 'caio'])
      collections.add({ key, name, category: 'bichos', is_public: true, owner_sub: person(friend).id });
  }
  const wish = comments.find(({ body }) => body.includes('capivara fazendo a tesoura'));
  const wished = collections.find(({ name }) => name === 'Capivara no frevo');
  if (wish && wished) comments.add({ ...wish, id: undefined, body: '', sticker_key: wished.key, created_at: wish.created_at + 60_000 });
}
