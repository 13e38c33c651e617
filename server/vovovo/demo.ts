import { HOUR_MS } from '../../common/time';
import { db } from '../core/db';
import { portrait } from '../demo/faces';
import { person, town } from '../demo/people';
import { storeMedia } from '../media/media';
import { PHOTO_FOLDER } from './photos';
import { datingArrows, datingPhotos, datingProfiles } from './schema';

type Handle = keyof typeof town;

/** Somebody in the dating section. Who has no story in publish/demo.ts has a lasting photo above the feed. */
interface Single {
  work: string;
  tagline: string;
  verified?: boolean;
  hasPhoto?: boolean;
}

const singles: Partial<Record<Handle, Single>> = {
  marina: { work: 'Fotógrafa', tagline: 'Me leva pra ver a maré virar.', verified: true },
  caio: { work: 'Professor de educação física', tagline: 'Ensino frevo em troca de um caldinho.', verified: true },
  helena: { work: 'Livreira', tagline: 'Me diga seu livro preferido e eu digo o próximo.' },
  gabi: { work: 'Artista de rua', tagline: 'Procuro muro e companhia.' },
  joao: { work: 'Programador', tagline: 'Toco pífano. Mal, mas com vontade.' },
  dandara: { work: 'Cozinheira', tagline: 'Dendê resolve.', verified: true },
  nina: { work: 'Estudante de cinema', tagline: 'Vejo os créditos até o fim.' },
  raissa: { work: 'Humorista', tagline: 'Rio das minhas próprias piadas pra ninguém ficar só.' },
  rafael: { work: 'Mecânico de bicicletas', tagline: 'Regulo seu freio e sua segunda-feira.', hasPhoto: true },
  luana: { work: 'Enfermeira', tagline: 'Café da manhã às 19h, topa?', hasPhoto: true },
  bia: { work: 'Arquiteta', tagline: 'Coleciono azulejo quebrado e bons papos.', verified: true, hasPhoto: true },
  tiago: { work: 'Marceneiro', tagline: 'Faço mesa pra dois.', hasPhoto: true },
  yumi: { work: 'Ilustradora', tagline: 'Desenho quem me faz rir.', hasPhoto: true },
  emerson: { work: 'DJ', tagline: 'Aceito pedidos. Alguns.', hasPhoto: true },
  lucas: { work: 'Barista', tagline: 'Pão de queijo é linguagem do amor.', hasPhoto: true },
  jaciara: { work: 'Bióloga', tagline: 'Açaí sem banana, conversa sem pressa.' },
};

export async function fillDemo() {
  await Promise.all(Object.entries(singles).map(([handle, single]) => addSingle(handle as Handle, single)));
  // Whoever looks around as Marina or as Caio can answer an arrow.
  for (const [from, to] of Object.entries({ marina: 'caio', helena: 'marina', rafael: 'marina', luana: 'caio' })) {
    db.insert(datingArrows)
      .values({ from_sub: person(from).id, to_sub: person(to).id })
      .run();
  }
}

async function addSingle(handle: Handle, { hasPhoto, ...single }: Single) {
  const { id, birthdate, gender: sex, city } = person(handle);
  const gender = sex === 'feminino' ? 'mulher' : sex === 'masculino' ? 'homem' : 'outro';
  const age = new Date().getFullYear() - new Date(birthdate).getFullYear() - 1;
  db.insert(datingProfiles)
    .values({ account_sub: id, enabled: true, age, gender, city, ...single })
    .run();
  if (!hasPhoto) return;
  const { key } = await storeMedia(await portrait(town[handle]), PHOTO_FOLDER, id);
  db.insert(datingPhotos)
    .values({ owner_sub: id, media_key: key, created_at: Date.now() - 200 * HOUR_MS })
    .run();
}
