import { and, eq, lte } from 'drizzle-orm';
import { Hono } from 'hono';
import type { NewListingReply } from '../../../client/market/records';
import { formatBrazilianDay } from '../../../common/dates';
import { MARKET_CATEGORIES, MAX_LISTING_PHOTOS } from '../../../common/market';
import { formatCents } from '../../../common/money';
import { DAY_MS } from '../../../common/time';
import { member, requireUser } from '../../accounts/access';
import { announceAdContact } from '../../accounts/alerts';
import type { Account } from '../../accounts/schema';
import { countRowsWhere, db } from '../../core/db';
import { Refusal } from '../../core/errors';
import { requireCleanText } from '../../core/filter';
import { list, oneOf, readBody, text } from '../../core/validate';
import { write } from '../../core/write';
import { ownFile } from '../../media/media';
import { makes } from '../../requests/idempotency';
import { type Listing, listings } from '../schema';
import { storeChannelOf } from '../seller/store';
import { columnsOf, listingFields, writtenText } from './fields';
import { announce } from './highlight';
import { marketRules } from './rules';
import { freeListings } from './schema';

const photoKey = text(200, 'A foto');

export const publishRoutes = new Hono().post('/api/market', member, makes(listings), async (c) => {
  const { imageKey, imageKeys, plan, ...sent } = await readBody(c, {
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
      ...columnsOf(sent),
      seller_sub: seller.id,
      image_r2_key,
      photos,
      canal: channelOf(seller),
    };
    // Not only when it is announced: a highlight would be paid for by then.
    requireCleanText(writtenText(sent), { kind: 'post', author_sub: seller.id });
    announceAdContact(seller, 'listingContact', undefined, offered.contact ?? '');
    return plan === 'pago' ? requestHighlight(seller, offered) : publishFree(seller, offered);
  });
});

type Offered = Omit<typeof listings.$inferInsert, 'ends_at'>;

function publishFree(seller: Account, offered: Offered): NewListingReply {
  const { selo, selo_limite, selo_dias, gratis_dias, pode_gratis, libera_em } = marketRules(seller);
  if (!pode_gratis) {
    throw new Refusal(
      409,
      selo
        ? `Você já tem ${selo_limite} anúncios em uso. Exclua um deles ou escolha o Destaque.`
        : libera_em
          ? `Seu próximo anúncio grátis libera em ${formatBrazilianDay(libera_em)}. Com o Destaque você não precisa esperar.`
          : 'O anúncio grátis não está disponível agora. Escolha o Destaque.',
    );
  }
  const dias = selo ? selo_dias : gratis_dias;
  const ends_at = Date.now() + dias * DAY_MS;
  if (!selo) {
    db.insert(freeListings)
      .values({ seller_sub: seller.id, ends_at })
      // One that takes the place of another does not put off the next, nor can it be replaced for longer.
      .onConflictDoUpdate({ target: freeListings.seller_sub, set: { ends_at }, setWhere: lte(freeListings.ends_at, Date.now()) })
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

/** Of one seller. The staff's list has an end, and whoever fills it would keep everybody else's off the air. */
const MAX_PENDING = 5;

/** It goes on the air, and into the feed, once the staff has its payment. */
function requestHighlight(seller: Account, offered: Offered): NewListingReply {
  if (countRowsWhere(listings, and(eq(listings.seller_sub, seller.id), eq(listings.status, 'pendente'))) >= MAX_PENDING)
    throw new Refusal(
      409,
      `Você já tem ${MAX_PENDING} anúncios esperando o pagamento do Destaque. Combine com a equipe e publique o próximo.`,
    );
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
