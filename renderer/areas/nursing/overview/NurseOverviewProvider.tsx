/*
 * Holds the nurse's choice of patients, loads the matching list page by page and shares both
 * through a context. View, ward, department, basis and shift make up the query, and a change to it
 * asks for a new list; the encounter type is only shared. The answer also tells which scope she
 * has: a chosen view outside it is replaced, and a narrower level than the one remembered clears
 * wider lists from the device. View and basis are kept per user and screen, whereas ward,
 * department and type last only as long as the provider.
 */
import { createContext, type ReactNode, useCallback, useContext, useEffect, useMemo, useState } from 'react';
import { keptItem } from '#core/cache/keptItem';
import { localCache } from '#core/cache/localCache';
import { asText, type Fields, firstOf, idOf, isRecord } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { getFacilityId, type StoredSessionUser } from '#core/session/sessionStore';
import {
  nurseOverviewService,
  type OverviewCounts,
  type OverviewDegraded,
  type OverviewPage,
  type OverviewScope,
} from '../services/nurseOverviewService';
import type { NurseScopeLevel } from '../services/nurseScopeRules';
import type { PageLimits } from '../services/patientPages';
import type { Shift } from '../services/shifts';
import { usePatientPages } from '../shared/usePatientPages';
import {
  allowedView,
  basisOf,
  type CountingBasis,
  type EncounterFilter,
  isNarrower,
  type OverviewRow,
  overviewRow,
} from './overviewRules';

export type OverviewScreen = 'dashboard' | 'patients';

/** What every piece of the overview reads. */
export interface NurseOverviewState {
  /**
   * The last scope told, so the choices stay in place while another list loads or after a failure.
   */
  scope: OverviewScope | undefined;
  view: NurseScopeLevel;
  basis: CountingBasis;
  departmentId: string | undefined;
  wardId: string | undefined;
  /**
   * Not part of the query: changing it loads nothing.
   */
  type: EncounterFilter;
  counts: OverviewCounts | undefined;
  degraded: OverviewDegraded | undefined;
  /** Undefined until they are known. */
  rows: OverviewRow[] | undefined;
  total: number | undefined;
  truncated: boolean;
  failed: boolean;
  loading: boolean;
  /** When they were read, in milliseconds. */
  loadedAt: number;
  /** The first page is there, and others are on their way. */
  isGrowing: boolean;
  error: unknown;
  errorMessage: string;
  setView: (view: NurseScopeLevel) => void;
  setBasis: (basis: string) => void;
  setDepartmentId: (id: string | undefined) => void;
  setWardId: (id: string | undefined) => void;
  setType: (type: EncounterFilter) => void;
  refresh: () => Promise<void>;
}

interface Kept {
  /** By screen. */
  view: Record<string, string>;
  basis: Record<string, string>;
  /**
   * The scope level of the last answer, shared by both screens and compared with the next one.
   */
  level?: string;
}

/** Her choices outlive the sign-out; the next nurse at this workstation has her own. */
const keptOf = (userId: string) =>
  keptItem<Kept>(`velto_nurse_overview_${userId}`, stored => {
    // Stored data can have any shape, so whatever is not a record becomes an empty one and
    // `view[screen]` can be looked up without a check.
    const { view, level, basis } = isRecord(stored) ? stored : ({} as Fields);
    return {
      view: (isRecord(view) ? view : {}) as Record<string, string>,
      level: asText(level) || undefined,
      basis: (isRecord(basis) ? basis : {}) as Record<string, string>,
    };
  });

/**
 * The word boundary lets "/patients/12" and "/patients?page=2" match but not "/patientsearch".
 */
const isPatientList = (address: string) => /\/(patients|nurse\/overview)\b/.test(address);

/** What a wider view had put on this device is not hers any more; what she has not sent yet stays. */
function forgetWiderLists(): void {
  localCache.clearCachedAnswers(isPatientList);
  const unsent = localCache.getCollection('patients').filter(each => each._isLocal || each._offlineQueued);
  localCache.saveCollection('patients', unsent);
}

/**
 * 25 pages of 200 rows make 5,000 at most.
 */
const LIMITS: PageLimits = { limit: 200, maxPages: 25 };
const CHANGES = [
  'patients',
  'admissions',
  'outpatient_visits',
  'emergency_visits',
  'care-assignments',
  'encounters',
];
const rowKey = (row: Fields) => asText(firstOf(row.patientId, row.id));

const Overview = createContext<NurseOverviewState | null>(null);
/** None outside a provider: every piece then draws nothing. */
export const useNurseOverview = (): NurseOverviewState | null => useContext(Overview);

interface ProviderProps {
  user: StoredSessionUser;
  screen?: OverviewScreen;
  shiftDate?: Shift['shiftDate'];
  shiftType?: Shift['shiftType'] | null;
  children: ReactNode;
}

