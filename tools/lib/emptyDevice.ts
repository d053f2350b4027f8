import { beforeEach } from 'vitest';

// Test files that one browser window runs after each other share its storage: each begins on an empty device, or
// what one left in the queue would wait there in the next.
localStorage.clear();
const databases = await indexedDB.databases();
await Promise.all(
  databases.map(
    ({ name = '' }) =>
      new Promise<void>(done => {
        const removal = indexedDB.deleteDatabase(name);
        removal.onsuccess = removal.onerror = removal.onblocked = () => done();
      }),
  ),
);

// What a window keeps for its next page, such as why somebody was signed out, is nothing that the next test knows of.
beforeEach(() => sessionStorage.clear());
