import { must } from '../../shell/dom/query';
import { refusalText, wasAnswered } from '../../shell/request';
import { missingBlock, retryBlock } from '../../shell/ui/retry';
import { traziPrepararAgenda } from '../customer/schedule';
import { wireCart } from './cart';
import { atualizarBarra, mudarQtd, renderCardapio, tappedStep } from './menu';
import { page, saved, slug } from './state';
import { lerLoja } from './store';
import { abrirAcompanhamentoSalvo, wireTracking } from './tracking';
import './store-page.css';

const estado = must('#estado');

async function carregar() {
  if (!slug) return showMissing('Link inválido. Peça o link da loja ao comércio.');
  page.cart = saved.cart.get() ?? {};
  try {
    await lerLoja();
  } catch (error) {
    return showFailure(error);
  }
  await showOrderOrMenu();
}

const showMissing = (text: string) => estado.replaceChildren(missingBlock(text, { href: '/trazi', label: 'Ver outras lojas' }));

async function showFailure(error: unknown) {
  if (!wasAnswered(error)) {
    const text = refusalText(error, 'Sem conexão para abrir a loja. Confira a internet e tente de novo.');
    return estado.replaceChildren(retryBlock(text, carregar));
  }
  // A store that sells no more may still owe somebody an order.
  if (await showSavedOrder()) showMissing(refusalText(error, 'Loja não encontrada. O link pode ter mudado.'));
}

/** False where there is an order and it did not open. */
async function showSavedOrder() {
  const opened = await abrirAcompanhamentoSalvo();
  estado.hidden = !!page.pedido;
  if (!opened) estado.replaceChildren(retryBlock('Seu pedido não abriu agora. Ele continua guardado aqui.', carregar));
  return opened;
}

/** The order first: the menu would show for a moment before it. */
async function showOrderOrMenu() {
  if (await showSavedOrder()) estado.hidden = true;
  renderCardapio();
  must('#cardapio').hidden = !!page.pedido;
  atualizarBarra();
}

traziPrepararAgenda('agendamento');
wireCart();
wireTracking();
must('#cardapio').addEventListener('click', (event) => {
  const tapped = tappedStep(event);
  if (tapped) mudarQtd(tapped.id, tapped.step);
});
void carregar();
