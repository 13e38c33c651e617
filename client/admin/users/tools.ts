/** The tools of the network, by the key that the server counts them under. */
export const FEATURES_UI: [key: string, label: string][] = [
  ['praca', 'Zazur'],
  ['comentarios', 'Comentários'],
  ['papo', 'Devu Vave'],
  ['grupos', 'Grupos'],
  ['eventos', 'Eventos'],
  ['presenca', 'Check-in'],
  ['feira', 'Feira'],
  ['pedidos', 'Pedidos'],
  ['vendas', 'Vendas'],
  ['trazi', 'Trazi'],
  ['trazi_motorista', 'Motorista'],
  ['flash', 'Rivir'],
  ['stories', 'Stories'],
  ['radio', 'Rádio'],
  ['vovovo', 'Vovovo'],
  ['boosts', 'Boost'],
];
