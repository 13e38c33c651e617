CREATE TABLE `presence_choices` (
	`account_sub` text PRIMARY KEY NOT NULL,
	`online` integer DEFAULT false NOT NULL,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
