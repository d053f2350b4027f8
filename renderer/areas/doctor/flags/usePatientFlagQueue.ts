import { useMemo, useState } from 'react';
import {
  activePatientFlags,
  dismissPatientFlag,
  getDismissedPatientFlagIds,
  type PatientFlag,
} from '#areas/nursing/services/patientFlags';
import { readAllPages } from '#core/kit/allPages';
import { expectList, type Fields, idOf } from '#core/kit/answers';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { notificationsService } from '#ui/messaging/services/notificationsService';

const PAGE = 100;
const OLDER_EVERY = 300_000;

/** One question that gets no answer is followed by the next one. */
const SILENCE = 60_000;

interface FlagQueueOptions {
  enabled?: boolean;
  pollMs?: number;
}

/** The patients whom nurses want this doctor to see, the newest first, one after the other. */
export function usePatientFlagQueue(
  userId: string,
  { enabled = true, pollMs = 20_000 }: FlagQueueOptions = {},
) {
  const [dismissed, setDismissed] = useState(() => ({ userId, ids: getDismissedPatientFlagIds(userId) }));
  const ids = dismissed.userId === userId ? dismissed.ids : getDismissedPatientFlagIds(userId);
  const [shownId, setShownId] = useState<string>();
  const notifications = useLoaded({
    choice: [userId],
    when: enabled && userId !== '',
    load: async () =>
      expectList<Fields>(await notificationsService.getByUser(userId, { limit: PAGE }), 'notifications'),
    every: pollMs,
  });
  // A patient is no less ill because the doctor was told much else since.
  const older = useLoaded({
    choice: [userId],
    when: (notifications.data?.length ?? 0) >= PAGE,
    load: async () => {
      const read = (page: number, limit: number) => notificationsService.getByUser(userId, { page, limit });
      return (await readAllPages<Fields>(read, { keys: ['notifications'], limit: PAGE, maxPages: 5 })).rows;
    },
    every: OLDER_EVERY,
  });
  const queue = useMemo(() => {
    // Of two copies the newest holds: a flag may have been dealt with at another desk.
    const all = [...(older.data ?? []), ...(notifications.data ?? [])];
    return activePatientFlags([...new Map(all.map(each => [idOf(each), each])).values()], ids);
  }, [older.data, notifications.data, ids]);
  // Whoever is read about stays until they are answered for: a press must not meet the one who has come since.
  const index = Math.max(
    0,
    queue.findIndex(({ id }) => id === shownId),
  );
  const current = queue[index];
  if (current?.id !== shownId) setShownId(current?.id);

  const hide = (flag: PatientFlag) => setDismissed({ userId, ids: dismissPatientFlag(userId, flag.id) });
  // Hidden only once the server has it: a refused answer must leave the flag where it is seen.
  const reviewed = useAction(
    async (flag: PatientFlag, isActioned: boolean) => {
      await notificationsService.markAsRead(flag.id);
      if (isActioned) await notificationsService.markActioned(flag.id).catch(() => {});
    },
    { done: false, failed: 'This could not be saved. Please try again.' },
  );
  const finish = async (flag: PatientFlag, isActioned: boolean) => {
    const isSaved = await reviewed.run(flag, isActioned);
    if (isSaved) hide(flag);
    return isSaved;
  };

  return {
    /** The flag to show. */
    current,
    queue,
    index,
    total: queue.length,
    busy: reviewed.busy,
    error: reviewed.error,
    next: () => setShownId((queue[index + 1] ?? current)?.id),
    /** Puts it off here; the notification stays unread. */
    dismiss: hide,
    /** Dealt with, everywhere. */
    markReviewed: (flag: PatientFlag) => finish(flag, true),
    /** Read, but nothing was done yet. */
    markSeen: (flag: PatientFlag) => finish(flag, false),
    refresh: notifications.reload,
    /** Nobody can say whether a nurse has asked for somebody since. */
    isDeaf:
      (notifications.error !== null || notifications.fromCache) &&
      Date.now() - notifications.loadedAt > SILENCE,
  };
}
