import { copyText } from '../../../shell/device/share';
import { must } from '../../../shell/dom/query';
import { shareOnWhatsApp } from '../../../shell/ui/phone-links';
import type { LojaDoParceiro } from '../../records';
import { root } from './root';

const card = must('#par-link', root);
const link = must<HTMLInputElement>('input', card);

/** Shows the address of the store's public page, once there is one. */
export function renderLinkLoja(loja: LojaDoParceiro | null) {
  must('.fields', card).hidden = !loja?.link;
  if (!loja?.link) return;
  must('.hint-line', card).textContent =
    'Mande este link no Instagram, no status e no WhatsApp. Quem abrir vê o cardápio e pede sem instalar nada — o Pix cai direto para você.';
  link.value = loja.link;
  must<HTMLAnchorElement>('[data-link="open"]', card).href = loja.link;
  const text = `Peça agora em ${loja.nome}: ${loja.link}`;
  must<HTMLAnchorElement>('[data-link="whatsapp"]', card).href = shareOnWhatsApp(text);
}

must('[data-link="copy"]', card).addEventListener('click', async () => {
  const copied = await copyText(link.value);
  if (!copied) link.select();
  must('[role="status"]', card).textContent = copied
    ? 'Link copiado. Cole no Instagram ou no WhatsApp.'
    : 'Selecione o link acima e copie.';
});
