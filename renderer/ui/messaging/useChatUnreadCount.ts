import { useEffect } from 'react';
import { useBadgeCount } from '../shell/badges';

/** How many messages wait unread in all rooms; counted anew at once whenever `refreshKey` changes. */
export function useChatUnreadCount(enabled = true, refreshKey?: unknown): number {
  useEffect(() => {
    // The frame is drawn before the live channel's code is there; the count follows.
    if (enabled) void import('./services/chatUnread');
  }, [enabled]);
  return useBadgeCount('chat', enabled, refreshKey);
}
