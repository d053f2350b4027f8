import { type ComponentType, type ReactNode, Suspense, useEffect, useState } from 'react';
import { type LoadedScreen, screen } from '../shell/screen';

/**
 * A dialog that is loaded when it is first opened, as most screens that offer it are opened without:
 * `export const DischargeDialog = lazyDialog(() => import('../discharge/DischargeDialog').then(m => m.DischargeDialog))`.
 * The screen under it stays while it loads.
 */
export function lazyDialog<P extends object>(load: () => Promise<ComponentType<P>>) {
  const Dialog = screen(load);
  return (props: P): ReactNode => (
    <OnceLoaded load={Dialog.load}>
      <Dialog {...props} />
    </OnceLoaded>
  );
}

/** Left to Suspense alone, what is asked for would be shown 300 ms later, however soon it is there. */
function OnceLoaded({ load, children }: Pick<LoadedScreen<object>, 'load'> & { children: ReactNode }) {
  // What was opened before is drawn at once: parts of a page would else make the rest of it jump.
  const [isReady, setReady] = useState(() => load().status === 'fulfilled');
  useEffect(() => {
    let isOpen = true;
    const show = () => isOpen && setReady(true);
    // What could not be loaded says so where it is drawn.
    load().then(show, show);
    return () => {
      isOpen = false;
    };
  }, [load]);
  return isReady && <Suspense fallback={null}>{children}</Suspense>;
}
