import { Hono } from 'hono';
import { quoted } from '../../common/text';
import { anybody } from '../accounts/access';
import { holds, mayDealWith } from '../accounts/blocks';
import { cityOf } from '../accounts/cities';
import { settings } from '../core/settings';
import { mediaAddress } from '../media/media';
import { sendDocument } from '../requests/pages';
import { findOrder } from './orders/orders';
import { findStoreBySlug, storeAtAddress } from './orders/stores';

const MAX_TITLE = 40;

/** What people open from a link, without the app around it. */
export const publicPages = new Hono()
  /**
   * A partner store. Any other address below /loja/ is a storefront of the market, in the app. The link with an order opens whatever
   * has become of the store: a customer without an account has nothing else.
   */
  .get('/loja/:slug', anybody, (c, next) => {
    const store = findStoreBySlug(c.req.param('slug'));
    const found = findOrder(c.req.query('pedido') ?? '');
    const hasOrder = !!found?.order.token && found.order.token === c.req.query('t') && found.store.id === store?.id;
    if (!store || (!hasOrder && (!store.owner_sub || !holds(mayDealWith(undefined, store.owner_sub))))) return next();
    // Anybody can register a store under any name, which this site says only of one that the central has released.
    const isReleased = hasOrder || !!storeAtAddress(store.slug);
    const { nome, photo } = isReleased ? store : { nome: 'Loja', photo: null };
    const city = cityOf(store.city)?.name ?? '';
    // A name may be any sentence, and alone in a preview it would be this site's.
    const menu = `Cardápio de ${quoted(nome, MAX_TITLE)}`;
    return sendDocument(c, 'store-page', {
      LOJA_NOME: nome,
      LOJA_TITULO: isReleased ? menu : nome,
      LOJA_DESCRICAO: isReleased
        ? `${menu}, em ${city}. Peça sem instalar nada: a entrega é pelo Trazi e o pagamento vai direto para a loja.`
        : 'Esta loja não está no Trazi agora.',
      LOJA_URL: `${settings.address}/loja/${store.slug}`,
      LOJA_OG_IMAGE: settings.address + (photo ? mediaAddress(photo) : '/icon-512.png'),
      LOJA_CIDADE: city,
    });
  })

  /** A shared ride. */
  .get('/viagem/:token?', anybody, (c) => sendDocument(c, 'shared-ride'));
