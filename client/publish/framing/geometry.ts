export interface Size {
  width: number;
  height: number;
}

/** A region in the photo's own pixels, and the size that it is scaled to. */
export interface Crop {
  x: number;
  y: number;
  width: number;
  height: number;
  output: Size;
}

/** The formats of a post's photos. */
export const FORMATS = { '4:5': '4:5 feed', '1:1': '1:1', '16:9': '16:9', original: 'Original' };
export type Proporcao = keyof typeof FORMATS;

/** Width divided by height. */
export const proporcaoDe = (value: string) => (value === '1:1' ? 1 : value === '16:9' ? 16 / 9 : 4 / 5);

const MAX_WIDTH_PX = 1080;
const toPixels = (value: number) => Math.max(1, Math.round(value));

/** A photo that somebody moves behind a frame. */
export interface Framing {
  photo: Size;
  frame: Size;
  /** From 1, where the photo just covers the frame, to 3. */
  zoom: number;
  /** Where the photo's corner lies from the frame's, in pixels of the screen. */
  x: number;
  y: number;
}

/** The largest frame of a format that leaves room for the controls around it. */
export function frameFor(ratio: number, screen: Size): Size {
  const width = Math.min(320, screen.width - 72);
  const height = Math.min(400, 0.46 * screen.height);
  const fits = width / ratio <= height;
  return { width: Math.round(fits ? width : height * ratio), height: Math.round(fits ? width / ratio : height) };
}

/** Screen pixels per photo pixel. */
export const escalaAtual = ({ photo, frame, zoom }: Framing) => Math.max(frame.width / photo.width, frame.height / photo.height) * zoom;

/** Moves the photo's corner, but never so far that the frame shows what lies behind it. */
export function moveTo(framing: Framing, x: number, y: number): Framing {
  const scale = escalaAtual(framing);
  const { photo, frame } = framing;
  return {
    ...framing,
    x: Math.min(0, Math.max(frame.width - photo.width * scale, x)),
    y: Math.min(0, Math.max(frame.height - photo.height * scale, y)),
  };
}

export function centralizar(framing: Framing): Framing {
  const scale = escalaAtual(framing);
  const { photo, frame } = framing;
  return moveTo(framing, (frame.width - photo.width * scale) / 2, (frame.height - photo.height * scale) / 2);
}

/** What is in the middle of the frame stays there. */
export function zoomTo(framing: Framing, factor: number): Framing {
  const { frame, x, y } = framing;
  const closer = { ...framing, zoom: Math.min(3, Math.max(1, factor || 1)) };
  const growth = escalaAtual(closer) / escalaAtual(framing);
  return moveTo(closer, frame.width / 2 - (frame.width / 2 - x) * growth, frame.height / 2 - (frame.height / 2 - y) * growth);
}

/** Exactly what the frame shows, and never enlarged. */
export function framedCrop(framing: Framing): Crop {
  const scale = escalaAtual(framing);
  const { frame, x, y } = framing;
  const width = toPixels(Math.min(MAX_WIDTH_PX, frame.width / scale));
  return {
    x: -x / scale,
    y: -y / scale,
    width: frame.width / scale,
    height: frame.height / scale,
    output: { width, height: toPixels((width * frame.height) / frame.width) },
  };
}

/** The middle of a photo in a format; the whole photo where that is "original". */
export function centerCrop(photo: Size, proporcao: string): Crop {
  if (proporcao === 'original') {
    const scale = Math.min(1, MAX_WIDTH_PX / Math.max(photo.width, photo.height));
    const { width, height } = photo; // never spread: an ImageBitmap's size is not among its own properties
    return { x: 0, y: 0, width, height, output: { width: toPixels(width * scale), height: toPixels(height * scale) } };
  }
  const output = { width: Math.min(MAX_WIDTH_PX, photo.width), height: 0 };
  output.height = toPixels(output.width / proporcaoDe(proporcao));
  const scale = Math.max(output.width / photo.width, output.height / photo.height);
  const [width, height] = [output.width / scale, output.height / scale];
  return { x: (photo.width - width) / 2, y: (photo.height - height) / 2, width, height, output };
}
