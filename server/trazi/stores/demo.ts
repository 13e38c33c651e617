import type { PapelParceiro } from '../../../client/trazi/records';
import type { Point } from '../../../common/geo';
import { DAY_MS } from '../../../common/time';
import { newCode } from '../../core/codes';
import { db } from '../../core/db';
import { addPeople, type Person, person } from '../../demo/people';
import { keepScene } from '../../demo/scenes';
import type { Drawing } from '../../demo/scenes/brushes';
import { baskets, bowl, cake, coffee, lollies } from '../../demo/scenes/food';
import { storefront } from '../../demo/scenes/streets';
import { display } from '../../demo/scenes/things';
import { registrations } from '../registrations/schema';
import { partnerProducts, partnerStores } from './schema';
import { newSlug } from './store';

type Dish = [nome: string, reais: number, categoria: string, descricao: string, photo?: Drawing];

interface DemoStore {
  papel: PapelParceiro;
  nome: string;
  categoria: string;
  city: string;
  endereco: string;
  place: Point;
  frete: number;
  eta: [min: number, max: number];
  photo: Drawing;
  menu: Dish[];
}

// biome-ignore format: a person is easier to read as three full lines
const owners = {
  loja: { name: 'Nair Falcão', city: 'recife-pe', neighborhood: 'Centro', born: '1966-09-12', gender: 'feminino', joined: 410,
    bio: 'Dona do Tempero da Nair. Quem chega com fome sai com histórias.',
    face: { skin: 5, jaw: 'round', hair: ['headwrap', '#2f7f86', '#f7c531'], wears: ['overalls', '#e2483d', '#fbf4e8'], backdrop: ['tiles', '#f4ead6', '#5f8fb5'], eyes: 'happy', mouth: 'laugh', with: { hoops: '#f6d04d' } } },
  genaro: { name: 'Genaro Sales', city: 'recife-pe', neighborhood: 'Jardim Paulista', born: '1979-02-03', gender: 'masculino', joined: 305,
    bio: 'Massa de dois dias, forno de dez minutos.',
    face: { skin: 2, jaw: 'square', hair: ['crop', '#2a1c14'], wears: ['buttons', '#f7f4ee', '#c9c3b6'], backdrop: ['stripes', '#f3c98f', '#efbd7a'], mouth: 'grin', with: { moustache: '#2a1c14' } } },
  katia: { name: 'Kátia Vilar', city: 'recife-pe', neighborhood: 'Cidade Nova', born: '1990-07-07', gender: 'feminino', joined: 198,
    bio: 'Lanche de verdade, prensado na hora.',
    face: { skin: 4, hair: ['ponytail', '#1f1512', '#e2483d'], wears: ['tee', '#f7c531', '#e0ab22'], backdrop: ['zigzag', '#e9806e', '#e2695a'], mouth: 'laugh', with: { studs: '#f6d04d' } } },
  ivo: { name: 'Ivo Carneiro', city: 'recife-pe', neighborhood: 'Ladeira Grande', born: '1961-11-19', gender: 'masculino', joined: 520,
    bio: 'Mercadinho de bairro: anoto o fiado e lembro o aniversário.',
    face: { skin: 3, jaw: 'long', hair: ['balding', '#b8b0a6'], wears: ['vneck', '#4f8a69', '#3f7257'], backdrop: ['leaves', '#dfe8c9', '#a9c08a', '#c3d3a3'], brows: '#8f877d', with: { glasses: '#2b2440', wrinkles: '#b97f4f' } } },
  elza: { name: 'Elza Monteiro', city: 'recife-pe', neighborhood: 'Laranjeiras', born: '1974-04-30', gender: 'feminino', joined: 366,
    bio: 'Farmacêutica. Pergunte antes de tomar.',
    face: { skin: 6, hair: ['crop', '#1c1210'], wears: ['blazer', '#fbf4e8', '#2f9e6b'], backdrop: ['halo', '#cfe3e6', '#b5d5da'], mouth: 'smile', with: { roundGlasses: '#2f7f86' } } },
  nilo: { name: 'Nilo Peixoto', city: 'recife-pe', neighborhood: 'Santa Rita', born: '1987-12-15', gender: 'masculino', joined: 143,
    bio: 'Gelada é gelada. Gelo por nossa conta.',
    face: { skin: 7, jaw: 'round', hair: ['buzz', '#171010'], wears: ['shirt', '#2f6fc0', '#f7c531'], backdrop: ['clouds', '#8fc9d2', '#a9d7de'], mouth: 'grin', with: { cap: '#e2483d' } } },
  zuleide: { name: 'Zuleide Brito', city: 'recife-pe', neighborhood: 'São Pedro', born: '1958-06-13', gender: 'feminino', joined: 448,
    bio: 'Acordo às três para você ter pão às seis.',
    face: { skin: 3, jaw: 'round', hair: ['topBun', '#cfc8bf', '#ffffff'], wears: ['flowers', '#e8833a', '#fbf4e8'], backdrop: ['arches', '#f4e3c1', '#ead2a0'], brows: '#8f8478', eyes: 'happy', mouth: 'smile', with: { wrinkles: '#b97f4f', studs: '#f6d04d' } } },
  amaro: { name: 'Amaro Valença', city: 'olinda-pe', neighborhood: 'Centro', born: '1983-08-08', gender: 'masculino', joined: 261,
    bio: 'Açaí sem pressa, ladeira com pressa.',
    face: { skin: 5, jaw: 'pointed', hair: ['locs', '#2a1a14', '#f6d04d'], wears: ['scoop', '#6b3a75', '#54295e'], backdrop: ['houses', '#a9d3dd', '#e8937a', '#f0c869'], mouth: 'laugh', with: { stubble: '#1a0f0a' } } },
} satisfies Record<string, Person>;

