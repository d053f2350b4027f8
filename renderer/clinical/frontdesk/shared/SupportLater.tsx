import { useEffect, useState } from 'react';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { SupportChatHost } from '#ui/support-chat/SupportChatHost';

/** The support chat is a page of its own: it loads once the dashboard leaves the machine time for it. */
export function SupportLater({ user }: { user: StoredSessionUser }) {
  const [isTime, setIsTime] = useState(false);
  useEffect(() => {
    const waiting = requestIdleCallback(() => setIsTime(true), { timeout: 3_000 });
    return () => cancelIdleCallback(waiting);
  }, []);
  return isTime ? <SupportChatHost user={user} /> : null;
}
