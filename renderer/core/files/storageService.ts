import { listen } from '#core/events/windowEvents';
import * as pendingPhotos from './pendingPhotos';
import * as addresses from './signedAddresses';
import { extractUploadKey, uploads } from './uploads';

/** Files of the health records: sent, shown by signed addresses, and photos that wait for their upload. */
export const storageService = {
  ...uploads,
  extractUploadKey,
  ...addresses,
  ...pendingPhotos,
};

// The next person to sign in has no right to what the last one could see.
if (typeof window !== 'undefined') listen('velto:logout', addresses.clearCache);
