-- Whoever was blocked from a room comes back with its next invitation, not with the link that they have.
UPDATE radio_rooms SET invite_token = lower(hex(randomblob(16)))
WHERE 'sala:' || id IN (SELECT channel FROM radio_restrictions WHERE banned);
-- Tickets that people saved themselves stand in the bell like those that were handed to them.
INSERT INTO notices (recipient_sub, actor_sub, kind, entity, text, created_at, read_at)
SELECT holder_sub, author_sub, 'ticket_kept', 'ticket', code, unixepoch() * 1000, unixepoch() * 1000
FROM tickets JOIN events ON events.id = event_id
WHERE holder_sub <> author_sub AND status = 'issued' AND (starts_at = 0 OR starts_at > unixepoch() * 1000)
  AND NOT EXISTS (SELECT 1 FROM notices WHERE recipient_sub = holder_sub AND entity = 'ticket' AND text = code);
