-- proposals: adds pro_then
CREATE TABLE `__new_proposals` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`request_id` integer NOT NULL,
	`pro_sub` text,
	`pro_then` text,
	`price_cents` integer DEFAULT 0 NOT NULL,
	`days` integer DEFAULT 0 NOT NULL,
	`message` text NOT NULL,
	`status` text DEFAULT 'pendente' NOT NULL,
	`conversation_id` integer,
	`created_at` integer NOT NULL,
	FOREIGN KEY (`request_id`) REFERENCES `service_requests`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`pro_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE set null,
	FOREIGN KEY (`conversation_id`) REFERENCES `conversations`(`id`) ON UPDATE no action ON DELETE set null
);
INSERT INTO `__new_proposals` (`id`, `request_id`, `pro_sub`, `price_cents`, `days`, `message`, `status`, `conversation_id`, `created_at`) SELECT `id`, `request_id`, `pro_sub`, `price_cents`, `days`, `message`, `status`, `conversation_id`, `created_at` FROM `proposals`;
DELETE FROM sqlite_sequence WHERE name = '__new_proposals';
INSERT INTO sqlite_sequence SELECT '__new_proposals', seq FROM sqlite_sequence WHERE name = 'proposals';
DROP TABLE `proposals`;
ALTER TABLE `__new_proposals` RENAME TO `proposals`;
-- hires: adds creator_then, client_then
CREATE TABLE `__new_hires` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`creator_sub` text,
	`client_sub` text,
	`creator_then` text,
	`client_then` text,
	`opportunity_id` integer,
	`servico` text NOT NULL,
	`negocio` text NOT NULL,
	`brief` text DEFAULT '' NOT NULL,
	`valor` integer NOT NULL,
	`status` text DEFAULT 'aguardando' NOT NULL,
	`delivery_key` text,
	`ajuste` text DEFAULT '' NOT NULL,
	`post_id` integer,
	`created_at` integer NOT NULL,
	`updated_at` integer NOT NULL,
	FOREIGN KEY (`creator_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE set null,
	FOREIGN KEY (`client_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE set null,
	FOREIGN KEY (`opportunity_id`) REFERENCES `opportunities`(`id`) ON UPDATE no action ON DELETE set null,
	FOREIGN KEY (`delivery_key`) REFERENCES `media`(`key`) ON UPDATE no action ON DELETE set null,
	FOREIGN KEY (`post_id`) REFERENCES `posts`(`id`) ON UPDATE no action ON DELETE set null
);
INSERT INTO `__new_hires` (`id`, `creator_sub`, `client_sub`, `opportunity_id`, `servico`, `negocio`, `brief`, `valor`, `status`, `delivery_key`, `ajuste`, `post_id`, `created_at`, `updated_at`) SELECT `id`, `creator_sub`, `client_sub`, `opportunity_id`, `servico`, `negocio`, `brief`, `valor`, `status`, `delivery_key`, `ajuste`, `post_id`, `created_at`, `updated_at` FROM `hires`;
DELETE FROM sqlite_sequence WHERE name = '__new_hires';
INSERT INTO sqlite_sequence SELECT '__new_hires', seq FROM sqlite_sequence WHERE name = 'hires';
DROP TABLE `hires`;
ALTER TABLE `__new_hires` RENAME TO `hires`;
-- orders: adds condition, body, image_r2_key, seller_then, buyer_then
CREATE TABLE `__new_orders` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`market_id` integer NOT NULL,
	`title` text NOT NULL,
	`condition` text,
	`body` text DEFAULT '' NOT NULL,
	`image_r2_key` text,
	`seller_sub` text,
	`buyer_sub` text,
	`seller_then` text,
	`buyer_then` text,
	`price_cents` integer NOT NULL,
	`took_stock` integer DEFAULT false NOT NULL,
	`status` text DEFAULT 'pendente' NOT NULL,
	`rating` integer,
	`created_at` integer NOT NULL,
	`updated_at` integer NOT NULL,
	FOREIGN KEY (`image_r2_key`) REFERENCES `media`(`key`) ON UPDATE no action ON DELETE set null,
	FOREIGN KEY (`seller_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE set null,
	FOREIGN KEY (`buyer_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE set null
);
INSERT INTO `__new_orders` (`id`, `market_id`, `title`, `seller_sub`, `buyer_sub`, `price_cents`, `took_stock`, `status`, `rating`, `created_at`, `updated_at`) SELECT `id`, `market_id`, `title`, `seller_sub`, `buyer_sub`, `price_cents`, `took_stock`, `status`, `rating`, `created_at`, `updated_at` FROM `orders`;
DELETE FROM sqlite_sequence WHERE name = '__new_orders';
INSERT INTO sqlite_sequence SELECT '__new_orders', seq FROM sqlite_sequence WHERE name = 'orders';
DROP TABLE `orders`;
ALTER TABLE `__new_orders` RENAME TO `orders`;
-- deliveries: adds store_then, courier_then
CREATE TABLE `__new_deliveries` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`code` text NOT NULL,
	`token` text,
	`store_id` integer NOT NULL,
	`city` text NOT NULL,
	`client_sub` text,
	`courier_sub` text,
	`store_then` text,
	`courier_then` text,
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
INSERT INTO `__new_deliveries` (`id`, `code`, `token`, `store_id`, `city`, `client_sub`, `courier_sub`, `status`, `nome`, `telefone`, `endereco`, `lat`, `lng`, `lines`, `notes`, `payment`, `items_cents`, `delivery_cents`, `courier_cents`, `pickup_cents`, `vehicle`, `distance_km`, `scheduled_at`, `store_deadline_at`, `store_late_at`, `courier_requested_at`, `offer_wave`, `next_wave_at`, `none_free`, `courier_lat`, `courier_lng`, `store_reply`, `cancel_reason`, `rating`, `rated_at`, `created_at`, `accepted_at`, `delivered_at`, `ended_at`) SELECT `id`, `code`, `token`, `store_id`, `city`, `client_sub`, `courier_sub`, `status`, `nome`, `telefone`, `endereco`, `lat`, `lng`, `lines`, `notes`, `payment`, `items_cents`, `delivery_cents`, `courier_cents`, `pickup_cents`, `vehicle`, `distance_km`, `scheduled_at`, `store_deadline_at`, `store_late_at`, `courier_requested_at`, `offer_wave`, `next_wave_at`, `none_free`, `courier_lat`, `courier_lng`, `store_reply`, `cancel_reason`, `rating`, `rated_at`, `created_at`, `accepted_at`, `delivered_at`, `ended_at` FROM `deliveries`;
DELETE FROM sqlite_sequence WHERE name = '__new_deliveries';
INSERT INTO sqlite_sequence SELECT '__new_deliveries', seq FROM sqlite_sequence WHERE name = 'deliveries';
DROP TABLE `deliveries`;
ALTER TABLE `__new_deliveries` RENAME TO `deliveries`;
-- rides: adds driver_then
CREATE TABLE `__new_rides` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`code` text NOT NULL,
	`client_sub` text,
	`driver_sub` text,
	`driver_then` text,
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
INSERT INTO `__new_rides` (`id`, `code`, `client_sub`, `driver_sub`, `status`, `vehicle`, `from`, `to`, `origin_lat`, `origin_lng`, `destination_lat`, `destination_lng`, `city`, `price_cents`, `pickup_cents`, `distance_km`, `duration_s`, `pin`, `scheduled_at`, `offered_to`, `offer_expires_at`, `lat`, `lng`, `seen_at`, `created_at`, `searched_at`, `accepted_at`, `expected_at`, `arrived_at`, `started_at`, `ended_at`, `cancelled_by`, `cancel_reason`, `rating`, `rated_at`, `client_paid_at`, `driver_received_at`, `share_token`) SELECT `id`, `code`, `client_sub`, `driver_sub`, `status`, `vehicle`, `from`, `to`, `origin_lat`, `origin_lng`, `destination_lat`, `destination_lng`, `city`, `price_cents`, `pickup_cents`, `distance_km`, `duration_s`, `pin`, `scheduled_at`, `offered_to`, `offer_expires_at`, `lat`, `lng`, `seen_at`, `created_at`, `searched_at`, `accepted_at`, `expected_at`, `arrived_at`, `started_at`, `ended_at`, `cancelled_by`, `cancel_reason`, `rating`, `rated_at`, `client_paid_at`, `driver_received_at`, `share_token` FROM `rides`;
DELETE FROM sqlite_sequence WHERE name = '__new_rides';
INSERT INTO sqlite_sequence SELECT '__new_rides', seq FROM sqlite_sequence WHERE name = 'rides';
DROP TABLE `rides`;
ALTER TABLE `__new_rides` RENAME TO `rides`;
CREATE UNIQUE INDEX `proposals_request` ON `proposals` (`request_id`,`pro_sub`);
CREATE INDEX `proposals_pro` ON `proposals` (`pro_sub`);
CREATE INDEX `proposals_conversation` ON `proposals` (`conversation_id`);
CREATE INDEX `hires_creator` ON `hires` (`creator_sub`);
CREATE INDEX `hires_client` ON `hires` (`client_sub`);
CREATE INDEX `hires_opportunity` ON `hires` (`opportunity_id`);
CREATE INDEX `hires_delivery` ON `hires` (`delivery_key`);
CREATE INDEX `hires_post` ON `hires` (`post_id`);
CREATE INDEX `orders_seller` ON `orders` (`seller_sub`,`updated_at`);
CREATE INDEX `orders_buyer` ON `orders` (`buyer_sub`,`updated_at`);
CREATE INDEX `orders_image` ON `orders` (`image_r2_key`);
CREATE INDEX `orders_listing` ON `orders` (`market_id`,`buyer_sub`);
CREATE INDEX `orders_sold` ON `orders` (`seller_sub`) WHERE status = 'entregue';
CREATE UNIQUE INDEX `orders_open` ON `orders` (`market_id`,`buyer_sub`) WHERE status in ('pendente', 'confirmado');
CREATE UNIQUE INDEX `deliveries_code_unique` ON `deliveries` (`code`);
CREATE UNIQUE INDEX `deliveries_token_unique` ON `deliveries` (`token`);
CREATE INDEX `deliveries_store` ON `deliveries` (`store_id`,`created_at`);
CREATE INDEX `deliveries_client` ON `deliveries` (`client_sub`,`created_at`);
CREATE INDEX `deliveries_courier` ON `deliveries` (`courier_sub`,`created_at`);
CREATE INDEX `deliveries_record` ON `deliveries` (`courier_sub`,`status`);
CREATE INDEX `deliveries_rated` ON `deliveries` (`courier_sub`,`client_sub`,`rated_at`,`rating`) WHERE rating is not null;
CREATE INDEX `deliveries_earned` ON `deliveries` (`courier_sub`,`delivered_at`);
CREATE INDEX `deliveries_store_open` ON `deliveries` (`store_id`,`created_at`) WHERE status not in ('confirmado', 'cancelado');
CREATE INDEX `deliveries_open` ON `deliveries` (`status`,`created_at`) WHERE status not in ('confirmado', 'cancelado');
CREATE INDEX `deliveries_waiting` ON `deliveries` (`city`,`created_at`) WHERE status in ('aceito', 'preparando');
CREATE UNIQUE INDEX `deliveries_at_hand` ON `deliveries` (`courier_sub`) WHERE status in ('a_caminho', 'saiu');
CREATE UNIQUE INDEX `rides_code_unique` ON `rides` (`code`);
CREATE UNIQUE INDEX `rides_share_token_unique` ON `rides` (`share_token`);
CREATE INDEX `rides_client` ON `rides` (`client_sub`,`created_at`);
CREATE INDEX `rides_driver` ON `rides` (`driver_sub`,`status`,`ended_at`);
CREATE INDEX `rides_rated` ON `rides` (`driver_sub`,`client_sub`,`rated_at`,`rating`) WHERE rating is not null;
CREATE INDEX `rides_offered` ON `rides` (`offered_to`);
CREATE INDEX `rides_waiting` ON `rides` (`status`,`created_at`) WHERE status in ('agendada', 'procurando');
CREATE INDEX `rides_city` ON `rides` (`city`,`status`) WHERE status in ('aceita', 'chegou', 'em_viagem');
CREATE UNIQUE INDEX `rides_at_the_wheel` ON `rides` (`driver_sub`) WHERE status in ('aceita', 'chegou', 'em_viagem');
-- Until now, an order showed the picture that its listing has today.
UPDATE `orders` SET `image_r2_key` = (SELECT `image_r2_key` FROM `listings` WHERE `listings`.`id` = `market_id`);
