import { applicants, type Group, type GroupMessage, groupMessages, groups as opened } from '../conversations/rooms/groups';
import { meetups } from '../conversations/rooms/meetups';
import { person, type town } from './people';
import { event } from './texts/entry';

type Handle = keyof typeof town;

interface Room extends Pick<Group, 'name' | 'about' | 'city' | 'tema' | 'kind'> {
  tipo?: Group['tipo'];
  voice?: boolean;
  /** Who belongs to it; the first one made it. */
  members: Handle[];
  /** Hours since the last message. */
  quiet: number;
  /** "handle: text", the oldest first. "> " answers the one above, "~" is before the nickname of a visitor. */
  talk: string[];
  /** Whom the owner invited, and who has asked to come in. */
  invited?: Handle[];
  asks?: Handle[];
  /** Where they meet next: what, where, in how many days, at what hour, and who comes. */
  meets?: [what: string, where: string, days: number, hour: number, come: Handle[]];
}

const HOUR = 3_600_000;

interface Line extends Omit<GroupMessage, 'id'> {
  answers?: Line;
}

/** Opens the rooms of the town, with what people have said in them. */
export function groups() {
  const lines: Line[] = [];
  for (const { members, quiet, talk, invited = [], asks = [], meets, ...room } of rooms) {
    const subs = members.map((handle) => person(handle).id);
    const owner_sub = subs[0] ?? '';
    const { id: group_id } = opened.add({
      tipo: 'publica',
      ...room,
      owner_sub,
      members: subs,
      created_at: Date.now() - 90 * 24 * HOUR,
    });
    let above: Line | undefined;
    for (const [i, line] of talk.entries()) {
      const [, answers, visitor, name = '', body = ''] = line.match(/^(> )?(~)?(.+?): (.+)$/s) ?? [];
      const age = quiet + 0.7 * (talk.length - 1 - i) ** 2; // talk comes in bursts
      const sender = visitor ? { sender_sub: `guest:demo-${group_id}-${i}`, nickname: name } : { sender_sub: person(name).id };
      const said: Line = { group_id, ...sender, body, created_at: Date.now() - age * HOUR, answers: answers ? above : undefined };
      lines.push(said);
      above = said;
    }
    for (const handle of invited) applicants.add({ group_id, sub: person(handle).id, invited_by: owner_sub });
    for (const handle of asks) applicants.add({ group_id, sub: person(handle).id, invited_by: null });
    if (meets) {
      const [title, place, days, hour, come] = meets;
      const { starts_at } = event(title, place, days, hour);
      const answers = come.map((handle) => ({ sub: person(handle).id, answer: 'vou' as const }));
      meetups.add({ group_id, title, place, starts_at, creator_sub: owner_sub, answers });
    }
  }
  const kept = new Map<Line | undefined, number>();
  for (const line of lines.sort((a, b) => a.created_at - b.created_at)) {
    const { answers, ...message } = line;
    kept.set(line, groupMessages.add({ ...message, reply_to: kept.get(answers) }).id);
  }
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
      '> rafael: Seca até o Derby. Depois disso, só com fé.',
      'luana: Com fé e de ônibus, então.',
      'marina: A maré vira às 19h. Quem mora perto do canal, sobe o que tá no chão.',
      '~Vizinha do canal: Aqui já subimos o sofá. Obrigada pelo aviso!',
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
    voice: true,
    quiet: 0.6,
    talk: [
      'marina: O portão da garagem voltou a funcionar.',
      '> caio: Até quando, não sabemos.',
      'helena: Chegou encomenda na portaria pro 302. Pesa como livro, então fiquei feliz.',
      'marina: É meu tripé novo. Desço já!',
      'caio: Quem topa lanchar no terraço no sábado? Eu levo o frevo.',
      'helena: Eu levo o bolo e os protetores de ouvido.',
    ],
    asks: ['leandro'],
    meets: ['Lanche no terraço', 'Cobertura da Rua do Sol', 3, 17, ['marina', 'caio']],
  },
  {
    name: 'Mutirão do canal',
    about: 'Quem limpa, quem planta e quem leva água gelada.',
    city: 'recife-pe',
    tema: '',
    kind: 'bairro',
    tipo: 'privada',
    members: ['silvia', 'luana', 'zeca', 'bia'],
    quiet: 20,
    talk: ['silvia: Luvas e sacos chegaram. Falta gente.', 'zeca: Chamo o pessoal do táxi.'],
    invited: ['caio', 'marina'],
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
      '> ceica: Pode. Os bonecos não escutam.',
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
      '> nina: Da última vez você também jurou.',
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
      '> leandro: Sua mãe tem razão.',
      'otavio: Anotei tudo. O passarinho da janela também quer.',
    ],
  },
  {
    name: 'Resenha de domingo',
    about: 'Futebol do Brasil inteiro, sem xingar o juiz dos outros.',
    city: 'todas',
    tema: 'futebol',
    kind: 'esporte',
    members: ['emerson', 'zeca', 'caio', 'walmir', 'otavio', 'leandro'],
    quiet: 0.3,
    talk: [
      'emerson: Jogo às 16h e eu de plantão na obra. Alguém narra por aqui?',
      '> walmir: Narro, mas só os gols do meu time. Vai ser curto.',
      '~Arquibancada: Chuva forte no estádio, gramado pesado.',
      'zeca: Passageiro torcendo contra no banco de trás. Respirei fundo.',
      'caio: Isso é profissionalismo.',
    ],
  },
  {
    name: 'Gambiarra digital',
    about: 'Dúvida de celular, computador e planilha. Aqui ninguém ri de ninguém.',
    city: 'todas',
    tema: 'tecnologia',
    kind: 'estudo',
    members: ['joao', 'davi', 'kenji', 'renata'],
    quiet: 1.1,
    talk: [
      'renata: Meu projetor só mostra tudo verde. É cabo?',
      '> davi: Quase sempre é cabo. Aperte e finja que sabe o que faz.',
      'renata: Funcionou. Os alunos aplaudiram.',
      'joao: Anotado na lista de métodos oficiais.',
    ],
  },
  {
    name: 'Conselho sem julgamento',
    about: 'Para falar de amor, amizade e sogra. Use um apelido se quiser.',
    city: 'todas',
    tema: 'relacionamentos',
    kind: 'topico',
    members: ['thais', 'gabi', 'naiara', 'bruna'],
    quiet: 0.7,
    talk: [
      '~Coração de papel: Ele respondeu "kk" com um k só. Acabou?',
      '> naiara: Um k é preguiça. Nenhum k é que preocupa.',
      'gabi: Pergunte pra ele. Funciona mais do que a gente gostaria.',
      '~Coração de papel: Perguntei. Ele estava dirigindo.',
    ],
  },
  {
    name: 'Primeiro cliente',
    about: 'Quem está começando um negócio conta o que deu certo e o que deu prejuízo.',
    city: 'todas',
    tema: 'empreendedorismo',
    kind: 'profissao',
    members: ['rafael', 'edite', 'rosa', 'antonio'],
    quiet: 4,
    talk: [
      'rosa: Vendi três panelas pela feira e embalei em jornal velho. Chegaram inteiras!',
      'antonio: Jornal é o melhor amigo do barro.',
      'edite: Preço na placa, grande. Metade da conversa acaba ali.',
    ],
  },
  {
    name: 'Conversa de praça',
    about: 'Assuntos da cidade e do país. Discorde da ideia, não da pessoa.',
    city: 'todas',
    tema: 'politica',
    kind: 'topico',
    members: ['renata', 'luana', 'jorge', 'silvia'],
    quiet: 2,
    talk: [
      'renata: Tem audiência pública sobre as calçadas na quinta. É aberta.',
      '> luana: Vou direto do plantão, de jaleco e com opinião.',
      'jorge: Aqui fizemos uma dessas e saiu até banco novo na praça.',
      'silvia: Bom debate, gente. Continuem assim.',
    ],
  },
];
