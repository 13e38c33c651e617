const playersOf = (card: HTMLElement) => [...card.querySelectorAll<HTMLMediaElement>('audio, video')];

/** How far each player of a card has played, in seconds: for the card that is drawn in its place. */
export const playerPositions = (card: HTMLElement) => playersOf(card).map(({ currentTime }) => currentTime);

export function restorePlayerPositions(card: HTMLElement, positions: number[]) {
  for (const [i, player] of playersOf(card).entries()) if (positions[i]) player.currentTime = positions[i];
}
