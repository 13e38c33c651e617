import { blockReload } from '../boot/reload-guard';

export interface Recorded {
  /** Its type has no parameters ("audio/webm"), as uploads want it. Empty when nothing was recorded. */
  blob: Blob;
  seconds: number;
}

export interface Recording {
  /** Resolves when the last chunk is in: after `stop`, at `maxSeconds`, or when the stream ends. Rejects when the recorder fails. */
  finished: Promise<Recorded>;
  stop(): Promise<Recorded>;
}

interface RecordOptions {
  /** The first one that the browser supports is used; without any, the browser's default. */
  mimeTypes?: string[];
  maxSeconds?: number;
  /** Called once a second with the whole seconds recorded so far. */
  onSecond?(seconds: number): void;
}

const CHUNK_MS = 200;

/** The type of what a recorder gave, without its parameters. A browser may record another one than it was asked for. */
export const recordedType = ([first]: Blob[], { mimeType }: Pick<MediaRecorder, 'mimeType'>) =>
  (first?.type || mimeType).split(';')[0] ?? '';

/** The ending of a recorded video's name: Safari had only MP4 for years. */
export const videoEnding = ({ type }: Blob) => (type === 'video/mp4' ? 'mp4' : 'webm');

export const videoFile = (video: Blob, name: string) => new File([video], `${name}.${videoEnding(video)}`, { type: video.type });

export const canRecord = () => 'MediaRecorder' in window;

/** Records a stream, and keeps the page from reloading meanwhile. The stream stays the caller's to release. */
export function record(stream: MediaStream, { mimeTypes = [], maxSeconds = Infinity, onSecond }: RecordOptions = {}): Recording {
  const recorder = new MediaRecorder(stream, { mimeType: mimeTypes.find((type) => MediaRecorder.isTypeSupported(type)) });
  const chunks: Blob[] = [];
  recorder.ondataavailable = ({ data }) => data.size && chunks.push(data);
  recorder.start(CHUNK_MS);
  const unblockReload = blockReload('recording');
  const startedAt = performance.now();
  // From the clock, not from counted ticks: a hidden tab's timers run late.
  const elapsed = () => Math.min(maxSeconds, Math.round((performance.now() - startedAt) / 1000));

  const stop = () => recorder.state !== 'inactive' && recorder.stop();
  const timer = window.setInterval(() => {
    onSecond?.(elapsed());
    // A busy phone can take longer than a short limit to deliver its first frame. MP4 comes in few, late chunks.
    if (elapsed() >= maxSeconds && (chunks.length || recorder.mimeType.includes('mp4'))) stop();
  }, 1000);

  const finished = new Promise<Recorded>((resolve, reject) => {
    recorder.onerror = () => reject(new Error('Não deu para gravar.'));
    recorder.onstop = () => resolve({ blob: new Blob(chunks, { type: recordedType(chunks, recorder) }), seconds: elapsed() });
  }).finally(() => {
    window.clearInterval(timer);
    unblockReload();
  });

  return {
    finished,
    stop() {
      stop();
      return finished;
    },
  };
}
