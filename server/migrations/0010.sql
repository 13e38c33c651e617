CREATE INDEX `notices_read` ON `notices` (`created_at`) WHERE read_at is not null;
CREATE INDEX `deliveries_record` ON `deliveries` (`courier_sub`,`status`,`rating`);
CREATE INDEX `deliveries_earned` ON `deliveries` (`courier_sub`,`delivered_at`);
