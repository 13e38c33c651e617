/** Longer than this nobody waits for somebody else's answer to "may this page hear you?". */
const LIMIT = 5000;

/** Asks for the microphone. Gives none where there is none, where it is refused, or where the answer takes too long. */
export async function midiaComPrazo(ms = LIMIT): Promise<MediaStream | null> {
  let late = false;
  const asked = askFor().then((stream) => {
    if (late) release(stream); // nobody waits for it any more, so it must not listen
    return stream;
  });
  const timeout = new Promise<null>((resolve) => window.setTimeout(resolve, ms, null));
  const stream = await Promise.race([asked, timeout]);
  late = true;
  return stream;
}

async function askFor() {
  try {
    return await navigator.mediaDevices.getUserMedia({ audio: { echoCancellation: true, noiseSuppression: true } });
  } catch {
    return null; // refused, or there is none: both are told in the same words
  }
}

export function release(stream: MediaStream | null | undefined) {
  for (const track of stream?.getTracks() ?? []) track.stop();
}
