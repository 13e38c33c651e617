-- group_reports: other rules for its columns
CREATE TABLE `__new_group_reports` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`group_id` integer NOT NULL,
	`message_id` integer NOT NULL,
	`author_sub` text,
	`visitor_id` text,
	`reason` text NOT NULL,
	`created_at` integer NOT NULL,
	`resolved_at` integer,
	FOREIGN KEY (`group_id`) REFERENCES `groups`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`message_id`) REFERENCES `group_messages`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`author_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE set null,
	FOREIGN KEY (`visitor_id`) REFERENCES `room_visitors`(`id`) ON UPDATE no action ON DELETE set null
);
INSERT INTO `__new_group_reports` (`id`, `group_id`, `message_id`, `author_sub`, `visitor_id`, `reason`, `created_at`, `resolved_at`) SELECT `id`, `group_id`, `message_id`, `author_sub`, `visitor_id`, `reason`, `created_at`, `resolved_at` FROM `group_reports`;
DELETE FROM sqlite_sequence WHERE name = '__new_group_reports';
INSERT INTO sqlite_sequence SELECT '__new_group_reports', seq FROM sqlite_sequence WHERE name = 'group_reports';
DROP TABLE `group_reports`;
ALTER TABLE `__new_group_reports` RENAME TO `group_reports`;
-- post_reports: adds said
CREATE TABLE `__new_post_reports` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`post_id` integer NOT NULL,
	`reporter_sub` text,
	`reason` text NOT NULL,
	`said` text NOT NULL,
	`created_at` integer NOT NULL,
	`resolved_at` integer,
	FOREIGN KEY (`post_id`) REFERENCES `posts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`reporter_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE set null
);
INSERT INTO `__new_post_reports` (`id`, `post_id`, `reporter_sub`, `reason`, `said`, `created_at`, `resolved_at`) SELECT `id`, `post_id`, `reporter_sub`, `reason`, (SELECT trim(`subject` || char(10) || `body`, char(10)) FROM `posts` WHERE `posts`.`id` = `post_id`), `created_at`, `resolved_at` FROM `post_reports`;
DELETE FROM sqlite_sequence WHERE name = '__new_post_reports';
INSERT INTO sqlite_sequence SELECT '__new_post_reports', seq FROM sqlite_sequence WHERE name = 'post_reports';
DROP TABLE `post_reports`;
ALTER TABLE `__new_post_reports` RENAME TO `post_reports`;
-- debate_reports: adds id
CREATE TABLE `__new_debate_reports` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`debate_id` integer NOT NULL,
	`reporter_sub` text,
	`reason` text NOT NULL,
	`created_at` integer NOT NULL,
	`resolved_at` integer,
	FOREIGN KEY (`debate_id`) REFERENCES `debates`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`reporter_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE set null
);
INSERT INTO `__new_debate_reports` (`debate_id`, `reporter_sub`, `reason`, `created_at`, `resolved_at`) SELECT `debate_id`, `reporter_sub`, `reason`, `created_at`, `resolved_at` FROM `debate_reports`;
DROP TABLE `debate_reports`;
ALTER TABLE `__new_debate_reports` RENAME TO `debate_reports`;
CREATE INDEX `group_reports_open` ON `group_reports` (`created_at`) WHERE resolved_at is null;
CREATE INDEX `group_reports_group` ON `group_reports` (`group_id`);
CREATE INDEX `group_reports_message` ON `group_reports` (`message_id`);
CREATE UNIQUE INDEX `group_reports_author` ON `group_reports` (`author_sub`,`message_id`);
CREATE UNIQUE INDEX `group_reports_visitor` ON `group_reports` (`visitor_id`,`message_id`);
CREATE UNIQUE INDEX `post_reports_open` ON `post_reports` (`reporter_sub`,`post_id`) WHERE resolved_at is null;
CREATE INDEX `post_reports_pending` ON `post_reports` (`created_at`) WHERE resolved_at is null;
CREATE INDEX `post_reports_post` ON `post_reports` (`post_id`);
CREATE INDEX `post_reports_reporter` ON `post_reports` (`reporter_sub`);
CREATE UNIQUE INDEX `debate_reports_reporter` ON `debate_reports` (`debate_id`,`reporter_sub`);
CREATE INDEX `debate_reports_account` ON `debate_reports` (`reporter_sub`);
