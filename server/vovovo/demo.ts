import type { VovovoIntent } from '../../common/dating';
import { HOUR_MS } from '../../common/time';
import { db } from '../core/db';
import { portrait } from '../demo/faces';
import { person, town } from '../demo/people';
import { keepScene } from '../demo/scenes';
import { catPortrait, dogPortrait } from '../demo/scenes/animals';
import { football, parasols, rafts } from '../demo/scenes/beach';
import type { Drawing } from '../demo/scenes/brushes';
import { bowl, coffee } from '../demo/scenes/food';
import { concert, garden, library, lifeDrawing, workshop } from '../demo/scenes/life';
import { carnival, churchSquare, foodStall, mural, umbrellas } from '../demo/scenes/streets';
import { bicycle, books, camera, guitar, records, sneakers, surfboard } from '../demo/scenes/things';
import { hill, river, skyline } from '../demo/scenes/views';
import { storeMedia } from '../media/media';
import { PHOTO_FOLDER } from './photos';
import { datingArrows, datingLikes, datingPhotos, datingProfiles } from './schema';

type Handle = keyof typeof town;

/** Somebody in the dating section: what their profile says, and what their photos show beside their face. */
interface Single {
  work: string;
  tagline: string;
  bio: string;
  intent: VovovoIntent;
  interests: string[];
  verified?: true;
  photos?: (() => Drawing)[];
}

// biome-ignore format: a profile is easier to read as a few full lines
const singles: Partial<Record<Handle, Single>> = {
  marina: { work: 'Fotógrafa', tagline: 'Me leva pra ver a maré virar.', intent: 'encontros', verified: true,
    bio: 'Ando a cidade inteira com a câmera no pescoço. Conheço o melhor caldinho e a pior ladeira.',
    interests: ['Fotografia', 'Praia', 'Café', 'Cinema', 'Arte'], photos: [river, () => camera()] },
  caio: { work: 'Professor de educação física', tagline: 'Ensino frevo em troca de um caldinho.', intent: 'namoro', verified: true,
    bio: 'Passista desde os nove. Acordo cedo, durmo cedo, menos em fevereiro.',
    interests: ['Dança', 'Academia', 'Praia', 'Música', 'Futebol'], photos: [carnival, umbrellas] },
  helena: { work: 'Livreira', tagline: 'Me diga seu livro preferido e eu digo o próximo.', intent: 'namoro',
    bio: 'Silêncio confortável é a minha língua do amor. Tenho um gato que manda na casa.',
    interests: ['Leitura', 'Café', 'Cinema', 'Pets'], photos: [library, catPortrait] },
  rafael: { work: 'Mecânico de bicicletas', tagline: 'Regulo seu freio e sua segunda-feira.', intent: 'encontros', verified: true,
    bio: 'Oficina na garagem, café sempre passado. Domingo eu pedalo até onde tiver sombra.',
    interests: ['Trilhas', 'Café', 'Música', 'Fotografia'], photos: [bicycle, workshop] },
  bia: { work: 'Arquiteta', tagline: 'Coleciono azulejo quebrado e bons papos.', intent: 'amizade', verified: true,
    bio: 'Paro no meio da rua pra olhar fachada. Procuro quem espere, ou quem pare junto.',
    interests: ['Arte', 'Viagens', 'Fotografia', 'Trilhas'], photos: [() => churchSquare(), coffee] },
  luana: { work: 'Enfermeira', tagline: 'Café da manhã às 19h, topa?', intent: 'namoro', verified: true,
    bio: 'Plantão de noite, praia de manhã. Rio alto e faço um cuscuz de respeito.',
    interests: ['Praia', 'Séries', 'Culinária', 'Dança'], photos: [parasols] },
  davi: { work: 'Estudante de computação', tagline: 'Te faço um beat com o som da chuva.', intent: 'conversa',
    bio: 'Prova de cálculo na quinta. Depois disso eu existo de novo.',
    interests: ['Games', 'Música', 'Tecnologia', 'Séries'], photos: [records] },
  gabi: { work: 'Artista de rua', tagline: 'Procuro muro e companhia.', intent: 'amizade',
    bio: 'Elu/ela. Skate de tarde, cola e papel de noite.',
    interests: ['Arte', 'Música', 'Fotografia', 'Games'], photos: [mural, sneakers] },
  leandro: { work: 'Cozinheiro', tagline: 'Peixe do dia, conversa da noite.', intent: 'namoro',
    bio: 'Cozinho pra trinta todo dia. Queria cozinhar pra dois.',
    interests: ['Culinária', 'Praia', 'Churrasco', 'Música'], photos: [bowl] },
  joao: { work: 'Programador', tagline: 'Toco pífano. Mal, mas com vontade.', intent: 'encontros',
    bio: 'Subo a ladeira correndo e desço pensando na vida.',
    interests: ['Tecnologia', 'Música', 'Trilhas', 'Café'], photos: [hill] },
  tita: { work: 'Produtora cultural', tagline: 'Sei onde vai ter música hoje.', intent: 'encontros', verified: true,
    bio: 'Se você chegar antes da passagem de som, a gente conversa. Depois só dança.',
    interests: ['Música', 'Dança', 'Arte', 'Viagens'], photos: [() => concert({ tall: true })] },
  tiago: { work: 'Gravador e serígrafo', tagline: 'Faço gravura com o seu nome. Ao contrário, claro.', intent: 'amizade',
    bio: 'Ateliê aberto aos sábados. Traga uma história e leve um cartaz.',
    interests: ['Arte', 'Leitura', 'Café'], photos: [lifeDrawing] },
  renata: { work: 'Professora de história', tagline: 'Conto fofoca de 1817.', intent: 'conversa', verified: true,
    bio: 'Dou aula na rua porque a rua também ensina. Gosto de vinho, ruína e cachorro.',
    interests: ['Leitura', 'Viagens', 'Pets', 'Cinema'], photos: [dogPortrait, books] },
  rosa: { work: 'Ceramista', tagline: 'Barro, forno e paciência. Principalmente paciência.', intent: 'namoro',
    bio: 'Terceira geração de mãos sujas. O café é servido em caneca torta.',
    interests: ['Arte', 'Café', 'Pets', 'Música'], photos: [garden] },
  dandara: { work: 'Percussionista', tagline: 'Se tem tambor na esquina, eu já tô lá.', intent: 'encontros', verified: true,
    bio: 'Domingo eu almoço tarde e em boa companhia.',
    interests: ['Música', 'Dança', 'Culinária', 'Praia'], photos: [() => foodStall({ name: 'ACARAJÉ', baiana: true })] },
  bruno: { work: 'Professor de surfe', tagline: 'O mar não espera despertador.', intent: 'encontros',
    bio: 'Aula às seis, coco às oito, soneca às dez.', interests: ['Praia', 'Trilhas', 'Música'], photos: [surfboard] },
  yumi: { work: 'Ilustradora', tagline: 'Desenho quem me faz rir.', intent: 'conversa',
    bio: 'Desenho comida porque cozinhar dá mais trabalho.', interests: ['Arte', 'Culinária', 'Séries', 'Games'] },
  emerson: { work: 'Motoboy e poeta', tagline: 'Entrego no prazo, rimo no sinal.', intent: 'namoro',
    bio: 'Slam toda quarta. Capacete reserva sempre limpo.', interests: ['Leitura', 'Música', 'Carros & Motos'], photos: [skyline] },
  nina: { work: 'Estudante de cinema', tagline: 'Vejo os créditos até o fim.', intent: 'amizade',
    bio: 'Pipoca no estágio, filme mudo no fim de semana.', interests: ['Cinema', 'Séries', 'Fotografia'] },
  raissa: { work: 'Humorista', tagline: 'Rio das minhas próprias piadas pra ninguém ficar só.', intent: 'encontros',
    bio: 'Minha mãe é mais engraçada. Ela não está no aplicativo.', interests: ['Praia', 'Séries', 'Viagens'], photos: [() => rafts({ tall: true })] },
  lucas: { work: 'Barista', tagline: 'Pão de queijo é linguagem do amor.', intent: 'namoro',
    bio: 'Disco de vinil, café coado e conversa comprida.', interests: ['Café', 'Música', 'Culinária'], photos: [guitar] },
  jaciara: { work: 'Estudante de medicina', tagline: 'Açaí é com peixe. Vamos discutir isso pessoalmente.', intent: 'conversa',
    bio: 'Plantão na comunidade, futebol na beira do rio.', interests: ['Futebol', 'Viagens', 'Leitura'], photos: [football] },
};

