/** Marks an answer that the background worker gives because the server cannot be reached. */
export const OFFLINE_HEADER = 'vorale-sem-rede';

/** An answer of the server, read to its end; `data` is null where it held no JSON. */
export interface Reply {
  status: number;
  /** Whether it is what this device had kept, or could say by itself. */
  kept: boolean;
  // biome-ignore lint/suspicious/noExplicitAny: each caller names the reply it expects
  data: any;
}

export async function readReply(request: Promise<Response>): Promise<Reply> {
  const response = await request;
  const data = await response.json().catch((error) => {
    if (error instanceof SyntaxError) return null;
    throw error; // the line broke in the middle of the answer
  });
  return { status: response.status, kept: response.headers.has(OFFLINE_HEADER), data };
}
