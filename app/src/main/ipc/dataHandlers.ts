/*
 * Lets pages read, write and delete entries of the settings store, but only under the listed
 * prefixes: each handler tests the key with isAllowedKey before it touches the store.
 */
import { log, messageOf } from '../log';
import type { SettingsStore } from '../SettingsStore';
import { fieldsOf, isText } from './arguments';
import { handle } from './handle';

/** The host's own keys begin with none of these. */
const ALLOWED_KEY_PREFIXES = ['settings.', 'preferences.', 'ui.', 'cache.', 'facility.', 'theme.'];

export function isAllowedKey(key: unknown): key is string {
  // 'ui.columns' passes; 'currentUser', which the sign-in handlers keep in the same store, does
  // not.
  return isText(key) && ALLOWED_KEY_PREFIXES.some(prefix => key.startsWith(prefix));
}

const denied = { success: false, error: 'Access denied: key not in allowed namespace' };

export function registerDataHandlers(store: SettingsStore): void {
  handle('data:save', argument => {
    const { key, value } = fieldsOf(argument);
    if (!isAllowedKey(key)) return denied;
    try {
      store.set(key, value);
      return { success: true };
    } catch (error) {
      log.error('data:save failed:', messageOf(error));
      return { success: false, error: 'Save operation failed' };
    }
  });

  // A refused key and a key without a value both read as null, so a page can't tell them apart.
  handle('data:get', key => (isAllowedKey(key) ? (store.get(key) ?? null) : null));

  handle('data:delete', key => {
    if (!isAllowedKey(key)) return denied;
    try {
      store.delete(key);
      return { success: true };
    } catch (error) {
      log.error('data:delete failed:', messageOf(error));
      return { success: false, error: 'Delete operation failed' };
    }
  });
}
