import { createRequire } from 'node:module';
import { MemoryStorage } from '#core/cache/memoryStorage';

/** Loaded by whoever first opens a database: most tests try rules and never do. */
const databases = (part: 'indexedDB' | 'IDBKeyRange') =>
  new Proxy(
    {},
    {
      get(_, name) {
        const own = createRequire(import.meta.url)('fake-indexeddb')[part];
        const value = Reflect.get(own, name);
        return typeof value === 'function' ? value.bind(own) : value;
      },
    },
  );

// Every test file in Node.js has an empty device of its own, as it has in the browser. Dexie finds the databases under
// this older name as well, while the modules that read the queue as soon as they are loaded see none and wait.
Object.assign(globalThis, {
  localStorage: new MemoryStorage(),
  sessionStorage: new MemoryStorage(),
  webkitIndexedDB: databases('indexedDB'),
  webkitIDBKeyRange: databases('IDBKeyRange'),
});
