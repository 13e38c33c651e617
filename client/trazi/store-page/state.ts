import { deviceStorage } from '../../shell/device/storage';
import type { LojaPublica, PedidoPublico, PixDoPedido } from '../records';

/** An order as the server sends it to whoever holds its token. */
export interface OrderReply {
  order: PedidoPublico;
  pix?: PixDoPedido;
}

interface Quote {
  preco: number;
  etaMin?: number;
  km?: number;
  vehicle: string;
}

export const page = {
  loja: null as LojaPublica['loja'] | null,
  produtos: [] as LojaPublica['produtos'],
  /** How many of each product, by its id. */
  cart: {} as Record<string, number>,
  quote: null as Quote | null,
  /** The order being followed. */
  pedido: null as (OrderReply & { token: string }) | null,
};

/** The store's own part of the address; empty where it cannot be read. */
export const slug = (() => {
  try {
    return decodeURIComponent(location.pathname.split('/').filter(Boolean).at(-1) ?? '').toLowerCase();
  } catch {
    return '';
  }
})();

export const storeAddress = `/loja/${encodeURIComponent(slug)}`;

const stored = <T>(name: string) => {
  const key = `trazi_${name}_${slug}`;
  return {
    get: () => deviceStorage.getJson<T>(key),
    set: (value: T) => deviceStorage.setJson(key, value),
    remove: () => deviceStorage.remove(key),
  };
};

/** What this device keeps of a visit, for each store. */
export const saved = {
  cart: stored<Record<string, number>>('cart'),
  pedido: stored<{ code: string; token: string }>('pedido'),
  contato: stored<{ nome: string; telefone: string; endereco: string }>('contato'),
};

/** What is in the cart, in the order of the menu. */
export const cartLines = () =>
  page.produtos.flatMap((produto) => {
    const qtd = page.cart[produto.id] ?? 0;
    return qtd ? [{ produto, qtd }] : [];
  });

export const subtotalCents = () => cartLines().reduce((sum, { produto, qtd }) => sum + produto.precoCents * qtd, 0);
export const totalCents = () => subtotalCents() + Math.round((page.quote?.preco ?? 0) * 100);
