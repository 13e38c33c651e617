import { MAX_LISTING_PHOTOS } from '../../../common/market';
import { fmtTime, midiaUrl, textoRico } from '../../shell/format';
import { html, type Value } from '../../shell/html';
import { state } from '../../shell/state';
import { avatar } from '../../shell/ui/avatar';
import { ICO_BOOST } from '../../shell/ui/boost';
import { badgeIco, icon } from '../../shell/ui/icon';
import { linkTelefone, linkWhatsApp } from '../../shell/ui/phone-links';
import { precoComPromo } from '../../shell/ui/price';
import { isInReach, rideAddress } from '../../trazi';
import { heartButton, PAY_LATER, photoPlaceholder, ratingText, unavailableLabel } from '../card';
import { cityLabel } from '../city-name';
import type { MarketItem } from '../records';

const SAFETY_TIPS = [
  'Desconfie de preços muito abaixo do valor comum de mercado.',
  'Nunca faça transferências antecipadas (sinal/frete) antes de ver o item.',
  'Prefira encontrar o vendedor em locais públicos e movimentados da cidade.',
  'Confira e teste o funcionamento do produto antes de efetuar o pagamento.',
];

export const listingUrl = ({ id }: MarketItem) => `${location.origin}/anuncio/${id}`;

const storefrontUrl = ({ seller_sub }: MarketItem) => `/loja/${encodeURIComponent(seller_sub)}`;

/** The page of one listing: its photos first, and what can be done about it in a bar at the thumb. */
export const listingPage = (item: MarketItem) => html`
  <div class="top">
    <button class="icon-btn floating" data-do="back" aria-label="Voltar">${icon('arrow-left')}</button>
    <button class="icon-btn floating" data-do="share" aria-label="Compartilhar">${icon('share-2')}</button>
    ${heartButton(item)}
  </div>
  ${photos(item)}
  ${unavailableNotice(item)}
  <div class="about">
    <p class="price">${precoComPromo(item.price_cents, item.promo_cents)}${item.price_cents > 0 && !item.minha && !item.compra && !unavailableLabel(item) && html` <small>${PAY_LATER}</small>`}</p>
    <h1><bdi>${item.title}</bdi></h1>
    <p class="meta place">${icon('map-pin', 'small')}${cityLabel(item.city)} · ${fmtTime(item.created_at)}</p>
    <p class="tags">${tags(item).map((tag) => tag && html`<span class="tag">${tag}</span>`)}</p>
    ${item.pickup_address && html`<p class="meta place">${icon('map-pin', 'small')}Retirada: ${item.pickup_address}</p>`}
  </div>
  ${item.compra && item.compra.status !== 'cancelado' && purchaseBox(item, item.compra.status)}
  ${item.minha && ownerBox(item)}
  ${item.body && html`<section><h2>Descrição</h2><p class="text">${textoRico(item.body)}</p></section>`}
  ${seller(item)}
  <details class="card tips">
    <summary>${icon('shield-check')}<h2>Dicas de segurança Voralê</h2></summary>
    <ul>${SAFETY_TIPS.map((tip) => html`<li>${tip}</li>`)}</ul>
  </details>
  ${!item.minha && state.user?.painel?.permissoes.includes('remover') && staffBox}
  ${!item.minha && html`<div class="deal">${deal(item)}</div>`}`;

function photos({ image_r2_key, extras, title, category }: MarketItem) {
  const addresses = [image_r2_key, ...extras.fotos].flatMap((key) => (key ? midiaUrl(key) : [])).slice(0, MAX_LISTING_PHOTOS);
  const count = addresses.length;
  const label = (i: number) => (count > 1 ? `Abrir foto ${i + 1} de ${count}` : 'Abrir foto');
  return html`
    <div class="pictures">
      ${
        count
          ? html`<div class="photos" data-fotos="${addresses.join('|')}">${addresses.map(
              (address, i) =>
                html`<button data-galeria data-indice="${i}" aria-label="${label(i)}"><img src="${address}" alt="${count > 1 ? `Foto ${i + 1} de ${count}` : title}" width="840" height="630" sizes="auto, 100vw" ${i > 0 && html`loading="lazy"`} decoding="async"></button>`,
            )}</div>`
          : photoPlaceholder
      }
      <span class="mark">${category || 'Outros'}</span>
    </div>`;
}

function unavailableNotice(item: MarketItem) {
  const [title, text] = item.closed
    ? ['Você não pode mais comprar aqui', 'O anúncio continua aberto para você por causa do seu pedido.']
    : item.status === 'vendido'
      ? ['⚠️ Este produto já foi vendido', 'O anunciante encerrou as negociações deste anúncio.']
      : item.status === 'pendente'
        ? ['Aguardando pagamento', 'O anúncio entra no ar quando a equipe confirmar o pagamento do Destaque.']
        : item.status === 'recusado'
          ? ['Este anúncio foi recusado', 'A equipe não confirmou o Destaque, e ele não foi publicado.']
          : !item.no_ar
            ? ['Este anúncio está fora do ar', item.status === 'pausado' ? 'Ele foi pausado por quem anunciou.' : 'O prazo dele terminou.']
            : [];
  return title && html`<div class="notice warning"><p class="grow"><b>${title}</b><br>${text}</p></div>`;
}

