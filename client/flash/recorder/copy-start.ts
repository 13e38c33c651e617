import {
  BlobSource,
  BufferTarget,
  Conversion,
  Input,
  MATROSKA,
  MP4,
  Mp4OutputFormat,
  Output,
  QTFF,
  WEBM,
  WebMOutputFormat,
} from 'mediabunny';

/** Copies the first `seconds` of a video, in an instant and without loss; null where its picture or sound would be lost. */
export async function copyStart(file: File, seconds: number): Promise<File | null> {
  const input = new Input({ source: new BlobSource(file), formats: [MP4, QTFF, WEBM, MATROSKA] });
  const webm = /webm|matroska/.test(await input.getMimeType());
  const target = new BufferTarget();
  const output = new Output({ format: webm ? new WebMOutputFormat() : new Mp4OutputFormat(), target });
  const conversion = await Conversion.init({ input, output, trim: { start: 0, end: seconds } });
  const isWhole = conversion.discardedTracks.every(({ track }) => track.type !== 'video' && track.type !== 'audio');
  if (!conversion.isValid || !isWhole) return null;
  await conversion.execute();
  const type = webm ? 'video/webm' : 'video/mp4';
  return target.buffer && new File([target.buffer], file.name, { type });
}
