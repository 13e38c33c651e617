import { HOUR_MS } from '../../../common/time';
import { db } from '../../core/db';
import { person } from '../../demo/people';
import { readCity } from '../cities';
import { proposals, type ServiceRequest, serviceRequests } from './schema';

type Offer = [worker: string, reais: number, days: number, message: string];
type Request = [author: string, hours: number, Pick<ServiceRequest, 'category' | 'description' | 'urgency'>, ...offers: Offer[]];

const requests: Request[] = [
  [
    'wilson',
    70,
    {
      category: 'domestico',
      description: 'Organizar dez mil discos por ano e por saudade. Preciso de ajuda por uma semana.',
      urgency: 'outro',
    },
  ],
  [
    'leandro',
    52,
    { category: 'obras', description: 'Trocar o piso da cozinha, uns 12 m². O piso novo já está comprado.', urgency: 'outro' },
    ['severino', 900, 4, 'Faço em quatro dias, com retirada do entulho.'],
  ],
  [
    'gabi',
    30,
    { category: 'empresas', description: 'Revisão da Kombi antes de uma viagem para o Sertão.', urgency: 'semana' },
    ['josue', 0, 2, 'Traga na terça cedo que eu olho e passo o preço certo.'],
  ],
  [
    'marina',
    20,
    { category: 'obras', description: 'Pintar o estúdio de fotografia de branco fosco: 30 m² de parede e o teto.', urgency: 'semana' },
    ['lucia', 850, 2, 'Consigo começar na quinta. Tinta fosca lavável inclusa, e cubro os refletores.'],
    ['severino', 700, 4, 'Pinto e ainda fecho os furos da parede. Tinta por sua conta.'],
  ],
  [
    'rafael',
    9,
    { category: 'juridico', description: 'Abrir empresa para a oficina de bicicletas e escolher o regime certo.', urgency: 'outro' },
    ['paulo', 350, 10, 'Abro e acompanho o primeiro ano.'],
  ],
  [
    'luana',
    5,
    { category: 'obras', description: 'Chuveiro queimou e a casa ficou sem luz no banheiro. Preciso para hoje!', urgency: 'urgente' },
  ],
  [
    'helena',
    2,
    {
      category: 'domestico',
      description: 'Faxina da livraria depois do lançamento de sábado, 80 m² e muitas estantes.',
      urgency: 'semana',
    },
  ],
  [
    'caio',
    1,
    { category: 'empresas', description: 'Fotos da turma de frevo para o cartaz da escola, uma manhã no Marco Zero.', urgency: 'semana' },
  ],
];

/** Open requests with the proposals that they have so far. */
export function fillRequests() {
  for (const [author, hours, request, ...offers] of requests) {
    const { id: author_sub, city, address } = person(author);
    const created_at = Date.now() - hours * HOUR_MS;
    const { id: request_id } = db
      .insert(serviceRequests)
      .values({ ...request, author_sub, city, cityName: readCity(city).name, neighborhood: address, created_at })
      .returning()
      .get();
    for (const [i, [worker, reais, days, message]] of offers.entries()) {
      db.insert(proposals)
        .values({
          request_id,
          pro_sub: person(worker).id,
          price_cents: reais * 100,
          days,
          message,
          created_at: created_at + (i + 1) * HOUR_MS,
        })
        .run();
    }
  }
}
