CREATE TABLE `__new_payments` (
	`id` text PRIMARY KEY NOT NULL,
	`payer_sub` text,
	`kind` text NOT NULL,
	`amount_cents` integer NOT NULL,
	`note` text NOT NULL,
	`details` text DEFAULT '{}' NOT NULL,
	`pix_code` text,
	`created_at` integer NOT NULL,
	`paid_at` integer,
	`voided` integer DEFAULT false NOT NULL,
	`refunded_at` integer,
	FOREIGN KEY (`payer_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE set null,
	CONSTRAINT "payments_amount" CHECK(amount_cents >= 0)
);
INSERT INTO `__new_payments` (`id`, `payer_sub`, `kind`, `amount_cents`, `note`, `details`, `pix_code`, `created_at`, `paid_at`) SELECT `id`, `payer_sub`, `kind`, `amount_cents`, `note`, `details`, `pix_code`, `created_at`, `paid_at` FROM `payments`;
DROP TABLE `payments`;
ALTER TABLE `__new_payments` RENAME TO `payments`;
CREATE INDEX `payments_payer` ON `payments` (`payer_sub`);
CREATE INDEX `payments_unpaid` ON `payments` (`created_at`) WHERE paid_at is null;
CREATE INDEX `payments_paid` ON `payments` (`paid_at`) WHERE paid_at is not null;
