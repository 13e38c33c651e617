CREATE TABLE `former_handles` (
	`handle_digest` text PRIMARY KEY NOT NULL,
	`account_sub` text,
	`free_at` integer NOT NULL,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE set null
);
CREATE INDEX `former_handles_account` ON `former_handles` (`account_sub`);
CREATE INDEX `former_handles_free` ON `former_handles` (`free_at`);
CREATE INDEX `creators_handle` ON `creators` (`handle`);
-- The network's own account bears its name. Only those that the settings had made are called otherwise.
UPDATE "accounts" SET name = 'Voralê' WHERE official AND name = 'Administração';
-- A creator shows their own "@" in place of none, or of somebody else's; of two who show the same, the first keeps it.
UPDATE "creators" SET handle = rtrim(lower(handle), '.');
UPDATE "creators" SET handle = (SELECT username FROM "accounts" WHERE id = account_sub) WHERE handle = ''
  OR EXISTS (SELECT 1 FROM "accounts" AS a WHERE a.username = creators.handle AND a.id <> creators.account_sub)
  OR EXISTS (SELECT 1 FROM "creators" AS c WHERE c.handle = creators.handle AND c.id < creators.id);
UPDATE "posts" SET blg_creator = json_set(blg_creator, '$.handle', c.handle) FROM "creators" AS c
WHERE c.account_sub = posts.author_sub AND posts.blg_creator IS NOT NULL;
-- Names are one line.
UPDATE "groups" SET name = replace(name, char(10), ' ') WHERE instr(name, char(10));
UPDATE "stores" SET nome = replace(nome, char(10), ' ') WHERE instr(nome, char(10));
UPDATE "partner_stores" SET nome = replace(nome, char(10), ' ') WHERE instr(nome, char(10));
UPDATE "professionals" SET name = replace(name, char(10), ' ') WHERE instr(name, char(10));
UPDATE "creators" SET nome = replace(nome, char(10), ' ') WHERE instr(nome, char(10));
UPDATE "registrations" SET nome = replace(nome, char(10), ' ') WHERE instr(nome, char(10));
UPDATE "deliveries" SET nome = replace(nome, char(10), ' ') WHERE instr(nome, char(10));
-- Who already bears the network's name, or gave it to something of theirs: the staff find them in the panel, under "Moderação".
INSERT INTO "blocked_texts" (author_sub, kind, term, body, created_at)
SELECT sub, 'post', 'Voralê', 'Nome em uso, que não foi barrado: ' || name, CAST(unixepoch('subsec') * 1000 AS INTEGER)
FROM (
  SELECT id AS sub, name FROM "accounts"
  UNION SELECT id, '@' || username FROM "accounts"
  UNION SELECT owner_sub, nome FROM "stores"
  UNION SELECT owner_sub, nome FROM "partner_stores"
  UNION SELECT sub, name FROM "professionals"
  UNION SELECT account_sub, nome FROM "creators"
  UNION SELECT account_sub, nome FROM "registrations"
  UNION SELECT owner_sub, name FROM "radio_rooms"
  UNION SELECT creator_sub, name FROM "radio_neighborhoods"
  UNION SELECT m.account_sub, g.name FROM "groups" AS g JOIN "group_members" AS m ON m.group_id = g.id AND m.role = 'dono'
)
WHERE replace(replace(replace(replace(name, ' ', ''), '.', ''), '-', ''), '_', '') GLOB
  '*[vVνѵѴᴠ][oOóÓòÒôÔõÕöÖøØоОοΟօᴏ0][rRгГʀ][aAáÁàÀâÂãÃäÄаАαΑɑᴀ4@][lLłŁіІιΙӏӀıʟiIíÍ1|!][eEêÊéÉèÈëËẽẼеЕєЄεΕᴇ3]*'
AND sub IN (SELECT id FROM "accounts" WHERE NOT official)
AND sub NOT IN (SELECT account_sub FROM "staff_members" WHERE active);
