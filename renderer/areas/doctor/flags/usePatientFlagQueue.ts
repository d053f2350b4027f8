import { useMemo, useState } from 'react';
import {
  activePatientFlags,
  dismissPatientFlag,
  getDismissedPatientFlagIds,
  type PatientFlag,
} from '#areas/nursing/services/patientFlags';
import { expectList } from '#core/kit/answers';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { notificationsService } from '#ui/messaging/services/notificationsService';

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
  const [asked, setAsked] = useState(0);
  const notifications = useLoaded({
    choice: [userId],
    when: enabled && userId !== '',
    load: async () =>
      expectList(await notificationsService.getByUser(userId, { limit: 100 }), 'notifications'),
    every: pollMs,
  });
  const queue = useMemo(() => activePatientFlags(notifications.data, ids), [notifications.data, ids]);
  const index = Math.max(0, Math.min(asked, queue.length - 1));

  const hide = (flag: PatientFlag) => {
    setDismissed({ userId, ids: dismissPatientFlag(userId, flag.id) });
    setAsked(0);
  };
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
    current: queue[index],
    queue,
    index,
    total: queue.length,
    busy: reviewed.busy,
    error: reviewed.error,
    next: () => setAsked(index + 1),
    /** Puts it off here; the notification stays unread. */
    dismiss: hide,
    /** Dealt with, everywhere. */
    markReviewed: (flag: PatientFlag) => finish(flag, true),
    /** Read, but nothing was done yet. */
    markSeen: (flag: PatientFlag) => finish(flag, false),
    refresh: notifications.reload,
  };
}
