import { useMemo } from 'react';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { imagingRequestsService } from '../services/imagingRequestsService';
import { radiologyPortalService } from '../services/radiologyPortalService';
import { type ManyPages, readPages } from '../shared/requests/readPages';
import { ordered, toReferredWorklistRow, toWorklistRow, type WorklistRow } from './worklistRules';

const REFERRED = ['radiology-portal-requests', 'radiology-portal-appointments', 'radiology-portal-results'];

export interface ImagingWork {
  rows: WorklistRow[];
  /** The two streams, each with its own state: one may fail while the other is there. */
  own: LoadedState<ManyPages<unknown>>;
  referred: LoadedState<ManyPages<unknown>>;
  reload: () => Promise<void>;
}

/** The department's examinations of both kinds; its three screens show parts of the same list. */
export function useImagingWork(): ImagingWork {
  const own = useLoaded({
    remember: 'imaging requests',
    load: signal => readPages((page, limit) => imagingRequestsService.getRequests({ page, limit }, signal)),
    changes: ['imaging-requests'],
  });
  const referred = useLoaded({
    remember: 'radiology portal',
    load: signal =>
      readPages((page, limit) => radiologyPortalService.listPortalRequests({ page, limit }, signal)),
    changes: REFERRED,
  });
  const rows = useMemo(
    () =>
      ordered([
        ...(own.data?.rows ?? []).map(toWorklistRow),
        ...(referred.data?.rows ?? []).map(toReferredWorklistRow),
      ]),
    [own.data, referred.data],
  );
  const [reloadOwn, reloadReferred] = [own.reload, referred.reload];
  return useMemo(
    () => ({
      ...{ rows, own, referred },
      reload: async () => void (await Promise.all([reloadOwn(), reloadReferred()])),
    }),
    [rows, own, referred, reloadOwn, reloadReferred],
  );
}
