import { Hono } from 'hono';
import { accounts, currentUser, requireUser, userOf } from '../accounts/accounts';
import { cityNamed } from '../accounts/cities';
import { personFor, personOr404 } from '../accounts/people';
import { personalData, personalFields } from '../accounts/personal';
import { fields, Refusal, text } from '../core/fields';
import { postFor } from '../feed/posts';
import { pinnedPostOf } from '../feed/reactions';

export const profileRoutes = new Hono()
  .get('/api/session', (c) => {
    const account = currentUser(c);
    return c.json({ user: account ? userOf(account) : null });
  })

  /** One's own profile; of somebody else, what a conversation shows above it. */
  .get('/api/profile', (c) => {
    const sub = c.req.query('sub');
    if (sub) {
      const viewer = currentUser(c);
      const account = personOr404(viewer, sub);
      return c.json({ profile: personFor(viewer, account), oficial: !!account.official });
    }
    const me = requireUser(c);
    const { name, username, picture, badge } = me;
    const pinned = pinnedPostOf(me.id);
    return c.json({
      profile: { name, username, picture, badge },
      counts: { following: 0, followers: 0 },
      pinnedPost: pinned ? postFor(me, pinned) : null,
    });
  })

  .post('/api/me/profile', async (c) => {
    const me = requireUser(c);
    const { nome, cidade, estado, ...personal } = await fields(c, {
      nome: text(60, 'O nome'),
      cidade: text(60, 'A cidade'),
      estado: text(2, 'O estado'),
      ...personalFields,
    });
    const name = nome.replace(/\s+/g, ' ');
    if (name.length < 2) throw new Refusal(400, 'Digite seu nome (mínimo 2 letras).', { campo: 'nome' });
    const city = cityNamed(cidade, estado);
    if (cidade && !city) {
      throw new Refusal(400, 'Essa cidade ainda não está na rede. Escreva outra ou deixe em branco.', { campo: 'cidade' });
    }
    const home = city ? { city: city.slug, state: city.slug.slice(-2) } : { state: estado || me.state };
    return c.json({ ok: true, user: userOf(accounts.change(me, { name, ...home, ...personalData(personal, me.id) })) });
  })

  .get('/api/selo/status', (c) => c.json({ seloAtivo: currentUser(c)?.badge === 'azul' }));
