import { type Group, type GroupMessage, groupMessages, groups as opened } from '../groups';
import { person, type town } from './people';

type Handle = keyof typeof town;

interface Room extends Pick<Group, 'name' | 'about' | 'city' | 'tema' | 'kind'> {
  tipo?: Group['tipo'];
  /** Who belongs to it; the first one made it. */
  members: Handle[];
  /** Hours since the last message. */
  quiet: number;
  /** "handle: text", the oldest first. */
  talk: string[];
}

const HOUR = 3_600_000;

/** Opens the rooms of the town, with what people have said in them. */
export function groups() {
  const lines: Omit<GroupMessage, 'id'>[] = [];
  for (const { members, quiet, talk, ...room } of rooms) {
    const subs = members.map((handle) => person(handle).id);
    const { id: group_id } = opened.add({
      tipo: 'publica',
      ...room,
      owner_sub: subs[0] ?? '',
      members: subs,
      created_at: Date.now() - 90 * 24 * HOUR,
    });
    for (const [i, line] of talk.entries()) {
      const [, handle = '', body = ''] = line.match(/^(\w+): (.+)$/s) ?? [];
      const age = quiet + 0.7 * (talk.length - 1 - i) ** 2; // talk comes in bursts
      lines.push({ group_id, sender_sub: person(handle).id, body, created_at: Date.now() - age * HOUR });
    }
  }
  for (const line of lines.sort((a, b) => a.created_at - b.created_at)) groupMessages.add(line);
}

