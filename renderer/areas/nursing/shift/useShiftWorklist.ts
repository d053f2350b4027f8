import { useMemo } from 'react';
import { encountersService } from '#areas/frontdesk/services/encountersService';
import { bedManagementLiveUpdates } from '#areas/inpatient/services/bedNews';
import { withLastAddedAvatar } from '#areas/patients/shared/lastAddedPatient';
import { readAllPages } from '#core/kit/allPages';
import { asText, type Fields, firstOf, idOf } from '#core/kit/answers';
import { getFacilityId, type StoredSessionUser } from '#core/session/sessionStore';
import { useLive } from '#ui/data/useLive';
import { useLoaded } from '#ui/data/useLoaded';
import { useNurseOverview } from '../overview/NurseOverviewProvider';
import { narrowingIds, patientKey } from '../services/myPatients';
import {
  ACTIVE_PAGES,
  type PatientPage,
  patientListNotice,
  readActivePatients,
} from '../services/patientPages';
import { waitingDoses, waitingReadings } from '../services/waitingVitals';
import { useMyPatients } from '../shared/useMyPatients';
import { usePatientPages } from '../shared/usePatientPages';
import { keyOfRow } from './worklistRow';
import { joinWorklist } from './worklistRules';
import { withWaitingReadings } from './worklistVitals';

const CHANGES = [
  'patients',
  'admissions',
  'outpatient_visits',
  'emergency_visits',
  'encounters',
  'patient-vitals',
];
const SELDOM = 5 * 60_000;
const readActive = readActivePatients();
const rowKey = (row: Fields) => patientKey(row.patientId ?? row);

/** The patients of a nurse's shift, out of her beds, her care and what the hospital knows of everybody. */
export function useShiftWorklist(user: StoredSessionUser) {
  const mine = useMyPatients(user);
  const overview = useNurseOverview();
  const view = overview?.view ?? 'assigned';
  const active = usePatientPages<Fields, PatientPage>({
    name: 'nursing.active',
    choice: [idOf(user), getFacilityId()],
    read: readActive,
    keyOf: rowKey,
    limits: ACTIVE_PAGES,
    changes: CHANGES,
    // The whole hospital is long: her own patients come before it, and who may go home changes slowly.
    every: SELDOM,
    when: !mine.loading || view !== 'assigned',
  });
  // Whoever has no shift and finds nobody in the hospital's list still sees the facility's patients.
  const isAlone = active.pages?.list.length === 0 && mine.data !== undefined && !mine.data.active?.isActive;
  const fallback = useLoaded({
    choice: [idOf(user), getFacilityId()],
    when: isAlone,
    load: async signal =>
      (
        await readAllPages<Fields>(
          (page, limit) => encountersService.getFacilityPatients({ page, limit, type: 'ALL' }, signal),
          { keys: ['rows', 'patients'], maxPages: 25 },
        )
      ).rows,
  });

  const waiting = useLoaded({
    remember: 'nursing.waitingReadings',
    load: waitingReadings,
    changes: ['patient-vitals'],
  });

  const doses = useLoaded({
    remember: 'nursing.waitingDoses',
    load: waitingDoses,
    changes: ['medication-administrations'],
  });

  const list = active.pages?.list;
  const { data } = mine;
  const others = fallback.data;
  const listed = overview?.rows;
  const isListedNewer = (overview?.loadedAt ?? 0) > active.first.loadedAt;
  const unsent = waiting.data;
  const unsentDoses = doses.data;
  const rows = useMemo(
    () =>
      joinWorklist({
        active: withLastAddedAvatar(list ?? []),
        listed: [...(others ?? []), ...(listed ?? [])],
        isListedNewer,
        beds: data?.rosterBeds ?? [],
        careTeam: data?.careTeamPatients ?? [],
      }).map(row => {
        const measuredHere = unsent?.get(keyOfRow(row));
        const waitingDoses = unsentDoses?.get(keyOfRow(row));
        return withWaitingReadings({
          ...row,
          ...(measuredHere && { waitingReadings: measuredHere }),
          ...(waitingDoses && { waitingDoses }),
        });
      }),
    [list, others, listed, isListedNewer, data, unsent, unsentDoses],
  );

  const isWhole = overview?.basis !== 'today';
  const only = useMemo(() => {
    const shown = listed && new Set(listed.map(row => patientKey(row)));
    // The server says whom a wider view shows; until then that is nobody, and never the whole hospital.
    if (view !== 'assigned') return shown ?? new Set<string>();
    const own = data ? narrowingIds(data) : null;
    return isWhole || !shown ? own : new Set([...(own ?? shown)].filter(id => shown.has(id)));
  }, [view, isWhole, data, listed]);

  const isGrowing =
    [mine, active.first, fallback].some(({ loading }) => loading) ||
    active.isGrowing ||
    overview?.loading === true ||
    overview?.isGrowing === true;
  const hasHospitalFailed = Boolean(active.first.error) || active.pages?.failed === true;
  const isWaiting = view === 'assigned' ? mine.loading : !listed && Boolean(overview?.loading);
  const ownFailure = rows.length === 0 ? (active.first.error ?? data?.active?.failed) : undefined;
  const failure = view === 'assigned' ? ownFailure : !listed && overview?.error;
  const reload = async () => {
    await Promise.all([mine.reload(), active.reload(), overview?.refresh()]);
  };
  // Who comes into one of her beds, or leaves it, is hers or no longer hers at once.
  const ownBeds = new Set(data?.rosterBeds.map(({ bedId }) => bedId));
  const follow = (event: Fields, refresh: () => void) => {
    if (ownBeds.has(asText(firstOf(event.bedId, event.id)))) refresh();
  };
  useLive(bedManagementLiveUpdates, {
    refresh: () => void reload(),
    when: ownBeds.size > 0,
    on: { 'bed:assigned': follow, 'bed:released': follow, 'bed:status-changed': () => {} },
  });
  return {
    mine,
    rows,
    only,
    isWaiting,
    /** Not everybody has come yet. */
    isGrowing,
    /** The hospital's list is whole: what only it tells, such as who may go home, can be none. */
    isCounted: !isGrowing && active.pages?.truncated === false && !hasHospitalFailed,
    /** It could not be read or refreshed, or not all of it: whom only it tells of may be missing. */
    hospitalFailed: !isGrowing && hasHospitalFailed,
    hospitalError: active.first.error,
    notice:
      overview?.rows && view !== 'assigned' ? patientListNotice({ ...overview, list: overview.rows }) : null,
    /** Nothing at all could be read. */
    failure: isWaiting ? undefined : failure || undefined,
    reload,
  };
}
