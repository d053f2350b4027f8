import { type ComponentType, type FunctionComponent, lazy } from 'react';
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
 * Where that fails, opening it again loads it again.
 */
export function screen<P extends object>(load: () => Promise<ComponentType<P>>): FunctionComponent<P> {
  let hasFailed = false;
  const begin = () =>
    lazy(async () => {
      try {
        return { default: (await load()) as ComponentType<object> };
      } catch (error) {
        hasFailed = true;
        throw error;
      }
    });
  let Shown = begin();
  const loadAgain = () => {
    if (hasFailed) Shown = begin();
    hasFailed = false;
  };
  return (props: P) => {
    // React draws what has failed twice in a row before it shows the failure. Whoever draws it later tries again.
    if (hasFailed) setTimeout(loadAgain);
    return <Shown {...props} />;
  };
}
