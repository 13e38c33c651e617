import { build } from 'esbuild';
import { workers } from '../../tools/build';

/** A script for a page, made of the client's own modules: `source` imports them as a file of client/ would. */
export async function bundle(source: string) {
  const { outputFiles } = await build({
    stdin: { contents: source, resolveDir: 'client', loader: 'ts' },
    bundle: true,
    write: false,
    format: 'iife',
    loader: { '.css': 'empty' },
    plugins: [workers({ bundle: true })],
  });
  return outputFiles[0]?.text ?? '';
}
