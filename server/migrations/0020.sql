CREATE INDEX `notices_about` ON `notices` (`entity`,`entity_id`);
