DROP INDEX `seller_reviews_seller`;
DROP INDEX `deliveries_record`;
DROP INDEX `rides_driver`;
CREATE INDEX `accounts_blocked` ON `accounts` (`id`) WHERE blocked;
CREATE INDEX `seller_reviews_seller` ON `seller_reviews` (`seller_sub`,`author_sub`,`rating`);
CREATE INDEX `deliveries_record` ON `deliveries` (`courier_sub`,`status`);
CREATE INDEX `deliveries_rated` ON `deliveries` (`courier_sub`,`client_sub`,`rated_at`,`rating`) WHERE rating is not null;
CREATE INDEX `rides_driver` ON `rides` (`driver_sub`,`status`,`ended_at`);
CREATE INDEX `rides_rated` ON `rides` (`driver_sub`,`client_sub`,`rated_at`,`rating`) WHERE rating is not null;
