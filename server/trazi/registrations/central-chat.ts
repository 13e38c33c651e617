import { desc, eq } from 'drizzle-orm';
import { Hono } from 'hono';
import { member, requireUser, staff } from '../../accounts/access';
import { accounts } from '../../accounts/schema';
import { ensureConversation } from '../../conversations/messages/conversations';
import { insertMessage } from '../../conversations/messages/messages';
import { FILE_KINDS } from '../../conversations/messages/view-once';
import { messages } from '../../conversations/schema';
import { randomToken } from '../../core/columns';
import { db } from '../../core/db';
import { Refusal } from '../../core/errors';
import { readBody, required, text } from '../../core/validate';
import { write } from '../../core/write';
import { notify } from '../../notices/notices';
import { registrationOf } from './registrations';
import { registrations } from './schema';

const MAX_MESSAGES = 200;

/** The network's own account, as which the service's staff writes. */
function central() {
  const account = db.select().from(accounts).where(eq(accounts.official, true)).get();
  if (!account) throw new Refusal(404, 'A central não tem conta nesta rede.');
  return account;
}

function requireOther(provider: string) {
  if (provider === central().id) throw new Refusal(409, 'Este cadastro é da própria central.');
}

/** The conversation between a registered provider and the central; both write into the same one. */
function conversationOf(code: string) {
  const registration = db.select().from(registrations).where(eq(registrations.code, code)).get();
  if (!registration) throw new Refusal(404, 'Este cadastro não existe.');
  const { account_sub: provider } = registration;
  requireOther(provider);
  return { provider, id: ensureConversation(central().id, provider) };
}

/** Documents come as files, which are opened in the conversation itself. */
const textOf = ({ kind, body }: typeof messages.$inferSelect) => (kind === 'text' ? body : FILE_KINDS[kind].label);

const messagesOf = (id: number) =>
  db
    .select()
    .from(messages)
    .where(eq(messages.conversation_id, id))
    .orderBy(desc(messages.id))
    .limit(MAX_MESSAGES)
    .all()
    .reverse()
    .map((message) => ({
      de: message.sender_sub === central().id ? 'central' : 'parceiro',
      em: message.created_at,
      texto: textOf(message),
    }));

export const centralChatRoutes = new Hono()
  .get('/api/trazi/partner/papo', member, (c) => {
    const me = requireUser(c);
    if (!registrationOf(me.id, 'motorista') && !registrationOf(me.id, 'parceiro')) throw new Refusal(403, 'Primeiro envie seu cadastro.');
    requireOther(me.id);
    // The thread may have to be made, although a GET asks for it: it changes nothing that anybody sees.
    return write<{ convId: number }>(c, () => ({ convId: ensureConversation(me.id, central().id) }));
  })

  .get('/api/trazi/partners/:code/papo', staff('financeiro'), (c) =>
    write(c, () => ({ mensagens: messagesOf(conversationOf(c.req.param('code')).id) })),
  )

  .post('/api/trazi/partners/:code/papo', staff('financeiro'), async (c) => {
    const { texto } = await readBody(c, { texto: required(text(2000, 'A mensagem'), 'Escreva a mensagem.') });
    return write(c, () => {
      const { provider, id } = conversationOf(c.req.param('code'));
      const author = central();
      insertMessage({ conversation_id: id, sender_sub: author.id, body: texto, client_key: randomToken() });
      notify(provider, 'dm', author, { entity: 'conversation', entity_id: id, text: texto });
      return { mensagens: messagesOf(id) };
    });
  });
