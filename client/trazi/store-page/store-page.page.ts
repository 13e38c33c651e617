import { formatReais } from '../../../common/money';
import { $, must } from '../../shell/dom/query';
import { html, put } from '../../shell/html';
import { get, RequestFailure } from '../../shell/request';
import { retryBlock } from '../../shell/ui/retry';
import { traziPrepararAgenda } from '../customer/schedule';
import type { LojaPublica } from '../records';
import { wireCart } from './cart';
import { atualizarBarra, mudarQtd, renderCardapio, tappedStep } from './menu';
import { page, saved, slug } from './state';
import { abrirAcompanhamentoSalvo, wireTracking } from './tracking';
import './store-page.css';

const estado = must('#estado');

async function carregar() {
  if (!slug) {
    estado.textContent = 'Link inválido. Peça o link da loja ao comércio.';
    return;
  }
  try {
    const { loja, produtos = [] } = await get<LojaPublica>(`/api/loja/${encodeURIComponent(slug)}`);
    page.loja = loja;
    page.produtos = produtos;
  } catch (error) {
    return showFailure(error);
  }
  const cart = saved.cart.get() ?? {};
  page.cart = Object.fromEntries(Object.entries(cart).filter(([id]) => page.produtos.some((produto) => String(produto.id) === id)));
  renderLoja(page.loja);
  await showOrderOrMenu();
}

async function showFailure(error: unknown) {
  const isReply = error instanceof RequestFailure;
  const text = isReply
    ? String(error.data?.error || 'Loja não encontrada. O link pode ter mudado.')
    : 'Sem conexão para abrir a loja. Confira a internet e tente de novo.';
  if (!isReply || error.status >= 500) return estado.replaceChildren(retryBlock(text, carregar));
  estado.textContent = text;
  await abrirAcompanhamentoSalvo(); // a store that sells no more may still owe somebody an order
  estado.hidden = !!page.pedido;
}

/** The order first: the menu would show for a moment before it. */
async function showOrderOrMenu() {
  const opened = await abrirAcompanhamentoSalvo();
  estado.hidden = opened;
  if (!opened) estado.replaceChildren(retryBlock('Seu pedido não abriu agora. Ele continua guardado aqui.', showOrderOrMenu));
  renderCardapio();
  must('#cardapio').hidden = !!page.pedido;
  atualizarBarra();
}

function renderLoja({ nome, cidade, etaMin, etaMax, minimo, foto, pix }: LojaPublica['loja']) {
  document.title = `${nome} · Trazi`;
  must('#loja-nome').textContent = nome;
  const facts = [cidade, `entrega em ~${etaMin}–${etaMax} min`, minimo > 0 && `mínimo ${formatReais(minimo)}`];
  must('#loja-meta').textContent = facts.filter(Boolean).join(' · ');
  if (foto) put(must('#capa'), html`<img src="${foto}" alt="" sizes="(width < 60rem) 100vw, 60rem">`);
  if (!pix) $('#pagamento [value="pix"]')?.remove();
}

traziPrepararAgenda('agendamento');
wireCart();
wireTracking();
must('#cardapio').addEventListener('click', (event) => {
  const tapped = tappedStep(event);
  if (tapped) mudarQtd(tapped.id, tapped.step);
});
void carregar();
