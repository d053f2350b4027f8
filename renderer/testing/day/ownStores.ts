import 'fake-indexeddb/auto';
import { AsyncLocalStorage } from 'node:async_hooks';
import { IDBFactory } from 'fake-indexeddb';
import { MemoryStorage } from '#core/cache/memoryStorage';

/** What one device has for itself: its stores, and the line between it and the servers. */
export class Device {
  readonly databases = new IDBFactory();
  readonly storage = new MemoryStorage();
  isLineDead = false;
  /** So many writes arrive and are done, and their answers are lost. */
  answersToLose = 0;

  constructor(readonly name: string) {}
}

/** Whose code runs at this moment, however many devices are at work side by side. */
export const atWork = new AsyncLocalStorage<Device>();

const without = new Device('none');
export const deviceOfNow = () => atWork.getStore() ?? without;

/** The databases of whoever is at work. */
export const ownDatabases: IDBFactory = new Proxy(without.databases, {
  get(_, name) {
    const { databases } = deviceOfNow();
    const value = Reflect.get(databases, name);
    return typeof value === 'function' ? value.bind(databases) : value;
  },
});
