/** Passes on the first file dropped on `target`. */
export function acceptDrops(target: HTMLElement, onDrop: (file: File | undefined) => unknown) {
  target.addEventListener('dragover', (event) => event.preventDefault());
  target.addEventListener('drop', (event) => {
    event.preventDefault();
    onDrop(event.dataTransfer?.files[0]);
  });
}
