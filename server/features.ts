import { accountsFeature } from './accounts';
import { adminFeature } from './admin';
import { conversationsFeature } from './conversations';
import type { Feature } from './core/feature';
import { estudioFeature } from './estudio';
import { feedFeature } from './feed';
import { flashFeature } from './flash';
import { localFeature } from './local';
import { mapFeature } from './map';
import { marketFeature } from './market';
import { mediaFeature } from './media';
import { noticesFeature } from './notices';
import { paymentsFeature } from './payments';
import { profileFeature } from './profile';
import { publishFeature } from './publish';
import { radioFeature } from './radio';
import { realtimeFeature } from './realtime';
import { traziFeature } from './trazi';
import { vovovoFeature } from './vovovo';

/** In the order in which the demo town is filled: a feature's demo may use the rows of those above it. */
export const features: Record<string, Feature> = {
  accounts: accountsFeature,
  media: mediaFeature,
  notices: noticesFeature,
  realtime: realtimeFeature,
  map: mapFeature,
  payments: paymentsFeature,
  feed: feedFeature,
  vovovo: vovovoFeature,
  publish: publishFeature,
  conversations: conversationsFeature,
  profile: profileFeature,
  local: localFeature,
  market: marketFeature,
  flash: flashFeature,
  trazi: traziFeature,
  radio: radioFeature,
  estudio: estudioFeature,
  admin: adminFeature,
};
