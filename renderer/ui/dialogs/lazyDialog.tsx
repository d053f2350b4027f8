import type { ComponentType, ReactNode } from 'react';
import { Awaited, screen } from '../shell/screen';

/**
 * A dialog that is loaded when it is first opened, as most screens that offer it are opened without:
 * `export const DischargeDialog = lazyDialog(() => import('../discharge/DischargeDialog').then(m => m.DischargeDialog))`.
 * The screen under it stays while it loads.
 */
export function lazyDialog<P extends object>(load: () => Promise<ComponentType<P>>) {
  const Dialog = screen(load);
  return (props: P): ReactNode => (
    <Awaited>
      <Dialog {...props} />
    </Awaited>
  );
}
