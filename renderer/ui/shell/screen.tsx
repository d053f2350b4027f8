import { type ComponentType, type LazyExoticComponent, lazy } from 'react';
import type { StoredSessionUser } from '#core/session/sessionStore';

/** What every screen of the administrator pages receives. */
export interface ScreenProps {
  user: StoredSessionUser;
  /** Opens another screen by its identifier; the options are that screen's own. */
  onNavigate: (view: string, options?: Record<string, unknown> | null) => void;
  /** Signs out after the question about unsent work; fails only for reasons the screen must show. */
  onLogout: () => Promise<void> | void;
}

/**
 * A screen that is loaded when it is first opened:
 * `patientDetails: screen(() => import('./profile/PatientProfile').then(m => m.PatientProfile))`.
 */
export function screen<P>(load: () => Promise<ComponentType<P>>): LazyExoticComponent<ComponentType<P>> {
  return lazy(async () => ({ default: await load() }));
}
