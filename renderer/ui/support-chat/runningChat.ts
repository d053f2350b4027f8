import { useSyncExternalStore } from 'react';
import type { FrameStatus } from './useSupportFrame';

/** The chat that this page runs, for the button that opens it from another place of the page. */
export interface RunningChat {
  status: FrameStatus | 'offline';
  expanded: boolean;
  open: () => void;
  retry: () => void;
}

let running: RunningChat | undefined;
const subscribers = new Set<() => void>();

export function tellRunningChat(chat: RunningChat | undefined): void {
  running = chat;
  for (const changed of subscribers) changed();
}

const subscribe = (changed: () => void) => {
  subscribers.add(changed);
  return () => subscribers.delete(changed);
};

/** Undefined where no chat service is set up, and while none has started. */
export const useRunningChat = () => useSyncExternalStore(subscribe, () => running);
