CREATE INDEX `notices_tickets` ON `notices` (`recipient_sub`) WHERE entity = 'ticket';
-- Tickets of events to come whose notice went after half a year: their holders had no other way back to them.
INSERT INTO `notices` (`recipient_sub`, `actor_sub`, `kind`, `entity`, `text`, `created_at`, `read_at`)
SELECT t.`holder_sub`, e.`author_sub`, 'ticket_kept', 'ticket', t.`code`, t.`issued_at`, t.`issued_at`
FROM `tickets` t JOIN `events` e ON e.`id` = t.`event_id`
WHERE t.`holder_sub` <> e.`author_sub` AND t.`status` = 'issued' AND (e.`starts_at` = 0 OR e.`starts_at` > (unixepoch() - 86400) * 1000)
	AND NOT EXISTS (SELECT 1 FROM `notices` n WHERE n.`recipient_sub` = t.`holder_sub` AND n.`entity` = 'ticket' AND n.`text` = t.`code`);
-- A slip in the hours of entry would refuse everybody at the door, and nothing could correct it: without them it lets people in.
UPDATE `events` SET `valid_from` = 0, `valid_until` = 0
WHERE `starts_at` > unixepoch() * 1000
	AND ((`valid_until` > 0 AND `valid_until` < `starts_at` - 14400000) OR `valid_from` > `starts_at` + 14400000);
