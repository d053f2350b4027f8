import { useMemo } from 'react';
import { idOf } from '#core/kit/answers';
import { type ImagingRequest, imagingRequestsService } from '../services/imagingRequestsService';
import {
  PORTAL_LISTS,
  type RadiologyPortalItem,
  radiologyPortalService,
} from '../services/radiologyPortalService';
import { useWholeList, type WholeList } from './useWholeList';
import { ordered, toReferredWorklistRow, toWorklistRow, type WorklistRow } from './worklistRules';

const OWN = ['imaging-requests'];
const REFERRED = Object.values(PORTAL_LISTS);
const { listPortalRequests, listPortalAppointments, listPortalResults } = radiologyPortalService;
/** How each list is read, and what an examination in it is where the server does not say. */
const LISTS = {
  requests: { read: listPortalRequests, usual: 'new' },
  appointments: { read: listPortalAppointments, usual: 'scheduled' },
  results: { read: listPortalResults, usual: 'resulted' },
};

const drawn = new WeakMap<ImagingRequest, WorklistRow>();
/** Each view of the department goes through the same requests: what has not changed is read once. */
function rowOf(request: ImagingRequest): WorklistRow {
  const row = drawn.get(request) ?? toWorklistRow(request);
  drawn.set(request, row);
  return row;
}

const itemKey = (item: RadiologyPortalItem) => item.itemId || idOf(item);

export interface ImagingWork {
  rows: WorklistRow[];
  /** The two streams, each with its own state: one may fail while the other is there. */
  own: WholeList<ImagingRequest>;
  referred: WholeList<RadiologyPortalItem>;
  /** Of which nobody can say yet how many there are. */
  isGrowing: boolean;
  reload: () => Promise<void>;
}

/** The department's examinations of both kinds; those of other facilities come in a list for each screen. */
export function useImagingWork(list: keyof typeof LISTS): ImagingWork {
  const { read, usual } = LISTS[list];
  const own = useWholeList({
    remember: 'imaging requests',
    read: imagingRequestsService.getRequests,
    keyOf: idOf,
    changes: OWN,
  });
  const referred = useWholeList({
    remember: `radiology portal ${list}`,
    read,
    keyOf: itemKey,
    changes: REFERRED,
  });
  const rows = useMemo(
    () => ordered([...own.rows.map(rowOf), ...referred.rows.map(item => toReferredWorklistRow(item, usual))]),
    [own.rows, referred.rows, usual],
  );
  const [reloadOwn, reloadReferred] = [own.reload, referred.reload];
  const reload = useMemo(
    () => async () => void (await Promise.all([reloadOwn(), reloadReferred()])),
    [reloadOwn, reloadReferred],
  );
  return { rows, own, referred, isGrowing: own.isGrowing || referred.isGrowing, reload };
}
