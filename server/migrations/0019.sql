-- rides: adds expected_at
CREATE TABLE `__new_rides` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`code` text NOT NULL,
	`client_sub` text,
	`driver_sub` text,
	`status` text NOT NULL,
	`vehicle` text NOT NULL,
	`from` text NOT NULL,
	`to` text NOT NULL,
	`origin_lat` real NOT NULL,
	`origin_lng` real NOT NULL,
	`destination_lat` real NOT NULL,
	`destination_lng` real NOT NULL,
	`city` text NOT NULL,
	`price_cents` integer NOT NULL,
	`pickup_cents` integer DEFAULT 0 NOT NULL,
	`distance_km` real NOT NULL,
	`duration_s` integer NOT NULL,
	`pin` text NOT NULL,
	`scheduled_at` integer,
	`offered_to` text,
	`offer_expires_at` integer,
	`lat` real,
	`lng` real,
	`seen_at` integer,
	`created_at` integer NOT NULL,
	`searched_at` integer,
	`accepted_at` integer,
	`expected_at` integer,
	`arrived_at` integer,
	`started_at` integer,
	`ended_at` integer,
	`cancelled_by` text,
	`cancel_reason` text DEFAULT '' NOT NULL,
	`rating` integer,
	`rated_at` integer,
	`client_paid_at` integer,
	`driver_received_at` integer,
	`share_token` text,
	FOREIGN KEY (`client_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE set null,
	FOREIGN KEY (`driver_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE set null,
	FOREIGN KEY (`offered_to`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE set null
);
INSERT INTO `__new_rides` (`id`, `code`, `client_sub`, `driver_sub`, `status`, `vehicle`, `from`, `to`, `origin_lat`, `origin_lng`, `destination_lat`, `destination_lng`, `city`, `price_cents`, `pickup_cents`, `distance_km`, `duration_s`, `pin`, `scheduled_at`, `offered_to`, `offer_expires_at`, `lat`, `lng`, `seen_at`, `created_at`, `searched_at`, `accepted_at`, `arrived_at`, `started_at`, `ended_at`, `cancelled_by`, `cancel_reason`, `rating`, `rated_at`, `client_paid_at`, `driver_received_at`, `share_token`) SELECT `id`, `code`, `client_sub`, `driver_sub`, `status`, `vehicle`, `from`, `to`, `origin_lat`, `origin_lng`, `destination_lat`, `destination_lng`, `city`, `price_cents`, `pickup_cents`, `distance_km`, `duration_s`, `pin`, `scheduled_at`, `offered_to`, `offer_expires_at`, `lat`, `lng`, `seen_at`, `created_at`, `searched_at`, `accepted_at`, `arrived_at`, `started_at`, `ended_at`, `cancelled_by`, `cancel_reason`, `rating`, `rated_at`, `client_paid_at`, `driver_received_at`, `share_token` FROM `rides`;
DELETE FROM sqlite_sequence WHERE name = '__new_rides';
INSERT INTO sqlite_sequence SELECT '__new_rides', seq FROM sqlite_sequence WHERE name = 'rides';
DROP TABLE `rides`;
ALTER TABLE `__new_rides` RENAME TO `rides`;
CREATE UNIQUE INDEX `rides_code_unique` ON `rides` (`code`);
CREATE UNIQUE INDEX `rides_share_token_unique` ON `rides` (`share_token`);
CREATE INDEX `rides_client` ON `rides` (`client_sub`,`created_at`);
CREATE INDEX `rides_driver` ON `rides` (`driver_sub`,`status`,`ended_at`,`rating`,`rated_at`);
CREATE INDEX `rides_offered` ON `rides` (`offered_to`);
CREATE INDEX `rides_waiting` ON `rides` (`status`,`created_at`) WHERE status in ('agendada', 'procurando');
CREATE INDEX `rides_city` ON `rides` (`city`,`status`) WHERE status in ('aceita', 'chegou', 'em_viagem');
CREATE UNIQUE INDEX `rides_at_the_wheel` ON `rides` (`driver_sub`) WHERE status in ('aceita', 'chegou', 'em_viagem');
