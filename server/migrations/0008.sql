CREATE TABLE `suspensions` (
	`account_sub` text PRIMARY KEY NOT NULL,
	`settles_at` integer NOT NULL,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
CREATE INDEX `suspensions_due` ON `suspensions` (`settles_at`);
-- What others have under way with those who are suspended today ends, too.
INSERT INTO `suspensions` SELECT `id`, 0 FROM `accounts` WHERE `blocked`;
