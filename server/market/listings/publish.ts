import { randomBytes } from 'node:crypto';
import { eq } from 'drizzle-orm';
import { Hono } from 'hono';
import type { NewListingReply } from '../../../client/market/records';
import { formatDate } from '../../../common/dates';
import { MARKET_CATEGORIES, MAX_LISTING_PHOTOS } from '../../../common/market';
import { formatCents, reaisToCents } from '../../../common/money';
import { DAY_MS } from '../../../common/time';
import { member, requireUser, staff } from '../../accounts/access';
import { requireCity } from '../../accounts/cities';
import type { Account } from '../../accounts/schema';
import { db } from '../../core/db';
import { Refusal } from '../../core/errors';
import { idParam, list, oneOf, readBody, required, text, whole } from '../../core/validate';
import { write } from '../../core/write';
import { createPost } from '../../feed/posts/create';
import { ownFile } from '../../media/media';
import { notify } from '../../notices/notices';
import { payments } from '../../payments/schema';
import { type Listing, listings } from '../schema';
import { storeChannelOf } from '../seller/store';
import { listingFields, MAX_REAIS } from './fields';
import { marketRules } from './rules';
import { freeListings } from './schema';

const photoKey = text(200, 'A foto');

export const publishRoutes = new Hono()
  .post('/api/market', member, async (c) => {
    const { imageKey, imageKeys, plan, title, price, category, city, ...sent } = await readBody(c, {
      ...listingFields,
      category: oneOf(MARKET_CATEGORIES, 'A categoria'),
      imageKey: photoKey,
      imageKeys: list(photoKey, MAX_LISTING_PHOTOS, 'A lista de fotos'),
      plan: oneOf(['free', 'pago'], 'O plano').default('free'),
    });
    return write<NewListingReply>(c, () => {
      const seller = requireUser(c);
      const keys = [...new Set(imageKeys.length ? imageKeys : [imageKey])].filter(Boolean);
      const [image_r2_key = null, ...photos] = keys.map((key) => ownFile(seller, key, 'image').key);
      if (!image_r2_key && !sent.body) throw new Refusal(400, 'Descreva o produto ou anexe uma foto para publicar.');
      const offered = {
        seller_sub: seller.id,
        title,
        body: sent.body,
        city: requireCity(city || 'todas'),
        category,
        condition: sent.condition,
        price_cents: reaisToCents(price ?? 0),
        contact: sent.contact,
        pickup_address: sent.pickupAddress,
        image_r2_key,
        photos,
        canal: channelOf(seller),
      };
      return plan === 'pago' ? requestHighlight(offered) : publishFree(seller, offered);
    });
  })

  /** The staff has received the money for a highlight. */
  .post('/api/admin/market/:id/approve', staff('financeiro'), async (c) => {
    const { days, amount } = await readBody(c, {
      days: required(whole(1, 365, 'O número de dias'), 'Diga por quantos dias o anúncio fica no ar.'),
      amount: whole(0, MAX_REAIS * 100, 'O valor'),
    });
    return write<{ ok: true }>(c, () => {
      const pending = db
        .select()
        .from(listings)
        .where(eq(listings.id, idParam(c)))
        .get();
      if (!pending) throw new Refusal(404, 'Este anúncio não existe mais.');
      if (pending.status !== 'pendente') throw new Refusal(409, 'Este anúncio não está à espera de pagamento.');
      const now = Date.now();
      const listing = db
        .update(listings)
        .set({ status: 'ativo', created_at: now, ends_at: now + days * DAY_MS, expired: false })
        .where(eq(listings.id, pending.id))
        .returning()
        .get();
      const payment = {
        payer_sub: listing.seller_sub,
        kind: 'market',
        amount_cents: amount ?? 0,
        note: `Destaque: ${listing.title}`,
      } as const;
      db.insert(payments)
        .values({ id: randomBytes(12).toString('hex'), ...payment, details: { ref_id: listing.id }, paid_at: now })
        .run();
      const post = announce(listing);
      notify(listing.seller_sub, 'market', requireUser(c), { entity: 'post', entity_id: post.id, text: `No ar: ${listing.title}` });
      return { ok: true };
    });
  });

type Offered = Omit<typeof listings.$inferInsert, 'ends_at'>;

function publishFree(seller: Account, offered: Offered): NewListingReply {
  const { selo, selo_limite, selo_dias, gratis_dias, pode_gratis, libera_em } = marketRules(seller);
  if (!pode_gratis) {
    throw new Refusal(
      409,
      libera_em
        ? `Seu próximo anúncio grátis libera em ${formatDate(libera_em)}. Com o Destaque você não precisa esperar.`
        : `Você já tem ${selo_limite} anúncios em uso. Exclua um deles ou escolha o Destaque.`,
    );
  }
  const dias = selo ? selo_dias : gratis_dias;
  const ends_at = Date.now() + dias * DAY_MS;
  if (!selo) {
    db.insert(freeListings)
      .values({ seller_sub: seller.id, ends_at })
      .onConflictDoUpdate({ target: freeListings.seller_sub, set: { ends_at } })
      .run();
  }
  const listing = db
    .insert(listings)
    .values({ ...offered, plan: selo ? 'selo' : 'free', ends_at })
    .returning()
    .get();
  announce(listing);
  return { id: listing.id, dias };
}

/** It goes on the air, and into the feed, once the staff has its payment. */
function requestHighlight(offered: Offered): NewListingReply {
  const { id } = db
    .insert(listings)
    .values({ ...offered, plan: 'pago', status: 'pendente', ends_at: Date.now() })
    .returning()
    .get();
  const price = formatCents(marketRules(undefined).pago_cents);
  return { id, pendente: true, aviso: `Anúncio guardado. A equipe combina com você o pagamento de ${price}, e ele entra no ar.` };
}

function channelOf({ id }: Account): Listing['canal'] {
  const channel = storeChannelOf(id);
  return channel && { nome: channel.nome, username: channel.username };
}

/** Puts a listing into the feed of its city. */
const announce = ({ id, seller_sub, title, body, city, image_r2_key }: Listing) =>
  createPost({
    author_sub: seller_sub,
    body,
    subject: title,
    city,
    listing_id: id,
    ...(image_r2_key && { media_type: 'image', files: [image_r2_key] }),
  });
