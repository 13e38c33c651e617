/** While somebody edits: the server starts again after each change, and the open page with it. */
export function followChanges() {
  let known = false;
  new EventSource('/dev').onopen = () => {
    if (known) location.reload();
    known = true;
  };
}
