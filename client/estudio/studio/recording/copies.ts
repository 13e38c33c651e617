import { eraseFolder, findFiles, folderOf, openCache } from '../../../shell/device/unsent-files';

/** What belongs to a recording besides its chunks. */
export interface SobreGravacao {
  /** Of the room in which it was recorded. */
  codigo: string;
  titulo: string;
}

/** A recording whose page is gone. */
export interface GravacaoPerdida extends SobreGravacao {
  /** When it began. */
  inicio: number;
  chunks: Blob[];
  apagar(): Promise<void>;
}

const ABOUT_HEADER = 'X-About';

const folderOfRecording = (sub: string | null, inicio: number) => `${folderOf(sub ?? undefined, 'recording')}${inicio}/`;

/** Keeps a running recording on the device, chunk by chunk: a tab that crashes takes its memory along. */
export function createCopies(sub: string | null, about: SobreGravacao, onFull: () => unknown) {
  const folder = folderOfRecording(sub, Date.now());
  const headers = { [ABOUT_HEADER]: encodeURIComponent(JSON.stringify(about)) };
  let count = 0;
  let isKeeping = true;
  let last: Promise<unknown> = Promise.resolve();

  async function keep(chunk: Blob) {
    const cache = isKeeping ? await openCache() : undefined;
    // Whoever has signed out in another tab leaves nothing here, and the rest would be of no use without its beginning.
    isKeeping = !!cache && (!count || !!(await cache.match(`${folder}0`)));
    if (!cache || !isKeeping) return;
    const address = folder + count++;
    await cache.put(address, new Response(chunk, { headers }));
    return (await cache.match(address))?.blob();
  }

  return {
    /** Gives the chunk as it lies on the disk, which takes no memory; as it came where the browser keeps no more. */
    add(chunk: Blob): Promise<Blob> {
      const copy = last
        .then(() => keep(chunk))
        .catch(() => {
          isKeeping = false;
          onFull();
        });
      last = copy;
      return copy.then((kept) => kept ?? chunk);
    },
    async erase() {
      isKeeping = false;
      await last;
      await eraseFolder(folder);
    },
  };
}

/** The oldest recording of an account that nobody has saved. Ask only while no tab records. */
export async function findLost(sub: string): Promise<GravacaoPerdida | undefined> {
  const { cache, requests } = await findFiles(folderOf(sub, 'recording'));
  const [inicio] = requests.map(({ url }) => Number(url.split('/').at(-2))).sort((a, b) => a - b);
  if (!cache || !inicio) return;
  const folder = folderOfRecording(sub, inicio);
  const apagar = () => eraseFolder(folder);
  const first = await cache.match(`${folder}0`);
  if (!first) return void apagar();
  const chunks: Blob[] = [];
  for (let response: Response | undefined = first; response; response = await cache.match(folder + chunks.length))
    chunks.push(await response.blob());
  return { ...JSON.parse(decodeURIComponent(first.headers.get(ABOUT_HEADER) ?? '')), inicio, chunks, apagar };
}
