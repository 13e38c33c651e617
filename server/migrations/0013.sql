CREATE TABLE `departures` (
	`account_sub` text PRIMARY KEY NOT NULL,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
