import { HOUR_MS } from '../../../common/time';
import { ensureConversation } from '../../conversations/messages/conversations';
import { insertMessage } from '../../conversations/messages/messages';
import { db } from '../../core/db';
import { person } from '../../demo/people';
import { notices } from '../../notices/schema';

/** Who waits for an answer of the network, and for how many hours. */
const questions = [
  ['dandara', 20, 'Oi! Como coloco o ensaio aberto no mapa de eventos?'],
  ['luana', 3, 'Troquei de celular e os avisos não chegam mais. O que eu faço?'],
  ['antonio', 0.4, 'Boa tarde. Meu anúncio das panelas saiu com a cidade errada.'],
] as const;

export function fillDemo() {
  const official = person('vorale').id;
  for (const [handle, hours, body] of questions) {
    const sender_sub = person(handle).id;
    const created_at = Math.round(Date.now() - hours * HOUR_MS);
    const conversation_id = ensureConversation(sender_sub, official);
    insertMessage({ conversation_id, sender_sub, body, created_at });
    db.insert(notices)
      .values({
        recipient_sub: official,
        actor_sub: sender_sub,
        kind: 'dm',
        entity: 'conversation',
        entity_id: conversation_id,
        text: body,
        created_at,
      })
      .run();
  }
}
