-- feed_sources: adds connected_at
CREATE TABLE `__new_feed_sources` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`account_sub` text NOT NULL,
	`url` text NOT NULL,
	`name` text DEFAULT '' NOT NULL,
	`active` integer DEFAULT true NOT NULL,
	`etag` text DEFAULT '' NOT NULL,
	`last_modified` text DEFAULT '' NOT NULL,
	`imported_count` integer DEFAULT 0 NOT NULL,
	`error` text DEFAULT '' NOT NULL,
	`last_read_at` integer,
	`next_read_at` integer NOT NULL,
	`connected_at` integer,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
INSERT INTO `__new_feed_sources` (`id`, `account_sub`, `url`, `name`, `active`, `etag`, `last_modified`, `imported_count`, `error`, `last_read_at`, `next_read_at`) SELECT `id`, `account_sub`, `url`, `name`, `active`, `etag`, `last_modified`, `imported_count`, `error`, `last_read_at`, `next_read_at` FROM `feed_sources`;
DELETE FROM sqlite_sequence WHERE name = '__new_feed_sources';
INSERT INTO sqlite_sequence SELECT '__new_feed_sources', seq FROM sqlite_sequence WHERE name = 'feed_sources';
DROP TABLE `feed_sources`;
ALTER TABLE `__new_feed_sources` RENAME TO `feed_sources`;
CREATE UNIQUE INDEX `feed_sources_url` ON `feed_sources` (`account_sub`,`url`);
CREATE INDEX `feed_sources_due` ON `feed_sources` (`next_read_at`) WHERE active;