// biome-ignore format: one line for each dish is easier to read
const stores: Record<keyof typeof owners, DemoStore> = {
  loja: {
    papel: 'restaurante', nome: 'Tempero da Nair', categoria: 'Restaurantes', city: 'recife-pe',
    endereco: 'Rua da Padaria, 60, Centro', place: { lat: -8.05499, lng: -34.8811 }, frete: 4.9, eta: [30, 45], photo: bowl({ of: 'moqueca', cloth: 'tiles' }),
    menu: [
      ['Moqueca de peixe', 38.9, 'Pratos', 'Com arroz, pirão e farofa de dendê. Serve uma pessoa com fome.', bowl({ of: 'moqueca', cloth: 'wood' })],
      ['Feijoada de sábado', 32.5, 'Pratos', 'Todo sábado, até acabar. Acaba cedo.', bowl({ of: 'feijoada' })],
      ['Arroz de forno', 24, 'Pratos', 'Com queijo coalho e legumes.', bowl({ of: 'arroz', cloth: 'checks', color: '#2f7f86' })],
      ['Caldinho de feijão', 9.5, 'Entradas', 'Com torresmo e coentro.', bowl({ of: 'caldo' })],
      ['Salada da feira', 14, 'Entradas', 'O que estava bonito hoje cedo.', bowl({ of: 'salada' })],
      ['Suco de cajá', 7, 'Bebidas', '400 ml, com ou sem açúcar.'],
    ],
  },
  genaro: {
    papel: 'restaurante', nome: 'Pizza do Genaro', categoria: 'Pizza', city: 'recife-pe',
    endereco: 'Rua da Ciranda, 210, Jardim Paulista', place: { lat: -8.0498, lng: -34.89495 }, frete: 0, eta: [35, 50], photo: bowl({ of: 'pizza', color: '#c0492f', cloth: 'checks' }),
    menu: [
      ['Calabresa', 42, 'Pizzas', 'Calabresa, cebola roxa e azeitona. Oito fatias.', bowl({ of: 'pizza' })],
      ['Cartola', 39, 'Pizzas doces', 'Banana, queijo manteiga e canela. A sobremesa virou pizza.', bowl({ of: 'pizza', cloth: 'stripes', color: '#f7c531' })],
      ['Meia calabresa, meia quatro queijos', 46, 'Pizzas', 'Para quem não decide.'],
      ['Guaraná 2 litros', 11, 'Bebidas', 'Gelado.', display({ thing: 'bottles', wall: '#b9cfa8' })],
    ],
  },
  katia: {
    papel: 'restaurante', nome: 'Lanches da Kátia', categoria: 'Lanches', city: 'recife-pe',
    endereco: 'Rua da Concórdia, 95, Cidade Nova', place: { lat: -8.04501, lng: -34.91504 }, frete: 3.5, eta: [20, 35], photo: display({ thing: 'burger', wall: '#e9a08a' }),
    menu: [
      ['X-tudo', 24.9, 'Hambúrgueres', 'Carne de 150 g, ovo, queijo, bacon e o que mais couber.', display({ thing: 'burger', wall: '#8fb9c9' })],
      ['X-salada', 18.5, 'Hambúrgueres', 'Carne, queijo, alface e tomate.', display({ thing: 'burger', wall: '#f2d7a0' })],
      ['Tapioca de coco', 12, 'Tapiocas', 'Com leite condensado.', coffee({ beside: 'tapioca' })],
      ['Batata frita', 15, 'Acompanhamentos', 'Serve duas pessoas, ou você.'],
    ],
  },
  ivo: {
    papel: 'mercado', nome: 'Mercadinho do Ivo', categoria: 'Mercado', city: 'recife-pe',
    endereco: 'Rua das Pitangueiras, 33, Ladeira Grande', place: { lat: -8.05998, lng: -34.90538 }, frete: 5, eta: [25, 45], photo: baskets({ cloth: '#2f9e6b' }),
    menu: [
      ['Cesta de frutas', 34.9, 'Hortifruti', 'Manga, caju, banana, laranja e limão. Cerca de 4 kg.', baskets({ cloth: '#e8833a', seed: 3 })],
      ['Cesta de legumes', 27.5, 'Hortifruti', 'Jerimum, macaxeira, cenoura e tomate.', baskets({ cloth: '#3f8f8a', seed: 5 })],
      ['Arroz, 5 kg', 28.9, 'Mercearia', 'Tipo 1.'],
      ['Feijão carioca, 1 kg', 8.9, 'Mercearia', ''],
      ['Café torrado, 500 g', 19.9, 'Mercearia', 'Moído na hora, se pedir.'],
    ],
  },
  elza: {
    papel: 'farmacia', nome: 'Farmácia Boa Saúde', categoria: 'Farmácia', city: 'recife-pe',
    endereco: 'Rua do Tamarindo, 12, Laranjeiras', place: { lat: -8.07199, lng: -34.89316 }, frete: 3, eta: [15, 30], photo: display({ thing: 'medicine', wall: '#cfe3e6' }),
    menu: [
      ['Soro fisiológico, 500 ml', 9.9, 'Cuidados', '', display({ thing: 'medicine', wall: '#b9cfa8' })],
      ['Protetor solar FPS 50', 44.9, 'Pele', '120 ml. No Recife, o ano inteiro.'],
      ['Curativos, caixa com 40', 8.5, 'Cuidados', ''],
      ['Termômetro digital', 22, 'Cuidados', 'Com bateria.'],
    ],
  },
  nilo: {
    papel: 'mercado', nome: 'Gelada do Nilo', categoria: 'Bebidas', city: 'recife-pe',
    endereco: 'Rua do Jequitibá, 150, Santa Rita', place: { lat: -8.03477, lng: -34.89005 }, frete: 4, eta: [15, 30], photo: display({ thing: 'bottles', wall: '#8fb9c9' }),
    menu: [
      ['Água de coco, 1 litro', 12, 'Sem álcool', 'Do coco, hoje de manhã.', display({ thing: 'bottles', wall: '#f2d7a0' })],
      ['Refrigerante 2 litros', 10.5, 'Sem álcool', 'Cola, guaraná ou laranja: escreva nas observações.'],
      ['Gelo, 5 kg', 9, 'Gelo', ''],
      ['Água mineral, 20 litros', 14, 'Sem álcool', 'Com troca do garrafão.'],
    ],
  },
  zuleide: {
    papel: 'mercado', nome: 'Padaria da Zuleide', categoria: 'Padaria', city: 'recife-pe',
    endereco: 'Rua das Oliveiras, 78, São Pedro', place: { lat: -8.07488, lng: -34.90998 }, frete: 2.5, eta: [15, 25], photo: storefront({ name: 'PÃO', sells: 'bread', color: '#e8833a' }),
    menu: [
      ['Pão francês, 6 unidades', 5.4, 'Pães', 'Saem às 6h e às 16h.', coffee({ beside: 'pao' })],
      ['Bolo de rolo', 29.9, 'Bolos', 'Fino como manda a tradição. 500 g.', coffee({ beside: 'rolo', cloth: 'wood' })],
      ['Bolo de festa', 95, 'Bolos', 'Serve doze pessoas. Encomende na véspera.', cake({ icing: '#f5c9c0' })],
      ['Cuscuz com ovo', 11, 'Café da manhã', 'Com manteiga de garrafa.', coffee({ beside: 'cuscuz', color: '#2f9e6b' })],
    ],
  },
  amaro: {
    papel: 'restaurante', nome: 'Açaí da Ladeira', categoria: 'Lanches', city: 'olinda-pe',
    endereco: 'Rua do Recreio, 41, Centro', place: { lat: -8.01183, lng: -34.85808 }, frete: 3.9, eta: [20, 35], photo: bowl({ of: 'acai', cloth: 'wood' }),
    menu: [
      ['Açaí de 500 ml', 19.9, 'Açaí', 'Com banana, granola e morango.', bowl({ of: 'acai', cloth: 'stripes', color: '#8d5aa8' })],
      ['Picolé de fruta', 6, 'Gelados', 'Cajá, mangaba, graviola ou o que tiver.', lollies({ seed: 1 })],
      ['Vitamina de banana', 12, 'Bebidas', '500 ml.'],
    ],
  },
};

