import { accountsFeature } from './accounts';
import { adminFeature } from './admin';
import { conversationsFeature } from './conversations';
import { estudioFeature } from './estudio';
import { feedFeature } from './feed';
import { flashFeature } from './flash';
import { localFeature } from './local';
import { mapFeature } from './map';
import { marketFeature } from './market';
import { mediaFeature } from './media';
import { noticesFeature } from './notices';
import { profileFeature } from './profile';
import { publishFeature } from './publish';
import { radioFeature } from './radio';
import { realtimeFeature } from './realtime';
import { traziFeature } from './trazi';
import { vovovoFeature } from './vovovo';

export const features = [
  accountsFeature,
  mediaFeature,
  noticesFeature,
  realtimeFeature,
  mapFeature,
  feedFeature,
  publishFeature,
  conversationsFeature,
  profileFeature,
  marketFeature,
  flashFeature,
  traziFeature,
  localFeature,
  radioFeature,
  vovovoFeature,
  estudioFeature,
  adminFeature,
];
