DROP INDEX `group_messages_created`;
CREATE INDEX `group_messages_created` ON `group_messages` (`created_at`,`group_id`,`author_sub`);
