-- conversations: adds deal_ended_at
CREATE TABLE `__new_conversations` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`starter_sub` text NOT NULL,
	`addressee_sub` text NOT NULL,
	`created_at` integer NOT NULL,
	`deal_ended_at` integer,
	FOREIGN KEY (`starter_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`addressee_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
INSERT INTO `__new_conversations` (`id`, `starter_sub`, `addressee_sub`, `created_at`) SELECT `id`, `starter_sub`, `addressee_sub`, `created_at` FROM `conversations`;
DELETE FROM sqlite_sequence WHERE name = '__new_conversations';
INSERT INTO sqlite_sequence SELECT '__new_conversations', seq FROM sqlite_sequence WHERE name = 'conversations';
DROP TABLE `conversations`;
ALTER TABLE `__new_conversations` RENAME TO `conversations`;
CREATE INDEX `conversations_starter` ON `conversations` (`starter_sub`);
CREATE INDEX `conversations_addressee` ON `conversations` (`addressee_sub`);
CREATE INDEX `conversations_dealt` ON `conversations` (`deal_ended_at`) WHERE deal_ended_at is not null;
