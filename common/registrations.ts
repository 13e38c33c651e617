/** Who registers with the ride and delivery service, as people read it. */
export const TRAZI_PAPEIS = {
  motorista: 'Motorista',
  entregador: 'Entregador',
  restaurante: 'Restaurante',
  farmacia: 'Farmácia',
  mercado: 'Mercado',
};

/** What the staff decides about a registration, and from which states. */
const DECIDED_FROM: Record<string, string[]> = {
  analisar: ['pendente', 'rejeitado'],
  aprovar: ['pendente', 'em_analise', 'documentos', 'suspenso'],
  documentos: ['pendente', 'em_analise'],
  suspender: ['aprovado', 'ativo'],
};

export const mayDecide = (acao: string, status: string) =>
  acao === 'rejeitar' ? status !== 'rejeitado' : !!DECIDED_FROM[acao]?.includes(status);
