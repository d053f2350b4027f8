/*
 * Holds the state of the roster board and loads what it shows. The choice runs downwards: the unit
 * decides which periods and requirements load, the period decides the slots and violations, and
 * the open shift is looked up by id in the loaded slots. Only ids are kept as state, so a reload
 * brings fresh rows to whatever is open. Changing a unit or period through its chooser therefore
 * also clears the ids below it, while opening a shift from elsewhere sets them together.
 */
import { useCallback, useMemo, useState } from 'react';
import { departmentsService } from '#areas/departments/services/departmentsService';
import { bedManagementService } from '#areas/inpatient/services/bedManagementService';
import { operatingTheatresService } from '#areas/theatre/services/operatingTheatresService';
import { idOf } from '#core/kit/answers';
import { useKept } from '#ui/data/useKept';
import { useLive } from '#ui/data/useLive';
import { useLoaded } from '#ui/data/useLoaded';
import type { RosterAbilities } from '../services/rosterAbilities';
import {
  ROSTERS,
  type RosterPeriod,
  rosterService,
  staffingLiveUpdates,
  type UncoveredShift,
  type UnitType,
} from '../services/rosterService';
import { firstPeriod, isOpenSlot } from './rosterRules';

/** The unit and the period that the board is to open with. */
export interface RosterBoardOptions {
  unitId?: string;
  unitType?: string;
  periodId?: string;
  /** A shift that is to be opened as well. */
  slotId?: string;
  /** What needs somebody, instead of the roster itself. */
  part?: 'overview' | 'attention';
}
export type BoardView = 'roster' | 'attention' | 'onCall' | 'setup';

interface Unit {
  id: string;
  name: string;
}
interface UnitChoice {
  type: UnitType;
  id: string;
}

export const UNIT_TYPES: readonly UnitType[] = ['ward', 'theatre', 'department'];
/**
 * uncoveredHeading states the same 28 days as fixed text, so the two have to change together.
 */
const WITHIN_DAYS = 28;

/**
 * A missing or unknown type counts as a ward, so an id that comes without its type is looked for
 * among the wards.
 */
const typeOf = (text: string | undefined): UnitType => UNIT_TYPES.find(type => type === text) ?? 'ward';
const askedUnit = ({ unitId, unitType }: RosterBoardOptions): UnitChoice | undefined =>
  unitId ? { type: typeOf(unitType), id: unitId } : undefined;

/** The units that can have a roster, by their kind. */
function useUnits() {
  const lists = {
    ward: useLoaded({ load: signal => bedManagementService.getWards({}, signal), changes: ['wards'] }),
    theatre: useLoaded({ load: signal => operatingTheatresService.getTheatres({}, signal) }),
    department: useLoaded({ load: signal => departmentsService.getAll({}, signal) }),
  };
  // The names on the left follow the order of UNIT_TYPES; reordering that list without these would
  // put wards under theatres.
  const [wards, theatres, departments] = UNIT_TYPES.map(type => lists[type].data);
  const units = useMemo(() => {
    // Rows without an id are dropped, since they could not be chosen, and a row without a name
    // gets an empty one. A list that has not loaded yet counts as empty.
    const named = (rows: readonly object[] = []): Unit[] =>
      rows
        .map(row => ({ id: idOf(row), name: String((row as { name?: unknown }).name ?? '') }))
        .filter(({ id }) => id);
    return { ward: named(wards), theatre: named(theatres), department: named(departments) };
  }, [wards, theatres, departments]);
  const names = useMemo(
    () => new Map(UNIT_TYPES.flatMap(type => units[type]).map(({ id, name }) => [id, name])),
    [units],
  );
  return { lists, units, names };
}

