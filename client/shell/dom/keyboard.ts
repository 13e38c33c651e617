/** Some phones lay their keyboard over the page's end: `--keyboard` says how much of it is covered, for what must stay in sight. */
export function followKeyboard() {
  const viewport = window.visualViewport;
  viewport?.addEventListener('resize', () => {
    const covered = innerHeight - viewport.height * viewport.scale;
    document.documentElement.style.setProperty('--keyboard', `${Math.max(0, Math.round(covered))}px`);
  });
}
