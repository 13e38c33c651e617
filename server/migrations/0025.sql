-- What people took along when they left, or what was deleted, before whoever leaves took along all of it. Where the courier was last
-- is their door.
UPDATE deliveries SET courier_lat = NULL, courier_lng = NULL WHERE client_sub IS NULL AND endereco = '';
-- Their ticket bears no name, like one that nobody has claimed: once an event is over, nobody compares the faces of either.
UPDATE door_reads SET photo_key = NULL WHERE ticket_id IN (SELECT id FROM tickets WHERE holder_sub IS NULL AND buyer_name = '')
  AND event_id IN (SELECT id FROM events WHERE starts_at < (unixepoch() - 172800) * 1000);
-- A delivered video whose two sides have left: files without an owner stay for good, those of an account for a week.
UPDATE media SET owner_sub = (SELECT id FROM accounts WHERE official) WHERE owner_sub IS NULL AND "key" LIKE 'vezoruvaveru/%'
  AND "key" NOT IN (SELECT delivery_key FROM hires WHERE delivery_key IS NOT NULL);
-- Answers in rooms that are gone, and calls to drivers and couriers, of which those that still wait are made again.
DELETE FROM notices WHERE kind IN ('ride_offer', 'delivery_call') OR kind = 'group_reply' AND NOT EXISTS (
  SELECT 1 FROM group_messages WHERE group_id = entity_id AND author_sub = actor_sub AND substr(body, 1, length(text)) = text);
