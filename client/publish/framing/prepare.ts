import { ownScript } from '../../shell/html';
import type { CropRequest } from './crop-worker';
import workerUrl from './crop-worker?worker';

/** The cropped photo as JPEG, or null when it cannot be decoded. */
export function cropPhoto(request: CropRequest): Promise<Blob | null> {
  return new Promise((resolve) => {
    const worker = new Worker(ownScript(workerUrl));
    const end = (photo: Blob | null) => {
      worker.terminate();
      resolve(photo?.size ? photo : null);
    };
    worker.onmessage = ({ data }) => end(data);
    worker.onerror = () => end(null);
    worker.postMessage(request);
  });
}

/** Crops a photo at its centre and scales it down. One that this browser cannot decode is returned as it is. */
export const prepararFotoPraca = async (photo: Blob, proporcao = '4:5') =>
  (await cropPhoto({ photo, crop: proporcao, quality: 0.86 })) ?? photo;
