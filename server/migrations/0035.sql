-- An invitation to the radio opens a room: it stood with the first page that somebody had seen, and as whoever had invited them.
UPDATE acquisitions SET path = substr(path, 1, instr(path, '?') - 1) WHERE path LIKE '/radio?%' OR path LIKE '/radio/?%';
UPDATE acquisitions SET invited_by = '' WHERE invited_by IN (SELECT invite_token FROM radio_rooms);
