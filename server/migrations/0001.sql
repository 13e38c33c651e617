CREATE TABLE `__new_devices` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`secret_digest` text NOT NULL,
	`signed_in_at` integer NOT NULL,
	`former_id` integer,
	FOREIGN KEY (`former_id`) REFERENCES `devices`(`id`) ON UPDATE no action ON DELETE set null
);
INSERT INTO `__new_devices` (`id`, `secret_digest`, `signed_in_at`) SELECT `id`, `secret_digest`, `signed_in_at` FROM `devices`;
DELETE FROM sqlite_sequence WHERE name = '__new_devices';
INSERT INTO sqlite_sequence SELECT '__new_devices', seq FROM sqlite_sequence WHERE name = 'devices';
DROP TABLE `devices`;
ALTER TABLE `__new_devices` RENAME TO `devices`;
CREATE TABLE `former_contacts` (
	`account_sub` text PRIMARY KEY NOT NULL,
	`email` text NOT NULL,
	`phone` text NOT NULL,
	`email_key` text,
	`phone_key` text,
	`expires_at` integer NOT NULL,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
CREATE UNIQUE INDEX `devices_secret_digest_unique` ON `devices` (`secret_digest`);
CREATE INDEX `devices_signed_in` ON `devices` (`signed_in_at`);
CREATE INDEX `devices_former` ON `devices` (`former_id`);
CREATE INDEX `former_contacts_email` ON `former_contacts` (`email_key`);
CREATE INDEX `former_contacts_phone` ON `former_contacts` (`phone_key`);
