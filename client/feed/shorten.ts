/** At most `length` characters of a text. One that is longer ends after a whole word, with an ellipsis. */
export function shorten(text: string, length: number) {
  const characters = [...text];
  if (characters.length <= length) return text;
  const start = characters.slice(0, length).join('');
  return `${start.match(/^(.*[^\s.,;:])[\s.,;:]+\S*$/su)?.[1] ?? start}…`;
}
