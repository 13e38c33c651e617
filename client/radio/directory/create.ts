import { copyText, offerSystemShare } from '../../shell/device/share';
import { must } from '../../shell/dom/query';
import { post, refusalText } from '../../shell/request';
import { withBusyButton } from '../../shell/ui/busy-button';
import { entrar } from '../core/channel';
import { carregarCanais } from '../core/directory';
import { aviso } from '../core/notice';

const field = (id: string) => must<HTMLInputElement | HTMLSelectElement>(`#${id}`);

/** Makes a channel, and joins it. A refusal is shown, and leaves everything as it was. */
async function create<Reply extends { canal: string }>(button: HTMLButtonElement, path: string, body: object, refused: string) {
  return withBusyButton(
    button,
    async () => {
      const reply = await post<Reply>(path, body);
      await carregarCanais();
      void entrar(reply.canal);
      return reply;
    },
    (error) => aviso(refusalText(error, refused)),
  );
}

/** Each gives whether there is a new channel. */
export const creators: Record<string, (button: HTMLButtonElement) => Promise<boolean>> = {
  async 'radio-criar-sala'(button) {
    const name = field('radio-sala-nome');
    const nome = name.value.trim();
    if (nome.length < 3) return refuse('Dê um nome à sua sala.');
    const room = await create<{ canal: string; convite?: string }>(button, '/api/radio/sala', { nome }, 'Não deu para criar a sala.');
    if (!room) return false;
    name.value = '';
    const copied = !!room.convite && (await copyText(room.convite));
    aviso(
      copied
        ? 'Sala criada e convite copiado — mande para quem quiser.'
        : `Sala criada. Convite: ${room.convite || 'use Convidar na lista'}`,
    );
    return true;
  },

  async 'radio-criar-privada'(button) {
    const grupo = Number(field('radio-grupo-select').value);
    if (!grupo) return refuse('Escolha um grupo seu para criar a rádio privada.');
    return !!(await create(button, '/api/radio/privada', { grupo }, 'Não deu para criar a rádio privada.'));
  },

  async 'radio-criar-bairro'(button) {
    const name = field('radio-bairro-nome');
    const cidade = field('radio-bairro-cidade').value;
    if (!cidade || !name.value.trim()) return refuse('Escolha a cidade e escreva o nome do bairro.');
    const channel = await create(button, '/api/radio/canal', { cidade, bairro: name.value }, 'Não deu para criar o canal.');
    if (channel) name.value = '';
    return !!channel;
  },
};

function refuse(text: string) {
  aviso(text);
  return false;
}

/** Makes the invitation to a room and hands it over: to the device's share sheet, or else to the clipboard. */
export function convidar(canal: string, button: HTMLButtonElement) {
  return withBusyButton(
    button,
    async () => {
      const { url } = await post<{ url: string }>('/api/radio/convite', { canal });
      const text = 'Entra na minha sala na Rádio Voralê — é só tocar no link.';
      const outcome = await offerSystemShare({ title: 'Convite da Rádio Voralê', text, url });
      if (outcome === 'cancelled') return;
      if (outcome === 'shared') return aviso('Convite enviado.');
      aviso((await copyText(url)) ? 'Convite copiado — mande para quem quiser.' : `Convite: ${url}`);
    },
    (error) => aviso(refusalText(error, 'Não deu para gerar o convite.')),
  );
}
