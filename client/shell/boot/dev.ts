/** While somebody edits: the server starts again after each change, and the open page with it. */
export function followChanges() {
  // The service worker of `npm start` would answer with yesterday's files.
  void navigator.serviceWorker?.getRegistrations().then((all) => all.map((worker) => worker.unregister()));
  let connectedBefore = false;
  new EventSource('/dev').onopen = () => {
    if (connectedBefore) location.reload();
    connectedBefore = true;
  };
}
