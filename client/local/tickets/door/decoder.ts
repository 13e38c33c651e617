/** The same decoder on every device: most browsers bring none. */
export const DECODER = '/vendor/zxing/reader.wasm';
