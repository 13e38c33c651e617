import { esc } from '../html';

export const firstLetter = (name: string | null | undefined) => [...(name || '?').toWellFormed()][0]?.toUpperCase();

/** The picture of somebody without one: the first letter of the name. */
export function gerarAvatar(name: string | null | undefined) {
  const letter = esc(firstLetter(name));
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="44" height="44"><rect width="44" height="44" rx="22" fill="#0f766e"/><text x="22" y="29" font-family="sans-serif" font-size="19" text-anchor="middle" fill="#a3e635">${letter}</text></svg>`;
  return `data:image/svg+xml,${encodeURIComponent(drawing)}`;
}
