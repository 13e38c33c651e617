CREATE INDEX `door_reads_photo` ON `door_reads` (`photo_key`) WHERE photo_key is not null;
