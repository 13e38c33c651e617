import { and, desc, eq, isNull } from 'drizzle-orm';
import { HOUR_MS } from '../../../common/time';
import { db } from '../../core/db';
import { person } from '../../demo/people';
import { posts } from '../../feed/schema';
import { partnerChannels, partnerPosts } from '../channels/schema';
import { FEED_NAME } from './publications/targets';
import { crossposts, crosspostTargets } from './schema';

/** No network lies behind the demo town: what stands here went to its own feed, or came before the channel was paused. */
export function addChannels() {
  for (const handle of ['marina', 'caio']) addHistory(person(handle).id);
  addPartnerChannel(person('marina').id);
}

/** Two posts that were published through the cross-posting channel. */
function addHistory(account_sub: string) {
  const published = db
    .select()
    .from(posts)
    .where(and(eq(posts.author_sub, account_sub), isNull(posts.media_type), isNull(posts.repost_of), isNull(posts.announces)))
    .orderBy(desc(posts.id))
    .limit(2)
    .all();
  for (const { id, body, created_at } of published.reverse()) {
    const crosspost = db
      .insert(crossposts)
      .values({ account_sub, body, strategy: 'encurtar', digest: '', send_at: created_at, created_at })
      .returning()
      .get();
    db.insert(crosspostTargets)
      .values({ crosspost_id: crosspost.id, platform: 'praca', name: FEED_NAME, status: 'publicado', post_id: id })
      .run();
  }
}

const WAITING = [
  'A calçada da Rua da Aurora reabriu. Quem tem joelho agradece, quem tem pressa já reclamou do tapume que sobrou.',
  'Caminhada de domingo: saída às 7h do Marco Zero, volta quando a água de coco mandar. Traga chapéu e assunto.',
];

function addPartnerChannel(account_sub: string) {
  const channel = db
    .insert(partnerChannels)
    .values({ account_sub, username: '', chat_id: -1_000_000_000_001, name: 'Recife a pé', status: 'paused', review: true })
    .returning()
    .get();
  for (const [i, body] of WAITING.entries()) {
    const external_date = Date.now() - (40 - 15 * i) * HOUR_MS;
    db.insert(partnerPosts)
      .values({
        channel_id: channel.id,
        message_id: i + 1,
        body,
        files: [],
        status: 'pending_review',
        external_date,
        imported_at: external_date,
      })
      .run();
  }
}
