import { Center, Modal } from '@mantine/core';
import { type ReactNode, useState } from 'react';
import { listen } from '#core/events/windowEvents';
import { sendWaitingFiles } from '#core/files/waitingFiles';
import { apiClient } from '#core/http/apiClient';
import { apiErrorMessage } from '#core/kit/errors';
import { offlineSyncService } from '#core/offline/syncEngine';
import { logoutSession, type SignOutOptions } from '#core/session/sessionStore';
import { PendingSyncLogoutModal } from './PendingSyncLogoutModal';

interface GuardedLogout {
  logout: () => Promise<void>;
  /** The question about unsent work; the page root draws it above its screens. */
  dialog: ReactNode;
}

interface LogoutOptions {
  /** What the page does once its session is gone. */
  onLeft: () => void;
  /** Other refusals than unsent work: the administrators' page shows them, role dashboards leave all the same. */
  throwsOthers?: boolean;
  /** Ends the session of another server than the health records'. */
  endSession?: (options?: SignOutOptions) => Promise<void>;
}

const SYNC_FAILED = 'Sync failed. Check your connection and try again, or choose Discard & Logout.';

/** A second pass would end at once while one is under way, with nothing sent by it. */
const passEnded = () =>
  new Promise<void>(resolve => {
    if (!offlineSyncService.isSyncing()) return resolve();
    const stop = listen('velto:sync-end', () => {
      stop();
      resolve();
    });
  });

/** A large picture on a thin line may take many minutes, and waits here for its author all the same. */
const LONGEST_SYNC_MS = 60_000;

async function sendAll(): Promise<void> {
  await passEnded();
  await apiClient.syncPending({ force: true });
  await sendWaitingFiles({ force: true });
}

interface Refusal {
  code?: string;
  pendingSyncCount?: number;
}

/** The server may take its time, and whoever has signed out leaves at once: nothing may be read or done here. */
const SigningOut = () => (
  <Modal
    opened
    fullScreen
    aria-label="Signing out"
    withCloseButton={false}
    closeOnEscape={false}
    onClose={() => {}}
    transitionProps={{ duration: 0 }}
  >
    <Center h="90vh" role="status">
      Signing out…
    </Center>
  </Modal>
);

/** Signing out as every page root does it: never past unsent work without asking its author. */
export function useGuardedLogout({
  onLeft,
  throwsOthers = false,
  endSession = logoutSession,
}: LogoutOptions): GuardedLogout {
  const [pending, setPending] = useState(0);
  const [syncing, setSyncing] = useState(false);
  const [error, setError] = useState('');
  const [ending, setEnding] = useState(false);

  const leave = () => {
    setPending(0);
    setError('');
    onLeft();
  };

  const end = async (options?: SignOutOptions) => {
    setEnding(true);
    try {
      await endSession(options);
    } finally {
      setEnding(false);
    }
  };

  const logout = async () => {
    try {
      await end();
    } catch (caught) {
      const refusal = caught as Refusal;
      if (refusal.code === 'PENDING_SYNC_DATA') {
        setPending(refusal.pendingSyncCount ?? 1);
        return;
      }
      if (throwsOthers) throw caught;
    }
    leave();
  };

  const syncAndLeave = async () => {
    setSyncing(true);
    setError('');
    try {
      await Promise.race([sendAll(), new Promise(done => setTimeout(done, LONGEST_SYNC_MS))]);
      // With the server out of reach nothing was sent: it stays queued here and goes out when its author signs in
      // again. To stay would leave them only the choice between an open session and throwing their work away.
      await end({ force: true });
      leave();
    } catch {
      setError(SYNC_FAILED);
    } finally {
      setSyncing(false);
    }
  };
  const discardAndLeave = async () => {
    setError('');
    try {
      await end({ force: true, discardOfflineData: true });
      leave();
    } catch (caught) {
      setError(apiErrorMessage(caught, 'Your changes could not be discarded.'));
    }
  };

  const dialog = ending ? (
    <SigningOut />
  ) : (
    <PendingSyncLogoutModal
      isOpen={pending > 0}
      pendingCount={pending}
      isSyncing={syncing}
      syncError={error}
      onCancel={() => {
        setPending(0);
        setError('');
      }}
      onDiscard={discardAndLeave}
      onSync={syncAndLeave}
    />
  );
  return { logout, dialog };
}