/** Whoever looks around as Marina or as Caio has a match, an arrow to answer, and likes. */
const arrows: [from: Handle, to: Handle][] = [
  ['marina', 'rafael'],
  ['rafael', 'marina'],
  ['caio', 'luana'],
  ['luana', 'caio'],
  ['helena', 'marina'],
  ['marina', 'caio'],
];
const likes: Partial<Record<Handle, Handle[]>> = { marina: ['leandro', 'tita', 'tiago'], caio: ['joao', 'rosa', 'gabi'] };

export async function fillDemo() {
  const all = Object.entries(singles) as [Handle, Single][];
  for (const [place, [handle, { photos, verified, ...profile }]] of all.entries()) {
    const { id, birthdate, gender: sex, city } = person(handle);
    const gender = sex === 'feminino' ? 'mulher' : sex === 'masculino' ? 'homem' : 'outro';
    const age = new Date().getFullYear() - new Date(birthdate).getFullYear() - 1;
    const verified_at = verified && Date.now() - (200 + place) * HOUR_MS;
    db.insert(datingProfiles)
      .values({ account_sub: id, enabled: true, age, gender, city, ...profile, verified_at })
      .run();
  }
  await Promise.all(all.map(([handle, { photos = [] }]) => addPhotos(handle, photos)));
  for (const [i, [from, to]] of arrows.entries())
    db.insert(datingArrows)
      .values(fromTo(from, to, i))
      .run();
  for (const [place, [to]] of all.entries()) {
    // Of the others everybody is liked by the few who come after them.
    const admirers = likes[to] ?? all.slice(place + 1, place + 2 + (place % 5)).map(([handle]) => handle);
    for (const [i, from] of admirers.entries())
      db.insert(datingLikes)
        .values(fromTo(from, to, i))
        .run();
  }
}

const fromTo = (from: Handle, to: Handle, i: number) => ({
  from_sub: person(from).id,
  to_sub: person(to).id,
  created_at: Date.now() - (3 + 5 * i) * HOUR_MS,
});

async function addPhotos(handle: Handle, scenes: (() => Drawing)[]) {
  const face = storeMedia(await portrait(town[handle]), PHOTO_FOLDER).then(({ key }) => key);
  const keys = await Promise.all([face, ...scenes.map((draw) => keepScene(draw(), PHOTO_FOLDER))]);
  for (const media_key of keys)
    db.insert(datingPhotos)
      .values({ owner_sub: person(handle).id, media_key, created_at: Date.now() - 300 * HOUR_MS })
      .run();
}
