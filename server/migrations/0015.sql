-- Nobody blocks the network's own account, and it blocks nobody: it tells people what becomes of their rides, orders and payments.
DELETE FROM "blocks" WHERE blocked_sub IN (SELECT id FROM "accounts" WHERE official) OR blocker_sub IN (SELECT id FROM "accounts" WHERE official);
-- What people had typed stood in the network's notices, too. Of these its own phrase stays, or nothing; a ticket's text is its code.
UPDATE "notices" SET text = CASE
  WHEN kind IN ('payment', 'refund') THEN substr(text, 1, instr(text || ' (', ' (') - 1)
  WHEN substr(text, 1, instr(text, ': ') - 1) IN (
    'No ar', 'Recusado', 'Novo pedido', 'A caminho', 'Recebido', 'Pedido aceito', 'Pedido recusado', 'Vídeo entregue', 'Ajuste pedido',
    'Vídeo publicado', 'Candidatura', 'Anúncio removido', 'Evento removido', 'Evento cancelado', 'Perfil de criador removido', 'Vaga encerrada', 'Vídeo fora do ar',
    'Pedido cancelado', 'Pedido concluído', 'Confirme se chegou, ou cancele', 'Contratação cancelada', 'Trabalho concluído',
    'O cliente não está mais na Voralê', 'Combine de novo com o profissional', 'O pedido voltou a receber propostas'
  ) THEN substr(text, 1, instr(text, ': ') - 1)
  ELSE '' END
WHERE actor_sub IN (SELECT id FROM "accounts" WHERE official) AND entity <> 'ticket' AND kind IN (
  'payment', 'refund', 'market', 'hire', 'proposal', 'delivery', 'delivery_call', 'ride_offer', 'ticket_moved', 'meetup_void', 'group_admin', 'group_welcome'
);
