import { useMemo } from 'react';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { imagingRequestsService } from '../services/imagingRequestsService';
import { PORTAL_LISTS, radiologyPortalService } from '../services/radiologyPortalService';
import { type ManyPages, readPages } from '../shared/requests/readPages';
import { ordered, toReferredWorklistRow, toWorklistRow, type WorklistRow } from './worklistRules';

const REFERRED = Object.values(PORTAL_LISTS);
const { listPortalRequests, listPortalAppointments, listPortalResults } = radiologyPortalService;
/** How each list is read, and what an examination in it is where the server does not say. */
const LISTS = {
  requests: { read: listPortalRequests, usual: 'new' },
  appointments: { read: listPortalAppointments, usual: 'scheduled' },
  results: { read: listPortalResults, usual: 'resulted' },
};

export interface ImagingWork {
  rows: WorklistRow[];
  /** The two streams, each with its own state: one may fail while the other is there. */
  own: LoadedState<ManyPages<unknown>>;
  referred: LoadedState<ManyPages<unknown>>;
  reload: () => Promise<void>;
}

/** The department's examinations of both kinds; those of other facilities come in a list for each screen. */
export function useImagingWork(list: keyof typeof LISTS): ImagingWork {
  const own = useLoaded({
    remember: 'imaging requests',
    load: signal => readPages((page, limit) => imagingRequestsService.getRequests({ page, limit }, signal)),
    changes: ['imaging-requests'],
  });
  const referred = useLoaded({
    remember: `radiology portal ${list}`,
    load: signal => readPages((page, limit) => LISTS[list].read({ page, limit }, signal)),
    changes: REFERRED,
  });
  const rows = useMemo(
    () =>
      ordered([
        ...(own.data?.rows ?? []).map(toWorklistRow),
        ...(referred.data?.rows ?? []).map(item => toReferredWorklistRow(item, LISTS[list].usual)),
      ]),
    [own.data, referred.data, list],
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
