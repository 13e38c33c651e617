/**
 * The first script of every page: a browser that lacks what the app is made of says so, in place of an empty or broken page.
 * The build writes it for old parsers; a name that they do not know would stop it, too.
 */
if (!window.AbortSignal || !AbortSignal.any || !CSS.supports('color', 'light-dark(red, red)')) {
  // None of the page's other scripts may run: they would take their own failure for a lost connection.
  const policy = document.createElement('meta');
  policy.httpEquiv = 'Content-Security-Policy';
  policy.content = "script-src 'none'";
  document.head.appendChild(policy);
  document.addEventListener('DOMContentLoaded', () => {
    document.body.textContent =
      'A Voralê precisa de um navegador mais novo. Atualize o sistema do celular ou o navegador e abra esta página de novo.';
    document.body.style.cssText =
      'display: block; max-width: 20em; margin: 20vh auto; padding: 0 24px; font: 20px/1.5 sans-serif; text-align: center';
    document.documentElement.style.background = document.body.style.background = '#fff';
    document.body.style.color = '#000';
  });
}
