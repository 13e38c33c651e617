-- courier_calls: adds never_came
CREATE TABLE `__new_courier_calls` (
	`delivery_id` integer NOT NULL,
	`courier_sub` text NOT NULL,
	`wave` integer NOT NULL,
	`called_at` integer NOT NULL,
	`never_came` integer DEFAULT false NOT NULL,
	PRIMARY KEY(`delivery_id`, `courier_sub`),
	FOREIGN KEY (`delivery_id`) REFERENCES `deliveries`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`courier_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
INSERT INTO `__new_courier_calls` (`delivery_id`, `courier_sub`, `wave`, `called_at`) SELECT `delivery_id`, `courier_sub`, `wave`, `called_at` FROM `courier_calls`;
DROP TABLE `courier_calls`;
ALTER TABLE `__new_courier_calls` RENAME TO `courier_calls`;
CREATE INDEX `courier_calls_courier` ON `courier_calls` (`courier_sub`);
