import { addPeople, type Person } from '../demo/people';
import { fillDemo as fillDesk } from '../trazi/desk/demo';
import { fillDemo as fillAudience } from './audience/demo';
import { fillDemo as fillContent } from './content/demo';
import { fillDemo as fillInbox } from './inbox/demo';
import { fillDemo as fillPlans } from './plans/demo';
import { fillDemo as fillPrices } from './prices/demo';
import { fillDemo as fillReports } from './reports/demo';
import { fillDemo as fillUsers } from './users/demo';

/** One for each role, named like it. */
// biome-ignore format: a person is easier to read as three or four full lines
const team: Record<string, Person> = {
  admin: { name: 'Helena Vasconcelos', city: 'recife-pe', neighborhood: 'Recife Antigo', born: '1983-09-04', gender: 'feminino', staff: 'administrador', joined: 731,
    bio: 'Administro a Voralê.',
    face: { skin: 4, hair: ['topBun', '#2a1c16', '#7a5238'], wears: ['blazer', '#1f3b4d', '#f2e9d8'], backdrop: ['horizon', '#c9dcd6', '#f4ead0', '#8fb3a8'], with: { studs: '#e7c766' } } },
  gerente: { name: 'Otávio Lins', city: 'recife-pe', neighborhood: 'Casa Forte', born: '1987-01-22', gender: 'masculino', staff: 'gerente', joined: 640,
    bio: 'Gerente da equipe da Voralê.',
    face: { skin: 6, hair: ['crop', '#17110e'], wears: ['shirt', '#e9dcc5', '#c9b48f'], backdrop: ['leaves', '#d3e4dc', '#7faa97', '#a6c8b8'], with: { beard: '#241a15' } } },
  moderador: { name: 'Iara Quirino', city: 'salvador-ba', neighborhood: 'Rio Vermelho', born: '1996-06-13', gender: 'feminino', staff: 'moderador', joined: 410,
    bio: 'Cuido das denúncias.',
    face: { skin: 7, hair: ['curls', '#1a120f'], wears: ['tee', '#5b8a3f', '#416a2b'], backdrop: ['confetti', '#f1d9a7', '#d98f4e', '#b9c98a'], mouth: 'grin' } },
  suporte: { name: 'Breno Tavares', city: 'recife-pe', neighborhood: 'Madalena', born: '2000-11-30', gender: 'masculino', staff: 'suporte', joined: 120,
    bio: 'Atendimento da Voralê.',
    face: { skin: 3, hair: ['longSide', '#4a3326'], wears: ['hoodie', '#2f7f86', '#bfe3e0'], backdrop: ['garden', '#cfe0c0', '#9cc27c', '#7fa862'], mouth: 'laugh' } },
};

export async function fillDemo() {
  await addPeople(team);
  for (const fill of [fillUsers, fillReports, fillInbox, fillAudience, fillContent, fillPrices, fillPlans, fillDesk]) await fill();
}
