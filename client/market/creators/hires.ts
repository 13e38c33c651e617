import { html } from '../../shell/html';
import type { UploadResult } from '../../shell/records';
import { isOutdated, post, upload } from '../../shell/request';
import { confirmarAcao } from '../../shell/sheet';
import { withBusyButton } from '../../shell/ui/busy-button';
import { failure, field, openForm, toast } from './modal';
import { refresh } from './panel';

const MAX_VIDEO_BYTES = 20 * 1024 * 1024;

/** Says what went wrong. Where the other side, or another tab, was faster, the lists show it. */
const failed = (signIn: string) => (error: unknown) => {
  failure(signIn)(error);
  if (isOutdated(error)) void refresh();
};

const hirePath = (id: string, action: string) => `/api/vezoruvaveru/hires/${encodeURIComponent(id)}/${action}`;
const closePath = (id: string) => `/api/vezoruvaveru/opportunities/${encodeURIComponent(id)}/close`;

/** Lets the creator pick the video, uploads it and delivers it. */
export function escolherVideo(button: HTMLButtonElement, hireId: string) {
  const picker = Object.assign(document.createElement('input'), { type: 'file', accept: 'video/mp4,video/webm,video/quicktime' });
  picker.addEventListener('change', () => {
    const [file] = picker.files ?? [];
    if (!file) return;
    if (file.size > MAX_VIDEO_BYTES) return toast('Vídeo muito grande: o limite é 20 MB.');
    toast('Enviando o vídeo…');
    void withBusyButton(button, () => deliver(file, hireId), failed('Entre na Voralê para enviar o vídeo.'));
  });
  picker.click();
}

async function deliver(file: File, hireId: string) {
  const form = new FormData();
  form.append('image', file);
  form.append('target', 'vezoruvaveru');
  const { key } = await upload<Partial<UploadResult>>('/api/upload', form);
  if (!key) throw new Error('O vídeo não subiu. Tente de novo.');
  await post(hirePath(hireId, 'delivery'), { videoKey: key });
  toast('Vídeo entregue. O cliente aprova e ele entra no Rivir e na Zazur.');
  await refresh();
}

export function aprovarVideo(button: HTMLButtonElement, hireId: string) {
  const approve = async () => {
    const profile = button.dataset.blgServico === 'producao' ? 'no seu perfil' : 'no perfil do criador';
    const desc = `Ele sai ${profile}, no Rivir e na Zazur, com a etiqueta de publicidade. O criador é avisado e o vídeo passa a aparecer para todo mundo.`;
    if (!(await confirmarAcao('Publicar o vídeo?', 'Publicar o vídeo', { desc, cancelar: 'Agora não', perigo: false }))) return;
    const { flashCode } = await post<{ flashCode?: string }>(hirePath(hireId, 'approve'));
    toast(`Publicado no Rivir e na Zazur (${flashCode || 'Rivir'}).`);
    await refresh();
  };
  void withBusyButton(button, approve, failed('Entre na Voralê para aprovar.'));
}

export function pedirAjuste(hireId: string) {
  openForm({
    id: `ajuste-${hireId}`,
    title: 'Pedir ajuste no vídeo',
    fields: field(
      'O que precisa mudar?',
      html`<textarea name="note" rows="3" maxlength="400" required placeholder="Ex.: cortar a primeira cena, trocar o preço, aparecer o endereço…"></textarea>`,
    ),
    submit: 'Enviar para o criador',
    hint: 'O criador reenvia o vídeo e você aprova quando estiver do jeito combinado.',
    signIn: 'Entre na Voralê para pedir ajuste.',
    async send({ note }, key) {
      await post(hirePath(hireId, 'adjust'), { note }, { key });
      toast('Ajuste enviado ao criador.');
      void refresh();
    },
  });
}

const ANSWER_TOASTS: Record<string, string> = {
  aceita: 'Pedido aceito. Combine o pagamento com o cliente.',
  concluida: 'Entrega confirmada.',
};

/** Accepts or declines a hire, or confirms that it is done. */
export function mudarStatus(button: HTMLButtonElement, hireId: string, novo: string) {
  const send = async () => {
    const { status } = await post<{ status: string }>(hirePath(hireId, 'status'), { status: novo });
    toast(ANSWER_TOASTS[status] ?? 'Pedido recusado.');
    await refresh();
  };
  void withBusyButton(button, send, failed('Entre na Voralê para responder.'));
}

export function encerrarVaga(button: HTMLButtonElement, id: string) {
  const close = async () => {
    await post(closePath(id));
    toast('Vaga encerrada.');
    await refresh();
  };
  void withBusyButton(button, close, failed('Entre na Voralê para encerrar.'));
}

/** Hires somebody who applied, and closes the opportunity. */
export function contratarCandidato(button: HTMLButtonElement) {
  const { blgContratarCand: creatorId, blgVagaId = '', blgServico: servico, blgNegocio: negocio = '' } = button.dataset;
  const hire = async () => {
    const opportunityId = Number(blgVagaId) || undefined;
    await post('/api/vezoruvaveru/hires', { creatorId: Number(creatorId), servico, negocio, opportunityId });
    await post(closePath(blgVagaId)).catch(() => {}); // it stays open, and can be closed by its own button
    toast('Contratação enviada. Combine o pagamento direto com o criador.');
    await refresh();
  };
  void withBusyButton(button, hire, failed('Entre na Voralê para contratar.'));
}
