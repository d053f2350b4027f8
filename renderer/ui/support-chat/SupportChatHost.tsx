import { Button, CloseButton } from '@mantine/core';
import { type ReactNode, useEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import { settings } from '#core/config/settings';
import type { SupportChatVisitor } from '#core/config/supportChat';
import { asText, firstOf, isRecord } from '#core/kit/answers';
import { getFacilityId, getFacilityName, type StoredSessionUser } from '#core/session/sessionStore';
import { useIsAvailable } from '../shell/usePresence';
import { SupportBubble } from './SupportBubble';
import { type FrameStatus, useSupportFrame } from './useSupportFrame';
import './support-chat.css';

type Failure = Exclude<FrameStatus, 'loading' | 'ready'>;

const reasons: Record<Failure, () => string> = {
  error: () =>
    'The chat page could not be loaded — this build may be missing dist/support-chat-frame/. Run a full rebuild.',
  unreachable: () =>
    `Could not reach the support chat service (${settings.supportChatName}). Check the internet connection, or whether ${settings.supportChatName} is blocked on this network.`,
  timeout: () =>
    'The support chat service did not start within 20 seconds — it may be slow or blocked on this network. Try Retry.',
};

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

/** The way to the operator's support desk, on every dashboard. Nothing where no chat service is set up. */
export function SupportChatHost({ user }: SupportChatHostProps) {
  if (!settings.supportChatUrl || !settings.supportChatOrigin) return null;
  return createPortal(<SupportChat user={user} />, document.body);
}

function SupportChat({ user }: SupportChatHostProps) {
  const online = useIsAvailable();
  const [dismissed, setDismissed] = useState<'offline' | FrameStatus>();
  const frame = useSupportFrame(online, visitorOf(user));
  const { status, expanded } = frame;

  useEffect(() => {
    if (online) setDismissed(before => (before === 'offline' ? undefined : before));
  }, [online]);

  if (!online) {
    return (
      dismissed !== 'offline' && (
        <Notice kind="offline" onDismiss={() => setDismissed('offline')}>
          Offline Mode: Live support chat is unavailable while offline. Your queued data will sync
          automatically when connectivity is restored.
        </Notice>
      )
    );
  }
  if (status !== 'loading' && status !== 'ready') {
    return (
      dismissed !== status && (
        <Notice kind="failed" onDismiss={() => setDismissed(status)}>
          <strong>Support chat failed to load.</strong>
          <span>{reasons[status]()}</span>
          <Button
            size="xs"
            variant="white"
            color="red"
            onClick={() => {
              setDismissed(undefined);
              frame.retry();
            }}
          >
            Retry
          </Button>
        </Notice>
      )
    );
  }
  return (
    <>
      <iframe
        key={frame.generation}
        ref={frame.ref}
        className="support-frame"
        title="Support Chat"
        src={frame.address}
        data-expanded={expanded || undefined}
        // Nothing of it can be seen until it is open.
        aria-hidden={!expanded || undefined}
        tabIndex={expanded ? undefined : -1}
        onError={frame.fail}
      />
      {!expanded && <SupportBubble ready={status === 'ready'} onOpen={frame.open} />}
    </>
  );
}

interface NoticeProps {
  kind: 'offline' | 'failed';
  onDismiss: () => void;
  children: ReactNode;
}

function Notice({ kind, onDismiss, children }: NoticeProps) {
  return (
    <div className="support-notice" data-kind={kind} role="status">
      <div>{children}</div>
      <CloseButton aria-label="Dismiss" size="sm" variant="transparent" c="inherit" onClick={onDismiss} />
    </div>
  );
}
