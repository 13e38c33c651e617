-- hires: adds updated_at
-- Nobody has written down when the old ones ended.
CREATE TABLE `__new_hires` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`creator_sub` text,
	`client_sub` text,
	`opportunity_id` integer,
	`servico` text NOT NULL,
	`negocio` text NOT NULL,
	`brief` text DEFAULT '' NOT NULL,
	`valor` integer NOT NULL,
	`status` text DEFAULT 'aguardando' NOT NULL,
	`delivery_key` text,
	`ajuste` text DEFAULT '' NOT NULL,
	`post_id` integer,
	`created_at` integer NOT NULL,
	`updated_at` integer NOT NULL,
	FOREIGN KEY (`creator_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE set null,
	FOREIGN KEY (`client_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE set null,
	FOREIGN KEY (`opportunity_id`) REFERENCES `opportunities`(`id`) ON UPDATE no action ON DELETE set null,
	FOREIGN KEY (`delivery_key`) REFERENCES `media`(`key`) ON UPDATE no action ON DELETE set null,
	FOREIGN KEY (`post_id`) REFERENCES `posts`(`id`) ON UPDATE no action ON DELETE set null
);
INSERT INTO `__new_hires` (`id`, `creator_sub`, `client_sub`, `opportunity_id`, `servico`, `negocio`, `brief`, `valor`, `status`, `delivery_key`, `ajuste`, `post_id`, `created_at`, `updated_at`) SELECT `id`, `creator_sub`, `client_sub`, `opportunity_id`, `servico`, `negocio`, `brief`, `valor`, `status`, `delivery_key`, `ajuste`, `post_id`, `created_at`, unixepoch() * 1000 FROM `hires`;
DELETE FROM sqlite_sequence WHERE name = '__new_hires';
INSERT INTO sqlite_sequence SELECT '__new_hires', seq FROM sqlite_sequence WHERE name = 'hires';
DROP TABLE `hires`;
ALTER TABLE `__new_hires` RENAME TO `hires`;
CREATE INDEX `hires_creator` ON `hires` (`creator_sub`);
CREATE INDEX `hires_client` ON `hires` (`client_sub`);
CREATE INDEX `hires_opportunity` ON `hires` (`opportunity_id`);
CREATE INDEX `hires_delivery` ON `hires` (`delivery_key`);
CREATE INDEX `hires_post` ON `hires` (`post_id`);
