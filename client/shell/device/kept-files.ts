import { findFiles, folderOf, openCache } from './unsent-files';

const ABOUT_HEADER = 'X-About';

/** Files of an account that the server has not confirmed, each with what belongs to it. They outlive the page. */
export const unsentFilesOf = <About extends object>(sub: string | undefined) => ({
  async keep(key: string, file: File, about: About) {
    const headers = { 'Content-Type': file.type, [ABOUT_HEADER]: encodeURIComponent(JSON.stringify({ about, name: file.name })) };
    const cache = await openCache();
    await cache?.put(folderOf(sub) + key, new Response(file, { headers })).catch(() => {}); // a full disk
  },

  async remove(key: string) {
    await (await openCache())?.delete(folderOf(sub) + key);
  },

  async all() {
    const { cache, requests } = await findFiles(folderOf(sub));
    const files = requests.map(async ({ url }) => {
      const response = await cache?.match(url);
      if (!response) return []; // removed meanwhile
      const { about, name } = JSON.parse(decodeURIComponent(response.headers.get(ABOUT_HEADER) ?? ''));
      const blob = await response.blob();
      return { ...(about as About), key: url.slice(url.lastIndexOf('/') + 1), file: new File([blob], name, { type: blob.type }) };
    });
    return (await Promise.all(files)).flat();
  },
});
