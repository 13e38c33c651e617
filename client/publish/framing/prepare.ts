import { ownScript } from '../../shell/html';
import type { Order } from './cut';
import address from './cut?worker';

/** A photo cut and packed as JPEG, or none where it cannot be read. */
export function cutPhoto(order: Order): Promise<Blob | null> {
  return new Promise((resolve) => {
    const worker = new Worker(ownScript(address));
    const end = (photo: Blob | null) => {
      worker.terminate();
      resolve(photo?.size ? photo : null);
    };
    worker.onmessage = ({ data }) => end(data);
    worker.onerror = () => end(null);
    worker.postMessage(order);
  });
}

/** The middle of a photo in a format, small enough to travel. What this browser cannot read goes as it is. */
export const prepararFotoPraca = async (photo: Blob, proporcao = '4:5') =>
  (await cutPhoto({ photo, cut: proporcao, quality: 0.86 })) ?? photo;