/** One store for the whole board: the unit, its periods, the shifts of the chosen one, and the shift that is open. */
export function useRosterBoard(options: RosterBoardOptions | null | undefined, abilities: RosterAbilities) {
  const { lists, units, names } = useUnits();
  const [chosen, setChosen] = useKept<UnitChoice>(
    'rosterBoard.unit',
    { type: 'ward', id: '' },
    askedUnit(options ?? {}),
  );
  // The options give only the starting values of the period, the view and the open shift; a later
  // render with other options does not move them.
  const [periodId, setPeriodId] = useState(options?.periodId);
  const [view, setView] = useState<BoardView>(options?.part === 'attention' ? 'attention' : 'roster');
  const [openId, openSlot] = useState(options?.slotId);

  // An empty id means the first unit of the chosen type. Until that list arrives the result is an
  // empty string, which holds back the requirements and the periods below.
  const unitId = chosen.id || units[chosen.type][0]?.id || '';
  const unit = { id: unitId, type: chosen.type, name: names.get(unitId) ?? '' };

  const definitions = useLoaded({
    load: signal => rosterService.getShiftDefinitions(signal),
    changes: [ROSTERS],
  });
  const requirements = useLoaded({
    choice: [unitId],
    load: signal => rosterService.getRequirements({ unitId }, signal),
    changes: [ROSTERS],
    when: unitId !== '',
  });
  const periods = useLoaded({
    choice: [unitId],
    load: signal => rosterService.getPeriods({ unitId }, signal),
    changes: [ROSTERS],
    when: unitId !== '',
  });
  const period = firstPeriod(periods.data ?? [], periodId);
  const slots = useLoaded({
    choice: [period?._id],
    load: signal => rosterService.getPeriodSlots(period?._id ?? '', signal),
    changes: [ROSTERS],
    when: period !== undefined,
  });
  const violations = useLoaded({
    choice: [period?._id],
    load: signal => rosterService.getPeriodViolations(period?._id ?? '', signal),
    changes: [ROSTERS],
    when: period !== undefined && abilities.canReadViolations,
  });
  const uncovered = useLoaded({
    load: signal => rosterService.getUncovered({ withinDays: WITHIN_DAYS }, signal),
    changes: [ROSTERS],
  });
  const live = useLive(staffingLiveUpdates, {
    every: 60_000,
    refresh: () => {
      // Definitions and requirements are left out of this refresh; they are loaded again through
      // ROSTERS changes.
      for (const each of [periods, slots, violations, uncovered]) void each.reload();
    },
  });

  // One row is kept for each slot: where a slot has several violations, the last one in the answer
  // stands.
  const issues = useMemo(
    () => new Map((violations.data ?? []).map(row => [row.slotId, row])),
    [violations.data],
  );

  const choosePeriod = (next: RosterPeriod | string) => {
    setPeriodId(typeof next === 'string' ? next : next._id);
    openSlot(undefined);
  };
  const chooseUnit = (type: UnitType, id = '') => {
    // Choosing the unit already shown keeps its period and open shift. The comparison uses the
    // resolved unitId, so naming the first unit outright also counts as no change when it was only
    // shown by default.
    if (type === chosen.type && id === unitId) return;
    setChosen({ type, id });
    setPeriodId(undefined);
    openSlot(undefined);
  };

  /** Opens a shift wherever it is: once its unit and period are loaded, its dialog stands. */
  const openRosterSlot = (row: Pick<UncoveredShift, 'slotId' | 'unitId' | 'rosterPeriodId'>) => {
    if (!row.slotId) return;
    if (row.unitId && row.unitId !== unitId) {
      // A unit that is in none of the loaded lists is taken for a ward.
      const type = UNIT_TYPES.find(each => units[each].some(({ id }) => id === row.unitId)) ?? 'ward';
      setChosen({ type, id: row.unitId });
    }
    if (row.rosterPeriodId) setPeriodId(row.rosterPeriodId);
    setView('roster');
    // The slot id is set even though its period may still be loading; the slot is found once the
    // slots of that period arrive.
    openSlot(row.slotId);
  };

  return {
    abilities,
    unit,
    units,
    unitNames: names,
    unitList: lists[chosen.type],
    definitions,
    requirements,
    periods,
    period,
    slots,
    violations,
    issues,
    uncovered,
    live,
    view,
    setView,
    chooseUnit,
    choosePeriod,
    openRosterSlot,
    openSlot,
    /** The shift whose dialog is open, as it is now; missing while its period loads, or once it is gone. */
    slot: slots.data?.find(({ _id }) => _id === openId),
    isSlotGone:
      openId !== undefined && slots.data !== undefined && !slots.data.some(({ _id }) => _id === openId),
    openCount: slots.data?.filter(slot => isOpenSlot(slot)).length ?? 0,
    close: useCallback(() => openSlot(undefined), []),
    isChangeable: period !== undefined && period.status !== 'closed',
    isLive: period?.status === 'published',
  };
}
export type RosterBoardStore = ReturnType<typeof useRosterBoard>;
