DROP INDEX `group_messages_author`;
CREATE INDEX `group_messages_author` ON `group_messages` (`author_sub`,`group_id`,`created_at`);
CREATE INDEX `deliveries_store_open` ON `deliveries` (`store_id`,`created_at`) WHERE status not in ('confirmado', 'cancelado');
