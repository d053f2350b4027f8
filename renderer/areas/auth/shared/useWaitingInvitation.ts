import { useEffect } from 'react';
import { desktopBridge } from '#core/bridge/bridge';

/**
 * For a sign-in form, which stands there only while nobody works on the page: an invitation whose link was opened
 * has waited for that, and its set-up begins now. `isFree`: nobody is in the middle of something there.
 */
export function useWaitingInvitation(isFree: boolean): void {
  useEffect(() => {
    const bridge = desktopBridge();
    const links = bridge?.deepLink;
    if (!links || !isFree) return;
    const id = links.onSetup(() => void bridge.dashboard?.switch('surveillance')?.catch(() => {}));
    return () => links.removeSetupListener(id);
  }, [isFree]);
}
