/*
 * Gathers what the page about beds shows and keeps it in step with changes elsewhere. Six loaders
 * fetch wards, bed tiles, allocations, transfers, beds to clean and admitted stays; the bed tiles
 * wait until a ward is settled. The chosen ward is a kept choice that is checked against the
 * loaded wards. For a department, the lists that span all wards are narrowed here by the ids of
 * its wards. The result hands out loader states whose data is swapped for the narrowed lists, one
 * common reload, and the ward and bed to show.
 */
import { useCallback, useMemo, useState } from 'react';
import { isPatientDeceased } from '#areas/patients/shared/patientState';
import { useKept } from '#ui/data/useKept';
import { useLive } from '#ui/data/useLive';
import { useLoaded } from '#ui/data/useLoaded';
import { type Bed, type BedAllocation, bedManagementService } from '../services/bedManagementService';
import { bedManagementLiveUpdates } from '../services/bedNews';
import { inpatientAdmissionsService } from '../services/inpatientAdmissionsService';
import { hasBed, isActiveStay } from '../services/stay';
import { holdOf } from '../shared/bedFacts';
import { cleaningOrder } from './cleaningRules';
import { concernsWards } from './transferRules';
import { wardGroups } from './wardRules';

/** Only the wards of this department. */
export interface DepartmentScope {
  departmentId: string;
  departmentName?: string;
}

/**
 * The kinds of change that make a list load again. Transfers are in it because a move alters beds,
 * wards and allocations too; the list of transfers itself listens to its own kind alone.
 */
const PLACES = ['beds', 'wards', 'allocations', 'admissions', 'transfers'];
const LEFT = 'cleaning,patient_departed';

/** Wards, the beds of the chosen one, who holds them and what waits for somebody; all follow what others do. */
export function useBedsPage(scope: DepartmentScope | undefined, askedWardId: string | undefined) {
  const departmentId = scope?.departmentId ?? '';
  // Without a department the id is empty, and the wards of the whole hospital are loaded instead.
  const wards = useLoaded({
    choice: [departmentId],
    load: signal =>
      departmentId
        ? bedManagementService.searchWardsByDepartment({ departmentIds: departmentId, limit: 100 }, signal)
        : bedManagementService.getWards({}, signal),
    changes: PLACES,
  });
  // The department is part of the key, so a ward chosen in one department is not brought up in
  // another.
  const [chosenId, setWardId] = useKept(`beds ward ${departmentId}`, '', askedWardId);
  // Before the wards are there, a ward that was asked for can load its beds already.
  const first = useMemo(() => wards.data && wardGroups(wards.data)[0]?.wards[0]?.id, [wards.data]);
  // Once the wards are loaded, an id that is not among them no longer counts. With 'w7' kept and
  // only 'w1' and 'w2' loaded, the page falls back to the first ward of the first group, which
  // need not be the first ward of the answer.
  const isKnown = !wards.data || wards.data.some(({ id }) => id === chosenId);
  const wardId = chosenId && isKnown ? chosenId : (first ?? '');

  const beds = useLoaded({
    choice: [wardId],
    when: wardId !== '',
    load: signal => bedManagementService.getBedTiles(wardId, {}, signal),
    changes: PLACES,
  });
  const allocations = useLoaded({
    load: signal => bedManagementService.getAllocations({}, signal),
    changes: PLACES,
  });
  const transfers = useLoaded({
    load: signal => bedManagementService.getAllTransfers({}, signal),
    changes: ['transfers'],
  });
  const cleaning = useLoaded({
    load: signal => bedManagementService.searchAll({ status: LEFT, limit: 500 }, signal),
    changes: PLACES,
  });
  const admitted = useLoaded({
    load: signal => inpatientAdmissionsService.getActive({ limit: 1000 }, signal),
    changes: PLACES,
  });
  const all = [wards, beds, allocations, transfers, cleaning, admitted];
  const reload = async () => {
    // All lists load side by side; the promise settles as one, so a caller can wait for the whole
    // page.
    await Promise.all(all.map(state => state.reload()));
  };
  const live = useLive(bedManagementLiveUpdates, { refresh: reload });

  const ofWards = useMemo(() => new Set(wards.data?.map(({ id }) => id)), [wards.data]);
  const waiting = useMemo(
    () =>
      cleaning.data && cleaningOrder(cleaning.data.filter(bed => !departmentId || ofWards.has(bed.wardId))),
    [cleaning.data, departmentId, ofWards],
  );
  // A stay that names no ward yet is listed in every department, as otherwise no department would
  // see it waiting.
  const unplaced = useMemo(
    () =>
      admitted.data?.filter(
        stay =>
          isActiveStay(stay) &&
          !hasBed(stay) &&
          // Whoever died in theatre has left their bed, and waits for none.
          !isPatientDeceased(stay.patient) &&
          (!departmentId || !stay.wardId || ofWards.has(stay.wardId)),
      ),
    [admitted.data, departmentId, ofWards],
  );
  // Without a department, or when its wards failed to load, the requests stay unfiltered: better
  // too many than none. While the wards are still on their way the answer is undefined, which
  // reads as not loaded and not as an empty list.
  const moves = useMemo(() => {
    if (!departmentId || wards.error) return transfers.data;
    return wards.data && transfers.data?.filter(transfer => concernsWards(transfer, wards.data ?? []));
  }, [transfers.data, departmentId, wards.data, wards.error]);
  // Keyed by bed for quick lookup. Should two allocations name the same bed, the later one in the
  // answer wins.
  const byBed = useMemo(
    () => new Map(allocations.data?.map(allocation => [allocation.bedId, allocation])),
    [allocations.data],
  );

  /** The hold of who lies in a bed; without an answer nobody can be moved out of it. */
  const allocationOf = useCallback(
    (bed: Bed): BedAllocation | undefined => holdOf(bed, byBed.get(bed.id)),
    [byBed],
  );

  const [highlighted, highlight] = useState('');

  // The three narrowed lists keep the error, the loading state and the reload of their loader;
  // just the data is replaced.
  return {
    scope,
    wards,
    ward: wards.data?.find(({ id }) => id === wardId),
    wardId,
    beds,
    transfers: { ...transfers, data: moves },
    unplaced: { ...admitted, data: unplaced },
    cleaning: { ...cleaning, data: waiting },
    live,
    reload,
    allocationOf,
    highlighted,
    // Without a bed id the highlight is cleared, so a bed marked earlier does not stay marked
    // after a change of ward.
    showWard: (id: string, bedId = '') => {
      setWardId(id);
      highlight(bedId);
    },
  };
}
export type BedsState = ReturnType<typeof useBedsPage>;
