DROP INDEX `listings_top`;
DROP INDEX `listings_top_city`;
-- Deletes title. What only has a new name must be copied here:
CREATE TABLE `__new_boosts` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`owner_sub` text NOT NULL,
	`kind` text NOT NULL,
	`ref_id` text NOT NULL,
	`views` integer DEFAULT 0 NOT NULL,
	`target_views` integer NOT NULL,
	`ends_at` integer NOT NULL,
	FOREIGN KEY (`owner_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
INSERT INTO `__new_boosts` (`id`, `owner_sub`, `kind`, `ref_id`, `views`, `target_views`, `ends_at`) SELECT `id`, `owner_sub`, `kind`, `ref_id`, `views`, `target_views`, `ends_at` FROM `boosts`;
DELETE FROM sqlite_sequence WHERE name = '__new_boosts';
INSERT INTO sqlite_sequence SELECT '__new_boosts', seq FROM sqlite_sequence WHERE name = 'boosts';
DROP TABLE `boosts`;
ALTER TABLE `__new_boosts` RENAME TO `boosts`;
CREATE INDEX `boosts_ends` ON `boosts` (`ends_at`);
CREATE INDEX `boosts_owner` ON `boosts` (`owner_sub`);
CREATE INDEX `boosts_thing` ON `boosts` (`kind`,`ref_id`);
-- A listing that somebody pays to show stays for as long as they have paid for.
UPDATE `listings` SET `ends_at` = paid.`until`, `expired` = 0
FROM (SELECT `ref_id`, max(`ends_at`) AS `until` FROM `boosts` WHERE `kind` = 'market' GROUP BY `ref_id`) AS paid
WHERE `listings`.`id` = CAST(paid.`ref_id` AS INTEGER) AND `listings`.`ends_at` < paid.`until`;
