import { Hono } from 'hono';
import type { Sticker } from '../../client/publish/records';
import { FIGURINHAS_GIF, FIGURINHAS_PRACA } from '../../common/stickers';
import { type Account, requireUser } from '../accounts/accounts';
import { fields, Refusal, text } from '../core/fields';
import { Collection } from '../core/store';

/** A picture in somebody's collection. */
interface StickerRecord extends Sticker {
  /** None once its owner took it out: comments still show it, and others may still save it. */
  owner_sub: string | null;
  category: string;
  is_public: boolean;
}

export const stickers = new Collection<StickerRecord>('stickers');

const openSet = new Set([...FIGURINHAS_PRACA, ...FIGURINHAS_GIF].map(({ key }) => key));

/** Whether a key names a sticker, of the open set or made by somebody. */
export const isSticker = (key: string) => openSet.has(key) || !!stickers.find((sticker) => sticker.key === key);

const read = (form: FormData | undefined, field: string, max: number, called: string) => text(max, called)(form?.get(field) ?? '');

/** Puts a picture that was just sent into its maker's collection. */
export function addSticker(maker: Account, key: string, form?: FormData): Sticker {
  const name = read(form, 'name', 60, 'O nome da figurinha');
  const category = read(form, 'category', 40, 'A categoria');
  return stickerFor(stickers.add({ key, name, category, is_public: form?.get('is_public') === '1', owner_sub: maker.id }));
}

const stickerFor = ({ id, key, name }: Readonly<StickerRecord>): Sticker => ({ id, key, name });

const collectionOf = (owner: Account) => stickers.filter(({ owner_sub }) => owner_sub === owner.id);

export const stickerRoutes = new Hono()
  .get('/api/stickers', (c) => c.json({ stickers: collectionOf(requireUser(c)).reverse().map(stickerFor) }))

  .delete('/api/stickers/:id', (c) => {
    const sticker = stickers.get(Number(c.req.param('id')));
    if (sticker?.owner_sub !== requireUser(c).id) throw new Refusal(404, 'Essa figurinha não está mais na sua coleção.');
    stickers.change(sticker, { owner_sub: null });
    return c.json({ ok: true });
  })

  // A refusal comes with 200: the short videos show the text of no other.
  .post('/api/stickers/adopt-key', async (c) => {
    const owner = requireUser(c);
    const { key } = await fields(c, { key: text(200, 'A figurinha') });
    const found = stickers.find((sticker) => sticker.key === key);
    if (!found) return c.json({ ok: false, error: 'Essa figurinha não existe mais.' });
    const ja_tinha = collectionOf(owner).some((sticker) => sticker.key === key);
    const { id, ...picture } = found;
    if (!ja_tinha) stickers.add({ ...picture, owner_sub: owner.id });
    return c.json({ ok: true, ja_tinha });
  });