/** Loads which patients her lists show, and shares it with the pieces inside. */
export function NurseOverviewProvider({
  user,
  screen = 'dashboard',
  shiftDate,
  shiftType,
  children,
}: ProviderProps) {
  const userId = idOf(user);
  // One store per user; a stable object also keeps the effect and `setView` below from changing
  // with each render.
  const kept = useMemo(() => keptOf(userId), [userId]);
  // A shift begins with one's own patients; the register of patients with as many as she may see.
  const [chosen, setChosen] = useState(
    () => kept.read().view[screen] ?? (screen === 'dashboard' ? 'assigned' : undefined),
  );
  const [basis, setBasisHere] = useState(() => basisOf(kept.read().basis[screen]));
  const [wardId, setWardId] = useState<string>();
  const [departmentId, setDepartmentId] = useState<string>();
  const [type, setType] = useState<EncounterFilter>('ALL');
  const [scope, setScope] = useState<OverviewScope>();

  // Part of `choice` below, so each combination has its own answer.
  const query = {
    view: chosen as NurseScopeLevel | undefined,
    // Each narrows its own view only: elsewhere nothing could take it back.
    departmentId: chosen === 'department' ? departmentId : undefined,
    wardId: chosen === 'ward' ? wardId : undefined,
    basis,
    shiftDate,
    shiftType: shiftType ?? undefined,
  };
  // User and facility belong to the choice as well: the same query from another nurse or in
  // another facility is a different list.
  const { first, pages, isGrowing, reload } = usePatientPages<Fields, OverviewPage>({
    name: `nursing.overview.${screen}`,
    choice: [userId, getFacilityId(), query],
    read: (page, signal) => nurseOverviewService.getPatients({ ...query, page, limit: LIMITS.limit }, signal),
    keyOf: rowKey,
    limits: LIMITS,
    changes: CHANGES,
  });

  const told = first.data?.scope;
  // Setting state while rendering makes React render again at once; the comparison stops that from
  // going round in circles.
  if (told && told !== scope) setScope(told);
  const { level } = told ?? {};
  useEffect(() => {
    if (!level) return;
    const before = kept.read();
    if (level === before.level) return;
    // Clearing comes before the new level is written. If it throws, the old level stays stored and
    // the next comparison finds the difference again.
    if (isNarrower(level, before.level)) forgetWiderLists();
    kept.write({ ...before, level });
  }, [level, kept]);

  const setView = useCallback(
    (view: NurseScopeLevel) => {
      setChosen(view);
      // Leaving the ward view drops the chosen ward, so coming back starts with all her wards; the
      // department stays chosen.
      if (view !== 'ward') setWardId(undefined);
      // Read afresh before writing, because the other screen's view, the basis and the level share
      // this entry and would otherwise be overwritten with older values.
      const before = kept.read();
      kept.write({ ...before, view: { ...before.view, [screen]: view } });
    },
    [kept, screen],
  );
  // Until a scope is told there is nothing to measure the choice against, so it stands. With no
  // choice at all this stays undefined, and the view the server names is shown without being
  // stored.
  const allowed = told && chosen ? allowedView(chosen, told) : chosen;
  useEffect(() => {
    // Goes through `setView`, so the correction is also stored and the refused view is not asked
    // for at the next start. Once both are equal the effect rests.
    if (allowed && allowed !== chosen) setView(allowed as NurseScopeLevel);
  }, [allowed, chosen, setView]);

  const rows = useMemo(() => pages?.list.map(overviewRow), [pages]);
  // The answer's own view and basis win over what was asked for, so the labels fit the rows. After
  // an error the nurse's choice is shown instead.
  const state: NurseOverviewState = {
    scope: told ?? scope,
    view: ((first.error ? chosen : (told?.view ?? chosen)) as NurseScopeLevel | undefined) ?? 'assigned',
    basis: first.data?.basis ? basisOf(first.data.basis) : basis,
    departmentId,
    wardId,
    type,
    counts: first.data?.counts,
    degraded: first.data?.degraded,
    rows,
    total: first.data?.total,
    truncated: pages?.truncated ?? false,
    failed: pages?.failed ?? false,
    loading: first.loading,
    loadedAt: first.loadedAt,
    isGrowing,
    error: first.error,
    errorMessage: first.error ? apiErrorMessage(first.error, 'Could not load your patients.') : '',
    setView,
    // Any string may come in; `basisOf` turns it into a basis before it is used and stored.
    setBasis: next => {
      const value = basisOf(next);
      setBasisHere(value);
      const before = kept.read();
      kept.write({ ...before, basis: { ...before.basis, [screen]: value } });
    },
    setDepartmentId,
    setWardId,
    setType,
    refresh: reload,
  };
  return <Overview.Provider value={state}>{children}</Overview.Provider>;
}
