import { record, videoFile } from '../../shell/device/record';
import type { UploadResult } from '../../shell/records';
import { post, upload } from '../../shell/request';
import { state } from '../../shell/state';
import { avisoRapido } from '../../shell/toast';
import { sala } from './state';

/** Publishes 15 seconds of the person's own camera as a short video; fewer if they leave the room or take a call meanwhile. */
export async function gravarCorteDebate() {
  const { debateAtual, debateLocalStream } = sala;
  if (!debateAtual || !debateLocalStream) return alert('Entre em um lado com câmera para gravar um corte.');
  avisoRapido('Gravando 15 segundos da sua câmera…', 3000);
  const video = await film(debateLocalStream, 15);
  await publishCut(video, `corte-${Date.now()}`, {
    title: 'Corte do debate',
    caption: `Corte do debate: ${debateAtual.title}`,
    duracao: 15,
  });
  avisoRapido('Corte publicado no Rivir!');
}

/** The same with 30 seconds of a screen, a window or a tab that the person chooses. It goes on when they leave the room. */
export async function gravarSalaDebate() {
  const { debateAtual } = sala;
  if (!debateAtual) return;
  if (!navigator.mediaDevices?.getDisplayMedia) return alert('Captura de tela não suportada.');
  const screen = await navigator.mediaDevices.getDisplayMedia({ video: true, audio: true });
  const video = await film(screen, 30).finally(() => {
    for (const track of screen.getTracks()) track.stop();
  });
  await publishCut(video, `sala-${Date.now()}`, {
    title: 'Gravação do debate',
    caption: `Gravação: ${debateAtual.title}`,
    duracao: 30,
  });
  avisoRapido('Gravação publicada no Rivir!');
}

async function film(stream: MediaStream, maxSeconds: number) {
  const recording = record(stream, { mimeTypes: ['video/webm', 'video/mp4'], maxSeconds });
  if (stream === sala.debateLocalStream) sala.stopCut = recording.stop;
  const { blob } = await recording.finished;
  if (!blob.size) throw new Error('Não deu para gravar.');
  return blob;
}

async function publishCut(video: Blob, name: string, clip: { title: string; caption: string; duracao: number }) {
  const form = new FormData();
  form.append('image', videoFile(video, name));
  form.append('target', 'flash');
  const { key: videoKey } = await upload<UploadResult>('/api/upload', form);
  await post('/api/flash', { ...clip, videoKey, city: state.city || 'todas' });
}
