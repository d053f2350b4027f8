import type { CurrentUser } from '../../shared/bridgeTypes';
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

  handle('auth:logout', () => {
    currentUser = null;
    store.delete('currentUser');
    return { success: true };
  });

  handle(
    'auth:getCurrentUser',
    () => currentUser ?? (store.get('currentUser') as CurrentUser | undefined) ?? null,
  );
}
