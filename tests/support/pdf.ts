import { extractText } from 'unpdf';

/** All text of a PDF file. */
export async function readPdf(file: Buffer) {
  // Node.js 20 has iterators, but no name for what they inherit from, which the reader adds to.
  const prototype = Object.getPrototypeOf(Object.getPrototypeOf([][Symbol.iterator]()));
  if (!('Iterator' in globalThis)) Object.assign(globalThis, { Iterator: { prototype } });
  return (await extractText(new Uint8Array(file), { mergePages: true })).text;
}
