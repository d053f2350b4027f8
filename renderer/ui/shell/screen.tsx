import {
  type ComponentType,
  type FunctionComponent,
  Suspense,
  type SuspenseProps,
  use,
  useLayoutEffect,
  useReducer,
} from 'react';
import type { StoredSessionUser } from '#core/session/sessionStore';
import type { Navigate } from './views';

/** What every screen of a dashboard receives. */
export interface ScreenProps {
  user: StoredSessionUser;
  onNavigate: Navigate;
  /** Signs out after the question about unsent work; fails only for reasons the screen must show. */
  onLogout: () => Promise<void> | void;
}

const waiting = new Set<() => void>();
let arrived = 0;

/**
 * `<Suspense>` for what is loaded when it is first opened: it shows `fallback` meanwhile, or nothing. React itself would
 * keep back whatever has waited for up to 300 ms, unless somebody draws it again.
 */
export function Awaited(props: SuspenseProps) {
  const [, drawAgain] = useReducer((count: number) => count + 1, 0);
  const known = arrived;
  useLayoutEffect(() => {
    waiting.add(drawAgain);
    return () => void waiting.delete(drawAgain);
  }, []);
  useLayoutEffect(() => {
    if (arrived !== known) drawAgain();
  });
  return <Suspense {...props} />;
}

/** How what could not be loaded is asked for once more, by its failure. */
const notLoaded = new WeakMap<object, () => Promise<unknown>>();

/**
 * After a failure while drawing. A part of the application that an update has taken from the disk comes back with the whole
 * page alone.
 */
export function drawOnceMore(failure: unknown, draw: () => void): void {
  const load = failure instanceof Error ? notLoaded.get(failure) : undefined;
  if (load) load().then(draw, () => window.location.reload());
  else draw();
}

/** Loaded when it is first drawn, or asked for before. */
export type LoadedScreen<P> = FunctionComponent<P> & { load: () => Promise<unknown> };

/**
 * A screen that is loaded when it is first opened:
 * `patientDetails: screen(() => import('./profile/PatientProfile').then(m => m.PatientProfile))`.
 * Where that fails, opening it again loads it again; what failed before anybody has opened it was no failure for them.
 */
export function screen<P extends object>(load: () => Promise<ComponentType<P>>): LoadedScreen<P> {
  let loading: Promise<ComponentType<P>> | undefined;
  let hasFailed = false;
  let isAwaited = false;
  const begin = (): Promise<ComponentType<P>> => {
    if (loading) return loading;
    const asked = load();
    loading = asked;
    const drawAgain = () => {
      arrived += 1;
      for (const draw of waiting) draw();
    };
    asked.then(
      value => {
        // By this React knows that it is there, and draws it at once.
        Object.assign(asked, { status: 'fulfilled', value });
        drawAgain();
      },
      reason => {
        if (reason instanceof Error) notLoaded.set(reason, loadOnceMore);
        if (isAwaited) hasFailed = true;
        else loading = undefined;
        Object.assign(asked, { status: 'rejected', reason });
        drawAgain();
      },
    );
    return asked;
  };
  const loadAgain = () => {
    if (!hasFailed) return;
    loading = undefined;
    hasFailed = false;
    isAwaited = false;
  };
  const loadOnceMore = () => {
    loadAgain();
    return begin();
  };
  const draw = (props: P) => {
    isAwaited = true;
    // React draws what has failed twice in a row before it shows the failure. Whoever draws it later tries again.
    if (hasFailed) setTimeout(loadAgain);
    const Shown = use(begin());
    return <Shown {...props} />;
  };
  return Object.assign(draw, { load: begin });
}
