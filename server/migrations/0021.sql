-- posts: adds professional
CREATE TABLE `__new_posts` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`author_sub` text NOT NULL,
	`source_name` text,
	`city` text DEFAULT 'todas' NOT NULL,
	`created_at` integer NOT NULL,
	`kind` text DEFAULT 'post' NOT NULL,
	`neighborhood` text DEFAULT '' NOT NULL,
	`body` text DEFAULT '' NOT NULL,
	`subject` text DEFAULT '' NOT NULL,
	`media_type` text,
	`recado_tema` text,
	`audio_duracao` integer,
	`sensitive` text DEFAULT '[]' NOT NULL,
	`repost_of` integer,
	`resolved_at` integer,
	`best_comment_id` integer,
	`listing_id` integer,
	`professional_id` integer,
	`professional` text,
	`event_id` integer,
	`trazi_store` text,
	`blg_creator` text,
	`announces` text GENERATED ALWAYS AS (case when listing_id then 'listing' when professional_id then 'professional' when event_id then 'event' when trazi_store is not null then 'store' when blg_creator is not null then 'creator' end) VIRTUAL,
	`views` integer DEFAULT 0 NOT NULL,
	`like_count` integer DEFAULT 0 NOT NULL,
	`comment_count` integer DEFAULT 0 NOT NULL,
	`talker_count` integer DEFAULT 0 NOT NULL,
	`is_recent` integer DEFAULT true NOT NULL,
	FOREIGN KEY (`author_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`best_comment_id`) REFERENCES `comments`(`id`) ON UPDATE no action ON DELETE set null,
	FOREIGN KEY (`listing_id`) REFERENCES `listings`(`id`) ON UPDATE no action ON DELETE set null,
	FOREIGN KEY (`professional_id`) REFERENCES `professionals`(`id`) ON UPDATE no action ON DELETE set null,
	FOREIGN KEY (`event_id`) REFERENCES `events`(`id`) ON UPDATE no action ON DELETE set null
);
INSERT INTO `__new_posts` (`id`, `author_sub`, `source_name`, `city`, `created_at`, `kind`, `neighborhood`, `body`, `subject`, `media_type`, `recado_tema`, `audio_duracao`, `sensitive`, `repost_of`, `resolved_at`, `best_comment_id`, `listing_id`, `professional_id`, `event_id`, `trazi_store`, `blg_creator`, `views`, `like_count`, `comment_count`, `talker_count`, `is_recent`) SELECT `id`, `author_sub`, `source_name`, `city`, `created_at`, `kind`, `neighborhood`, `body`, `subject`, `media_type`, `recado_tema`, `audio_duracao`, `sensitive`, `repost_of`, `resolved_at`, `best_comment_id`, `listing_id`, `professional_id`, `event_id`, `trazi_store`, `blg_creator`, `views`, `like_count`, `comment_count`, `talker_count`, `is_recent` FROM `posts`;
DELETE FROM sqlite_sequence WHERE name = '__new_posts';
INSERT INTO sqlite_sequence SELECT '__new_posts', seq FROM sqlite_sequence WHERE name = 'posts';
DROP TABLE `posts`;
ALTER TABLE `__new_posts` RENAME TO `posts`;
CREATE INDEX `posts_city` ON `posts` (`city`);
CREATE INDEX `posts_author` ON `posts` (`author_sub`);
CREATE INDEX `posts_shares` ON `posts` (`author_sub`) WHERE repost_of is not null;
CREATE INDEX `posts_original` ON `posts` (`repost_of`) WHERE repost_of is not null;
CREATE INDEX `posts_created` ON `posts` (`created_at`,`city`);
CREATE INDEX `posts_kind` ON `posts` (`kind`);
CREATE INDEX `posts_kind_city` ON `posts` (`kind`,`city`);
CREATE INDEX `posts_media` ON `posts` (`media_type`) WHERE media_type is not null;
CREATE INDEX `posts_media_city` ON `posts` (`media_type`,`city`) WHERE media_type is not null;
CREATE INDEX `posts_announces` ON `posts` (`announces`) WHERE announces is not null;
CREATE INDEX `posts_announces_city` ON `posts` (`announces`,`city`) WHERE announces is not null;
CREATE INDEX `posts_likes` ON `posts` (`like_count`);
CREATE INDEX `posts_recent` ON `posts` (`created_at`) WHERE is_recent;
CREATE INDEX `posts_recent_author` ON `posts` (`author_sub`,`created_at`) WHERE is_recent;
CREATE INDEX `posts_recent_likes` ON `posts` (`like_count`) WHERE is_recent;
CREATE INDEX `posts_recent_likes_city` ON `posts` (`city`,`like_count`) WHERE is_recent;
CREATE INDEX `posts_recent_talkers` ON `posts` (`talker_count`) WHERE is_recent;
CREATE INDEX `posts_recent_talkers_city` ON `posts` (`city`,`talker_count`) WHERE is_recent;
CREATE INDEX `posts_best_comment` ON `posts` (`best_comment_id`) WHERE best_comment_id is not null;
CREATE INDEX `posts_listing` ON `posts` (`listing_id`) WHERE listing_id is not null;
CREATE INDEX `posts_professional` ON `posts` (`professional_id`) WHERE professional_id is not null;
CREATE INDEX `posts_event` ON `posts` (`event_id`) WHERE event_id is not null;
-- The card of a professional has shown their ad as it is now.
UPDATE `posts` SET professional = (
  SELECT json_object('id', id, 'name', name, 'title', title, 'city', city,
    'services_tags', (SELECT coalesce(group_concat(value, ', '), '') FROM json_each("servicesTags")))
  FROM "professionals" WHERE id = professional_id)
WHERE professional_id IS NOT NULL;
