import { profileVisits } from '../../../server/profile/schema';
import { type Fill, insertRows } from '../town';

export const fill: Fill = ({ people: [me, ...others] }) => {
  insertRows(profileVisits, others.length, (i) => ({ owner_sub: me?.id ?? '', visitor_sub: others[i]?.id ?? '' }));
  const sub = others[0]?.id;
  return [
    { name: 'profile: header', path: `/api/profile?sub=${sub}` },
    { name: 'profile: posts', path: `/api/profile/posts?sub=${sub}` },
    { name: 'profile: shares', path: `/api/profile/posts?tab=reposts&sub=${sub}` },
    { name: 'profile: comments', path: `/api/profile/comments?sub=${sub}` },
    { name: 'profile: saved', path: '/api/saved' },
    { name: 'profile: followers', path: `/api/users/${sub}/followers?limit=50` },
    { name: 'profile: visitors', path: '/api/profile/visitors' },
    { name: 'profile: visit', path: `/api/users/${sub}/visit`, body: {} },
  ];
};
