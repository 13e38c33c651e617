import { accounts } from '../accounts/accounts';
import { addRelation } from '../accounts/people';
import { storeMedia } from '../media/media';
import { stories as published } from '../publish/stories';
import { arrows, hasArrowed, photos, profiles } from '../vovovo/profiles';
import { type Clip, keepClip } from './clips';
import { portrait } from './faces';
import { person, town } from './people';
import { keepScene } from './scenes';
import { parasols, rafts } from './scenes/beach';
import { chance, type Drawing } from './scenes/brushes';
import { garden } from './scenes/life';
import { hill } from './scenes/views';

/** Something somebody shows today: how many hours ago, their words, and what is to be seen: themselves, unless it says more. */
type Shot = [hours: number, caption: string, scene?: (() => Drawing) | Clip];

/** Somebody in the dating section. Who shows nothing today has a lasting photo above the feed. */
interface Single {
  work: string;
  tagline: string;
  verified?: boolean;
  today?: Shot[];
}

// biome-ignore format: a person is easier to read as a few full lines
const singles: Partial<Record<keyof typeof town, Single>> = {
  marina: { work: 'Fotógrafa', tagline: 'Me leva pra ver a maré virar.', verified: true, today: [[3, 'Domingo é dia de andar sem mapa']] },
  caio: { work: 'Professor de educação física', tagline: 'Ensino frevo em troca de um caldinho.', verified: true,
    today: [[2, 'Ensaio hoje, 19h, no Marco Zero'], [1, 'Aquecimento. O joelho reclama, a gente não', 'carnival']] },
  helena: { work: 'Livreira', tagline: 'Me diga seu livro preferido e eu digo o próximo.', today: [[2, 'Cheguei cedo e a livraria é só minha']] },
  gabi: { work: 'Artista de rua', tagline: 'Procuro muro e companhia.', today: [[5, 'Cabelo novo, ideia nova'], [4, 'Praia vazia, do jeito que eu gosto', parasols]] },
  joao: { work: 'Programador', tagline: 'Toco pífano. Mal, mas com vontade.', today: [[7, 'Hoje eu subo sem parar'], [6, 'A ladeira venceu de novo', hill]] },
  dandara: { work: 'Cozinheira', tagline: 'Dendê resolve.', verified: true, today: [[5, 'Quem vem pro almoço?']] },
  nina: { work: 'Estudante de cinema', tagline: 'Vejo os créditos até o fim.', today: [[8, 'Fim de tarde com nome e sobrenome']] },
  raissa: { work: 'Humorista', tagline: 'Rio das minhas próprias piadas pra ninguém ficar só.', today: [[10, 'Show hoje!'], [9, 'Jangada saindo, preguiça ficando', rafts]] },
  rafael: { work: 'Mecânico de bicicletas', tagline: 'Regulo seu freio e sua segunda-feira.' },
  luana: { work: 'Enfermeira', tagline: 'Café da manhã às 19h, topa?' },
  bia: { work: 'Arquiteta', tagline: 'Coleciono azulejo quebrado e bons papos.', verified: true },
  tiago: { work: 'Marceneiro', tagline: 'Faço mesa pra dois.' },
  yumi: { work: 'Ilustradora', tagline: 'Desenho quem me faz rir.' },
  emerson: { work: 'DJ', tagline: 'Aceito pedidos. Alguns.' },
  lucas: { work: 'Barista', tagline: 'Pão de queijo é linguagem do amor.' },
  jaciara: { work: 'Bióloga', tagline: 'Açaí sem banana, conversa sem pressa.', today: [[11, 'O quintal acordou antes de mim', garden]] },
};

const HOUR = 3_600_000;

/** Puts people into the dating section, with what they show above the feed. */
export async function stories() {
  await Promise.all(Object.keys(singles).map((handle) => addSingle(handle as keyof typeof town)));
  // Whoever looks around as Marina or as Caio can answer an arrow.
  // biome-ignore format: pairs
  for (const [from, to] of [['marina', 'caio'], ['helena', 'marina'], ['rafael', 'marina'], ['luana', 'caio']] as const)
    addRelation(arrows, person(from).id, person(to).id);
  for (const story of published.all()) {
    const viewers = audience(story).filter((sub, i) => hasArrowed(sub, story.author_sub) || chance(i, story.id) < 0.6);
    published.change(story, { viewers, likers: viewers.filter((_, i) => chance(i, story.id + 1) < 0.5) });
  }
}

/** Who may have seen it; to those two everything is new. */
const audience = ({ author_sub }: { author_sub: string }) =>
  accounts.filter(({ id, username }) => id !== author_sub && username !== 'marina' && username !== 'caio').map(({ id }) => id);

async function addSingle(handle: keyof typeof town) {
  const { today = [], verified = false, ...told } = singles[handle] as Single;
  const { id, birthdate, gender: sex, city } = person(handle);
  const gender = sex === 'feminino' ? 'mulher' : sex === 'masculino' ? 'homem' : 'outro';
  const age = new Date().getFullYear() - new Date(birthdate).getFullYear() - 1;
  const shown = { enabled: true, age, gender, pref: 'ambos', city, max_km: 100, show_in_plaza: true, verified } as const;
  profiles.add({ id, ...told, ...shown });

  const self = async () => (await storeMedia(await portrait(town[handle]), 'stories')).key;
  if (!today.length) photos.add({ owner_sub: id, media_key: await self(), created_at: Date.now() - 200 * HOUR });
  for (const [hours, caption, scene] of today) {
    const film = typeof scene === 'string';
    const media_key = !scene ? await self() : film ? await keepClip(scene) : await keepScene(scene(), 'stories');
    const media_type = film ? 'video' : 'image';
    const created_at = Date.now() - hours * HOUR;
    published.add({ author_sub: id, media_key, media_type, caption, city, created_at, viewers: [], likers: [], daily: true });
  }
}
