import { useEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import { settings } from '#core/config/settings';
import type { SupportChatVisitor } from '#core/config/supportChat';
import { asText, firstOf, isRecord } from '#core/kit/answers';
import { getFacilityId, getFacilityName, type StoredSessionUser } from '#core/session/sessionStore';
import { useIsAvailable } from '../shell/usePresence';
import { tellRunningChat } from './runningChat';
import { useSupportFrame } from './useSupportFrame';
import './support-chat.css';

/** Who asks for support, as the operator's desk sees them. */
export function visitorOf(user: StoredSessionUser | null | undefined): SupportChatVisitor {
  const [role] = Array.isArray(user?.roles) ? user.roles : [];
  const visitor = {
    name: asText(user?.name) || [user?.firstName, user?.lastName].filter(Boolean).join(' '),
    email: asText(user?.email),
    facility: asText(firstOf(getFacilityName(), getFacilityId())),
    role: asText(firstOf(user?.role, isRecord(role) ? role.name : role)),
  };
  return Object.fromEntries(Object.entries(visitor).filter(([, value]) => value));
}

interface SupportChatHostProps {
  /** Who is signed in; nobody on the sign-in page. */
  user?: StoredSessionUser | null;
}

/**
 * Runs the chat with the operator's support desk, once a page; the frames' `SupportButton` opens it. Nothing where
 * no chat service is set up.
 */
export function SupportChatHost({ user }: SupportChatHostProps) {
  if (!settings.supportChatUrl || !settings.supportChatOrigin) return null;
  return createPortal(<SupportChat user={user} />, document.body);
}

/** The frame is a page of its own, and takes its time: whoever has just come sees first what they came for. */
function useIsItsTurn(): boolean {
  const [isTurn, setTurn] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setTurn(true), 1_000);
    return () => clearTimeout(timer);
  }, []);
  return isTurn;
}

function SupportChat({ user }: SupportChatHostProps) {
  const online = useIsAvailable();
  const isTurn = useIsItsTurn();
  const frame = useSupportFrame(online, visitorOf(user));
  const { expanded, open, retry } = frame;
  const status = online ? frame.status : 'offline';

  useEffect(() => tellRunningChat({ status, expanded, open, retry }), [status, expanded, open, retry]);
  useEffect(() => () => tellRunningChat(undefined), []);

  if (!isTurn || (status !== 'loading' && status !== 'ready')) return null;
  return (
    <iframe
      key={frame.generation}
      ref={frame.ref}
      className="support-frame"
      title="Support Chat"
      src={frame.address}
      // An outside script runs there: it may neither take the window along nor see or hear anybody.
      sandbox="allow-scripts allow-same-origin allow-forms allow-popups"
      allow="camera 'none'; microphone 'none'; display-capture 'none'; geolocation 'none'"
      data-expanded={expanded || undefined}
      // Nothing of it can be seen until it is open.
      aria-hidden={!expanded || undefined}
      tabIndex={expanded ? undefined : -1}
      onError={frame.fail}
    />
  );
}
