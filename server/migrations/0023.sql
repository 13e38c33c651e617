-- sessions: adds located_at
CREATE TABLE `__new_sessions` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`device_id` integer NOT NULL,
	`account_sub` text NOT NULL,
	`current` integer DEFAULT false NOT NULL,
	`staff_until` integer,
	`located_at` integer,
	FOREIGN KEY (`device_id`) REFERENCES `devices`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
INSERT INTO `__new_sessions` (`id`, `device_id`, `account_sub`, `current`, `staff_until`) SELECT `id`, `device_id`, `account_sub`, `current`, `staff_until` FROM `sessions`;
DELETE FROM sqlite_sequence WHERE name = '__new_sessions';
INSERT INTO sqlite_sequence SELECT '__new_sessions', seq FROM sqlite_sequence WHERE name = 'sessions';
DROP TABLE `sessions`;
ALTER TABLE `__new_sessions` RENAME TO `sessions`;
CREATE UNIQUE INDEX `sessions_device` ON `sessions` (`device_id`,`account_sub`);
CREATE INDEX `sessions_account` ON `sessions` (`account_sub`);
