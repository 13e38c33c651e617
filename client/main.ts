import { conversations } from './conversations/routes';
import { estudio } from './estudio/routes';
import { feed } from './feed/routes';
import { flash } from './flash/routes';
import { local } from './local/routes';
import { market } from './market/routes';
import { profile } from './profile/routes';
import { publish } from './publish/routes';
import { radio } from './radio/routes';
import { boot } from './shell/boot';
import { shell } from './shell/routes';
import { trazi } from './trazi/routes';
import { vovovo } from './vovovo/routes';

void boot([shell, feed, publish, conversations, profile, market, flash, trazi, local, radio, vovovo, estudio]);
