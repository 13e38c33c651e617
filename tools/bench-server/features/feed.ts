import type { PostKind } from '../../../common/posts';
import { DAY_MS, WEEK_MS } from '../../../common/time';
import { countWeeklyActivity } from '../../../server/feed/highlights';
import { acceptInvite, findOrCreateInvite } from '../../../server/feed/invites';
import { comments, pollOptions, polls, pollVotes, postFiles, postLikes, posts, postViews, savedPosts } from '../../../server/feed/schema';
import { media } from '../../../server/media/schema';
import { type Fill, insertRows } from '../town';

const WORDS = 'maré ponte feira tapioca frevo chuva ônibus praça vizinho bicicleta ensaio caju ladeira sombra domingo'.split(' ');
const KINDS: PostKind[] = ['post', 'post', 'post', 'post', 'humor', 'pergunta', 'procura'];

export const fill: Fill = ({ scale, people, me, emptyCity, random, pick }) => {
  const count = 1000 * scale;
  const anyPost = () => 1 + Math.floor(random() * count);
  const sentence = () => Array.from({ length: 14 }, () => pick(WORDS)).join(' ');
  // A month of posts: every third has a photo, every twelfth a clip, every tenth shares one, every twentieth has a poll.
  const createdAt = (i: number) => Math.round(Date.now() - 30 * DAY_MS * (1 - i / count));
  insertRows(posts, count, (i) => {
    const { id, city } = pick(people);
    return {
      author_sub: id,
      city: i % (count / 5) ? city : 'todas', // five in either town: a city without posts shows them
      kind: KINDS[i % KINDS.length],
      body: sentence(),
      media_type: i % 3 ? null : i % 12 ? 'image' : 'video',
      repost_of: i % 10 === 1 ? 1 + Math.floor(random() * i) : null,
      trazi_store: i % 25 === 4 ? { name: 'Tapioca', category: 'Café da manhã', city, active: 1 } : null,
      created_at: createdAt(i),
      is_recent: createdAt(i) > Date.now() - WEEK_MS,
    };
  });
  insertRows(media, Math.ceil(count / 3), (i) => ({ key: `fotos/${i}.jpg`, mime: 'image/jpeg', size: 1, width: 1080, height: 720 }));
  insertRows(postFiles, Math.ceil(count / 3), (i) => ({ post_id: 3 * i + 1, position: 0, media_key: `fotos/${i}.jpg` }));
  insertRows(polls, count / 20, (i) => ({ post_id: 20 * i + 3, question: sentence() }));
  insertRows(pollOptions, count / 10, (i) => ({ poll_id: 20 * Math.floor(i / 2) + 3, text: pick(WORDS) }));
  insertRows(pollVotes, count / 2, (i) => ({
    poll_id: 20 * Math.floor(i / 10) + 3,
    option_id: 1 + Math.floor(i / 5),
    account_sub: pick(people).id,
  }));
  insertRows(postLikes, 3 * count, () => ({ post_id: anyPost(), account_sub: pick(people).id }));
  insertRows(postViews, count, () => ({ post_id: anyPost(), account_sub: pick(people).id }));
  insertRows(savedPosts, count / 2, (i) => ({ post_id: anyPost(), account_sub: (people[i % people.length] ?? me).id }));
  insertRows(comments, count, (i) => ({ post_id: anyPost(), author_sub: pick(people).id, body: sentence(), created_at: createdAt(i) }));
  for (const [i, person] of people.entries()) {
    countWeeklyActivity(person.id);
    if (i % 2) acceptInvite(findOrCreateInvite(pick(people).id), person);
  }

  const own = count + 1;
  insertRows(posts, 1, () => ({ author_sub: me.id, city: me.city, body: sentence() }));
  insertRows(comments, 20, () => ({ post_id: own, author_sub: pick(people).id, body: sentence() }));

  const city = `city=${me.city}`;
  return [
    { name: 'feed: country', path: '/api/feed?city=todas' },
    { name: 'feed: guest', path: '/api/feed?city=todas', guest: true },
    { name: 'feed: city', path: `/api/feed?${city}` },
    { name: 'feed: far down', path: `/api/feed?${city}&cursor=${count / 2}` },
    { name: 'feed: city without posts', path: `/api/feed?city=${emptyCity}` },
    { name: 'feed: following', path: '/api/feed?city=seguindo' },
    { name: 'feed: following, far down', path: `/api/feed?city=seguindo&cursor=${count / 2}` },
    { name: 'feed: following, one kind', path: '/api/feed?city=seguindo&kind=procura' },
    { name: 'feed: social tab', path: `/api/feed?${city}&kind=social` },
    { name: 'feed: stores tab', path: '/api/feed?city=todas&kind=trazi' },
    { name: 'feed: tab of a city without posts', path: `/api/feed?city=${emptyCity}&kind=procura` },
    { name: 'feed: clips', path: '/api/flash?limit=20' },
    { name: 'feed: clips of one author', path: `/api/flash?author=${me.id}&limit=24` },
    { name: 'feed: trending', path: '/api/trending' },
    { name: 'feed: trending in a city', path: `/api/trending?${city}` },
    { name: 'feed: highlights', path: `/api/destaques?${city}` },
    { name: 'feed: search, common word', path: '/api/search?q=tapioca' },
    { name: 'feed: search, two beginnings', path: '/api/search?q=bici+ma' },
    { name: 'feed: search, nothing found', path: '/api/search?q=zzyzx' },
    { name: 'feed: city page', path: `/api/cidade/${me.city}` },
    { name: 'feed: saved', path: '/api/saved/ids' },
    { name: 'feed: invitations', path: '/api/invites/stats' },
    { name: 'feed: own profile', path: '/api/profile' },
    { name: 'feed: comments', path: `/api/posts/${own}/comments` },
    { name: 'feed: view', path: `/api/posts/${own}/view`, body: {} },
    { name: 'feed: like', path: '/api/reactions', body: { postId: own } },
    { name: 'feed: comment', path: `/api/posts/${own}/comments`, body: { body: 'Bom dia!' } },
    { name: 'feed: publish', path: '/api/posts', body: { body: 'A maré está baixa.', city: me.city } },
  ];
};
