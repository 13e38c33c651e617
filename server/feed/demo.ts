import { and, eq, ne } from 'drizzle-orm';
import { DAY_MS } from '../../common/time';
import { db } from '../core/db';
import { person } from '../demo/people';
import { keepScene } from '../demo/scenes';
import { notices } from '../notices/schema';
import { demoPromotions, demoSponsors, demoTips } from './demo-content/editorial';
import { addPosts } from './demo-content/posts';
import { acceptInvite, findOrCreateInvite } from './invites';
import { ads, brands, comments, posts, promotions, tips } from './schema';

const UNREAD_NOTICES = 2;

export async function fillDemo() {
  await addPosts();
  await addEditorial();
  addInvitations();
  for (const handle of ['marina', 'caio']) addCommentNotices(person(handle).id);
}

async function addEditorial() {
  const onAir = { starts_at: Date.now() - DAY_MS, ends_at: Date.now() + 365 * DAY_MS };
  // A splash of six seconds would be every newcomer's first screen.
  const expired = { starts_at: Date.now() - 31 * DAY_MS, ends_at: Date.now() - DAY_MS };
  for (const { logo, ...brand } of demoSponsors) {
    const logo_key = await keepScene(logo, 'brand');
    db.insert(brands)
      .values({ ...brand, logo_key, ...(brand.slot === 'entrada' ? expired : onAir) })
      .run();
  }
  db.insert(tips)
    .values(demoTips.map((tip, i) => ({ ...tip, ...onAir, prioridade: 90 - 10 * i })))
    .run();
  db.insert(promotions).values(demoPromotions).run();
  db.insert(ads)
    .values({
      title: 'Padaria Sol Nascente: pão quente às 6h e às 16h',
      body: 'Rua da Aurora, 325. Mostre este anúncio e o café é por nossa conta.',
      link: '/profissionais',
      city: 'recife-pe',
      amount_cents: 15_000,
      ...onAir,
    })
    .run();
}

function addInvitations() {
  const friends = { socorro: ['rafael', 'luana', 'davi', 'zeca'], tita: ['renata', 'tiago', 'joao'], jurema: ['nina', 'igor', 'walmir'] };
  for (const [inviter, newcomers] of Object.entries(friends)) {
    for (const newcomer of newcomers) acceptInvite(findOrCreateInvite(person(inviter).id), person(newcomer));
  }
}

/** Fills somebody's bell with what neighbours wrote under their posts. */
function addCommentNotices(recipient_sub: string) {
  const received = db
    .select({ entity_id: comments.post_id, actor_sub: comments.author_sub, text: comments.body, created_at: comments.created_at })
    .from(comments)
    .innerJoin(posts, eq(posts.id, comments.post_id))
    .where(and(eq(posts.author_sub, recipient_sub), ne(comments.author_sub, recipient_sub)))
    .orderBy(comments.created_at)
    .all();
  for (const [i, comment] of received.entries()) {
    const read_at = i < received.length - UNREAD_NOTICES ? comment.created_at : null;
    db.insert(notices)
      .values({ recipient_sub, kind: 'comment', entity: 'post', ...comment, read_at })
      .run();
  }
}
