CREATE TABLE `accounts` (
	`id` text PRIMARY KEY NOT NULL,
	`name` text NOT NULL,
	`username` text NOT NULL,
	`picture` text,
	`cover` text,
	`badge` text,
	`badge_until` integer,
	`earned_badge` text,
	`bio` text DEFAULT '' NOT NULL,
	`city` text NOT NULL,
	`state` text NOT NULL,
	`email` text DEFAULT '' NOT NULL,
	`phone` text DEFAULT '' NOT NULL,
	`email_key` text,
	`phone_key` text,
	`birthdate` text DEFAULT '' NOT NULL,
	`gender` text DEFAULT '' NOT NULL,
	`address` text DEFAULT '' NOT NULL,
	`address_extra` text,
	`password` text DEFAULT '' NOT NULL,
	`created_at` integer NOT NULL,
	`blocked` integer DEFAULT false NOT NULL,
	`blocked_reason` text DEFAULT '' NOT NULL,
	`blocked_at` integer,
	`archived_at` integer,
	`last_seen_at` integer,
	`demo` integer DEFAULT false NOT NULL,
	`allowMediaDownload` integer DEFAULT true NOT NULL,
	`official` integer DEFAULT false NOT NULL
);
--> statement-breakpoint
CREATE UNIQUE INDEX `accounts_username_unique` ON `accounts` (`username`);--> statement-breakpoint
CREATE UNIQUE INDEX `accounts_email_key_unique` ON `accounts` (`email_key`);--> statement-breakpoint
CREATE UNIQUE INDEX `accounts_phone_key_unique` ON `accounts` (`phone_key`);--> statement-breakpoint
CREATE INDEX `accounts_city` ON `accounts` (`city`,`created_at`);--> statement-breakpoint
CREATE INDEX `accounts_created` ON `accounts` (`created_at`);--> statement-breakpoint
CREATE INDEX `accounts_seen` ON `accounts` (`last_seen_at`);--> statement-breakpoint
CREATE INDEX `accounts_official` ON `accounts` (`official`);--> statement-breakpoint
CREATE INDEX `accounts_hidden` ON `accounts` (`id`) WHERE blocked or archived_at is not null;--> statement-breakpoint
CREATE INDEX `accounts_badge_until` ON `accounts` (`badge_until`) WHERE badge_until is not null;--> statement-breakpoint
CREATE INDEX `accounts_subscribers` ON `accounts` (`badge_until`) WHERE badge = 'azul';--> statement-breakpoint
CREATE TABLE `acquisitions` (
	`account_sub` text PRIMARY KEY NOT NULL,
	`invited_by` text NOT NULL,
	`created_at` integer NOT NULL,
	`path` text NOT NULL,
	`vid` text NOT NULL,
	`referrer` text NOT NULL,
	`source` text DEFAULT '' NOT NULL,
	`utm_source` text,
	`utm_medium` text,
	`utm_campaign` text,
	`device` text NOT NULL,
	`browser` text NOT NULL,
	`system` text NOT NULL,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE TABLE `blocks` (
	`blocker_sub` text NOT NULL,
	`blocked_sub` text NOT NULL,
	`created_at` integer NOT NULL,
	PRIMARY KEY(`blocker_sub`, `blocked_sub`),
	FOREIGN KEY (`blocker_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`blocked_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `blocks_blocked` ON `blocks` (`blocked_sub`,`blocker_sub`);--> statement-breakpoint
CREATE TABLE `browsers` (
	`vid` text PRIMARY KEY NOT NULL,
	`source` text NOT NULL,
	`last_at` integer NOT NULL
);
--> statement-breakpoint
CREATE INDEX `browsers_last` ON `browsers` (`last_at`,`source`);--> statement-breakpoint
CREATE TABLE `daily_uses` (
	`account_sub` text NOT NULL,
	`action` text NOT NULL,
	`day` text NOT NULL,
	`used` integer NOT NULL,
	PRIMARY KEY(`account_sub`, `action`),
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE TABLE `devices` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`secret_digest` text NOT NULL,
	`signed_in_at` integer NOT NULL
);
--> statement-breakpoint
CREATE UNIQUE INDEX `devices_secret_digest_unique` ON `devices` (`secret_digest`);--> statement-breakpoint
CREATE INDEX `devices_signed_in` ON `devices` (`signed_in_at`);--> statement-breakpoint
CREATE TABLE `follows` (
	`follower_sub` text NOT NULL,
	`followed_sub` text NOT NULL,
	`created_at` integer NOT NULL,
	PRIMARY KEY(`follower_sub`, `followed_sub`),
	FOREIGN KEY (`follower_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`followed_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	CONSTRAINT "follows_other" CHECK(follower_sub <> followed_sub)
);
--> statement-breakpoint
CREATE INDEX `follows_follower` ON `follows` (`follower_sub`);--> statement-breakpoint
CREATE INDEX `follows_followed` ON `follows` (`followed_sub`);--> statement-breakpoint
CREATE TABLE `mutes` (
	`muter_sub` text NOT NULL,
	`muted_sub` text NOT NULL,
	`created_at` integer NOT NULL,
	PRIMARY KEY(`muter_sub`, `muted_sub`),
	FOREIGN KEY (`muter_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`muted_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `mutes_muted` ON `mutes` (`muted_sub`);--> statement-breakpoint
CREATE TABLE `reset_links` (
	`token_digest` text PRIMARY KEY NOT NULL,
	`account_sub` text NOT NULL,
	`expires_at` integer NOT NULL,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `reset_links_account` ON `reset_links` (`account_sub`);--> statement-breakpoint
CREATE TABLE `sessions` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`device_id` integer NOT NULL,
	`account_sub` text NOT NULL,
	`current` integer DEFAULT false NOT NULL,
	`staff_until` integer,
	FOREIGN KEY (`device_id`) REFERENCES `devices`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE UNIQUE INDEX `sessions_device` ON `sessions` (`device_id`,`account_sub`);--> statement-breakpoint
CREATE INDEX `sessions_account` ON `sessions` (`account_sub`);--> statement-breakpoint
CREATE TABLE `staff_members` (
	`account_sub` text PRIMARY KEY NOT NULL,
	`role` text NOT NULL,
	`active` integer DEFAULT true NOT NULL,
	`created_at` integer NOT NULL,
	`created_by` text,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`created_by`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE set null
);
--> statement-breakpoint
CREATE INDEX `staff_members_creator` ON `staff_members` (`created_by`);--> statement-breakpoint
CREATE TABLE `used_staff_codes` (
	`period` integer PRIMARY KEY NOT NULL
);
--> statement-breakpoint
CREATE TABLE `visit_counts` (
	`kind` text NOT NULL,
	`day` integer NOT NULL,
	`name` text NOT NULL,
	`n` integer NOT NULL,
	PRIMARY KEY(`kind`, `day`, `name`)
);
--> statement-breakpoint
CREATE TABLE `visit_sessions` (
	`sid` text PRIMARY KEY NOT NULL,
	`last_at` integer NOT NULL
);
--> statement-breakpoint
CREATE INDEX `visit_sessions_last` ON `visit_sessions` (`last_at`);--> statement-breakpoint
CREATE TABLE `visits` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`account_sub` text,
	`sid` text NOT NULL,
	`created_at` integer NOT NULL,
	`path` text NOT NULL,
	`vid` text NOT NULL,
	`referrer` text NOT NULL,
	`source` text DEFAULT '' NOT NULL,
	`utm_source` text,
	`utm_medium` text,
	`utm_campaign` text,
	`device` text NOT NULL,
	`browser` text NOT NULL,
	`system` text NOT NULL,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE set null
);
--> statement-breakpoint
CREATE INDEX `visits_created` ON `visits` (`created_at`);--> statement-breakpoint
CREATE INDEX `visits_account` ON `visits` (`account_sub`,`created_at`);--> statement-breakpoint
CREATE TABLE `past_uses` (
	`account_sub` text NOT NULL,
	`tool` text NOT NULL,
	`created_at` integer NOT NULL,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `past_uses_account` ON `past_uses` (`account_sub`,`tool`,`created_at`);--> statement-breakpoint
CREATE TABLE `calls` (
	`id` text PRIMARY KEY NOT NULL,
	`conversation_id` integer NOT NULL,
	`caller_sub` text NOT NULL,
	`callee_sub` text NOT NULL,
	`state` text DEFAULT 'chamando' NOT NULL,
	`rung` integer DEFAULT false NOT NULL,
	`rings_until` integer NOT NULL,
	`caller_seen` integer DEFAULT false NOT NULL,
	`callee_seen` integer DEFAULT false NOT NULL,
	`created_at` integer NOT NULL,
	`answered_at` integer,
	`ended_at` integer,
	FOREIGN KEY (`conversation_id`) REFERENCES `conversations`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`caller_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`callee_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `calls_caller` ON `calls` (`caller_sub`,`ended_at`);--> statement-breakpoint
CREATE INDEX `calls_callee` ON `calls` (`callee_sub`,`ended_at`);--> statement-breakpoint
CREATE INDEX `calls_conversation` ON `calls` (`conversation_id`,`created_at`);--> statement-breakpoint
CREATE INDEX `calls_open` ON `calls` (`created_at`) WHERE ended_at is null;--> statement-breakpoint
CREATE TABLE `conversations` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`starter_sub` text NOT NULL,
	`addressee_sub` text NOT NULL,
	`created_at` integer NOT NULL,
	FOREIGN KEY (`starter_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`addressee_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `conversations_starter` ON `conversations` (`starter_sub`);--> statement-breakpoint
CREATE INDEX `conversations_addressee` ON `conversations` (`addressee_sub`);--> statement-breakpoint
CREATE TABLE `group_applicants` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`group_id` integer NOT NULL,
	`account_sub` text NOT NULL,
	`inviter_sub` text,
	FOREIGN KEY (`group_id`) REFERENCES `groups`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`inviter_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE UNIQUE INDEX `group_applicants_pair` ON `group_applicants` (`group_id`,`account_sub`);--> statement-breakpoint
CREATE INDEX `group_applicants_account` ON `group_applicants` (`account_sub`);--> statement-breakpoint
CREATE INDEX `group_applicants_inviter` ON `group_applicants` (`inviter_sub`);--> statement-breakpoint
CREATE TABLE `group_members` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`group_id` integer NOT NULL,
	`account_sub` text NOT NULL,
	`role` text DEFAULT 'membro' NOT NULL,
	`moderates_voice` integer DEFAULT false NOT NULL,
	FOREIGN KEY (`group_id`) REFERENCES `groups`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE UNIQUE INDEX `group_members_pair` ON `group_members` (`group_id`,`account_sub`);--> statement-breakpoint
CREATE UNIQUE INDEX `group_members_owner` ON `group_members` (`group_id`) WHERE role = 'dono';--> statement-breakpoint
CREATE INDEX `group_members_role` ON `group_members` (`group_id`,`role`);--> statement-breakpoint
CREATE INDEX `group_members_account` ON `group_members` (`account_sub`,`group_id`);--> statement-breakpoint
CREATE TABLE `group_messages` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`group_id` integer NOT NULL,
	`author_sub` text,
	`visitor_id` text,
	`nickname` text,
	`body` text NOT NULL,
	`reply_to` integer,
	`client_key` text,
	`created_at` integer NOT NULL,
	FOREIGN KEY (`group_id`) REFERENCES `groups`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`author_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`visitor_id`) REFERENCES `room_visitors`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`reply_to`) REFERENCES `group_messages`(`id`) ON UPDATE no action ON DELETE set null,
	CONSTRAINT "group_messages_one_author" CHECK((author_sub is null) <> (visitor_id is null))
);
--> statement-breakpoint
CREATE INDEX `group_messages_group` ON `group_messages` (`group_id`);--> statement-breakpoint
CREATE INDEX `group_messages_created` ON `group_messages` (`created_at`,`group_id`);--> statement-breakpoint
CREATE INDEX `group_messages_author` ON `group_messages` (`author_sub`);--> statement-breakpoint
CREATE INDEX `group_messages_visitor` ON `group_messages` (`visitor_id`) WHERE visitor_id is not null;--> statement-breakpoint
CREATE INDEX `group_messages_reply` ON `group_messages` (`reply_to`) WHERE reply_to is not null;--> statement-breakpoint
CREATE TABLE `group_reports` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`group_id` integer NOT NULL,
	`message_id` integer NOT NULL,
	`author_sub` text,
	`visitor_id` text,
	`reason` text NOT NULL,
	`created_at` integer NOT NULL,
	`resolved_at` integer,
	FOREIGN KEY (`group_id`) REFERENCES `groups`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`message_id`) REFERENCES `group_messages`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`author_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`visitor_id`) REFERENCES `room_visitors`(`id`) ON UPDATE no action ON DELETE cascade,
	CONSTRAINT "group_reports_one_author" CHECK((author_sub is null) <> (visitor_id is null))
);
--> statement-breakpoint
CREATE INDEX `group_reports_open` ON `group_reports` (`created_at`) WHERE resolved_at is null;--> statement-breakpoint
CREATE INDEX `group_reports_group` ON `group_reports` (`group_id`);--> statement-breakpoint
CREATE INDEX `group_reports_message` ON `group_reports` (`message_id`);--> statement-breakpoint
CREATE UNIQUE INDEX `group_reports_author` ON `group_reports` (`author_sub`,`message_id`);--> statement-breakpoint
CREATE UNIQUE INDEX `group_reports_visitor` ON `group_reports` (`visitor_id`,`message_id`);--> statement-breakpoint
CREATE TABLE `groups` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`tipo` text NOT NULL,
	`name` text NOT NULL,
	`about` text NOT NULL,
	`city` text NOT NULL,
	`tema` text NOT NULL,
	`kind` text NOT NULL,
	`voice` integer DEFAULT false NOT NULL,
	`voice_limit` integer DEFAULT 2 NOT NULL,
	`voice_version` integer DEFAULT 0 NOT NULL,
	`member_count` integer DEFAULT 0 NOT NULL,
	`active_at` integer NOT NULL,
	`week_messages` integer DEFAULT 0 NOT NULL,
	`created_at` integer NOT NULL
);
--> statement-breakpoint
CREATE INDEX `groups_active` ON `groups` (`active_at`);--> statement-breakpoint
CREATE INDEX `groups_city_active` ON `groups` (`city`,`active_at`);--> statement-breakpoint
CREATE INDEX `groups_tema_active` ON `groups` (`tema`,`active_at`);--> statement-breakpoint
CREATE INDEX `groups_busy` ON `groups` (`week_messages`);--> statement-breakpoint
CREATE INDEX `groups_city_busy` ON `groups` (`city`,`week_messages`);--> statement-breakpoint
CREATE TABLE `meetup_answers` (
	`meetup_id` integer NOT NULL,
	`account_sub` text NOT NULL,
	`answer` text NOT NULL,
	PRIMARY KEY(`meetup_id`, `account_sub`),
	FOREIGN KEY (`meetup_id`) REFERENCES `meetups`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `meetup_answers_account` ON `meetup_answers` (`account_sub`);--> statement-breakpoint
CREATE TABLE `meetups` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`group_id` integer NOT NULL,
	`creator_sub` text NOT NULL,
	`title` text NOT NULL,
	`place` text NOT NULL,
	`starts_at` integer NOT NULL,
	FOREIGN KEY (`group_id`) REFERENCES `groups`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`creator_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `meetups_group` ON `meetups` (`group_id`,`starts_at`);--> statement-breakpoint
CREATE INDEX `meetups_creator` ON `meetups` (`creator_sub`);--> statement-breakpoint
CREATE TABLE `message_preferences` (
	`account_sub` text PRIMARY KEY NOT NULL,
	`contact_filter` text NOT NULL,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE TABLE `messages` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`conversation_id` integer NOT NULL,
	`sender_sub` text NOT NULL,
	`kind` text DEFAULT 'text' NOT NULL,
	`body` text DEFAULT '' NOT NULL,
	`reply_to` integer,
	`media_key` text,
	`media_name` text DEFAULT '' NOT NULL,
	`media_size` integer DEFAULT 0 NOT NULL,
	`duration_ms` integer DEFAULT 0 NOT NULL,
	`opened_at` integer,
	`client_key` text,
	`created_at` integer NOT NULL,
	FOREIGN KEY (`conversation_id`) REFERENCES `conversations`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`sender_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`reply_to`) REFERENCES `messages`(`id`) ON UPDATE no action ON DELETE set null,
	FOREIGN KEY (`media_key`) REFERENCES `media`(`key`) ON UPDATE no action ON DELETE set null
);
--> statement-breakpoint
CREATE INDEX `messages_conversation` ON `messages` (`conversation_id`);--> statement-breakpoint
CREATE INDEX `messages_sender` ON `messages` (`sender_sub`,`conversation_id`);--> statement-breakpoint
CREATE INDEX `messages_reply` ON `messages` (`reply_to`) WHERE reply_to is not null;--> statement-breakpoint
CREATE INDEX `messages_unopened` ON `messages` (`conversation_id`,`sender_sub`) WHERE media_key is not null;--> statement-breakpoint
CREATE UNIQUE INDEX `messages_media` ON `messages` (`media_key`) WHERE media_key is not null;--> statement-breakpoint
CREATE UNIQUE INDEX `messages_client_key` ON `messages` (`client_key`,`conversation_id`,`sender_sub`) WHERE client_key is not null;--> statement-breakpoint
CREATE TABLE `conversation_participants` (
	`conversation_id` integer NOT NULL,
	`account_sub` text NOT NULL,
	`peer_sub` text NOT NULL,
	`last_read_id` integer DEFAULT 0 NOT NULL,
	`read_at` integer,
	`unread` integer DEFAULT 0 NOT NULL,
	PRIMARY KEY(`conversation_id`, `account_sub`),
	FOREIGN KEY (`conversation_id`) REFERENCES `conversations`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`peer_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	CONSTRAINT "conversation_participants_other" CHECK(account_sub <> peer_sub)
);
--> statement-breakpoint
CREATE UNIQUE INDEX `conversation_participants_pair` ON `conversation_participants` (`account_sub`,`peer_sub`);--> statement-breakpoint
CREATE INDEX `conversation_participants_peer` ON `conversation_participants` (`peer_sub`);--> statement-breakpoint
CREATE INDEX `conversation_participants_unread` ON `conversation_participants` (`account_sub`,`unread`);--> statement-breakpoint
CREATE TABLE `room_visitors` (
	`id` text PRIMARY KEY NOT NULL,
	`holder_digest` text NOT NULL
);
--> statement-breakpoint
CREATE TABLE `voice_stays` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`group_id` integer NOT NULL,
	`account_sub` text NOT NULL,
	`entered_at` integer NOT NULL,
	`speaks` integer DEFAULT false NOT NULL,
	`asked_at` integer,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`group_id`,`account_sub`) REFERENCES `group_members`(`group_id`,`account_sub`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE UNIQUE INDEX `voice_stays_pair` ON `voice_stays` (`group_id`,`account_sub`);--> statement-breakpoint
CREATE INDEX `voice_stays_account` ON `voice_stays` (`account_sub`);--> statement-breakpoint
CREATE TABLE `filled_demos` (
	`feature` text PRIMARY KEY NOT NULL
);
--> statement-breakpoint
CREATE TABLE `idempotent_replies` (
	`id` text PRIMARY KEY NOT NULL,
	`account_sub` text,
	`signed_in` integer DEFAULT false NOT NULL,
	`body` text NOT NULL,
	`created_at` integer NOT NULL,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `idempotent_replies_account` ON `idempotent_replies` (`account_sub`);--> statement-breakpoint
CREATE INDEX `idempotent_replies_created` ON `idempotent_replies` (`created_at`);--> statement-breakpoint
CREATE TABLE `studio_cameras` (
	`room_code` text NOT NULL,
	`account_sub` text NOT NULL,
	`entered_at` integer NOT NULL,
	PRIMARY KEY(`room_code`, `account_sub`),
	FOREIGN KEY (`room_code`) REFERENCES `studio_rooms`(`code`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `studio_cameras_account` ON `studio_cameras` (`account_sub`);--> statement-breakpoint
CREATE TABLE `studio_rooms` (
	`code` text PRIMARY KEY NOT NULL,
	`director_sub` text NOT NULL,
	`title` text NOT NULL,
	`format` text NOT NULL,
	`on_air_sub` text,
	`recording` integer DEFAULT false NOT NULL,
	`created_at` integer NOT NULL,
	`ended_at` integer,
	FOREIGN KEY (`director_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`on_air_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE set null
);
--> statement-breakpoint
CREATE INDEX `studio_rooms_director` ON `studio_rooms` (`director_sub`);--> statement-breakpoint
CREATE INDEX `studio_rooms_on_air` ON `studio_rooms` (`on_air_sub`);--> statement-breakpoint
CREATE TABLE `blocked_texts` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`author_sub` text NOT NULL,
	`kind` text NOT NULL,
	`post_id` integer,
	`term` text NOT NULL,
	`body` text NOT NULL,
	`created_at` integer NOT NULL,
	FOREIGN KEY (`author_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `blocked_texts_created` ON `blocked_texts` (`created_at`,`kind`,`term`,`author_sub`);--> statement-breakpoint
CREATE INDEX `blocked_texts_author` ON `blocked_texts` (`author_sub`);--> statement-breakpoint
CREATE TABLE `accepted_invites` (
	`newcomer_sub` text PRIMARY KEY NOT NULL,
	`invite_id` integer NOT NULL,
	FOREIGN KEY (`newcomer_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`invite_id`) REFERENCES `invites`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `accepted_invites_invite` ON `accepted_invites` (`invite_id`);--> statement-breakpoint
CREATE TABLE `ads` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`title` text NOT NULL,
	`body` text NOT NULL,
	`link` text NOT NULL,
	`city` text NOT NULL,
	`amount_cents` integer NOT NULL,
	`starts_at` integer NOT NULL,
	`ends_at` integer NOT NULL,
	`active` integer DEFAULT true NOT NULL
);
--> statement-breakpoint
CREATE INDEX `ads_city` ON `ads` (`city`,`ends_at`);--> statement-breakpoint
CREATE TABLE `brands` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`name` text NOT NULL,
	`slot` text NOT NULL,
	`link` text NOT NULL,
	`logo_key` text,
	`views` integer DEFAULT 0 NOT NULL,
	`clicks` integer DEFAULT 0 NOT NULL,
	`starts_at` integer NOT NULL,
	`ends_at` integer NOT NULL,
	`active` integer DEFAULT true NOT NULL,
	FOREIGN KEY (`logo_key`) REFERENCES `media`(`key`) ON UPDATE no action ON DELETE set null
);
--> statement-breakpoint
CREATE INDEX `brands_ends` ON `brands` (`ends_at`);--> statement-breakpoint
CREATE INDEX `brands_logo` ON `brands` (`logo_key`);--> statement-breakpoint
CREATE TABLE `comment_likes` (
	`comment_id` integer NOT NULL,
	`account_sub` text NOT NULL,
	PRIMARY KEY(`comment_id`, `account_sub`),
	FOREIGN KEY (`comment_id`) REFERENCES `comments`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `comment_likes_account` ON `comment_likes` (`account_sub`);--> statement-breakpoint
CREATE TABLE `comments` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`post_id` integer NOT NULL,
	`parent_id` integer,
	`author_sub` text NOT NULL,
	`created_at` integer NOT NULL,
	`body` text DEFAULT '' NOT NULL,
	`sticker_key` text,
	`like_count` integer DEFAULT 0 NOT NULL,
	`views` integer DEFAULT 0 NOT NULL,
	`shares` integer DEFAULT 0 NOT NULL,
	FOREIGN KEY (`post_id`) REFERENCES `posts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`parent_id`) REFERENCES `comments`(`id`) ON UPDATE no action ON DELETE set null,
	FOREIGN KEY (`author_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `comments_post` ON `comments` (`post_id`);--> statement-breakpoint
CREATE INDEX `comments_parent` ON `comments` (`parent_id`) WHERE parent_id is not null;--> statement-breakpoint
CREATE INDEX `comments_author` ON `comments` (`author_sub`,`created_at`);--> statement-breakpoint
CREATE INDEX `comments_sticker` ON `comments` (`sticker_key`) WHERE sticker_key is not null;--> statement-breakpoint
CREATE TABLE `deleted_posts` (
	`id` integer PRIMARY KEY NOT NULL,
	`author_sub` text NOT NULL,
	`post` text NOT NULL,
	`deleted_by` text,
	`reason` text NOT NULL,
	`deleted_at` integer NOT NULL,
	FOREIGN KEY (`author_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`deleted_by`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE set null
);
--> statement-breakpoint
CREATE INDEX `deleted_posts_author` ON `deleted_posts` (`author_sub`);--> statement-breakpoint
CREATE INDEX `deleted_posts_by` ON `deleted_posts` (`deleted_by`);--> statement-breakpoint
CREATE TABLE `invites` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`code` text NOT NULL,
	`inviter_sub` text NOT NULL,
	`accepted_count` integer DEFAULT 0 NOT NULL,
	FOREIGN KEY (`inviter_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE UNIQUE INDEX `invites_code_unique` ON `invites` (`code`);--> statement-breakpoint
CREATE UNIQUE INDEX `invites_inviter_sub_unique` ON `invites` (`inviter_sub`);--> statement-breakpoint
CREATE INDEX `invites_accepted` ON `invites` (`accepted_count`);--> statement-breakpoint
CREATE TABLE `pinned_posts` (
	`account_sub` text PRIMARY KEY NOT NULL,
	`post_id` integer NOT NULL,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`post_id`) REFERENCES `posts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE UNIQUE INDEX `pinned_posts_post_id_unique` ON `pinned_posts` (`post_id`);--> statement-breakpoint
CREATE TABLE `poll_options` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`poll_id` integer NOT NULL,
	`text` text NOT NULL,
	`vote_count` integer DEFAULT 0 NOT NULL,
	FOREIGN KEY (`poll_id`) REFERENCES `polls`(`post_id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `poll_options_poll` ON `poll_options` (`poll_id`);--> statement-breakpoint
CREATE TABLE `poll_votes` (
	`poll_id` integer NOT NULL,
	`account_sub` text NOT NULL,
	`option_id` integer NOT NULL,
	PRIMARY KEY(`poll_id`, `account_sub`),
	FOREIGN KEY (`poll_id`) REFERENCES `polls`(`post_id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`option_id`) REFERENCES `poll_options`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `poll_votes_account` ON `poll_votes` (`account_sub`);--> statement-breakpoint
CREATE INDEX `poll_votes_option` ON `poll_votes` (`option_id`);--> statement-breakpoint
CREATE TABLE `polls` (
	`post_id` integer PRIMARY KEY NOT NULL,
	`question` text NOT NULL,
	FOREIGN KEY (`post_id`) REFERENCES `posts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE TABLE `post_files` (
	`post_id` integer NOT NULL,
	`position` integer NOT NULL,
	`media_key` text NOT NULL,
	PRIMARY KEY(`post_id`, `position`),
	FOREIGN KEY (`post_id`) REFERENCES `posts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`media_key`) REFERENCES `media`(`key`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `post_files_media` ON `post_files` (`media_key`);--> statement-breakpoint
CREATE TABLE `post_likes` (
	`post_id` integer NOT NULL,
	`account_sub` text NOT NULL,
	`created_at` integer NOT NULL,
	PRIMARY KEY(`post_id`, `account_sub`),
	FOREIGN KEY (`post_id`) REFERENCES `posts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `post_likes_account` ON `post_likes` (`account_sub`);--> statement-breakpoint
CREATE TABLE `post_reports` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`post_id` integer NOT NULL,
	`reporter_sub` text NOT NULL,
	`reason` text NOT NULL,
	`created_at` integer NOT NULL,
	`resolved_at` integer,
	FOREIGN KEY (`post_id`) REFERENCES `posts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`reporter_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE UNIQUE INDEX `post_reports_open` ON `post_reports` (`reporter_sub`,`post_id`) WHERE resolved_at is null;--> statement-breakpoint
CREATE INDEX `post_reports_pending` ON `post_reports` (`created_at`) WHERE resolved_at is null;--> statement-breakpoint
CREATE INDEX `post_reports_post` ON `post_reports` (`post_id`);--> statement-breakpoint
CREATE INDEX `post_reports_reporter` ON `post_reports` (`reporter_sub`);--> statement-breakpoint
CREATE TABLE `post_views` (
	`post_id` integer NOT NULL,
	`account_sub` text,
	`browser` text,
	FOREIGN KEY (`post_id`) REFERENCES `posts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	CONSTRAINT "post_views_reader" CHECK((account_sub is null) <> (browser is null))
);
--> statement-breakpoint
CREATE UNIQUE INDEX `post_views_account` ON `post_views` (`account_sub`,`post_id`);--> statement-breakpoint
CREATE UNIQUE INDEX `post_views_browser` ON `post_views` (`post_id`,`browser`);--> statement-breakpoint
CREATE TABLE `posts` (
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
	`event_id` integer,
	`trazi_store` text,
	`blg_creator` text,
	`announces` text GENERATED ALWAYS AS (case when listing_id then 'listing' when professional_id then 'professional' when event_id then 'event' when trazi_store is not null then 'store' when blg_creator is not null then 'creator' end) VIRTUAL,
	`views` integer DEFAULT 0 NOT NULL,
	`like_count` integer DEFAULT 0 NOT NULL,
	`comment_count` integer DEFAULT 0 NOT NULL,
	`is_recent` integer DEFAULT true NOT NULL,
	FOREIGN KEY (`author_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`best_comment_id`) REFERENCES `comments`(`id`) ON UPDATE no action ON DELETE set null,
	FOREIGN KEY (`listing_id`) REFERENCES `listings`(`id`) ON UPDATE no action ON DELETE set null,
	FOREIGN KEY (`professional_id`) REFERENCES `professionals`(`id`) ON UPDATE no action ON DELETE set null,
	FOREIGN KEY (`event_id`) REFERENCES `events`(`id`) ON UPDATE no action ON DELETE set null
);
--> statement-breakpoint
CREATE INDEX `posts_city` ON `posts` (`city`);--> statement-breakpoint
CREATE INDEX `posts_author` ON `posts` (`author_sub`);--> statement-breakpoint
CREATE INDEX `posts_shares` ON `posts` (`author_sub`) WHERE repost_of is not null;--> statement-breakpoint
CREATE INDEX `posts_created` ON `posts` (`created_at`,`city`);--> statement-breakpoint
CREATE INDEX `posts_kind` ON `posts` (`kind`);--> statement-breakpoint
CREATE INDEX `posts_kind_city` ON `posts` (`kind`,`city`);--> statement-breakpoint
CREATE INDEX `posts_media` ON `posts` (`media_type`) WHERE media_type is not null;--> statement-breakpoint
CREATE INDEX `posts_media_city` ON `posts` (`media_type`,`city`) WHERE media_type is not null;--> statement-breakpoint
CREATE INDEX `posts_announces` ON `posts` (`announces`) WHERE announces is not null;--> statement-breakpoint
CREATE INDEX `posts_announces_city` ON `posts` (`announces`,`city`) WHERE announces is not null;--> statement-breakpoint
CREATE INDEX `posts_likes` ON `posts` (`like_count`);--> statement-breakpoint
CREATE INDEX `posts_recent` ON `posts` (`created_at`) WHERE is_recent;--> statement-breakpoint
CREATE INDEX `posts_recent_author` ON `posts` (`author_sub`,`created_at`) WHERE is_recent;--> statement-breakpoint
CREATE INDEX `posts_recent_likes` ON `posts` (`like_count`) WHERE is_recent;--> statement-breakpoint
CREATE INDEX `posts_recent_likes_city` ON `posts` (`city`,`like_count`) WHERE is_recent;--> statement-breakpoint
CREATE INDEX `posts_recent_comments` ON `posts` (`comment_count`) WHERE is_recent;--> statement-breakpoint
CREATE INDEX `posts_recent_comments_city` ON `posts` (`city`,`comment_count`) WHERE is_recent;--> statement-breakpoint
CREATE INDEX `posts_best_comment` ON `posts` (`best_comment_id`) WHERE best_comment_id is not null;--> statement-breakpoint
CREATE INDEX `posts_listing` ON `posts` (`listing_id`) WHERE listing_id is not null;--> statement-breakpoint
CREATE INDEX `posts_professional` ON `posts` (`professional_id`) WHERE professional_id is not null;--> statement-breakpoint
CREATE INDEX `posts_event` ON `posts` (`event_id`) WHERE event_id is not null;--> statement-breakpoint
CREATE TABLE `promotions` (
	`id` text PRIMARY KEY NOT NULL,
	`titulo` text NOT NULL,
	`texto` text NOT NULL,
	`href` text NOT NULL,
	`cta` text NOT NULL,
	`icone` text NOT NULL,
	`kicker` text NOT NULL
);
--> statement-breakpoint
CREATE TABLE `saved_posts` (
	`account_sub` text NOT NULL,
	`post_id` integer NOT NULL,
	`created_at` integer NOT NULL,
	PRIMARY KEY(`account_sub`, `post_id`),
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`post_id`) REFERENCES `posts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `saved_posts_account` ON `saved_posts` (`account_sub`);--> statement-breakpoint
CREATE INDEX `saved_posts_post` ON `saved_posts` (`post_id`);--> statement-breakpoint
CREATE TABLE `showings` (
	`day` integer NOT NULL,
	`digest` text NOT NULL,
	`count` integer NOT NULL,
	PRIMARY KEY(`day`, `digest`)
);
--> statement-breakpoint
CREATE TABLE `tips` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`nome` text NOT NULL,
	`oque` text NOT NULL,
	`como` text NOT NULL,
	`rota` text NOT NULL,
	`cta` text NOT NULL,
	`ico` text NOT NULL,
	`prioridade` integer NOT NULL,
	`starts_at` integer NOT NULL,
	`ends_at` integer NOT NULL,
	`active` integer DEFAULT true NOT NULL
);
--> statement-breakpoint
CREATE INDEX `tips_ends` ON `tips` (`ends_at`);--> statement-breakpoint
CREATE TABLE `weekly_activity` (
	`account_sub` text PRIMARY KEY NOT NULL,
	`city` text NOT NULL,
	`posts` integer NOT NULL,
	`comments` integer NOT NULL,
	`total` integer NOT NULL,
	`recount_at` integer NOT NULL,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `weekly_activity_total` ON `weekly_activity` (`total`);--> statement-breakpoint
CREATE INDEX `weekly_activity_city` ON `weekly_activity` (`city`,`total`);--> statement-breakpoint
CREATE INDEX `weekly_activity_recount` ON `weekly_activity` (`recount_at`);--> statement-breakpoint
CREATE TABLE `debate_messages` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`debate_id` integer NOT NULL,
	`author_sub` text NOT NULL,
	`kind` text NOT NULL,
	`text` text NOT NULL,
	`created_at` integer NOT NULL,
	FOREIGN KEY (`debate_id`) REFERENCES `debates`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`author_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `debate_messages_debate` ON `debate_messages` (`debate_id`,`kind`);--> statement-breakpoint
CREATE INDEX `debate_messages_author` ON `debate_messages` (`author_sub`);--> statement-breakpoint
CREATE TABLE `debate_participants` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`debate_id` integer NOT NULL,
	`account_sub` text NOT NULL,
	`side` text,
	`asked_at` integer,
	FOREIGN KEY (`debate_id`) REFERENCES `debates`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE UNIQUE INDEX `debate_participants_pair` ON `debate_participants` (`debate_id`,`account_sub`);--> statement-breakpoint
CREATE UNIQUE INDEX `debate_participants_side` ON `debate_participants` (`debate_id`,`side`);--> statement-breakpoint
CREATE INDEX `debate_participants_queue` ON `debate_participants` (`debate_id`,`asked_at`) WHERE asked_at is not null;--> statement-breakpoint
CREATE INDEX `debate_participants_account` ON `debate_participants` (`account_sub`);--> statement-breakpoint
CREATE TABLE `debate_reports` (
	`debate_id` integer NOT NULL,
	`reporter_sub` text NOT NULL,
	`reason` text NOT NULL,
	`created_at` integer NOT NULL,
	`resolved_at` integer,
	PRIMARY KEY(`debate_id`, `reporter_sub`),
	FOREIGN KEY (`debate_id`) REFERENCES `debates`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`reporter_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `debate_reports_account` ON `debate_reports` (`reporter_sub`);--> statement-breakpoint
CREATE TABLE `debate_votes` (
	`debate_id` integer NOT NULL,
	`account_sub` text NOT NULL,
	`side` text NOT NULL,
	`for_a` integer GENERATED ALWAYS AS (case side when 'A' then debate_id end) VIRTUAL,
	`for_b` integer GENERATED ALWAYS AS (case side when 'B' then debate_id end) VIRTUAL,
	PRIMARY KEY(`debate_id`, `account_sub`),
	FOREIGN KEY (`debate_id`) REFERENCES `debates`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `debate_votes_account` ON `debate_votes` (`account_sub`);--> statement-breakpoint
CREATE TABLE `debates` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`code` text NOT NULL,
	`creator_sub` text NOT NULL,
	`title` text NOT NULL,
	`description` text,
	`category` text,
	`side_a` text NOT NULL,
	`side_b` text NOT NULL,
	`format` text DEFAULT 'split' NOT NULL,
	`status` text DEFAULT 'live' NOT NULL,
	`created_at` integer NOT NULL,
	`speaker_sub` text,
	`turn_started_at` integer DEFAULT 0 NOT NULL,
	`turn_duration` integer DEFAULT 0 NOT NULL,
	`turn_type` text DEFAULT 'speech' NOT NULL,
	`side_a_count` integer DEFAULT 0 NOT NULL,
	`side_b_count` integer DEFAULT 0 NOT NULL,
	`participant_count` integer DEFAULT 0 NOT NULL,
	FOREIGN KEY (`creator_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`speaker_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE set null
);
--> statement-breakpoint
CREATE UNIQUE INDEX `debates_code_unique` ON `debates` (`code`);--> statement-breakpoint
CREATE INDEX `debates_status` ON `debates` (`status`);--> statement-breakpoint
CREATE INDEX `debates_creator` ON `debates` (`creator_sub`);--> statement-breakpoint
CREATE INDEX `debates_speaker` ON `debates` (`speaker_sub`) WHERE speaker_sub is not null;--> statement-breakpoint
CREATE TABLE `clips` (
	`post_id` integer PRIMARY KEY NOT NULL,
	`title` text DEFAULT '' NOT NULL,
	`product_id` integer,
	FOREIGN KEY (`post_id`) REFERENCES `posts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`product_id`) REFERENCES `listings`(`id`) ON UPDATE no action ON DELETE set null
);
--> statement-breakpoint
CREATE INDEX `clips_product` ON `clips` (`product_id`);--> statement-breakpoint
CREATE TABLE `proposals` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`request_id` integer NOT NULL,
	`pro_sub` text NOT NULL,
	`price_cents` integer DEFAULT 0 NOT NULL,
	`days` integer DEFAULT 0 NOT NULL,
	`message` text NOT NULL,
	`status` text DEFAULT 'pendente' NOT NULL,
	`conversation_id` integer,
	`created_at` integer NOT NULL,
	FOREIGN KEY (`request_id`) REFERENCES `service_requests`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`pro_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`conversation_id`) REFERENCES `conversations`(`id`) ON UPDATE no action ON DELETE set null
);
--> statement-breakpoint
CREATE UNIQUE INDEX `proposals_request` ON `proposals` (`request_id`,`pro_sub`);--> statement-breakpoint
CREATE INDEX `proposals_pro` ON `proposals` (`pro_sub`);--> statement-breakpoint
CREATE INDEX `proposals_conversation` ON `proposals` (`conversation_id`);--> statement-breakpoint
CREATE TABLE `service_requests` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`author_sub` text NOT NULL,
	`category` text NOT NULL,
	`description` text NOT NULL,
	`city` text NOT NULL,
	`cityName` text NOT NULL,
	`neighborhood` text DEFAULT '' NOT NULL,
	`urgency` text NOT NULL,
	`status` text DEFAULT 'aberto' NOT NULL,
	`proposal_count` integer DEFAULT 0 NOT NULL,
	`created_at` integer NOT NULL,
	FOREIGN KEY (`author_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `service_requests_author` ON `service_requests` (`author_sub`);--> statement-breakpoint
CREATE INDEX `service_requests_open` ON `service_requests` (`status`);--> statement-breakpoint
CREATE INDEX `service_requests_open_city` ON `service_requests` (`city`,`category`) WHERE status = 'aberto';--> statement-breakpoint
CREATE TABLE `event_checkins` (
	`event_id` integer NOT NULL,
	`account_sub` text NOT NULL,
	`created_at` integer NOT NULL,
	PRIMARY KEY(`event_id`, `account_sub`),
	FOREIGN KEY (`event_id`) REFERENCES `events`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `event_checkins_account` ON `event_checkins` (`account_sub`);--> statement-breakpoint
CREATE TABLE `event_interests` (
	`event_id` integer NOT NULL,
	`account_sub` text NOT NULL,
	PRIMARY KEY(`event_id`, `account_sub`),
	FOREIGN KEY (`event_id`) REFERENCES `events`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `event_interests_account` ON `event_interests` (`account_sub`);--> statement-breakpoint
CREATE TABLE `events` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`author_sub` text,
	`title` text NOT NULL,
	`kind` text NOT NULL,
	`starts_at` integer NOT NULL,
	`place` text NOT NULL,
	`city` text NOT NULL,
	`lat` real,
	`lng` real,
	`description` text DEFAULT '' NOT NULL,
	`interested` integer DEFAULT 0 NOT NULL,
	`checkins` integer DEFAULT 0 NOT NULL,
	`cancelled` integer DEFAULT false NOT NULL,
	`checkin_token` text NOT NULL,
	`checkin_closed_at` integer,
	`door_key` text NOT NULL,
	`ticket_enabled` integer DEFAULT false NOT NULL,
	`ticket_price` text DEFAULT '' NOT NULL,
	`ticket_qty` integer DEFAULT 0 NOT NULL,
	`ticket_custom` text DEFAULT '' NOT NULL,
	`ticket_color` text DEFAULT '' NOT NULL,
	`ticket_sponsor` text DEFAULT '' NOT NULL,
	`valid_from` integer DEFAULT 0 NOT NULL,
	`valid_until` integer DEFAULT 0 NOT NULL,
	`ticket_rotating` integer DEFAULT false NOT NULL,
	`ticket_photo` integer DEFAULT false NOT NULL,
	FOREIGN KEY (`author_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE set null
);
--> statement-breakpoint
CREATE UNIQUE INDEX `events_checkin_token_unique` ON `events` (`checkin_token`);--> statement-breakpoint
CREATE UNIQUE INDEX `events_door_key_unique` ON `events` (`door_key`);--> statement-breakpoint
CREATE INDEX `events_starts` ON `events` (`starts_at`);--> statement-breakpoint
CREATE INDEX `events_city` ON `events` (`city`,`starts_at`);--> statement-breakpoint
CREATE INDEX `events_author` ON `events` (`author_sub`);--> statement-breakpoint
CREATE TABLE `professionals` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`sub` text NOT NULL,
	`name` text NOT NULL,
	`title` text NOT NULL,
	`category` text NOT NULL,
	`isCompany` integer DEFAULT false NOT NULL,
	`phoneWhatsapp` text DEFAULT '' NOT NULL,
	`neighborhood` text DEFAULT '' NOT NULL,
	`city` text NOT NULL,
	`cityName` text DEFAULT '' NOT NULL,
	`stateUf` text DEFAULT '' NOT NULL,
	`servicesTags` text NOT NULL,
	`bio` text DEFAULT '' NOT NULL,
	`priceInfo` text DEFAULT '' NOT NULL,
	`lat` real,
	`lng` real,
	`keywords` text DEFAULT '' NOT NULL,
	`views` integer DEFAULT 0 NOT NULL,
	`rating_average` real DEFAULT 0 NOT NULL,
	`review_count` integer DEFAULT 0 NOT NULL,
	`created_at` integer,
	FOREIGN KEY (`sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE UNIQUE INDEX `professionals_account` ON `professionals` (`sub`);--> statement-breakpoint
CREATE INDEX `professionals_city` ON `professionals` (`city`);--> statement-breakpoint
CREATE INDEX `professionals_rated` ON `professionals` (`rating_average`,`review_count`);--> statement-breakpoint
CREATE INDEX `professionals_rated_city` ON `professionals` (`city`,`rating_average`,`review_count`);--> statement-breakpoint
CREATE INDEX `professionals_reviewed` ON `professionals` (`review_count`,`rating_average`);--> statement-breakpoint
CREATE INDEX `professionals_reviewed_city` ON `professionals` (`city`,`review_count`,`rating_average`);--> statement-breakpoint
CREATE TABLE `door_reads` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`event_id` integer NOT NULL,
	`scan_id` text NOT NULL,
	`ticket_id` integer,
	`code` text NOT NULL,
	`result` text NOT NULL,
	`seat` integer DEFAULT 0 NOT NULL,
	`operator` text DEFAULT '' NOT NULL,
	`read_at` integer NOT NULL,
	`created_at` integer NOT NULL,
	`photo_key` text,
	FOREIGN KEY (`event_id`) REFERENCES `events`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`ticket_id`) REFERENCES `tickets`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE UNIQUE INDEX `door_reads_scan` ON `door_reads` (`event_id`,`scan_id`);--> statement-breakpoint
CREATE INDEX `door_reads_event` ON `door_reads` (`event_id`);--> statement-breakpoint
CREATE INDEX `door_reads_ticket` ON `door_reads` (`ticket_id`);--> statement-breakpoint
CREATE TABLE `door_staff` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`event_id` integer NOT NULL,
	`name` text NOT NULL,
	`token` text NOT NULL,
	FOREIGN KEY (`event_id`) REFERENCES `events`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE UNIQUE INDEX `door_staff_token_unique` ON `door_staff` (`token`);--> statement-breakpoint
CREATE INDEX `door_staff_event` ON `door_staff` (`event_id`);--> statement-breakpoint
CREATE TABLE `ticket_tiers` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`event_id` integer NOT NULL,
	`name` text NOT NULL,
	`price` text DEFAULT '' NOT NULL,
	`qty` integer DEFAULT 0 NOT NULL,
	FOREIGN KEY (`event_id`) REFERENCES `events`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `ticket_tiers_event` ON `ticket_tiers` (`event_id`);--> statement-breakpoint
CREATE TABLE `tickets` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`event_id` integer NOT NULL,
	`code` text NOT NULL,
	`secret` text NOT NULL,
	`status` text DEFAULT 'issued' NOT NULL,
	`seats` integer DEFAULT 1 NOT NULL,
	`used_count` integer DEFAULT 0 NOT NULL,
	`buyer_name` text DEFAULT '' NOT NULL,
	`buyer_phone` text DEFAULT '' NOT NULL,
	`note` text DEFAULT '' NOT NULL,
	`tier_id` integer,
	`tier` text DEFAULT '' NOT NULL,
	`price` text DEFAULT '' NOT NULL,
	`holder_sub` text,
	`refund_note` text DEFAULT '' NOT NULL,
	`issued_at` integer NOT NULL,
	`used_at` integer,
	FOREIGN KEY (`event_id`) REFERENCES `events`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`tier_id`) REFERENCES `ticket_tiers`(`id`) ON UPDATE no action ON DELETE set null,
	FOREIGN KEY (`holder_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE set null
);
--> statement-breakpoint
CREATE UNIQUE INDEX `tickets_code_unique` ON `tickets` (`code`);--> statement-breakpoint
CREATE INDEX `tickets_event` ON `tickets` (`event_id`);--> statement-breakpoint
CREATE INDEX `tickets_tier` ON `tickets` (`tier_id`);--> statement-breakpoint
CREATE INDEX `tickets_holder` ON `tickets` (`holder_sub`);--> statement-breakpoint
CREATE TABLE `confirmed_addresses` (
	`account_sub` text NOT NULL,
	`street` text NOT NULL,
	`number` text NOT NULL,
	`neighbourhood` text NOT NULL,
	`city` text NOT NULL,
	`lat` real NOT NULL,
	`lng` real NOT NULL,
	`confirmed_at` integer NOT NULL,
	PRIMARY KEY(`account_sub`, `city`, `street`, `number`, `neighbourhood`),
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `confirmed_addresses_door` ON `confirmed_addresses` (`city`,`street`,`number`,`confirmed_at`);--> statement-breakpoint
CREATE INDEX `confirmed_addresses_recent` ON `confirmed_addresses` (`account_sub`,`confirmed_at`);--> statement-breakpoint
CREATE TABLE `map_calls` (
	`day` integer NOT NULL,
	`operation` text NOT NULL,
	`calls` integer NOT NULL,
	`last_at` integer NOT NULL,
	PRIMARY KEY(`day`, `operation`)
);
--> statement-breakpoint
CREATE TABLE `applications` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`opportunity_id` integer NOT NULL,
	`account_sub` text NOT NULL,
	`message` text NOT NULL,
	`created_at` integer NOT NULL,
	FOREIGN KEY (`opportunity_id`) REFERENCES `opportunities`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE UNIQUE INDEX `applications_once` ON `applications` (`opportunity_id`,`account_sub`);--> statement-breakpoint
CREATE INDEX `applications_account` ON `applications` (`account_sub`);--> statement-breakpoint
CREATE TABLE `creators` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`account_sub` text NOT NULL,
	`nome` text NOT NULL,
	`handle` text DEFAULT '' NOT NULL,
	`cidade` text NOT NULL,
	`uf` text NOT NULL,
	`categorias` text NOT NULL,
	`seguidores` integer NOT NULL,
	`media_views` integer NOT NULL,
	`preco_producao` integer NOT NULL,
	`preco_campanha` integer NOT NULL,
	`bio` text NOT NULL,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE UNIQUE INDEX `creators_account` ON `creators` (`account_sub`);--> statement-breakpoint
CREATE INDEX `creators_city` ON `creators` (`cidade`);--> statement-breakpoint
CREATE TABLE `hires` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`creator_sub` text NOT NULL,
	`client_sub` text NOT NULL,
	`opportunity_id` integer,
	`servico` text NOT NULL,
	`negocio` text NOT NULL,
	`brief` text DEFAULT '' NOT NULL,
	`valor` integer NOT NULL,
	`status` text DEFAULT 'aguardando' NOT NULL,
	`delivery_key` text,
	`ajuste` text DEFAULT '' NOT NULL,
	`post_id` integer,
	`created_at` integer NOT NULL,
	FOREIGN KEY (`creator_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`client_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`opportunity_id`) REFERENCES `opportunities`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`delivery_key`) REFERENCES `media`(`key`) ON UPDATE no action ON DELETE set null,
	FOREIGN KEY (`post_id`) REFERENCES `posts`(`id`) ON UPDATE no action ON DELETE set null
);
--> statement-breakpoint
CREATE INDEX `hires_creator` ON `hires` (`creator_sub`);--> statement-breakpoint
CREATE INDEX `hires_client` ON `hires` (`client_sub`);--> statement-breakpoint
CREATE INDEX `hires_opportunity` ON `hires` (`opportunity_id`);--> statement-breakpoint
CREATE INDEX `hires_delivery` ON `hires` (`delivery_key`);--> statement-breakpoint
CREATE INDEX `hires_post` ON `hires` (`post_id`);--> statement-breakpoint
CREATE TABLE `opportunities` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`owner_sub` text NOT NULL,
	`negocio` text NOT NULL,
	`titulo` text NOT NULL,
	`descricao` text NOT NULL,
	`cidade` text NOT NULL,
	`uf` text NOT NULL,
	`categoria` text NOT NULL,
	`valor` integer NOT NULL,
	`servico` text NOT NULL,
	`status` text DEFAULT 'aberta' NOT NULL,
	`created_at` integer NOT NULL,
	FOREIGN KEY (`owner_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `opportunities_owner` ON `opportunities` (`owner_sub`);--> statement-breakpoint
CREATE INDEX `opportunities_status` ON `opportunities` (`status`);--> statement-breakpoint
CREATE INDEX `opportunities_city` ON `opportunities` (`status`,`cidade`);--> statement-breakpoint
CREATE TABLE `free_listings` (
	`seller_sub` text PRIMARY KEY NOT NULL,
	`ends_at` integer NOT NULL,
	FOREIGN KEY (`seller_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE TABLE `boosts` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`owner_sub` text NOT NULL,
	`kind` text NOT NULL,
	`ref_id` text NOT NULL,
	`title` text NOT NULL,
	`views` integer DEFAULT 0 NOT NULL,
	`target_views` integer NOT NULL,
	`ends_at` integer NOT NULL,
	FOREIGN KEY (`owner_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `boosts_ends` ON `boosts` (`ends_at`);--> statement-breakpoint
CREATE INDEX `boosts_owner` ON `boosts` (`owner_sub`);--> statement-breakpoint
CREATE INDEX `boosts_thing` ON `boosts` (`kind`,`ref_id`);--> statement-breakpoint
CREATE TABLE `favourite_listings` (
	`account_sub` text NOT NULL,
	`listing_id` integer NOT NULL,
	`created_at` integer NOT NULL,
	PRIMARY KEY(`account_sub`, `listing_id`),
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`listing_id`) REFERENCES `listings`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `favourite_listings_listing` ON `favourite_listings` (`listing_id`);--> statement-breakpoint
CREATE TABLE `listings` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`seller_sub` text NOT NULL,
	`title` text NOT NULL,
	`body` text NOT NULL,
	`city` text NOT NULL,
	`category` text NOT NULL,
	`condition` text NOT NULL,
	`price_cents` integer NOT NULL,
	`promo_cents` integer DEFAULT 0 NOT NULL,
	`stock` integer,
	`contact` text DEFAULT '' NOT NULL,
	`pickup_address` text DEFAULT '' NOT NULL,
	`status` text DEFAULT 'ativo' NOT NULL,
	`image_r2_key` text,
	`photos` text DEFAULT '[]' NOT NULL,
	`plan` text DEFAULT 'free' NOT NULL,
	`views` integer DEFAULT 0 NOT NULL,
	`boosted` integer DEFAULT false NOT NULL,
	`canal` text,
	`created_at` integer NOT NULL,
	`ends_at` integer NOT NULL,
	`expired` integer DEFAULT false NOT NULL,
	`sale_cents` integer GENERATED ALWAYS AS (case when promo_cents > 0 and promo_cents < price_cents then promo_cents else price_cents end) VIRTUAL,
	`priority` integer GENERATED ALWAYS AS (case when boosted or plan = 'pago' then 2 when plan = 'selo' then 1 else 0 end) VIRTUAL,
	FOREIGN KEY (`seller_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`image_r2_key`) REFERENCES `media`(`key`) ON UPDATE no action ON DELETE set null,
	CONSTRAINT "listings_price" CHECK(price_cents >= 0),
	CONSTRAINT "listings_stock" CHECK(stock >= 0)
);
--> statement-breakpoint
CREATE INDEX `listings_live` ON `listings` (`priority`) WHERE status = 'ativo' and not expired;--> statement-breakpoint
CREATE INDEX `listings_live_city` ON `listings` (`city`,`priority`) WHERE status = 'ativo' and not expired;--> statement-breakpoint
CREATE INDEX `listings_live_category` ON `listings` (`category`,`priority`) WHERE status = 'ativo' and not expired;--> statement-breakpoint
CREATE INDEX `listings_live_category_city` ON `listings` (`category`,`city`,`priority`) WHERE status = 'ativo' and not expired;--> statement-breakpoint
CREATE INDEX `listings_live_price` ON `listings` (`sale_cents`) WHERE status = 'ativo' and not expired;--> statement-breakpoint
CREATE INDEX `listings_live_price_city` ON `listings` (`city`,`sale_cents`) WHERE status = 'ativo' and not expired;--> statement-breakpoint
CREATE INDEX `listings_top` ON `listings` (`priority`,`views`) WHERE status = 'ativo' and not expired;--> statement-breakpoint
CREATE INDEX `listings_top_city` ON `listings` (`city`,`priority`,`views`) WHERE status = 'ativo' and not expired;--> statement-breakpoint
CREATE INDEX `listings_ends` ON `listings` (`ends_at`) WHERE not expired;--> statement-breakpoint
CREATE INDEX `listings_boosted` ON `listings` (`boosted`) WHERE boosted;--> statement-breakpoint
CREATE INDEX `listings_pending` ON `listings` (`created_at`) WHERE status = 'pendente';--> statement-breakpoint
CREATE INDEX `listings_seller` ON `listings` (`seller_sub`);--> statement-breakpoint
CREATE INDEX `listings_image` ON `listings` (`image_r2_key`);--> statement-breakpoint
CREATE TABLE `orders` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`market_id` integer NOT NULL,
	`title` text NOT NULL,
	`seller_sub` text,
	`buyer_sub` text,
	`price_cents` integer NOT NULL,
	`took_stock` integer DEFAULT false NOT NULL,
	`status` text DEFAULT 'pendente' NOT NULL,
	`rating` integer,
	`created_at` integer NOT NULL,
	`updated_at` integer NOT NULL,
	FOREIGN KEY (`seller_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE set null,
	FOREIGN KEY (`buyer_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE set null
);
--> statement-breakpoint
CREATE INDEX `orders_seller` ON `orders` (`seller_sub`,`updated_at`);--> statement-breakpoint
CREATE INDEX `orders_buyer` ON `orders` (`buyer_sub`,`updated_at`);--> statement-breakpoint
CREATE INDEX `orders_listing` ON `orders` (`market_id`,`buyer_sub`);--> statement-breakpoint
CREATE INDEX `orders_sold` ON `orders` (`seller_sub`) WHERE status = 'entregue';--> statement-breakpoint
CREATE UNIQUE INDEX `orders_open` ON `orders` (`market_id`,`buyer_sub`) WHERE status in ('pendente', 'confirmado');--> statement-breakpoint
CREATE TABLE `seller_reviews` (
	`author_sub` text NOT NULL,
	`seller_sub` text NOT NULL,
	`rating` integer NOT NULL,
	`comment` text DEFAULT '' NOT NULL,
	`created_at` integer NOT NULL,
	PRIMARY KEY(`author_sub`, `seller_sub`),
	FOREIGN KEY (`author_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`seller_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `seller_reviews_seller` ON `seller_reviews` (`seller_sub`);--> statement-breakpoint
CREATE TABLE `stores` (
	`owner_sub` text PRIMARY KEY NOT NULL,
	`nome` text NOT NULL,
	`descricao` text DEFAULT '' NOT NULL,
	`cidade` text DEFAULT 'todas' NOT NULL,
	`contato` text DEFAULT '' NOT NULL,
	`aberta` integer DEFAULT true NOT NULL,
	FOREIGN KEY (`owner_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE TABLE `store_channels` (
	`owner_sub` text PRIMARY KEY NOT NULL,
	`channel_id` integer NOT NULL,
	FOREIGN KEY (`owner_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`channel_id`) REFERENCES `outside_channels`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `store_channels_channel` ON `store_channels` (`channel_id`);--> statement-breakpoint
CREATE TABLE `media` (
	`key` text PRIMARY KEY NOT NULL,
	`owner_sub` text,
	`mime` text NOT NULL,
	`size` integer NOT NULL,
	`width` integer,
	`height` integer,
	`duration` real,
	`created_at` integer NOT NULL,
	FOREIGN KEY (`owner_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE set null
);
--> statement-breakpoint
CREATE INDEX `media_owner` ON `media` (`owner_sub`);--> statement-breakpoint
CREATE TABLE `notice_choices` (
	`account_sub` text PRIMARY KEY NOT NULL,
	`muted_groups` text NOT NULL,
	`quiet_from` integer,
	`quiet_to` integer,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE TABLE `notices` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`recipient_sub` text NOT NULL,
	`actor_sub` text NOT NULL,
	`kind` text NOT NULL,
	`entity` text DEFAULT '' NOT NULL,
	`entity_id` integer,
	`text` text DEFAULT '' NOT NULL,
	`created_at` integer NOT NULL,
	`read_at` integer,
	FOREIGN KEY (`recipient_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`actor_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `notices_recipient` ON `notices` (`recipient_sub`);--> statement-breakpoint
CREATE INDEX `notices_unread` ON `notices` (`recipient_sub`,`entity`,`entity_id`) WHERE read_at is null;--> statement-breakpoint
CREATE INDEX `notices_actor` ON `notices` (`actor_sub`,`recipient_sub`,`kind`,`entity_id`);--> statement-breakpoint
CREATE TABLE `push_keys` (
	`publicKey` text PRIMARY KEY NOT NULL,
	`privateKey` text NOT NULL
);
--> statement-breakpoint
CREATE TABLE `push_minutes` (
	`minute` integer PRIMARY KEY NOT NULL,
	`delivered` integer NOT NULL,
	`failed` integer NOT NULL,
	`without_device` integer NOT NULL,
	`offers_missed` integer NOT NULL,
	`last_error` text NOT NULL,
	`last_error_at` integer NOT NULL
);
--> statement-breakpoint
CREATE TABLE `push_subscriptions` (
	`endpoint` text PRIMARY KEY NOT NULL,
	`p256dh` text NOT NULL,
	`auth` text NOT NULL,
	`session_id` integer NOT NULL,
	FOREIGN KEY (`session_id`) REFERENCES `sessions`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `push_subscriptions_session` ON `push_subscriptions` (`session_id`);--> statement-breakpoint
CREATE TABLE `ended_subscriptions` (
	`account_sub` text PRIMARY KEY NOT NULL,
	`paid_until` integer,
	`suspended` integer DEFAULT false NOT NULL,
	`ended_at` integer NOT NULL,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `ended_subscriptions_ended` ON `ended_subscriptions` (`ended_at`);--> statement-breakpoint
CREATE TABLE `plans` (
	`code` text PRIMARY KEY NOT NULL,
	`name` text NOT NULL,
	`audience` text NOT NULL,
	`price_cents` integer NOT NULL,
	`days` integer NOT NULL,
	`annual_cents` integer NOT NULL,
	`annual_days` integer NOT NULL,
	`sort` integer NOT NULL,
	`active` integer DEFAULT true NOT NULL,
	`entitlements` text NOT NULL
);
--> statement-breakpoint
CREATE TABLE `payments` (
	`id` text PRIMARY KEY NOT NULL,
	`payer_sub` text,
	`kind` text NOT NULL,
	`amount_cents` integer NOT NULL,
	`note` text NOT NULL,
	`details` text DEFAULT '{}' NOT NULL,
	`pix_code` text,
	`created_at` integer NOT NULL,
	`paid_at` integer,
	FOREIGN KEY (`payer_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE set null,
	CONSTRAINT "payments_amount" CHECK(amount_cents >= 0)
);
--> statement-breakpoint
CREATE INDEX `payments_payer` ON `payments` (`payer_sub`);--> statement-breakpoint
CREATE INDEX `payments_unpaid` ON `payments` (`created_at`) WHERE paid_at is null;--> statement-breakpoint
CREATE INDEX `payments_paid` ON `payments` (`paid_at`) WHERE paid_at is not null;--> statement-breakpoint
CREATE TABLE `prices` (
	`name` text PRIMARY KEY NOT NULL,
	`value` integer NOT NULL
);
--> statement-breakpoint
CREATE TABLE `bot_readings` (
	`bot_id` integer PRIMARY KEY NOT NULL,
	`next_update_id` integer NOT NULL
);
--> statement-breakpoint
CREATE TABLE `partner_channels` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`account_sub` text NOT NULL,
	`username` text NOT NULL,
	`chat_id` integer,
	`name` text NOT NULL,
	`status` text DEFAULT 'pending' NOT NULL,
	`code` text,
	`texts` integer DEFAULT true NOT NULL,
	`photos` integer DEFAULT true NOT NULL,
	`videos` integer DEFAULT true NOT NULL,
	`links` integer DEFAULT true NOT NULL,
	`review` integer DEFAULT false NOT NULL,
	`created_at` integer NOT NULL,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE UNIQUE INDEX `partner_channels_code_unique` ON `partner_channels` (`code`);--> statement-breakpoint
CREATE INDEX `partner_channels_account` ON `partner_channels` (`account_sub`);--> statement-breakpoint
CREATE UNIQUE INDEX `partner_channels_chat` ON `partner_channels` (`chat_id`) WHERE status in ('active', 'paused');--> statement-breakpoint
CREATE TABLE `partner_posts` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`channel_id` integer NOT NULL,
	`message_id` integer NOT NULL,
	`album_id` text,
	`body` text NOT NULL,
	`files` text NOT NULL,
	`status` text DEFAULT 'received' NOT NULL,
	`external_date` integer NOT NULL,
	`imported_at` integer NOT NULL,
	`post_id` integer,
	FOREIGN KEY (`channel_id`) REFERENCES `partner_channels`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`post_id`) REFERENCES `posts`(`id`) ON UPDATE no action ON DELETE set null
);
--> statement-breakpoint
CREATE UNIQUE INDEX `partner_posts_message` ON `partner_posts` (`channel_id`,`message_id`);--> statement-breakpoint
CREATE INDEX `partner_posts_status` ON `partner_posts` (`channel_id`,`status`);--> statement-breakpoint
CREATE INDEX `partner_posts_received` ON `partner_posts` (`imported_at`) WHERE status = 'received';--> statement-breakpoint
CREATE INDEX `partner_posts_post` ON `partner_posts` (`post_id`);--> statement-breakpoint
CREATE TABLE `crosspost_targets` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`crosspost_id` integer NOT NULL,
	`platform` text NOT NULL,
	`channel_id` integer,
	`name` text NOT NULL,
	`status` text DEFAULT 'pendente' NOT NULL,
	`error` text DEFAULT '' NOT NULL,
	`parts_sent` integer DEFAULT 0 NOT NULL,
	`last_external_id` text DEFAULT '' NOT NULL,
	`post_id` integer,
	FOREIGN KEY (`crosspost_id`) REFERENCES `crossposts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`channel_id`) REFERENCES `outside_channels`(`id`) ON UPDATE no action ON DELETE set null,
	FOREIGN KEY (`post_id`) REFERENCES `posts`(`id`) ON UPDATE no action ON DELETE set null
);
--> statement-breakpoint
CREATE INDEX `crosspost_targets_crosspost` ON `crosspost_targets` (`crosspost_id`);--> statement-breakpoint
CREATE INDEX `crosspost_targets_channel` ON `crosspost_targets` (`channel_id`);--> statement-breakpoint
CREATE INDEX `crosspost_targets_post` ON `crosspost_targets` (`post_id`);--> statement-breakpoint
CREATE INDEX `crosspost_targets_open` ON `crosspost_targets` (`status`) WHERE status in ('pendente', 'publicando');--> statement-breakpoint
CREATE TABLE `crossposts` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`account_sub` text NOT NULL,
	`body` text NOT NULL,
	`strategy` text NOT NULL,
	`media_type` text,
	`media_key` text,
	`digest` text NOT NULL,
	`send_at` integer NOT NULL,
	`created_at` integer NOT NULL,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`media_key`) REFERENCES `media`(`key`) ON UPDATE no action ON DELETE set null
);
--> statement-breakpoint
CREATE INDEX `crossposts_account` ON `crossposts` (`account_sub`,`digest`);--> statement-breakpoint
CREATE INDEX `crossposts_media` ON `crossposts` (`media_key`);--> statement-breakpoint
CREATE TABLE `feed_items` (
	`source_id` integer NOT NULL,
	`key` text NOT NULL,
	`content` text NOT NULL,
	`post_id` integer,
	PRIMARY KEY(`source_id`, `key`),
	FOREIGN KEY (`source_id`) REFERENCES `feed_sources`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`post_id`) REFERENCES `posts`(`id`) ON UPDATE no action ON DELETE set null
);
--> statement-breakpoint
CREATE INDEX `feed_items_post` ON `feed_items` (`post_id`);--> statement-breakpoint
CREATE TABLE `feed_sources` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`account_sub` text NOT NULL,
	`url` text NOT NULL,
	`name` text DEFAULT '' NOT NULL,
	`active` integer DEFAULT true NOT NULL,
	`etag` text DEFAULT '' NOT NULL,
	`last_modified` text DEFAULT '' NOT NULL,
	`imported_count` integer DEFAULT 0 NOT NULL,
	`error` text DEFAULT '' NOT NULL,
	`last_read_at` integer,
	`next_read_at` integer NOT NULL,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE UNIQUE INDEX `feed_sources_url` ON `feed_sources` (`account_sub`,`url`);--> statement-breakpoint
CREATE INDEX `feed_sources_due` ON `feed_sources` (`next_read_at`) WHERE active;--> statement-breakpoint
CREATE TABLE `network_credentials` (
	`account_sub` text NOT NULL,
	`platform` text NOT NULL,
	`secret` text NOT NULL,
	`preview` text NOT NULL,
	`method` text NOT NULL,
	`username` text DEFAULT '' NOT NULL,
	`name` text DEFAULT '' NOT NULL,
	`external_id` text DEFAULT '' NOT NULL,
	`status` text DEFAULT 'nao_testada' NOT NULL,
	`expires_at` integer,
	`validated_at` integer,
	`error` text DEFAULT '' NOT NULL,
	PRIMARY KEY(`account_sub`, `platform`),
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE TABLE `outside_channels` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`account_sub` text NOT NULL,
	`platform` text NOT NULL,
	`external_id` text NOT NULL,
	`name` text NOT NULL,
	`username` text DEFAULT '' NOT NULL,
	`active` integer DEFAULT true NOT NULL,
	`own_credential` integer DEFAULT false NOT NULL,
	`text_limit` integer,
	`error` text DEFAULT '' NOT NULL,
	`created_at` integer NOT NULL,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE UNIQUE INDEX `outside_channels_external` ON `outside_channels` (`account_sub`,`platform`,`external_id`);--> statement-breakpoint
CREATE TABLE `profile_visits` (
	`owner_sub` text NOT NULL,
	`visitor_sub` text NOT NULL,
	`viewed_at` integer NOT NULL,
	PRIMARY KEY(`owner_sub`, `visitor_sub`),
	FOREIGN KEY (`owner_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`visitor_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `profile_visits_viewed` ON `profile_visits` (`owner_sub`,`viewed_at`);--> statement-breakpoint
CREATE INDEX `profile_visits_visitor` ON `profile_visits` (`visitor_sub`);--> statement-breakpoint
CREATE TABLE `stickers` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`owner_sub` text,
	`key` text NOT NULL,
	`name` text NOT NULL,
	`category` text NOT NULL,
	`is_public` integer DEFAULT false NOT NULL,
	FOREIGN KEY (`owner_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`key`) REFERENCES `media`(`key`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE UNIQUE INDEX `stickers_key` ON `stickers` (`key`,`owner_sub`);--> statement-breakpoint
CREATE INDEX `stickers_owner` ON `stickers` (`owner_sub`);--> statement-breakpoint
CREATE TABLE `stories` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`author_sub` text NOT NULL,
	`media_key` text NOT NULL,
	`media_type` text NOT NULL,
	`caption` text NOT NULL,
	`city` text NOT NULL,
	`created_at` integer NOT NULL,
	`expires_at` integer NOT NULL,
	`repeats_daily` integer DEFAULT false NOT NULL,
	FOREIGN KEY (`author_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`media_key`) REFERENCES `media`(`key`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE UNIQUE INDEX `stories_media_key_unique` ON `stories` (`media_key`);--> statement-breakpoint
CREATE INDEX `stories_author` ON `stories` (`author_sub`);--> statement-breakpoint
CREATE INDEX `stories_city` ON `stories` (`city`);--> statement-breakpoint
CREATE INDEX `stories_expires` ON `stories` (`expires_at`);--> statement-breakpoint
CREATE TABLE `story_views` (
	`story_id` integer NOT NULL,
	`viewer_sub` text NOT NULL,
	`liked` integer DEFAULT false NOT NULL,
	PRIMARY KEY(`story_id`, `viewer_sub`),
	FOREIGN KEY (`story_id`) REFERENCES `stories`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`viewer_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `story_views_viewer` ON `story_views` (`viewer_sub`);--> statement-breakpoint
CREATE TABLE `group_radios` (
	`group_id` integer PRIMARY KEY NOT NULL,
	FOREIGN KEY (`group_id`) REFERENCES `groups`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE TABLE `radio_favorites` (
	`account_sub` text NOT NULL,
	`channel` text NOT NULL,
	`created_at` integer NOT NULL,
	PRIMARY KEY(`account_sub`, `channel`),
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE TABLE `radio_neighborhoods` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`city` text NOT NULL,
	`slug` text NOT NULL,
	`name` text NOT NULL,
	`creator_sub` text,
	FOREIGN KEY (`creator_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE set null
);
--> statement-breakpoint
CREATE UNIQUE INDEX `radio_neighborhoods_place` ON `radio_neighborhoods` (`city`,`slug`);--> statement-breakpoint
CREATE INDEX `radio_neighborhoods_creator` ON `radio_neighborhoods` (`creator_sub`);--> statement-breakpoint
CREATE TABLE `radio_restrictions` (
	`channel` text NOT NULL,
	`account_sub` text NOT NULL,
	`banned` integer DEFAULT false NOT NULL,
	`created_at` integer NOT NULL,
	PRIMARY KEY(`channel`, `account_sub`),
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `radio_restrictions_account` ON `radio_restrictions` (`account_sub`);--> statement-breakpoint
CREATE TABLE `radio_room_members` (
	`account_sub` text NOT NULL,
	`room_id` integer NOT NULL,
	PRIMARY KEY(`account_sub`, `room_id`),
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`room_id`) REFERENCES `radio_rooms`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `radio_room_members_room` ON `radio_room_members` (`room_id`);--> statement-breakpoint
CREATE TABLE `radio_rooms` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`name` text NOT NULL,
	`owner_sub` text NOT NULL,
	`invite_token` text NOT NULL,
	`created_at` integer NOT NULL,
	FOREIGN KEY (`owner_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE UNIQUE INDEX `radio_rooms_invite_token_unique` ON `radio_rooms` (`invite_token`);--> statement-breakpoint
CREATE INDEX `radio_rooms_owner` ON `radio_rooms` (`owner_sub`);--> statement-breakpoint
CREATE TABLE `desk_alerts` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`subject` text NOT NULL,
	`level` text NOT NULL,
	`title` text NOT NULL,
	`detail` text NOT NULL,
	`since` integer NOT NULL,
	`notified_at` integer,
	`times_notified` integer DEFAULT 0 NOT NULL,
	`ended_at` integer
);
--> statement-breakpoint
CREATE UNIQUE INDEX `desk_alerts_active` ON `desk_alerts` (`subject`) WHERE ended_at is null;--> statement-breakpoint
CREATE INDEX `desk_alerts_notified` ON `desk_alerts` (`notified_at`);--> statement-breakpoint
CREATE INDEX `desk_alerts_ended` ON `desk_alerts` (`ended_at`);--> statement-breakpoint
CREATE TABLE `drivers` (
	`account_sub` text PRIMARY KEY NOT NULL,
	`city` text NOT NULL,
	`vehicle` text DEFAULT '' NOT NULL,
	`color` text DEFAULT '' NOT NULL,
	`plate` text DEFAULT '' NOT NULL,
	`category` text,
	`verified` integer DEFAULT false NOT NULL,
	`online` integer DEFAULT false NOT NULL,
	`lat` real,
	`lng` real,
	`seen_at` integer DEFAULT 0 NOT NULL,
	`pix_key` text DEFAULT '' NOT NULL,
	`invited_by` text,
	`founder_place` integer,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`invited_by`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE set null
);
--> statement-breakpoint
CREATE INDEX `drivers_online` ON `drivers` (`city`) WHERE online;--> statement-breakpoint
CREATE INDEX `drivers_verified` ON `drivers` (`city`) WHERE verified;--> statement-breakpoint
CREATE INDEX `drivers_inviter` ON `drivers` (`invited_by`);--> statement-breakpoint
CREATE TABLE `founder_payments` (
	`account_sub` text NOT NULL,
	`week` integer NOT NULL,
	`paid_at` integer NOT NULL,
	PRIMARY KEY(`account_sub`, `week`),
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE TABLE `founders` (
	`account_sub` text PRIMARY KEY NOT NULL,
	`status` text DEFAULT 'pendente' NOT NULL,
	`code` text NOT NULL,
	`place` integer,
	`city` text DEFAULT '' NOT NULL,
	`pix_key` text DEFAULT '' NOT NULL,
	`created_at` integer NOT NULL,
	`started_at` integer,
	`ends_at` integer,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE UNIQUE INDEX `founders_code_unique` ON `founders` (`code`);--> statement-breakpoint
CREATE UNIQUE INDEX `founders_place_unique` ON `founders` (`place`);--> statement-breakpoint
CREATE INDEX `founders_running` ON `founders` (`ends_at`) WHERE status = 'ativo';--> statement-breakpoint
CREATE TABLE `courier_calls` (
	`delivery_id` integer NOT NULL,
	`courier_sub` text NOT NULL,
	`wave` integer NOT NULL,
	`called_at` integer NOT NULL,
	PRIMARY KEY(`delivery_id`, `courier_sub`),
	FOREIGN KEY (`delivery_id`) REFERENCES `deliveries`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`courier_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `courier_calls_courier` ON `courier_calls` (`courier_sub`);--> statement-breakpoint
CREATE TABLE `deliveries` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`code` text NOT NULL,
	`token` text,
	`store_id` integer NOT NULL,
	`city` text NOT NULL,
	`client_sub` text,
	`courier_sub` text,
	`status` text DEFAULT 'novo' NOT NULL,
	`nome` text NOT NULL,
	`telefone` text DEFAULT '' NOT NULL,
	`endereco` text NOT NULL,
	`lat` real NOT NULL,
	`lng` real NOT NULL,
	`lines` text NOT NULL,
	`notes` text DEFAULT '' NOT NULL,
	`payment` text NOT NULL,
	`items_cents` integer NOT NULL,
	`delivery_cents` integer NOT NULL,
	`courier_cents` integer DEFAULT 0 NOT NULL,
	`pickup_cents` integer DEFAULT 0 NOT NULL,
	`vehicle` text NOT NULL,
	`distance_km` real NOT NULL,
	`scheduled_at` integer,
	`store_deadline_at` integer,
	`store_late_at` integer,
	`courier_requested_at` integer,
	`offer_wave` integer DEFAULT 0 NOT NULL,
	`next_wave_at` integer,
	`none_free` integer DEFAULT false NOT NULL,
	`courier_lat` real,
	`courier_lng` real,
	`store_reply` text DEFAULT '' NOT NULL,
	`cancel_reason` text DEFAULT '' NOT NULL,
	`rating` integer,
	`created_at` integer NOT NULL,
	`accepted_at` integer,
	`delivered_at` integer,
	`ended_at` integer,
	FOREIGN KEY (`store_id`) REFERENCES `partner_stores`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`client_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE set null,
	FOREIGN KEY (`courier_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE set null
);
--> statement-breakpoint
CREATE UNIQUE INDEX `deliveries_code_unique` ON `deliveries` (`code`);--> statement-breakpoint
CREATE UNIQUE INDEX `deliveries_token_unique` ON `deliveries` (`token`);--> statement-breakpoint
CREATE INDEX `deliveries_store` ON `deliveries` (`store_id`,`created_at`);--> statement-breakpoint
CREATE INDEX `deliveries_client` ON `deliveries` (`client_sub`,`created_at`);--> statement-breakpoint
CREATE INDEX `deliveries_courier` ON `deliveries` (`courier_sub`,`created_at`);--> statement-breakpoint
CREATE INDEX `deliveries_open` ON `deliveries` (`status`,`created_at`) WHERE status not in ('confirmado', 'cancelado');--> statement-breakpoint
CREATE INDEX `deliveries_waiting` ON `deliveries` (`city`,`created_at`) WHERE status in ('aceito', 'preparando');--> statement-breakpoint
CREATE UNIQUE INDEX `deliveries_at_hand` ON `deliveries` (`courier_sub`) WHERE status in ('a_caminho', 'saiu');--> statement-breakpoint
CREATE TABLE `registrations` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`code` text NOT NULL,
	`account_sub` text NOT NULL,
	`papel` text NOT NULL,
	`status` text DEFAULT 'pendente' NOT NULL,
	`nome` text NOT NULL,
	`contato` text NOT NULL,
	`city` text NOT NULL,
	`observacoes` text DEFAULT '' NOT NULL,
	`motivo` text DEFAULT '' NOT NULL,
	`created_at` integer NOT NULL,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE UNIQUE INDEX `registrations_code_unique` ON `registrations` (`code`);--> statement-breakpoint
CREATE UNIQUE INDEX `registrations_driver` ON `registrations` (`account_sub`) WHERE papel = 'motorista';--> statement-breakpoint
CREATE UNIQUE INDEX `registrations_partner` ON `registrations` (`account_sub`) WHERE papel <> 'motorista';--> statement-breakpoint
CREATE INDEX `registrations_account` ON `registrations` (`account_sub`);--> statement-breakpoint
CREATE INDEX `registrations_queue` ON `registrations` (`status`,`created_at`);--> statement-breakpoint
CREATE TABLE `fares` (
	`vehicle` text PRIMARY KEY NOT NULL,
	`base_cents` integer NOT NULL,
	`km_cents` integer NOT NULL,
	`min_cents` integer NOT NULL,
	`embarque_km_cents` integer NOT NULL,
	`minimo_cents` integer NOT NULL,
	`embarque_gratis_m` integer NOT NULL,
	`corrida_ativa` integer DEFAULT false NOT NULL,
	`entrega_ativa` integer DEFAULT false NOT NULL
);
--> statement-breakpoint
CREATE TABLE `ride_offers` (
	`ride_id` integer NOT NULL,
	`driver_sub` text NOT NULL,
	`round` integer NOT NULL,
	`offered_at` integer NOT NULL,
	PRIMARY KEY(`ride_id`, `driver_sub`),
	FOREIGN KEY (`ride_id`) REFERENCES `rides`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`driver_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `ride_offers_driver` ON `ride_offers` (`driver_sub`);--> statement-breakpoint
CREATE TABLE `rides` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`code` text NOT NULL,
	`client_sub` text,
	`driver_sub` text,
	`status` text NOT NULL,
	`vehicle` text NOT NULL,
	`from` text NOT NULL,
	`to` text NOT NULL,
	`origin_lat` real NOT NULL,
	`origin_lng` real NOT NULL,
	`destination_lat` real NOT NULL,
	`destination_lng` real NOT NULL,
	`city` text NOT NULL,
	`price_cents` integer NOT NULL,
	`pickup_cents` integer DEFAULT 0 NOT NULL,
	`distance_km` real NOT NULL,
	`duration_s` integer NOT NULL,
	`pin` text NOT NULL,
	`scheduled_at` integer,
	`offered_to` text,
	`offer_expires_at` integer,
	`lat` real,
	`lng` real,
	`seen_at` integer,
	`created_at` integer NOT NULL,
	`searched_at` integer,
	`accepted_at` integer,
	`arrived_at` integer,
	`started_at` integer,
	`ended_at` integer,
	`cancelled_by` text,
	`cancel_reason` text DEFAULT '' NOT NULL,
	`rating` integer,
	`client_paid_at` integer,
	`driver_received_at` integer,
	`share_token` text,
	FOREIGN KEY (`client_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE set null,
	FOREIGN KEY (`driver_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE set null,
	FOREIGN KEY (`offered_to`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE set null
);
--> statement-breakpoint
CREATE UNIQUE INDEX `rides_code_unique` ON `rides` (`code`);--> statement-breakpoint
CREATE UNIQUE INDEX `rides_share_token_unique` ON `rides` (`share_token`);--> statement-breakpoint
CREATE INDEX `rides_client` ON `rides` (`client_sub`,`created_at`);--> statement-breakpoint
CREATE INDEX `rides_driver` ON `rides` (`driver_sub`,`status`,`ended_at`,`rating`);--> statement-breakpoint
CREATE INDEX `rides_offered` ON `rides` (`offered_to`);--> statement-breakpoint
CREATE INDEX `rides_waiting` ON `rides` (`status`,`created_at`) WHERE status in ('agendada', 'procurando');--> statement-breakpoint
CREATE INDEX `rides_city` ON `rides` (`city`,`status`) WHERE status in ('aceita', 'chegou', 'em_viagem');--> statement-breakpoint
CREATE UNIQUE INDEX `rides_at_the_wheel` ON `rides` (`driver_sub`) WHERE status in ('aceita', 'chegou', 'em_viagem');--> statement-breakpoint
CREATE TABLE `trust_points` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`account_sub` text NOT NULL,
	`role` text NOT NULL,
	`points` integer NOT NULL,
	`reason` text NOT NULL,
	`created_at` integer NOT NULL,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `trust_points_account` ON `trust_points` (`account_sub`,`role`,`created_at`);--> statement-breakpoint
CREATE TABLE `partner_products` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`store_id` integer NOT NULL,
	`nome` text NOT NULL,
	`preco_cents` integer NOT NULL,
	`categoria` text DEFAULT '' NOT NULL,
	`descricao` text DEFAULT '' NOT NULL,
	`photo` text,
	`active` integer DEFAULT true NOT NULL,
	FOREIGN KEY (`store_id`) REFERENCES `partner_stores`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`photo`) REFERENCES `media`(`key`) ON UPDATE no action ON DELETE set null
);
--> statement-breakpoint
CREATE INDEX `partner_products_store` ON `partner_products` (`store_id`);--> statement-breakpoint
CREATE INDEX `partner_products_photo` ON `partner_products` (`photo`);--> statement-breakpoint
CREATE TABLE `partner_stores` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`owner_sub` text,
	`slug` text NOT NULL,
	`nome` text NOT NULL,
	`categoria` text NOT NULL,
	`city` text NOT NULL,
	`endereco` text DEFAULT '' NOT NULL,
	`lat` real NOT NULL,
	`lng` real NOT NULL,
	`frete_cents` integer DEFAULT 0 NOT NULL,
	`eta_min` integer DEFAULT 30 NOT NULL,
	`eta_max` integer DEFAULT 50 NOT NULL,
	`pix_key` text DEFAULT '' NOT NULL,
	`pix_name` text DEFAULT '' NOT NULL,
	`photo` text,
	`created_at` integer NOT NULL,
	FOREIGN KEY (`owner_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE set null,
	FOREIGN KEY (`photo`) REFERENCES `media`(`key`) ON UPDATE no action ON DELETE set null
);
--> statement-breakpoint
CREATE UNIQUE INDEX `partner_stores_owner_sub_unique` ON `partner_stores` (`owner_sub`);--> statement-breakpoint
CREATE UNIQUE INDEX `partner_stores_slug_unique` ON `partner_stores` (`slug`);--> statement-breakpoint
CREATE INDEX `partner_stores_city` ON `partner_stores` (`city`);--> statement-breakpoint
CREATE INDEX `partner_stores_photo` ON `partner_stores` (`photo`);--> statement-breakpoint
CREATE TABLE `dating_arrows` (
	`from_sub` text NOT NULL,
	`to_sub` text NOT NULL,
	`created_at` integer NOT NULL,
	PRIMARY KEY(`from_sub`, `to_sub`),
	FOREIGN KEY (`from_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`to_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `dating_arrows_to` ON `dating_arrows` (`to_sub`,`created_at`);--> statement-breakpoint
CREATE TABLE `dating_likes` (
	`from_sub` text NOT NULL,
	`to_sub` text NOT NULL,
	`created_at` integer NOT NULL,
	PRIMARY KEY(`from_sub`, `to_sub`),
	FOREIGN KEY (`from_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`to_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `dating_likes_to` ON `dating_likes` (`to_sub`,`created_at`);--> statement-breakpoint
CREATE TABLE `dating_photos` (
	`id` integer PRIMARY KEY AUTOINCREMENT NOT NULL,
	`owner_sub` text NOT NULL,
	`media_key` text NOT NULL,
	`position` integer DEFAULT 0 NOT NULL,
	`created_at` integer NOT NULL,
	FOREIGN KEY (`owner_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	FOREIGN KEY (`media_key`) REFERENCES `media`(`key`) ON UPDATE no action ON DELETE cascade
);
--> statement-breakpoint
CREATE INDEX `dating_photos_owner` ON `dating_photos` (`owner_sub`);--> statement-breakpoint
CREATE INDEX `dating_photos_media` ON `dating_photos` (`media_key`);--> statement-breakpoint
CREATE TABLE `dating_profiles` (
	`account_sub` text PRIMARY KEY NOT NULL,
	`enabled` integer,
	`age` integer,
	`gender` text DEFAULT '' NOT NULL,
	`pref` text DEFAULT 'ambos' NOT NULL,
	`city` text DEFAULT '' NOT NULL,
	`work` text DEFAULT '' NOT NULL,
	`tagline` text DEFAULT '' NOT NULL,
	`bio` text DEFAULT '' NOT NULL,
	`intent` text,
	`interests` text DEFAULT '[]' NOT NULL,
	`max_km` integer DEFAULT 100 NOT NULL,
	`show_in_plaza` integer DEFAULT true NOT NULL,
	`verified_at` integer,
	`shown_city` text DEFAULT '' NOT NULL,
	`like_count` integer DEFAULT 0 NOT NULL,
	FOREIGN KEY (`account_sub`) REFERENCES `accounts`(`id`) ON UPDATE no action ON DELETE cascade,
	CONSTRAINT "dating_profiles_adult" CHECK(not enabled or coalesce(age, 0) >= 18)
);
--> statement-breakpoint
CREATE INDEX `dating_profiles_shown_city` ON `dating_profiles` (`shown_city`) WHERE enabled;--> statement-breakpoint
CREATE INDEX `dating_profiles_shown_city_gender` ON `dating_profiles` (`shown_city`,`gender`) WHERE enabled;--> statement-breakpoint
CREATE INDEX `dating_profiles_shown_city_intent` ON `dating_profiles` (`shown_city`,`intent`) WHERE enabled;--> statement-breakpoint
CREATE INDEX `dating_profiles_shown_city_gender_intent` ON `dating_profiles` (`shown_city`,`gender`,`intent`) WHERE enabled;
--> statement-breakpoint
CREATE VIRTUAL TABLE "account_search" USING fts5("name", "username", content='accounts', tokenize='unicode61 remove_diacritics 2', prefix='1 2 3 4 5 6 7 8 9 10 11 12');
--> statement-breakpoint
CREATE TRIGGER "account_search_insert" AFTER INSERT ON "accounts" BEGIN INSERT INTO "account_search" (rowid, "name", "username") VALUES (new.rowid, new."name", new."username"); END;
--> statement-breakpoint
CREATE TRIGGER "account_search_delete" AFTER DELETE ON "accounts" BEGIN INSERT INTO "account_search" ("account_search", rowid, "name", "username") VALUES ('delete', old.rowid, old."name", old."username"); END;
--> statement-breakpoint
CREATE TRIGGER "account_search_update" AFTER UPDATE OF "name", "username" ON "accounts" BEGIN INSERT INTO "account_search" ("account_search", rowid, "name", "username") VALUES ('delete', old.rowid, old."name", old."username"); INSERT INTO "account_search" (rowid, "name", "username") VALUES (new.rowid, new."name", new."username"); END;
--> statement-breakpoint
CREATE TRIGGER "visits_count" AFTER INSERT ON "visits" BEGIN
  INSERT INTO "visit_counts" (kind, day, name, n) VALUES ('device', (new.created_at - 10800000) / 86400000, new.device, 1), ('browser', (new.created_at - 10800000) / 86400000, new.browser, 1), ('system', (new.created_at - 10800000) / 86400000, new.system, 1), ('path', (new.created_at - 10800000) / 86400000, new.path, 1) ON CONFLICT DO UPDATE SET n = n + 1;
  INSERT INTO "visit_counts" (kind, day, name, n) SELECT 'visitors', (new.created_at - 10800000) / 86400000, '', 1 WHERE new.vid <> '' AND NOT EXISTS (SELECT 1 FROM "browsers" WHERE vid = new.vid AND (last_at - 10800000) / 86400000 >= (new.created_at - 10800000) / 86400000) ON CONFLICT DO UPDATE SET n = n + 1;
  INSERT INTO "browsers" (vid, source, last_at) SELECT new.vid, new.source, new.created_at WHERE new.vid <> '' ON CONFLICT DO UPDATE SET last_at = max(last_at, excluded.last_at);
  INSERT INTO "visit_sessions" (sid, last_at) SELECT new.sid, new.created_at WHERE new.sid <> '' ON CONFLICT DO UPDATE SET last_at = max(last_at, excluded.last_at);
END;
--> statement-breakpoint
CREATE VIRTUAL TABLE "group_search" USING fts5("name", "about", content='groups', tokenize='unicode61 remove_diacritics 2', prefix='1 2 3 4 5 6 7 8 9 10 11 12');
--> statement-breakpoint
CREATE TRIGGER "group_search_insert" AFTER INSERT ON "groups" BEGIN INSERT INTO "group_search" (rowid, "name", "about") VALUES (new.rowid, new."name", new."about"); END;
--> statement-breakpoint
CREATE TRIGGER "group_search_delete" AFTER DELETE ON "groups" BEGIN INSERT INTO "group_search" ("group_search", rowid, "name", "about") VALUES ('delete', old.rowid, old."name", old."about"); END;
--> statement-breakpoint
CREATE TRIGGER "group_search_update" AFTER UPDATE OF "name", "about" ON "groups" BEGIN INSERT INTO "group_search" ("group_search", rowid, "name", "about") VALUES ('delete', old.rowid, old."name", old."about"); INSERT INTO "group_search" (rowid, "name", "about") VALUES (new.rowid, new."name", new."about"); END;
--> statement-breakpoint
CREATE TRIGGER "groups_member_count_insert" AFTER INSERT ON "group_members" BEGIN UPDATE "groups" SET "member_count" = "member_count" + 1 WHERE id = new."group_id"; END;
--> statement-breakpoint
CREATE TRIGGER "groups_member_count_delete" AFTER DELETE ON "group_members" BEGIN UPDATE "groups" SET "member_count" = "member_count" - 1 WHERE id = old."group_id"; END;
--> statement-breakpoint
CREATE TRIGGER "groups_member_count_update" AFTER UPDATE OF "group_id" ON "group_members" BEGIN UPDATE "groups" SET "member_count" = "member_count" - 1 WHERE id = old."group_id"; UPDATE "groups" SET "member_count" = "member_count" + 1 WHERE id = new."group_id"; END;
--> statement-breakpoint
CREATE TRIGGER "invites_accepted_count_insert" AFTER INSERT ON "accepted_invites" BEGIN UPDATE "invites" SET "accepted_count" = "accepted_count" + 1 WHERE id = new."invite_id"; END;
--> statement-breakpoint
CREATE TRIGGER "invites_accepted_count_delete" AFTER DELETE ON "accepted_invites" BEGIN UPDATE "invites" SET "accepted_count" = "accepted_count" - 1 WHERE id = old."invite_id"; END;
--> statement-breakpoint
CREATE TRIGGER "invites_accepted_count_update" AFTER UPDATE OF "invite_id" ON "accepted_invites" BEGIN UPDATE "invites" SET "accepted_count" = "accepted_count" - 1 WHERE id = old."invite_id"; UPDATE "invites" SET "accepted_count" = "accepted_count" + 1 WHERE id = new."invite_id"; END;
--> statement-breakpoint
CREATE TRIGGER "posts_comment_count_insert" AFTER INSERT ON "comments" BEGIN UPDATE "posts" SET "comment_count" = "comment_count" + 1 WHERE id = new."post_id"; END;
--> statement-breakpoint
CREATE TRIGGER "posts_comment_count_delete" AFTER DELETE ON "comments" BEGIN UPDATE "posts" SET "comment_count" = "comment_count" - 1 WHERE id = old."post_id"; END;
--> statement-breakpoint
CREATE TRIGGER "posts_comment_count_update" AFTER UPDATE OF "post_id" ON "comments" BEGIN UPDATE "posts" SET "comment_count" = "comment_count" - 1 WHERE id = old."post_id"; UPDATE "posts" SET "comment_count" = "comment_count" + 1 WHERE id = new."post_id"; END;
--> statement-breakpoint
CREATE TRIGGER "comments_like_count_insert" AFTER INSERT ON "comment_likes" BEGIN UPDATE "comments" SET "like_count" = "like_count" + 1 WHERE id = new."comment_id"; END;
--> statement-breakpoint
CREATE TRIGGER "comments_like_count_delete" AFTER DELETE ON "comment_likes" BEGIN UPDATE "comments" SET "like_count" = "like_count" - 1 WHERE id = old."comment_id"; END;
--> statement-breakpoint
CREATE TRIGGER "comments_like_count_update" AFTER UPDATE OF "comment_id" ON "comment_likes" BEGIN UPDATE "comments" SET "like_count" = "like_count" - 1 WHERE id = old."comment_id"; UPDATE "comments" SET "like_count" = "like_count" + 1 WHERE id = new."comment_id"; END;
--> statement-breakpoint
CREATE TRIGGER "posts_like_count_insert" AFTER INSERT ON "post_likes" BEGIN UPDATE "posts" SET "like_count" = "like_count" + 1 WHERE id = new."post_id"; END;
--> statement-breakpoint
CREATE TRIGGER "posts_like_count_delete" AFTER DELETE ON "post_likes" BEGIN UPDATE "posts" SET "like_count" = "like_count" - 1 WHERE id = old."post_id"; END;
--> statement-breakpoint
CREATE TRIGGER "posts_like_count_update" AFTER UPDATE OF "post_id" ON "post_likes" BEGIN UPDATE "posts" SET "like_count" = "like_count" - 1 WHERE id = old."post_id"; UPDATE "posts" SET "like_count" = "like_count" + 1 WHERE id = new."post_id"; END;
--> statement-breakpoint
CREATE VIRTUAL TABLE "post_search" USING fts5("body", "subject", content='posts', tokenize='unicode61 remove_diacritics 2', prefix='1 2 3 4 5 6 7 8 9 10 11 12');
--> statement-breakpoint
CREATE TRIGGER "post_search_insert" AFTER INSERT ON "posts" BEGIN INSERT INTO "post_search" (rowid, "body", "subject") VALUES (new.rowid, new."body", new."subject"); END;
--> statement-breakpoint
CREATE TRIGGER "post_search_delete" AFTER DELETE ON "posts" BEGIN INSERT INTO "post_search" ("post_search", rowid, "body", "subject") VALUES ('delete', old.rowid, old."body", old."subject"); END;
--> statement-breakpoint
CREATE TRIGGER "post_search_update" AFTER UPDATE OF "body", "subject" ON "posts" BEGIN INSERT INTO "post_search" ("post_search", rowid, "body", "subject") VALUES ('delete', old.rowid, old."body", old."subject"); INSERT INTO "post_search" (rowid, "body", "subject") VALUES (new.rowid, new."body", new."subject"); END;
--> statement-breakpoint
CREATE TRIGGER "poll_options_vote_count_insert" AFTER INSERT ON "poll_votes" BEGIN UPDATE "poll_options" SET "vote_count" = "vote_count" + 1 WHERE id = new."option_id"; END;
--> statement-breakpoint
CREATE TRIGGER "poll_options_vote_count_delete" AFTER DELETE ON "poll_votes" BEGIN UPDATE "poll_options" SET "vote_count" = "vote_count" - 1 WHERE id = old."option_id"; END;
--> statement-breakpoint
CREATE TRIGGER "poll_options_vote_count_update" AFTER UPDATE OF "option_id" ON "poll_votes" BEGIN UPDATE "poll_options" SET "vote_count" = "vote_count" - 1 WHERE id = old."option_id"; UPDATE "poll_options" SET "vote_count" = "vote_count" + 1 WHERE id = new."option_id"; END;
--> statement-breakpoint
CREATE TRIGGER "events_checkins_insert" AFTER INSERT ON "event_checkins" BEGIN UPDATE "events" SET "checkins" = "checkins" + 1 WHERE id = new."event_id"; END;
--> statement-breakpoint
CREATE TRIGGER "events_checkins_delete" AFTER DELETE ON "event_checkins" BEGIN UPDATE "events" SET "checkins" = "checkins" - 1 WHERE id = old."event_id"; END;
--> statement-breakpoint
CREATE TRIGGER "events_checkins_update" AFTER UPDATE OF "event_id" ON "event_checkins" BEGIN UPDATE "events" SET "checkins" = "checkins" - 1 WHERE id = old."event_id"; UPDATE "events" SET "checkins" = "checkins" + 1 WHERE id = new."event_id"; END;
--> statement-breakpoint
CREATE TRIGGER "events_interested_insert" AFTER INSERT ON "event_interests" BEGIN UPDATE "events" SET "interested" = "interested" + 1 WHERE id = new."event_id"; END;
--> statement-breakpoint
CREATE TRIGGER "events_interested_delete" AFTER DELETE ON "event_interests" BEGIN UPDATE "events" SET "interested" = "interested" - 1 WHERE id = old."event_id"; END;
--> statement-breakpoint
CREATE TRIGGER "events_interested_update" AFTER UPDATE OF "event_id" ON "event_interests" BEGIN UPDATE "events" SET "interested" = "interested" - 1 WHERE id = old."event_id"; UPDATE "events" SET "interested" = "interested" + 1 WHERE id = new."event_id"; END;
--> statement-breakpoint
CREATE TRIGGER "professionals_rating_review_insert" AFTER INSERT ON "seller_reviews" BEGIN UPDATE "professionals" SET (rating_average, review_count) = (SELECT coalesce(avg(rating), 0), count(*) FROM "seller_reviews" WHERE seller_sub = new.seller_sub) WHERE sub = new.seller_sub; END;
--> statement-breakpoint
CREATE TRIGGER "professionals_rating_review_update" AFTER UPDATE ON "seller_reviews" BEGIN UPDATE "professionals" SET (rating_average, review_count) = (SELECT coalesce(avg(rating), 0), count(*) FROM "seller_reviews" WHERE seller_sub = new.seller_sub) WHERE sub = new.seller_sub; END;
--> statement-breakpoint
CREATE TRIGGER "professionals_rating_review_delete" AFTER DELETE ON "seller_reviews" BEGIN UPDATE "professionals" SET (rating_average, review_count) = (SELECT coalesce(avg(rating), 0), count(*) FROM "seller_reviews" WHERE seller_sub = old.seller_sub) WHERE sub = old.seller_sub; END;
--> statement-breakpoint
CREATE TRIGGER "professionals_rating_insert" AFTER INSERT ON "professionals" BEGIN UPDATE "professionals" SET (rating_average, review_count) = (SELECT coalesce(avg(rating), 0), count(*) FROM "seller_reviews" WHERE seller_sub = new.sub) WHERE sub = new.sub; END;
--> statement-breakpoint
CREATE VIRTUAL TABLE "professional_search" USING fts5("name", "title", "servicesTags", "keywords", "bio", content='professionals', tokenize='unicode61 remove_diacritics 2', prefix='1 2 3 4 5 6 7 8 9 10 11 12');
--> statement-breakpoint
CREATE TRIGGER "professional_search_insert" AFTER INSERT ON "professionals" BEGIN INSERT INTO "professional_search" (rowid, "name", "title", "servicesTags", "keywords", "bio") VALUES (new.rowid, new."name", new."title", new."servicesTags", new."keywords", new."bio"); END;
--> statement-breakpoint
CREATE TRIGGER "professional_search_delete" AFTER DELETE ON "professionals" BEGIN INSERT INTO "professional_search" ("professional_search", rowid, "name", "title", "servicesTags", "keywords", "bio") VALUES ('delete', old.rowid, old."name", old."title", old."servicesTags", old."keywords", old."bio"); END;
--> statement-breakpoint
CREATE TRIGGER "professional_search_update" AFTER UPDATE OF "name", "title", "servicesTags", "keywords", "bio" ON "professionals" BEGIN INSERT INTO "professional_search" ("professional_search", rowid, "name", "title", "servicesTags", "keywords", "bio") VALUES ('delete', old.rowid, old."name", old."title", old."servicesTags", old."keywords", old."bio"); INSERT INTO "professional_search" (rowid, "name", "title", "servicesTags", "keywords", "bio") VALUES (new.rowid, new."name", new."title", new."servicesTags", new."keywords", new."bio"); END;
--> statement-breakpoint
CREATE VIRTUAL TABLE "listing_search" USING fts5("title", "body", "category", content='listings', tokenize='unicode61 remove_diacritics 2', prefix='1 2 3 4 5 6 7 8 9 10 11 12');
--> statement-breakpoint
CREATE TRIGGER "listing_search_insert" AFTER INSERT ON "listings" BEGIN INSERT INTO "listing_search" (rowid, "title", "body", "category") VALUES (new.rowid, new."title", new."body", new."category"); END;
--> statement-breakpoint
CREATE TRIGGER "listing_search_delete" AFTER DELETE ON "listings" BEGIN INSERT INTO "listing_search" ("listing_search", rowid, "title", "body", "category") VALUES ('delete', old.rowid, old."title", old."body", old."category"); END;
--> statement-breakpoint
CREATE TRIGGER "listing_search_update" AFTER UPDATE OF "title", "body", "category" ON "listings" BEGIN INSERT INTO "listing_search" ("listing_search", rowid, "title", "body", "category") VALUES ('delete', old.rowid, old."title", old."body", old."category"); INSERT INTO "listing_search" (rowid, "title", "body", "category") VALUES (new.rowid, new."title", new."body", new."category"); END;
--> statement-breakpoint
CREATE TRIGGER "dating_profiles_like_count_insert" AFTER INSERT ON "dating_likes" BEGIN UPDATE "dating_profiles" SET "like_count" = "like_count" + 1 WHERE account_sub = new."to_sub"; END;
--> statement-breakpoint
CREATE TRIGGER "dating_profiles_like_count_delete" AFTER DELETE ON "dating_likes" BEGIN UPDATE "dating_profiles" SET "like_count" = "like_count" - 1 WHERE account_sub = old."to_sub"; END;
--> statement-breakpoint
CREATE TRIGGER "dating_profiles_like_count_update" AFTER UPDATE OF "to_sub" ON "dating_likes" BEGIN UPDATE "dating_profiles" SET "like_count" = "like_count" - 1 WHERE account_sub = old."to_sub"; UPDATE "dating_profiles" SET "like_count" = "like_count" + 1 WHERE account_sub = new."to_sub"; END;
--> statement-breakpoint
CREATE TRIGGER "dating_profiles_minor" AFTER UPDATE OF "birthdate" ON "accounts" WHEN new.birthdate > date('now', '-18 years') BEGIN UPDATE "dating_profiles" SET enabled = 0 WHERE account_sub = new.id; DELETE FROM "notices" WHERE recipient_sub = new.id AND kind IN ('dating_like','dating_arrow','dating_match'); END;
--> statement-breakpoint
CREATE TRIGGER "dating_profiles_off" AFTER UPDATE OF "enabled" ON "dating_profiles" WHEN NOT new.enabled BEGIN DELETE FROM "notices" WHERE actor_sub = new.account_sub AND kind IN ('dating_like','dating_arrow','dating_match'); END;
--> statement-breakpoint
CREATE TRIGGER "dating_profiles_city_insert" AFTER INSERT ON "dating_profiles" BEGIN UPDATE "dating_profiles" SET shown_city = coalesce(nullif(city, ''), (SELECT city FROM "accounts" WHERE id = account_sub)) WHERE account_sub = new.account_sub; END;
--> statement-breakpoint
CREATE TRIGGER "dating_profiles_city_update" AFTER UPDATE OF "city" ON "dating_profiles" BEGIN UPDATE "dating_profiles" SET shown_city = coalesce(nullif(city, ''), (SELECT city FROM "accounts" WHERE id = account_sub)) WHERE account_sub = new.account_sub; END;
--> statement-breakpoint
CREATE TRIGGER "dating_profiles_city_move" AFTER UPDATE OF "city" ON "accounts" BEGIN UPDATE "dating_profiles" SET shown_city = coalesce(nullif(city, ''), (SELECT city FROM "accounts" WHERE id = account_sub)) WHERE account_sub = new.id; END;
--> statement-breakpoint
CREATE TRIGGER "accounts_blocked_at" AFTER UPDATE OF "blocked" ON "accounts" WHEN new.blocked <> old.blocked BEGIN UPDATE "accounts" SET blocked_at = CASE WHEN new.blocked THEN CAST(unixepoch('subsec') * 1000 AS INTEGER) END WHERE id = new.id; END;
--> statement-breakpoint
CREATE TRIGGER "visits_seen" AFTER INSERT ON "visits" WHEN new.account_sub IS NOT NULL BEGIN UPDATE "accounts" SET last_seen_at = max(coalesce(last_seen_at, 0), new.created_at) WHERE id = new.account_sub; END;
--> statement-breakpoint
CREATE TRIGGER "stories_use" AFTER INSERT ON "stories" WHEN new.author_sub IS NOT NULL BEGIN INSERT INTO "past_uses" (account_sub, tool, created_at) VALUES (new.author_sub, 'stories', new.created_at); END;
--> statement-breakpoint
CREATE TRIGGER "boosts_use" AFTER INSERT ON "boosts" WHEN new.owner_sub IS NOT NULL BEGIN INSERT INTO "past_uses" (account_sub, tool, created_at) VALUES (new.owner_sub, 'boosts', CAST(unixepoch('subsec') * 1000 AS INTEGER)); END;
--> statement-breakpoint
CREATE TRIGGER "events_use" AFTER INSERT ON "events" WHEN new.author_sub IS NOT NULL BEGIN INSERT INTO "past_uses" (account_sub, tool, created_at) VALUES (new.author_sub, 'events', CAST(unixepoch('subsec') * 1000 AS INTEGER)); END;
--> statement-breakpoint
CREATE INDEX "visits_radio" ON "visits" (account_sub, created_at) WHERE path >= '/radio' and path < '/radip';
--> statement-breakpoint
CREATE TRIGGER "debates_participant_count_insert" AFTER INSERT ON "debate_participants" BEGIN UPDATE "debates" SET "participant_count" = "participant_count" + 1 WHERE id = new."debate_id"; END;
--> statement-breakpoint
CREATE TRIGGER "debates_participant_count_delete" AFTER DELETE ON "debate_participants" BEGIN UPDATE "debates" SET "participant_count" = "participant_count" - 1 WHERE id = old."debate_id"; END;
--> statement-breakpoint
CREATE TRIGGER "debates_participant_count_update" AFTER UPDATE OF "debate_id" ON "debate_participants" BEGIN UPDATE "debates" SET "participant_count" = "participant_count" - 1 WHERE id = old."debate_id"; UPDATE "debates" SET "participant_count" = "participant_count" + 1 WHERE id = new."debate_id"; END;
--> statement-breakpoint
CREATE TRIGGER "debates_side_a_count_insert" AFTER INSERT ON "debate_votes" BEGIN UPDATE "debates" SET "side_a_count" = "side_a_count" + 1 WHERE id = new."for_a"; END;
--> statement-breakpoint
CREATE TRIGGER "debates_side_a_count_delete" AFTER DELETE ON "debate_votes" BEGIN UPDATE "debates" SET "side_a_count" = "side_a_count" - 1 WHERE id = old."for_a"; END;
--> statement-breakpoint
CREATE TRIGGER "debates_side_a_count_update" AFTER UPDATE OF "for_a" ON "debate_votes" BEGIN UPDATE "debates" SET "side_a_count" = "side_a_count" - 1 WHERE id = old."for_a"; UPDATE "debates" SET "side_a_count" = "side_a_count" + 1 WHERE id = new."for_a"; END;
--> statement-breakpoint
CREATE TRIGGER "debates_side_b_count_insert" AFTER INSERT ON "debate_votes" BEGIN UPDATE "debates" SET "side_b_count" = "side_b_count" + 1 WHERE id = new."for_b"; END;
--> statement-breakpoint
CREATE TRIGGER "debates_side_b_count_delete" AFTER DELETE ON "debate_votes" BEGIN UPDATE "debates" SET "side_b_count" = "side_b_count" - 1 WHERE id = old."for_b"; END;
--> statement-breakpoint
CREATE TRIGGER "debates_side_b_count_update" AFTER UPDATE OF "for_b" ON "debate_votes" BEGIN UPDATE "debates" SET "side_b_count" = "side_b_count" - 1 WHERE id = old."for_b"; UPDATE "debates" SET "side_b_count" = "side_b_count" + 1 WHERE id = new."for_b"; END;
--> statement-breakpoint
CREATE TRIGGER "service_requests_proposal_count_insert" AFTER INSERT ON "proposals" BEGIN UPDATE "service_requests" SET "proposal_count" = "proposal_count" + 1 WHERE id = new."request_id"; END;
--> statement-breakpoint
CREATE TRIGGER "service_requests_proposal_count_delete" AFTER DELETE ON "proposals" BEGIN UPDATE "service_requests" SET "proposal_count" = "proposal_count" - 1 WHERE id = old."request_id"; END;
--> statement-breakpoint
CREATE TRIGGER "service_requests_proposal_count_update" AFTER UPDATE OF "request_id" ON "proposals" BEGIN UPDATE "service_requests" SET "proposal_count" = "proposal_count" - 1 WHERE id = old."request_id"; UPDATE "service_requests" SET "proposal_count" = "proposal_count" + 1 WHERE id = new."request_id"; END;
--> statement-breakpoint
CREATE VIRTUAL TABLE "creator_search" USING fts5("nome", "handle", "cidade", "categorias", content='creators', tokenize='unicode61 remove_diacritics 2', prefix='1 2 3 4 5 6 7 8 9 10 11 12');
--> statement-breakpoint
CREATE TRIGGER "creator_search_insert" AFTER INSERT ON "creators" BEGIN INSERT INTO "creator_search" (rowid, "nome", "handle", "cidade", "categorias") VALUES (new.rowid, new."nome", new."handle", new."cidade", new."categorias"); END;
--> statement-breakpoint
CREATE TRIGGER "creator_search_delete" AFTER DELETE ON "creators" BEGIN INSERT INTO "creator_search" ("creator_search", rowid, "nome", "handle", "cidade", "categorias") VALUES ('delete', old.rowid, old."nome", old."handle", old."cidade", old."categorias"); END;
--> statement-breakpoint
CREATE TRIGGER "creator_search_update" AFTER UPDATE OF "nome", "handle", "cidade", "categorias" ON "creators" BEGIN INSERT INTO "creator_search" ("creator_search", rowid, "nome", "handle", "cidade", "categorias") VALUES ('delete', old.rowid, old."nome", old."handle", old."cidade", old."categorias"); INSERT INTO "creator_search" (rowid, "nome", "handle", "cidade", "categorias") VALUES (new.rowid, new."nome", new."handle", new."cidade", new."categorias"); END;
--> statement-breakpoint
CREATE VIRTUAL TABLE "opportunity_search" USING fts5("negocio", "titulo", "descricao", "cidade", "categoria", content='opportunities', tokenize='unicode61 remove_diacritics 2', prefix='1 2 3 4 5 6 7 8 9 10 11 12');
--> statement-breakpoint
CREATE TRIGGER "opportunity_search_insert" AFTER INSERT ON "opportunities" BEGIN INSERT INTO "opportunity_search" (rowid, "negocio", "titulo", "descricao", "cidade", "categoria") VALUES (new.rowid, new."negocio", new."titulo", new."descricao", new."cidade", new."categoria"); END;
--> statement-breakpoint
CREATE TRIGGER "opportunity_search_delete" AFTER DELETE ON "opportunities" BEGIN INSERT INTO "opportunity_search" ("opportunity_search", rowid, "negocio", "titulo", "descricao", "cidade", "categoria") VALUES ('delete', old.rowid, old."negocio", old."titulo", old."descricao", old."cidade", old."categoria"); END;
--> statement-breakpoint
CREATE TRIGGER "opportunity_search_update" AFTER UPDATE OF "negocio", "titulo", "descricao", "cidade", "categoria" ON "opportunities" BEGIN INSERT INTO "opportunity_search" ("opportunity_search", rowid, "negocio", "titulo", "descricao", "cidade", "categoria") VALUES ('delete', old.rowid, old."negocio", old."titulo", old."descricao", old."cidade", old."categoria"); INSERT INTO "opportunity_search" (rowid, "negocio", "titulo", "descricao", "cidade", "categoria") VALUES (new.rowid, new."negocio", new."titulo", new."descricao", new."cidade", new."categoria"); END;
--> statement-breakpoint
CREATE TRIGGER "listings_announcement" AFTER UPDATE OF title, body, city ON "listings" BEGIN
    UPDATE "posts" SET subject = new.title, body = new.body, city = new.city WHERE listing_id = new.id; END;
--> statement-breakpoint
CREATE TRIGGER "listings_boosted_insert" AFTER INSERT ON "boosts" WHEN new.kind = 'market' BEGIN UPDATE "listings" SET boosted = EXISTS (SELECT 1 FROM "boosts" WHERE kind = 'market' AND ref_id = "listings".id
  AND views < target_views AND ends_at > unixepoch('subsec') * 1000) WHERE id = new.ref_id; END;
--> statement-breakpoint
CREATE TRIGGER "listings_boosted_update" AFTER UPDATE ON "boosts"
    WHEN new.kind = 'market' AND (new.views >= new.target_views OR new.ends_at <> old.ends_at) BEGIN UPDATE "listings" SET boosted = EXISTS (SELECT 1 FROM "boosts" WHERE kind = 'market' AND ref_id = "listings".id
  AND views < target_views AND ends_at > unixepoch('subsec') * 1000) WHERE id = new.ref_id; END;
--> statement-breakpoint
CREATE TRIGGER "listings_boosted_delete" AFTER DELETE ON "boosts" WHEN old.kind = 'market' BEGIN UPDATE "listings" SET boosted = EXISTS (SELECT 1 FROM "boosts" WHERE kind = 'market' AND ref_id = "listings".id
  AND views < target_views AND ends_at > unixepoch('subsec') * 1000) WHERE id = old.ref_id; END;
