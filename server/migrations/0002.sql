CREATE TABLE `__new_room_visitors` (
	`id` text PRIMARY KEY NOT NULL,
	`holder_digest` text NOT NULL,
	`barred` integer DEFAULT false NOT NULL
);
INSERT INTO `__new_room_visitors` (`id`, `holder_digest`) SELECT `id`, `holder_digest` FROM `room_visitors`;
DROP TABLE `room_visitors`;
ALTER TABLE `__new_room_visitors` RENAME TO `room_visitors`;
CREATE INDEX `room_visitors_barred` ON `room_visitors` (`holder_digest`) WHERE barred;
