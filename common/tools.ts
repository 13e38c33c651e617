/** The tools of the network, by the key under which the staff's figures count their uses. */
export const TOOL_NAMES = {
  praca: 'Zazur',
  comentarios: 'Comentários',
  papo: 'Devu Vave',
  grupos: 'Grupos',
  eventos: 'Eventos',
  presenca: 'Check-in',
  feira: 'Feira',
  pedidos: 'Pedidos',
  vendas: 'Vendas',
  trazi: 'Trazi',
  trazi_motorista: 'Motorista',
  flash: 'Rivir',
  stories: 'Stories',
  radio: 'Rádio',
  vovovo: 'Vovovo',
  boosts: 'Boost',
};
