import type { Context } from 'hono';
import { Refusal } from './errors';

const MAX_PARTS = 32;
const MAX_PART_HEADER_BYTES = 4096;
const MAX_FIELD_LENGTH = 64 * 1024;

const incomplete = () => new Refusal(400, 'O arquivo não chegou inteiro. Envie de novo.');

/**
 * The form of an upload route: the file under `fileField`, and all its fields for `parseFields`. Only a file may be large.
 * Parsing a million tiny fields would hold up everybody else, so the parts are counted first.
 */
export async function readForm(c: Context, fileField: string) {
  const boundary = /^multipart\/form-data;.*\bboundary="?([^";\\]{1,70})/i.exec(c.req.header('content-type') ?? '')?.[1];
  if (!boundary) throw incomplete();
  const body = Buffer.from(await c.req.arrayBuffer());
  if (!hasFewParts(body, `--${boundary}`)) throw incomplete();

  const headers = { 'content-type': `multipart/form-data; boundary="${boundary}"` };
  const fields = Object.fromEntries(await new Response(body, { headers }).formData().catch(() => []));
  const file = fields[fileField];
  const hasLongText = Object.values(fields).some((value) => typeof value === 'string' && value.length > MAX_FIELD_LENGTH);
  if (!(file instanceof File) || hasLongText) throw incomplete();
  return { file, fields };
}

/** Few parts, and each with a header of ordinary length. */
function hasFewParts(body: Buffer, delimiter: string) {
  for (let parts = 0, start = body.indexOf(delimiter); start >= 0; start = body.indexOf(delimiter, start + delimiter.length)) {
    const head = body.subarray(start, start + MAX_PART_HEADER_BYTES);
    if (++parts > MAX_PARTS || (head.length === MAX_PART_HEADER_BYTES && !head.includes('\r\n\r\n'))) return false;
  }
  return true;
}
