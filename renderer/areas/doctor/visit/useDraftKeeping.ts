import { useDebouncedValue } from '@mantine/hooks';
import { useEffect, useRef, useState } from 'react';
import { openVisitService } from '#areas/doctor/services/outpatientVisitsService';
import { readVisitDraft, type VisitDraft } from './visitDraft';

const PAUSE_MS = 3_000;

interface DraftKeeping {
  visitId: string | undefined;
  draft: VisitDraft;
  isWritten: boolean;
  /** Whether the visit holds something that this form doesn't know: it must not be written over. */
  isOvertaken: (visitId: string) => Promise<boolean>;
  onKept: (draft: VisitDraft) => void;
}

/** Keeps what is written with its open visit, in each pause, so that it can be gone on with at another desk. */
export function useDraftKeeping({ visitId, draft, isWritten, ...of }: DraftKeeping) {
  const [kept, setKept] = useState<{ at?: number; failed?: boolean }>({});
  const latest = useRef(of);
  latest.current = of;
  const [settled] = useDebouncedValue(isWritten ? JSON.stringify(draft) : '', PAUSE_MS);
  useEffect(() => {
    if (!visitId || !settled) return;
    let isLatest = true;
    const keep = async () => {
      const now = readVisitDraft(JSON.parse(settled));
      if (await latest.current.isOvertaken(visitId)) throw new Error('Written elsewhere meanwhile');
      await openVisitService.saveDraft(visitId, JSON.parse(settled));
      latest.current.onKept(now);
    };
    keep().then(
      () => isLatest && setKept({ at: Date.now() }),
      () => isLatest && setKept(before => ({ ...before, failed: true })),
    );
    return () => {
      isLatest = false;
    };
  }, [visitId, settled]);
  return kept;
}
