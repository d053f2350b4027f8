import { useDebouncedValue } from '@mantine/hooks';
import { useEffect, useState } from 'react';
import { openVisitService } from '#areas/doctor/services/outpatientVisitsService';

const PAUSE_MS = 3_000;

/** Keeps what is written with its open visit, in each pause, so that it can be gone on with at another desk. */
export function useDraftKeeping(visitId: string | undefined, draft: object, isWritten: boolean) {
  const [kept, setKept] = useState<{ at?: number; failed?: boolean }>({});
  const [settled] = useDebouncedValue(isWritten ? JSON.stringify(draft) : '', PAUSE_MS);
  useEffect(() => {
    if (!visitId || !settled) return;
    let isLatest = true;
    openVisitService.saveDraft(visitId, JSON.parse(settled)).then(
      () => isLatest && setKept({ at: Date.now() }),
      () => isLatest && setKept(before => ({ ...before, failed: true })),
    );
    return () => {
      isLatest = false;
    };
  }, [visitId, settled]);
  return kept;
}
