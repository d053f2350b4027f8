import { useEffect, useRef, useState } from 'react';
import { restoreOrExplain } from '#areas/auth/shared/signInNotice';
import { findProfilePicture } from '#areas/frontdesk/services/profilePicture';
import { listen } from '#core/events/windowEvents';
import { logoutSession, type StoredSessionUser } from '#core/session/sessionStore';

const openSignInPage = () => window.location.assign('../admin-auth/index.html');

/** Who works on this page. Without anybody, the sign-in page takes its place. */
export function useDeskSession() {
  const [ready, setReady] = useState(false);
  const [user, setUser] = useState<StoredSessionUser>();
  const started = useRef(false);
  const updateUser = (fields: Partial<StoredSessionUser>) =>
    setUser(known => known && { ...known, ...fields });

  useEffect(() => {
    if (started.current) return;
    started.current = true;
    restoreOrExplain()
      .then(session => setUser(session?.user))
      // A session that cannot be taken up is none.
      .catch(() => {})
      .finally(() => setReady(true));
  }, []);

  useEffect(
    () =>
      listen('velto:session-expired', () => {
        // What waits stays queued for this person; the stored session must go, or the next start takes it up.
        void logoutSession({ force: true })
          .catch(() => {})
          .finally(() => setUser(undefined));
      }),
    [],
  );

  const userId = user?.id;
  useEffect(() => {
    if (ready && !userId) openSignInPage();
  }, [ready, userId]);

  const avatar = useRef(user?.avatar);
  avatar.current = user?.avatar;
  useEffect(() => {
    if (!userId) return;
    let current = true;
    void findProfilePicture(avatar.current).then(found => {
      if (current && found) setUser(known => known && { ...known, avatar: found });
    });
    return () => {
      current = false;
    };
  }, [userId]);

  return { user, updateUser, leave: () => setUser(undefined) };
}
