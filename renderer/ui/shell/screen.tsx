import { type ComponentType, type FunctionComponent, use } from 'react';
import type { StoredSessionUser } from '#core/session/sessionStore';
import type { Navigate } from './views';

/** What every screen of a dashboard receives. */
export interface ScreenProps {
  user: StoredSessionUser;
  onNavigate: Navigate;
  /** Signs out after the question about unsent work; fails only for reasons the screen must show. */
  onLogout: () => Promise<void> | void;
}

/** Loaded when it is first drawn, or asked for before. */
export type LoadedScreen<P> = FunctionComponent<P> & {
  /** Says "fulfilled" once it is there. */
  load: () => Promise<unknown> & { status?: string };
};

/**
 * A screen that is loaded when it is first opened:
 * `patientDetails: screen(() => import('./profile/PatientProfile').then(m => m.PatientProfile))`.
 * Where that fails, opening it again loads it again.
 */
export function screen<P extends object>(load: () => Promise<ComponentType<P>>): LoadedScreen<P> {
  let loading: Promise<ComponentType<P>> | undefined;
  let hasFailed = false;
  const begin = (): Promise<ComponentType<P>> => {
    if (loading) return loading;
    const asked = load();
    loading = asked;
    asked.then(
      // React draws at once what says that it is there. It would keep back whatever has waited for up to 300 ms.
      value => Object.assign(asked, { status: 'fulfilled', value }),
      () => {
        hasFailed = true;
      },
    );
    return asked;
  };
  const loadAgain = () => {
    if (hasFailed) loading = undefined;
    hasFailed = false;
  };
  const draw = (props: P) => {
    // React draws what has failed twice in a row before it shows the failure. Whoever draws it later tries again.
    if (hasFailed) setTimeout(loadAgain);
    const Shown = use(begin());
    return <Shown {...props} />;
  };
  return Object.assign(draw, { load: begin });
}
