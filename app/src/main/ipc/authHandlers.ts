import { session } from 'electron';
import type { CurrentUser } from '../../shared/bridgeTypes';
import { log, messageOf } from '../log';
import type { SettingsStore } from '../SettingsStore';
import { fieldsOf } from './arguments';
import { handle } from './handle';

const USER_ROLES = ['admin', 'doctor', 'pharmacist', 'nurse', 'lab_technician'];

/** Remembers who signed in. Signing in itself happens in the pages, against the health-record server. */
export function registerAuthHandlers(store: SettingsStore): void {
  let currentUser: CurrentUser | null = null;

  handle('auth:login', argument => {
    const { username, role, id } = fieldsOf(argument);
    if (typeof username !== 'string' || !role) return { success: false, error: 'Invalid credentials' };
    if (typeof role !== 'string' || !USER_ROLES.includes(role))
      return { success: false, error: 'Invalid role' };
    const user: CurrentUser = {
      id: typeof id === 'string' || typeof id === 'number' ? String(id) : null,
      name: username,
      role,
      timestamp: Date.now(),
    };
    store.set('currentUser', user);
    currentUser = user;
    return { success: true, user };
  });

  handle('auth:logout', async () => {
    currentUser = null;
    store.delete('currentUser');
    // The platform keeps every answer that a page has read on the disk, and would keep it for the next person.
    await session.defaultSession
      .clearCache()
      .catch(error => log.warn('The cache was not cleared:', messageOf(error)));
    return { success: true };
  });

  handle(
    'auth:getCurrentUser',
    () => currentUser ?? (store.get('currentUser') as CurrentUser | undefined) ?? null,
  );
}