const tags = ({ condition, stock, esgotado, minha, seller_badge }: MarketItem): Value[] => [
  condition || 'Usado',
  stock !== null && (esgotado ? 'Esgotado' : `${stock} disponível(is)`),
  minha ? 'Seu anúncio' : 'Anunciante particular',
  seller_badge === 'azul' && 'Rove divi',
];

const PURCHASE = { entregue: 'recebido', confirmado: 'a caminho', pendente: 'aguardando o vendedor' };

const purchaseBox = ({ closed, price_cents }: MarketItem, status: keyof typeof PURCHASE) => html`
  <a class="notice success" href="/minha-loja?aba=pedidos"><span class="grow"><b>Seu pedido: ${PURCHASE[status]}</b><br>${
    status === 'entregue'
      ? 'Negócio concluído. Obrigado!'
      : closed
        ? 'Confirme, cancele ou avalie nos seus pedidos.'
        : `Combine a entrega pelo Devu Vave com o vendedor.${price_cents > 0 ? ` ${PAY_LATER}.` : ''}`
  }</span>${icon('chevron-right')}</a>`;

const ownerBox = ({ id, status, no_ar, image_r2_key }: MarketItem) => html`
  <section class="card owner">
    <p class="name">Esse anúncio é seu.</p>
    <div class="actions">
      ${status === 'vendido' && html`<span class="btn quiet small" aria-disabled="true">✓ Vendido</span>`}
      ${(status === 'ativo' || status === 'pausado') && html`<button class="btn quiet small" data-do="sold">✓ Marcar Vendido</button>`}
      ${image_r2_key && html`<button class="btn quiet small" data-flash-anuncio="${id}">Gerar Rivir</button>`}
      ${no_ar && html`<button class="btn quiet small" data-do="boost">${ICO_BOOST}Impulsionar (R$ 30)</button>`}
      <a class="btn quiet small" href="/minha-loja">Ir para Minha Loja</a>
      <button class="btn danger quiet small" data-do="remove">🗑️ Excluir</button>
    </div>
  </section>`;

const staffBox = html`
  <section class="card owner">
    <p class="name">Você modera a Feira.</p>
    <div class="actions"><button class="btn danger quiet small" data-do="remove">🗑️ Excluir</button></div>
  </section>`;

function seller(item: MarketItem) {
  const { seller_name, seller_username, seller_picture, seller_badge, seller_sales, seller_rating, seller_reviews, views } = item;
  const sales = seller_sales ? `${seller_sales} venda(s) concluída(s)` : 'Vendedor da Viviz od Evoz';
  return html`
    <div class="row seller">
      ${avatar(seller_name, seller_picture)}
      <span class="grow">
        <span><a class="name" href="${storefrontUrl(item)}"><bdi>${seller_name}</bdi></a>${badgeIco(seller_badge)}${seller_username && html` <span class="meta">@${seller_username}</span>`}</span>
        <span class="meta">${sales} · ${ratingText(seller_rating, seller_reviews)} · ${views} visualizações</span>
      </span>
      <a class="btn quiet small" href="${storefrontUrl(item)}">Vitrine</a>
    </div>`;
}

/** What a buyer can do, the purchase last and largest. */
function deal(item: MarketItem) {
  const { title, contact, pickup_address, city, compra, status, closed } = item;
  const talk = (look: string, label = 'Conversar') =>
    html`<button class="${look}" data-do="talk">${icon('message-circle')}${label}</button>`;
  if (closed) return talk('btn', 'Ver conversa');
  if (status === 'vendido' && !compra) return html`<button class="btn" disabled>Item Vendido</button>`;
  const whatsApp = linkWhatsApp(contact, `Olá! Vi seu anúncio "${title}" na Voralê e tenho interesse: ${listingUrl(item)}`);
  const phone = linkTelefone(contact);
  const ride = rideAddress(pickup_address, { cidade: city === 'todas' ? '' : city, rotulo: title });
  const unavailable = unavailableLabel(item);
  const isBought = compra && compra.status !== 'cancelado';
  return html`
    ${talk(isBought ? 'btn' : 'way')}
    ${whatsApp && html`<a class="way" href="${whatsApp}" target="_blank" rel="noopener noreferrer">${icon('send')}WhatsApp</a>`}
    ${phone ? html`<a class="way" href="${phone}">${icon('phone')}Ligar</a>` : html`<button class="way" data-do="contact">${icon('phone')}Contato</button>`}
    ${pickup_address && isInReach(city) && html`<a class="way" href="${ride}" title="Ir de Trazi até este anúncio">${icon('car')}Ir de Trazi</a>`}
    ${!isBought && (unavailable ? html`<button class="btn" disabled>${unavailable}</button>` : html`<button class="btn" data-do="buy">Comprar</button>`)}`;
}
