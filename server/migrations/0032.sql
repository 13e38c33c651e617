-- blocks: adds blocker_name, blocked_name
CREATE TABLE `__new_blocks` (
	`blocker_sub` text NOT NULL,
	`blocked_sub` text NOT NULL,
	`blocker_name` text,
	`blocked_name` text,
	`created_at` integer NOT NULL,
	PRIMARY KEY(`blocker_sub`, `blocked_sub`),
	FOREIGN KEY (`blocker_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`blocked_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
-- What both are called now is the oldest that is known.
INSERT INTO `__new_blocks` (`blocker_sub`, `blocked_sub`, `blocker_name`, `blocked_name`, `created_at`) SELECT `blocker_sub`, `blocked_sub`, (SELECT `name` FROM `accounts` WHERE `id` = `blocker_sub`), (SELECT `name` FROM `accounts` WHERE `id` = `blocked_sub`), `created_at` FROM `blocks`;
DROP TABLE `blocks`;
ALTER TABLE `__new_blocks` RENAME TO `blocks`;
CREATE INDEX `blocks_blocked` ON `blocks` (`blocked_sub`,`blocker_sub`);
