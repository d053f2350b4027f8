import { writeText } from './roomyStorage';
import { addKeptKey, removeKey } from './scopedStorage';

export interface KeptItem<T> {
  read: () => T;
  /** False when the device has no room for it. */
  write: (value: T) => boolean;
  remove: () => void;
}

/**
 * Something that this device keeps whoever signs in or out: a choice, a draft, what was dismissed. It is declared
 * where it is written, and `read` makes of whatever is stored (or of `undefined`) what screens use:
 *
 *     const filters = keptItem(`velto_dept_ws_filters_${id}`, stored => (isRecord(stored) ? stored : {}));
 *
 * Everything else under "velto_" is a copy that the next sign-in removes. What belongs to one person carries their
 * identifier in its key: the next one reads the same storage.
 */
export function keptItem<T>(key: `velto_${string}`, read: (stored: unknown) => T): KeptItem<T> {
  return {
    read() {
      try {
        const text = localStorage.getItem(key);
        return read(text === null ? undefined : JSON.parse(text));
      } catch {
        return read(undefined);
      }
    },
    write: value => addKeptKey(key) && writeText(key, JSON.stringify(value ?? null)),
    remove: () => void removeKey(key),
  };
}
