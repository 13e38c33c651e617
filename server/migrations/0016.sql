-- professionals: adds verified
CREATE TABLE `__new_professionals` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`sub` text NOT NULL,
	`name` text NOT NULL,
	`title` text NOT NULL,
	`category` text NOT NULL,
	`isCompany` integer DEFAULT false NOT NULL,
	`phoneWhatsapp` text DEFAULT '' NOT NULL,
	`neighborhood` text DEFAULT '' NOT NULL,
	`city` text NOT NULL,
	`cityName` text DEFAULT '' NOT NULL,
	`stateUf` text DEFAULT '' NOT NULL,
	`servicesTags` text NOT NULL,
	`bio` text DEFAULT '' NOT NULL,
	`priceInfo` text DEFAULT '' NOT NULL,
	`lat` real,
	`lng` real,
	`keywords` text DEFAULT '' NOT NULL,
	`views` integer DEFAULT 0 NOT NULL,
	`rating_average` real DEFAULT 0 NOT NULL,
	`review_count` integer DEFAULT 0 NOT NULL,
	`verified` integer DEFAULT false NOT NULL,
	`created_at` integer,
	FOREIGN KEY (`sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
INSERT INTO `__new_professionals` (`id`, `sub`, `name`, `title`, `category`, `isCompany`, `phoneWhatsapp`, `neighborhood`, `city`, `cityName`, `stateUf`, `servicesTags`, `bio`, `priceInfo`, `lat`, `lng`, `keywords`, `views`, `rating_average`, `review_count`, `created_at`) SELECT `id`, `sub`, `name`, `title`, `category`, `isCompany`, `phoneWhatsapp`, `neighborhood`, `city`, `cityName`, `stateUf`, `servicesTags`, `bio`, `priceInfo`, `lat`, `lng`, `keywords`, `views`, `rating_average`, `review_count`, `created_at` FROM `professionals`;
DELETE FROM sqlite_sequence WHERE name = '__new_professionals';
INSERT INTO sqlite_sequence SELECT '__new_professionals', seq FROM sqlite_sequence WHERE name = 'professionals';
DROP TABLE `professionals`;
ALTER TABLE `__new_professionals` RENAME TO `professionals`;
CREATE UNIQUE INDEX `professionals_account` ON `professionals` (`sub`);
CREATE INDEX `professionals_city` ON `professionals` (`city`);
CREATE INDEX `professionals_rated` ON `professionals` (`verified`,`rating_average`,`review_count`);
CREATE INDEX `professionals_rated_city` ON `professionals` (`city`,`verified`,`rating_average`,`review_count`);
CREATE INDEX `professionals_reviewed` ON `professionals` (`verified`,`review_count`,`rating_average`);
CREATE INDEX `professionals_reviewed_city` ON `professionals` (`city`,`verified`,`review_count`,`rating_average`);
