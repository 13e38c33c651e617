/** Some phones lay their keyboard over the page's end: `--keyboard` says how much of it is covered, for what must stay in sight. */
export function followKeyboard() {
  const seen = window.visualViewport;
  seen?.addEventListener('resize', () => {
    const covered = innerHeight - seen.height * seen.scale;
    document.documentElement.style.setProperty('--keyboard', `${Math.max(0, Math.round(covered))}px`);
  });
}
