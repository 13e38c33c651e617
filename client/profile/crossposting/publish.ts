import { type Draft, keepDraft } from '../../shell/device/draft';
import { post, upload } from '../../shell/request';
import { requireMoment } from '../../shell/ui/typed-field';
import type { TrPublicacao } from '../records';
import { chosenStrategy, chosenTargets, trAgendarPlano, typedText } from './plan';
import { inView, problem, TR, trStatus } from './state';

const fileField = inView<HTMLInputElement>('#tr-arquivo');
const preview = inView<HTMLImageElement>('#tr-midia-preview');
const whenField = inView<HTMLInputElement>('#tr-quando');
let draft: Draft | undefined;

/** What somebody wrote here before, and has not published. */
export const restoreDraft = () => (draft ??= keepDraft(inView<HTMLTextAreaElement>('#tr-texto'), 'transposicao'));

/** Takes a photo or video for the publication; it is sent together with it. */
export function chooseMedia(file: File | undefined) {
  if (!file) return;
  trLimparMidia();
  TR.arquivo = file;
  inView('#tr-arquivo-nome').textContent = `${file.name} · ${(file.size / 1024 / 1024).toFixed(1)} MB`;
  inView('#tr-midia-limpar').hidden = false;
  trAgendarPlano();
  if (!file.type.startsWith('image/')) return;
  preview.src = URL.createObjectURL(file);
  preview.hidden = false;
}

/** Forgets the photo or video. */
export function trLimparMidia() {
  TR.arquivo = undefined;
  TR.midiaUrl = '';
  fileField.value = '';
  inView('#tr-arquivo-nome').textContent = '';
  inView('#tr-midia-limpar').hidden = true;
  if (preview.src) URL.revokeObjectURL(preview.src);
  preview.removeAttribute('src');
  preview.hidden = true;
}

/** What the two folded choices are set to, in a few words. */
export function describeOptions() {
  const strategy = { encurtar: 'encurta', sequencia: 'vira sequência', manter: 'fica só aqui' }[chosenStrategy()];
  const when = whenField.value
    ? new Date(whenField.value).toLocaleString('pt-BR', { dateStyle: 'short', timeStyle: 'short' })
    : whenField.validity.badInput
      ? 'horário incompleto'
      : 'sai agora';
  inView('#tr-opcoes').textContent = `Se não couber, ${strategy} · ${when}`;
}

export interface Outcome {
  agendada?: boolean;
  repetido?: boolean;
  nada?: boolean;
  status?: TrPublicacao['status'];
}

/** Says what did not go as it should; false where everything did. */
export function reportTrouble(status: Outcome['status']) {
  if (status === 'parcial') trStatus('erro', 'Publicado em parte dos destinos. Veja o histórico e reenvie só as falhas.');
  else if (status === 'falhou') trStatus('erro', 'Nenhum destino recebeu. Veja o motivo no histórico.');
  else if (status === 'incerto') trStatus('erro', 'Uma rede não confirmou se recebeu. Veja o histórico.');
  else if (status === 'processando') trStatus('', 'Ainda enviando. O resultado aparece no histórico.');
  else return false;
  return true;
}

async function sendMedia() {
  if (!TR.arquivo) return;
  trStatus('', 'Enviando a mídia…');
  const form = new FormData();
  form.set('image', TR.arquivo);
  form.set('target', 'transpor');
  const onProgress = (fraction: number) => trStatus('', `Enviando a mídia… ${Math.floor(fraction * 100)}%`);
  try {
    TR.midiaUrl = (await upload<{ key: string }>('/api/upload', form, { onProgress })).key;
  } catch (error) {
    throw new Error(problem(error, 'Falha no envio da mídia.'));
  }
}

/** Publishes what the card holds, and gives whether it went out. After a failure all of it stays. */
export async function trEnviar() {
  const texto = typedText();
  const destinos = chosenTargets();
  if (!texto && !TR.arquivo && !TR.midiaUrl) trStatus('erro', 'Escreva algo ou anexe uma mídia.');
  else if (!destinos.length) trStatus('erro', 'Escolha pelo menos um destino.');
  else return send(texto, destinos);
  return false;
}

async function send(texto: string, destinos: ReturnType<typeof chosenTargets>) {
  const agendarPara = requireMoment(whenField) || undefined;
  await sendMedia();
  trStatus('', 'Distribuindo…');
  const media = TR.midiaUrl && { [/\.(mp4|webm|mov)$/i.test(TR.midiaUrl) ? 'videoKey' : 'imageKey']: TR.midiaUrl };
  const reply = await post<Outcome>('/api/transposicao/publicar', {
    texto,
    destinos,
    estrategia: chosenStrategy(),
    ...media,
    agendarPara,
  });
  if (reply.agendada) trStatus('ok', 'Agendada. Ela sai no horário escolhido.');
  else if (reply.repetido) trStatus('ok', 'Esse conteúdo já havia sido publicado — não duplicamos.');
  else if (!reportTrouble(reply.status)) trStatus('ok', 'Publicado nos destinos escolhidos.');
  draft?.drop();
  trLimparMidia();
  whenField.value = '';
  describeOptions();
  return true;
}
