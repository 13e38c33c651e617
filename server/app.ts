import { Hono } from 'hono';
import { compress } from 'hono/compress';
import { authRoutes } from './auth';
import { brandRoutes } from './brands';
import { cityRoutes } from './cities';
import { commentRoutes } from './comments';
import { conversationRoutes } from './conversations';
import { eventRoutes } from './events';
import { feedRoutes } from './feed';
import { flashRoutes } from './flash';
import { mapRoutes } from './map';
import { marketRoutes } from './market';
import { mediaRoutes } from './media';
import { momentRoutes } from './moments';
import { noticeRoutes } from './notices';
import { pages } from './pages';
import { peopleRoutes } from './people';
import { presenceRoutes } from './presence';
import { profileRoutes } from './profile';
import { proRoutes } from './pros';
import { publishRoutes } from './publish';
import { reactionRoutes } from './reactions';
import { explainFailure, onceOnly, ownPagesOnly, withinReason } from './requests';
import { searchRoutes } from './search';

/** Every family of calls, and after them the pages. */
export const app = new Hono();

app.onError(explainFailure);
app.use(ownPagesOnly);
app.use('/api/*', compress());
app.use(withinReason);
app.use(onceOnly);

app.route('/', authRoutes);
app.route('/', cityRoutes);
app.route('/', profileRoutes);
app.route('/', peopleRoutes);
app.route('/', presenceRoutes);
app.route('/', noticeRoutes);
app.route('/', mapRoutes);
app.route('/', mediaRoutes);
app.route('/', feedRoutes);
app.route('/', commentRoutes);
app.route('/', reactionRoutes);
app.route('/', conversationRoutes);
app.route('/', publishRoutes);
app.route('/', flashRoutes);
app.route('/', marketRoutes);
app.route('/', proRoutes);
app.route('/', eventRoutes);
app.route('/', searchRoutes);
app.route('/', brandRoutes);
app.route('/', momentRoutes);

app.all('/api/*', (c) => c.json({ error: 'Esta parte da Voralê ainda não existe neste servidor.' }, 404));
app.route('/', pages);