/** Eight shops with their menus, and somebody behind each counter. `loja` is the one to sign in as. */
export async function fillStores() {
  await addPeople(owners);
  for (const [i, [handle, { papel, place, frete, eta, photo, menu, ...store }]] of Object.entries(stores).entries()) {
    const { id: owner_sub, email, phone, name } = person(handle);
    const photos = await Promise.all(
      [photo, ...menu.map(([, , , , drawing]) => drawing)].map((drawing) => drawing && keepScene(drawing, 'loja')),
    );
    db.insert(registrations)
      .values({
        code: newCode(() => false),
        account_sub: owner_sub,
        papel,
        status: 'ativo',
        nome: store.nome,
        contato: phone ?? '',
        city: store.city,
      })
      .run();
    const { id: store_id } = db
      .insert(partnerStores)
      .values({
        ...{
          ...store,
          ...place,
          owner_sub,
          slug: newSlug(store.nome),
          frete_cents: Math.round(frete * 100),
          eta_min: eta[0],
          eta_max: eta[1],
        },
        ...{ pix_key: email, pix_name: name, photo: photos[0], created_at: Date.now() - (60 - i) * DAY_MS },
      })
      .returning()
      .get();
    db.insert(partnerProducts)
      .values(
        menu.map(([nome, reais, categoria, descricao], n) => ({
          ...{ store_id, nome, categoria, descricao, preco_cents: Math.round(reais * 100), photo: photos[n + 1] },
        })),
      )
      .run();
  }
}