const rooms: Room[] = [
  {
    name: 'Recife sem alagar',
    about: 'Onde a água subiu, por onde dá pra passar e quem precisa de ajuda.',
    city: 'recife-pe',
    tema: 'cidade',
    kind: 'bairro',
    members: ['luana', 'marina', 'zeca', 'davi', 'rafael', 'socorro', 'silvia', 'bia', 'gabi'],
    quiet: 0.4,
    talk: [
      'zeca: Mascarenhas de Morais travada perto da Imbiribeira. Quem puder, vai pela praia.',
      'luana: Saindo do plantão agora. A Agamenon tá seca?',
      'rafael: Seca até o Derby. Depois disso, só com fé.',
      'luana: Com fé e de ônibus, então.',
      'marina: A maré vira às 19h. Quem mora perto do canal, sobe o que tá no chão.',
      'davi: Aqui na Várzea parou de chover faz meia hora.',
      'socorro: Quem ficar preso na feira tem café e tapioca. Chegue.',
      'bia: A Rua da Aurora já dá pra passar a pé.',
    ],
  },
  {
    name: 'Pedal das Graças',
    about: 'Volta de bicicleta toda quinta, às 20h. Ritmo de quem conversa.',
    city: 'recife-pe',
    tema: '',
    kind: 'esporte',
    members: ['bia', 'rafael', 'caio', 'helena', 'leandro', 'gabi'],
    quiet: 2.5,
    talk: [
      'bia: Quinta tem volta pela ciclovia até o Marco Zero. Luz na frente e atrás, por favor.',
      'caio: Vou. Levo meu primo, ele prometeu não cantar.',
      'rafael: Passem na oficina antes, eu calibro o pneu de todo mundo.',
      'helena: Minha bicicleta tem cestinha e eu tenho bolo.',
      'leandro: Então eu tenho fome.',
    ],
  },
  {
    name: 'Livros que andam',
    about: 'Troca de livros em Recife e Olinda. Leu, passou adiante.',
    city: 'recife-pe',
    tema: '',
    kind: 'estudo',
    members: ['helena', 'renata', 'davi', 'marina', 'joao'],
    quiet: 9,
    talk: [
      'helena: Chegou uma caixa de poesia pernambucana. Dez livros procurando casa.',
      'davi: Troco um de cálculo. Ninguém vai querer, eu sei.',
      'renata: Quero dois pra turma do nono ano!',
      'helena: Separados. Passe na loja até sábado.',
    ],
  },
  {
    name: 'Vizinhos da Rua do Sol',
    about: 'Só para quem mora no prédio.',
    city: 'recife-pe',
    tema: '',
    kind: 'bairro',
    tipo: 'privada',
    members: ['marina', 'caio', 'helena'],
    quiet: 5,
    talk: ['marina: O portão da garagem voltou a funcionar.', 'caio: Até quando, não sabemos.'],
  },
  {
    name: 'Ladeira acima',
    about: 'Quem toca, quem dança e quem só desce atrás do bloco em Olinda.',
    city: 'olinda-pe',
    tema: 'musica',
    kind: 'musica',
    members: ['tita', 'ceica', 'tiago', 'antonio', 'joao', 'caio', 'renata'],
    quiet: 1.2,
    talk: [
      'tita: Ensaio hoje às 19h no Carmo. Traga água e joelho.',
      'joao: Posso levar o pífano?',
      'ceica: Pode. Os bonecos não escutam.',
      'tiago: Abri o ateliê pra quem quiser guardar o instrumento.',
      'antonio: Consertei o banquinho da zabumba. Tá novo.',
    ],
  },
  {
    name: 'Forró na calçada',
    about: 'Onde tem sanfona em Caruaru esta semana.',
    city: 'caruaru-pe',
    tema: 'musica',
    kind: 'musica',
    members: ['biu', 'rosa', 'wilson'],
    quiet: 7,
    talk: [
      'biu: Sexta na Feira de Artesanato, a partir das cinco.',
      'rosa: Levo as cadeiras e o bolo de rolo.',
      'wilson: Se gravar, eu toco no programa de domingo.',
    ],
  },
  {
    name: 'Tambor na esquina',
    about: 'Ensaios, rodas e saídas de bloco em Salvador.',
    city: 'salvador-ba',
    tema: 'musica',
    kind: 'musica',
    members: ['dandara', 'jorge', 'naiara', 'bruno', 'edite'],
    quiet: 0.8,
    talk: [
      'dandara: Terça tem ensaio aberto em Santo Antônio. Quem nunca tocou fica na frente.',
      'naiara: Quem nunca tocou e já perdeu o ônibus também?',
      'jorge: Depois do ensaio, roda no Pelourinho.',
      'edite: Guardo dez acarajés. Dez.',
      'bruno: Então chego cedo.',
    ],
  },
  {
    name: 'Comida de rua SP',
    about: 'Achados de São Paulo que cabem na mão e no bolso.',
    city: 'sao-paulo-sp',
    tema: '',
    kind: 'topico',
    members: ['yumi', 'layla', 'kenji', 'emerson', 'bruna'],
    quiet: 1.6,
    talk: [
      'emerson: Pastel de feira da Rua Augusta subiu pra 12. Luto.',
      'yumi: Tem bolinho de feijão na Galvão Bueno por 6. Já desenhei dois.',
      'layla: Esfiha do meu pai sai do forno às 16h, no Brás.',
      'bruna: Isso é uma proposta formal? Aceito.',
    ],
  },
  {
    name: 'Trilha e maré no Rio',
    about: 'Trilhas, praia limpa e previsão do tempo de quem olha pela janela.',
    city: 'rio-de-janeiro-rj',
    tema: '',
    kind: 'encontro',
    members: ['igor', 'thais', 'nina', 'jurema', 'walmir'],
    quiet: 3.4,
    talk: [
      'igor: Domingo, Pedra Bonita, saída às 6h. Fácil, juro.',
      'nina: Da última vez você também jurou.',
      'thais: Sábado tem mutirão na praia Vermelha. Luva eu levo.',
      'walmir: Eu levo o cavaquinho e fico na sombra.',
    ],
  },
  {
    name: 'Receita de família',
    about: 'Do caderno da avó para o Brasil inteiro.',
    city: 'todas',
    tema: 'geral',
    kind: 'topico',
    members: ['lucas', 'anelise', 'martim', 'jaciara', 'layla', 'leandro', 'raissa', 'otavio', 'edite', 'socorro'],
    quiet: 0.2,
    talk: [
      'anelise: Pinhão na panela de pressão: quanto tempo? Cada tia diz uma coisa.',
      'martim: Quarenta minutos e uma cuia de mate.',
      'lucas: Pão de queijo com café passado agora. Só avisando.',
      'jaciara: Açaí com peixe frito. Não aceito perguntas.',
      'raissa: Minha mãe manda dizer que baião se faz de olho, não de receita.',
      'leandro: Sua mãe tem razão.',
      'otavio: Anotei tudo. O passarinho da janela também quer.',
    ],
  },
];
