import { type IpcMainInvokeEvent, ipcMain } from 'electron';
import type { ChannelAnswer, HostChannel } from '../../shared/bridgeTypes';
import { log, messageOf } from '../log';
import { pageOf } from '../pages';

type Answer<C extends HostChannel> = ChannelAnswer<C> | Promise<ChannelAnswer<C>>;

/** How each kind of channel says no. Pages read these fields whatever went wrong. */
function refusal(channel: HostChannel, error: string): unknown {
  if (channel === 'auth:getCurrentUser' || channel === 'data:get') return null;
  if (channel === 'system:isOnline') return false;
  if (channel === 'system:openExternal' || channel === 'system:fetchDocument')
    return { ok: false, reason: error };
  return { success: false, error };
}

/** Only a page of the application may ask, and only as the whole window, never from a frame inside it. */
function isOwnPage({ senderFrame }: IpcMainInvokeEvent): boolean {
  return senderFrame !== null && senderFrame.parent === null && pageOf(senderFrame.url) !== undefined;
}

/**
 * Installs one request channel. The argument comes from a page, so it is anything until it was checked; a
 * failure is answered, never thrown into the page.
 */
export function handle<C extends HostChannel>(
  channel: C,
  answer: (argument: unknown, event: IpcMainInvokeEvent) => Answer<C>,
): void {
  ipcMain.handle(channel, async (event, argument: unknown) => {
    if (!isOwnPage(event)) {
      log.warn(`[Security] Refused ${channel} to a sender that is no page of the application`);
      return refusal(channel, 'Not allowed');
    }
    try {
      return await answer(argument, event);
    } catch (error) {
      log.error(`${channel} failed:`, messageOf(error));
      return refusal(channel, 'Request failed');
    }
  });
}
