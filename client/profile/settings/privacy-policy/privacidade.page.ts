import type { ProvidersReply } from '../../../shell/records';
import './privacidade.css';

/** The addresses are settings of the server. Without them the page says where else they are. */
async function showContact() {
  const { contato, sac }: ProvidersReply = await (await fetch('/api/auth/providers')).json();
  const links = [contato, sac].flatMap((mail) =>
    mail ? [Object.assign(document.createElement('a'), { href: `mailto:${mail}`, textContent: mail })] : [],
  );
  const [first, second] = links;
  if (first && second)
    document.querySelector('#contact')?.replaceChildren('Escreva para ', first, ' ou, para reclamações, para ', second, '.');
}

showContact().catch(() => {});
