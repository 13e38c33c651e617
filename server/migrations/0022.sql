-- Drivers keep what they earned with somebody who has left, not from which door to which.
UPDATE rides SET "from" = '', "to" = '', lat = NULL, lng = NULL, share_token = NULL,
  origin_lat = round(origin_lat, 2), origin_lng = round(origin_lng, 2),
  destination_lat = round(destination_lat, 2), destination_lng = round(destination_lng, 2)
WHERE client_sub IS NULL;
-- Nor does the bell keep the beginning of posts that are gone.
DELETE FROM notices WHERE entity = 'post' AND entity_id NOT IN (SELECT id FROM posts);
