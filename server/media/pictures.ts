import { deleteMedia, getMedia } from './media';

/** The file behind a profile's picture or cover. */
export const pictureKey = (address: string) => address.replace(/^\/media\//, '').replace('%2F', '/');

/** What somebody took off their profile is gone, also from its address. */
export function deletePicture(owner: string, address: string | null) {
  const key = pictureKey(address ?? '');
  if (/^(avatar|cover)\//.test(key) && getMedia(key)?.owner_sub === owner) deleteMedia(key);
}
