CREATE TABLE `former_ticket_codes` (
	`code` text PRIMARY KEY NOT NULL,
	`ticket_id` integer NOT NULL,
	`created_at` integer NOT NULL,
	FOREIGN KEY (`ticket_id`) REFERENCES `tickets`(`id`) ON UPDATE no action ON DELETE cascade
);
CREATE INDEX `former_ticket_codes_ticket` ON `former_ticket_codes` (`ticket_id`);
