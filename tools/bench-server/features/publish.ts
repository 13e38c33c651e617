import { DAY_MS } from '../../../common/time';
import { media } from '../../../server/media/schema';
import { stories, storyViews } from '../../../server/publish/schema';
import { type Fill, insertRows } from '../town';

export const fill: Fill = ({ scale, people, me, pick }) => {
  const count = 50 * scale;
  insertRows(media, count, (i) => ({ key: `stories/${i}.jpg`, mime: 'image/jpeg', size: 1 }));
  insertRows(stories, count, (i) => {
    const { id, city } = pick(people);
    return { author_sub: id, city, media_key: `stories/${i}.jpg`, media_type: 'image', caption: '', expires_at: Date.now() + DAY_MS };
  });
  insertRows(storyViews, 10 * count, (i) => ({ story_id: 1 + (i % count), viewer_sub: pick(people).id }));
  return [{ name: 'publish: stories', path: `/api/stories?city=${me.city}`, everyMs: 45_000 }];
};
