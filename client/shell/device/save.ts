/** How long the browser may take to copy the file out of the page. */
const RELEASE_MS = 8000;

/** Saves a file among the device's downloads. */
export function saveFile(file: Blob, name: string) {
  const address = URL.createObjectURL(file);
  Object.assign(document.createElement('a'), { href: address, download: name }).click();
  window.setTimeout(() => URL.revokeObjectURL(address), RELEASE_MS);
}
