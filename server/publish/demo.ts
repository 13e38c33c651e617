import { DAY_MS, HOUR_MS } from '../../common/time';
import { db } from '../core/db';
import { type Clip, keepClip } from '../demo/clips';
import { portrait } from '../demo/faces';
import { person, town } from '../demo/people';
import { keepScene } from '../demo/scenes';
import { parasols, rafts } from '../demo/scenes/beach';
import { chance, type Drawing } from '../demo/scenes/brushes';
import { garden } from '../demo/scenes/life';
import { hill } from '../demo/scenes/views';
import { storeMedia } from '../media/media';
import { hasArrowed } from '../vovovo/likes';
import { addStickers } from './demo-stickers';
import { type StoryRow, stories, storyViews } from './schema';
import { STORY_FOLDER } from './stories';

type Handle = keyof typeof town;

/** A story: how many hours ago, its caption, and what it shows, if not its author. */
type Shot = [hours: number, caption: string, scene?: (() => Drawing) | Clip];

// biome-ignore format: one line for each person
const shots: Partial<Record<Handle, Shot[]>> = {
  marina: [[3, 'Domingo é dia de andar sem mapa']],
  caio: [[2, 'Ensaio hoje, 19h, no Marco Zero'], [1, 'Aquecimento. O joelho reclama, a gente não', 'carnival']],
  helena: [[2, 'Cheguei cedo e a livraria é só minha']],
  gabi: [[5, 'Cabelo novo, ideia nova'], [4, 'Praia vazia, do jeito que eu gosto', parasols]],
  joao: [[7, 'Hoje eu subo sem parar'], [6, 'A ladeira venceu de novo', hill]],
  dandara: [[5, 'Quem vem pro almoço?']],
  nina: [[8, 'Fim de tarde com nome e sobrenome']],
  raissa: [[10, 'Show hoje!'], [9, 'Jangada saindo, preguiça ficando', rafts]],
  jaciara: [[11, 'O quintal acordou antes de mim', garden]],
};

export async function fillDemo() {
  await addStickers();
  await Promise.all(Object.entries(shots).map(([handle, own]) => addStories(handle as Handle, own)));
}

async function addStories(handle: Handle, own: Shot[]) {
  const { id, city } = person(handle);
  for (const [hours, caption, scene] of own) {
    const media_key = await keepShot(handle, scene);
    const media_type = typeof scene === 'string' ? 'video' : 'image';
    const created_at = Date.now() - hours * HOUR_MS;
    const story = db
      .insert(stories)
      .values({ author_sub: id, media_key, media_type, caption, city, created_at, expires_at: created_at + DAY_MS, repeats_daily: true })
      .returning()
      .get();
    addViews(story);
  }
}

async function keepShot(handle: Handle, scene: Shot[2]) {
  if (!scene) return (await storeMedia(await portrait(town[handle]), STORY_FOLDER)).key;
  return typeof scene === 'string' ? keepClip(scene, STORY_FOLDER) : keepScene(scene(), STORY_FOLDER);
}

/** To Marina and Caio, whom people sign in as, every story is new. */
function addViews({ id, author_sub }: StoryRow) {
  const viewers = Object.keys(town)
    .filter((handle) => handle !== 'marina' && handle !== 'caio')
    .map((handle) => person(handle).id)
    .filter((sub, i) => sub !== author_sub && (hasArrowed(sub, author_sub) || chance(i, id) < 0.6));
  db.insert(storyViews)
    .values(viewers.map((viewer_sub, i) => ({ story_id: id, viewer_sub, liked: chance(i, id + 1) < 0.5 })))
    .run();
}
