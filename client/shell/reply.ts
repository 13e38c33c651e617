/** An answer of the server, read to its end; `data` is null where it held no JSON. */
export interface Reply {
  status: number;
  // biome-ignore lint/suspicious/noExplicitAny: each caller names the reply it expects
  data: any;
}

export async function readReply(request: Promise<Response>): Promise<Reply> {
  const response = await request;
  const data = await response.json().catch((error) => {
    if (error instanceof SyntaxError) return null;
    throw error; // the line broke in the middle of the answer
  });
  return { status: response.status, data };
}
