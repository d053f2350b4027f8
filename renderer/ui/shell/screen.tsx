import { type ComponentType, type LazyExoticComponent, lazy } from 'react';
import type { StoredSessionUser } from '#core/session/sessionStore';
import type { Navigate } from './views';

/** What every screen of a dashboard receives. */
export interface ScreenProps {
  user: StoredSessionUser;
  onNavigate: Navigate;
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
