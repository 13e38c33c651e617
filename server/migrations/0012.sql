-- deliveries: adds rated_at
CREATE TABLE `__new_deliveries` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`code` text NOT NULL,
	`token` text,
	`store_id` integer NOT NULL,
	`city` text NOT NULL,
	`client_sub` text,
	`courier_sub` text,
	`status` text DEFAULT 'novo' NOT NULL,
	`nome` text NOT NULL,
	`telefone` text DEFAULT '' NOT NULL,
	`endereco` text NOT NULL,
	`lat` real NOT NULL,
	`lng` real NOT NULL,
	`lines` text NOT NULL,
	`notes` text DEFAULT '' NOT NULL,
	`payment` text NOT NULL,
	`items_cents` integer NOT NULL,
	`delivery_cents` integer NOT NULL,
	`courier_cents` integer DEFAULT 0 NOT NULL,
	`pickup_cents` integer DEFAULT 0 NOT NULL,
	`vehicle` text NOT NULL,
	`distance_km` real NOT NULL,
	`scheduled_at` integer,
	`store_deadline_at` integer,
	`store_late_at` integer,
	`courier_requested_at` integer,
	`offer_wave` integer DEFAULT 0 NOT NULL,
	`next_wave_at` integer,
	`none_free` integer DEFAULT false NOT NULL,
	`courier_lat` real,
	`courier_lng` real,
	`store_reply` text DEFAULT '' NOT NULL,
	`cancel_reason` text DEFAULT '' NOT NULL,
	`rating` integer,
	`rated_at` integer,
	`created_at` integer NOT NULL,
	`accepted_at` integer,
	`delivered_at` integer,
	`ended_at` integer,
	FOREIGN KEY (`store_id`) REFERENCES `partner_stores`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`client_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE set null,
	FOREIGN KEY (`courier_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE set null
);
INSERT INTO `__new_deliveries` (`id`, `code`, `token`, `store_id`, `city`, `client_sub`, `courier_sub`, `status`, `nome`, `telefone`, `endereco`, `lat`, `lng`, `lines`, `notes`, `payment`, `items_cents`, `delivery_cents`, `courier_cents`, `pickup_cents`, `vehicle`, `distance_km`, `scheduled_at`, `store_deadline_at`, `store_late_at`, `courier_requested_at`, `offer_wave`, `next_wave_at`, `none_free`, `courier_lat`, `courier_lng`, `store_reply`, `cancel_reason`, `rating`, `created_at`, `accepted_at`, `delivered_at`, `ended_at`) SELECT `id`, `code`, `token`, `store_id`, `city`, `client_sub`, `courier_sub`, `status`, `nome`, `telefone`, `endereco`, `lat`, `lng`, `lines`, `notes`, `payment`, `items_cents`, `delivery_cents`, `courier_cents`, `pickup_cents`, `vehicle`, `distance_km`, `scheduled_at`, `store_deadline_at`, `store_late_at`, `courier_requested_at`, `offer_wave`, `next_wave_at`, `none_free`, `courier_lat`, `courier_lng`, `store_reply`, `cancel_reason`, `rating`, `created_at`, `accepted_at`, `delivered_at`, `ended_at` FROM `deliveries`;
DELETE FROM sqlite_sequence WHERE name = '__new_deliveries';
INSERT INTO sqlite_sequence SELECT '__new_deliveries', seq FROM sqlite_sequence WHERE name = 'deliveries';
DROP TABLE `deliveries`;
ALTER TABLE `__new_deliveries` RENAME TO `deliveries`;
-- rides: adds rated_at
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
INSERT INTO `__new_rides` (`id`, `code`, `client_sub`, `driver_sub`, `status`, `vehicle`, `from`, `to`, `origin_lat`, `origin_lng`, `destination_lat`, `destination_lng`, `city`, `price_cents`, `pickup_cents`, `distance_km`, `duration_s`, `pin`, `scheduled_at`, `offered_to`, `offer_expires_at`, `lat`, `lng`, `seen_at`, `created_at`, `searched_at`, `accepted_at`, `arrived_at`, `started_at`, `ended_at`, `cancelled_by`, `cancel_reason`, `rating`, `client_paid_at`, `driver_received_at`, `share_token`) SELECT `id`, `code`, `client_sub`, `driver_sub`, `status`, `vehicle`, `from`, `to`, `origin_lat`, `origin_lng`, `destination_lat`, `destination_lng`, `city`, `price_cents`, `pickup_cents`, `distance_km`, `duration_s`, `pin`, `scheduled_at`, `offered_to`, `offer_expires_at`, `lat`, `lng`, `seen_at`, `created_at`, `searched_at`, `accepted_at`, `arrived_at`, `started_at`, `ended_at`, `cancelled_by`, `cancel_reason`, `rating`, `client_paid_at`, `driver_received_at`, `share_token` FROM `rides`;
DELETE FROM sqlite_sequence WHERE name = '__new_rides';
INSERT INTO sqlite_sequence SELECT '__new_rides', seq FROM sqlite_sequence WHERE name = 'rides';
DROP TABLE `rides`;
ALTER TABLE `__new_rides` RENAME TO `rides`;
CREATE UNIQUE INDEX `deliveries_code_unique` ON `deliveries` (`code`);
CREATE UNIQUE INDEX `deliveries_token_unique` ON `deliveries` (`token`);
CREATE INDEX `deliveries_store` ON `deliveries` (`store_id`,`created_at`);
CREATE INDEX `deliveries_client` ON `deliveries` (`client_sub`,`created_at`);
CREATE INDEX `deliveries_courier` ON `deliveries` (`courier_sub`,`created_at`);
CREATE INDEX `deliveries_record` ON `deliveries` (`courier_sub`,`status`,`rating`,`rated_at`);
CREATE INDEX `deliveries_earned` ON `deliveries` (`courier_sub`,`delivered_at`);
CREATE INDEX `deliveries_open` ON `deliveries` (`status`,`created_at`) WHERE status not in ('confirmado', 'cancelado');
CREATE INDEX `deliveries_waiting` ON `deliveries` (`city`,`created_at`) WHERE status in ('aceito', 'preparando');
CREATE UNIQUE INDEX `deliveries_at_hand` ON `deliveries` (`courier_sub`) WHERE status in ('a_caminho', 'saiu');
CREATE UNIQUE INDEX `rides_code_unique` ON `rides` (`code`);
CREATE UNIQUE INDEX `rides_share_token_unique` ON `rides` (`share_token`);
CREATE INDEX `rides_client` ON `rides` (`client_sub`,`created_at`);
CREATE INDEX `rides_driver` ON `rides` (`driver_sub`,`status`,`ended_at`,`rating`,`rated_at`);
CREATE INDEX `rides_offered` ON `rides` (`offered_to`);
CREATE INDEX `rides_waiting` ON `rides` (`status`,`created_at`) WHERE status in ('agendada', 'procurando');
CREATE INDEX `rides_city` ON `rides` (`city`,`status`) WHERE status in ('aceita', 'chegou', 'em_viagem');
CREATE UNIQUE INDEX `rides_at_the_wheel` ON `rides` (`driver_sub`) WHERE status in ('aceita', 'chegou', 'em_viagem');
-- What the staff read of a visit no longer names a conversation or a group, and an ad no longer says at which door a person was.
UPDATE `visits` SET `path` = '/devu-vave' WHERE `path` GLOB '/devu-vave/*';
UPDATE `visits` SET `path` = '/grupos' WHERE `path` GLOB '/grupos/*';
UPDATE `acquisitions` SET `path` = '/devu-vave' WHERE `path` GLOB '/devu-vave/*';
UPDATE `acquisitions` SET `path` = '/grupos' WHERE `path` GLOB '/grupos/*';
UPDATE `professionals` SET `lat` = round(`lat`, 2), `lng` = round(`lng`, 2) WHERE NOT `isCompany`;
