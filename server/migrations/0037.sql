CREATE TABLE `new_faces` (
	`account_sub` text PRIMARY KEY NOT NULL,
	`name` text NOT NULL,
	`picture` text,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
-- partner_stores: adds renamed
CREATE TABLE `__new_partner_stores` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`owner_sub` text,
	`slug` text NOT NULL,
	`nome` text NOT NULL,
	`renamed` integer DEFAULT false NOT NULL,
	`categoria` text NOT NULL,
	`city` text NOT NULL,
	`endereco` text DEFAULT '' NOT NULL,
	`lat` real NOT NULL,
	`lng` real NOT NULL,
	`frete_cents` integer DEFAULT 0 NOT NULL,
	`eta_min` integer DEFAULT 30 NOT NULL,
	`eta_max` integer DEFAULT 50 NOT NULL,
	`pix_key` text DEFAULT '' NOT NULL,
	`pix_name` text DEFAULT '' NOT NULL,
	`photo` text,
	`created_at` integer NOT NULL,
	FOREIGN KEY (`owner_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE set null,
	FOREIGN KEY (`photo`) REFERENCES `media`(`key`) ON UPDATE no action ON DELETE set null
);
INSERT INTO `__new_partner_stores` (`id`, `owner_sub`, `slug`, `nome`, `categoria`, `city`, `endereco`, `lat`, `lng`, `frete_cents`, `eta_min`, `eta_max`, `pix_key`, `pix_name`, `photo`, `created_at`) SELECT `id`, `owner_sub`, `slug`, `nome`, `categoria`, `city`, `endereco`, `lat`, `lng`, `frete_cents`, `eta_min`, `eta_max`, `pix_key`, `pix_name`, `photo`, `created_at` FROM `partner_stores`;
DELETE FROM sqlite_sequence WHERE name = '__new_partner_stores';
INSERT INTO sqlite_sequence SELECT '__new_partner_stores', seq FROM sqlite_sequence WHERE name = 'partner_stores';
DROP TABLE `partner_stores`;
ALTER TABLE `__new_partner_stores` RENAME TO `partner_stores`;
CREATE UNIQUE INDEX `partner_stores_owner_sub_unique` ON `partner_stores` (`owner_sub`);
CREATE UNIQUE INDEX `partner_stores_slug_unique` ON `partner_stores` (`slug`);
CREATE INDEX `partner_stores_city` ON `partner_stores` (`city`);
CREATE INDEX `partner_stores_photo` ON `partner_stores` (`photo`);
