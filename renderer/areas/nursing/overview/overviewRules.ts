/*
 * Turns the answers of the overview service into what the screen can draw, and keeps no state
 * between calls. The scope rules build on each other: the allowed view is picked from the open
 * tabs, and tabs and widths both follow the order of NURSE_SCOPE_LEVELS, so a change of that order
 * changes them together. The figures keep a true zero apart from a count that is missing, and say
 * why where a reason is known. Patient rows get fixed names and fallbacks, so that tables need not
 * handle the variants of the answer.
 */
import { getUserDisplayName } from '#core/display/names';
import { asNumber, asText, type Fields, firstOf } from '#core/kit/answers';
import { ageOf, type DateValue } from '#core/kit/dates';
import type { OverviewCounts, OverviewDegraded, OverviewScope } from '../services/nurseOverviewService';
import { NURSE_SCOPE_LEVELS, type NurseScopeLevel } from '../services/nurseScopeRules';

const SCOPE_VIEW_LABELS: Record<NurseScopeLevel, string> = {
  assigned: 'My patients',
  ward: 'Ward',
  department: 'Department',
  facility: 'Whole hospital',
};

/** Which of the patients in view are listed and counted. */
export const COUNTING_BASES = [
  { value: 'present', label: 'Present' },
  { value: 'today', label: 'Came today' },
] as const;
export type CountingBasis = (typeof COUNTING_BASES)[number]['value'];

/**
 * Only an exact 'present' or 'today' is taken; whatever else comes in, undefined included, becomes
 * 'present'.
 */
export const basisOf = (value: unknown): CountingBasis =>
  COUNTING_BASES.find(basis => basis.value === value)?.value ?? 'present';

/**
 * A granted view that is closed still has its tab, with available false and the reason as text, so
 * it can be shown and explained instead of vanishing.
 */
export interface ScopeTab {
  level: NurseScopeLevel;
  label: string;
  available: boolean;
  reason: string;
}

/** The views that she was granted, the narrowest first. */
export function scopeTabs(scope: OverviewScope | undefined): ScopeTab[] {
  // Without a scope, or with levels that are no list, she has her own patients only. An empty list
  // is respected and gives no tabs at all.
  const granted = Array.isArray(scope?.grantedLevels) ? scope.grantedLevels : ['assigned'];
  // Filtering the known levels, not the granted ones, sets the order and drops duplicates and
  // unknown names: ['facility', 'assigned', 'ward'] comes out as assigned, ward, facility.
  return NURSE_SCOPE_LEVELS.filter(level => granted.includes(level)).map(level => {
    // A level without an entry among the views counts as available, since only an explicit false
    // closes it.
    const view = scope?.views?.find(each => each.id === level);
    return {
      level,
      label: SCOPE_VIEW_LABELS[level],
      available: view?.available !== false,
      reason: asText(view?.reason),
    };
  });
}

/** The chosen view while it can be had, else the broadest one that can. */
export function allowedView(chosen: unknown, scope: OverviewScope | undefined): NurseScopeLevel {
  // The tabs run from narrow to broad, so the last open one is the broadest. With assigned and
  // ward open and facility closed, a choice of 'facility' gives 'ward'. With no open tab the
  // answer is 'assigned'; with no scope yet it is 'assigned' too, even if 'ward' was chosen.
  const open = scopeTabs(scope).filter(tab => tab.available);
  return (open.find(tab => tab.level === chosen) ?? open.at(-1))?.level ?? 'assigned';
}

/**
 * The keys are typed as unknown so that unchecked values can be looked up without a cast at each
 * call.
 */
const WIDTH = new Map(NURSE_SCOPE_LEVELS.map((level, at) => [level as unknown, at]));
/**
 * An unknown level has width 0, the same as the narrowest. So nothing is narrower than an unknown
 * former view, and a view is not narrower than itself.
 */
export const isNarrower = (level: unknown, former: unknown): boolean =>
  (WIDTH.get(level) ?? 0) < (WIDTH.get(former) ?? 0);

const ENCOUNTER_FILTERS = ['ALL', 'IPD', 'OPD', 'ED', 'NO_VISIT'] as const;
export type EncounterFilter = (typeof ENCOUNTER_FILTERS)[number];

/** A row of the overview as patient tables draw it. */
export function overviewRow(row: Fields) {
  // The row's own patientId goes before its id, and the result is written to id, _id and patientId
  // alike. These fields follow the spread of the row, so they replace what it held; moved before
  // it, the raw values would win.
  const patientId = asText(firstOf(row.patientId, row.id));
  // Empty texts end as null below, except the type, which falls back to 'OPD'. A list of doctors
  // that is missing becomes null, while an empty one stays empty, so "not known" and "none" remain
  // apart.
  const born = asText(row.dateOfBirth) as DateValue;
  return {
    ...row,
    id: patientId,
    _id: patientId,
    patientId,
    name: getUserDisplayName(row, 'Unknown Patient'),
    mrn: asText(row.mrn) || null,
    age: ageOf(born) ?? null,
    gender: asText(row.gender) || null,
    type: asText(row.type).toUpperCase() || 'OPD',
    condition: asText(row.condition) || null,
    status: asText(row.status) || null,
    state: asText(row.status) || null,
    isDeceased: row.isDeceased === true,
    assignedDoctors: Array.isArray(row.assignedDoctors) ? row.assignedDoctors : null,
    encounterId: asText(row.encounterId) || null,
    activityDate: asText(firstOf(row.activity_date, row.activityDate)) || null,
  };
}
export type OverviewRow = ReturnType<typeof overviewRow>;

/**
 * An undefined value means that there is no number, which is not the same as 0. A figure without a
 * type does not choose whom the list shows.
 */
export interface NurseKpi {
  label: string;
  value: number | undefined;
  /** Chooses whom the list shows. */
  type?: EncounterFilter;
  badge?: string;
  help: string;
  /** Why there is no number. */
  unavailable?: string;
  alert?: boolean;
}

/**
 * States of the laboratory that have words of their own; another one falls back to the general
 * text. 'not_configured' needs none, because its figure is left out altogether.
 */
const LAB_REASONS: Record<string, string> = {
  unavailable: 'The laboratory could not be asked.',
  failed: 'The laboratory could not be asked.',
};

/**
 * Zero and a missing count both give undefined, so no badge says "0 overdue".
 */
const late = (count: unknown) => (asNumber(count) ? `${count} overdue` : undefined);
/**
 * The general reason for a figure without a number: for medicines, for tasks, and for a laboratory
 * state without its own words.
 */
const COUNTED = 'Could not be read';

/** The figures above the list, in their order. */
export function nurseKpis(
  counts: OverviewCounts = {},
  degraded: OverviewDegraded = {},
  scopeLabel = 'This facility',
): NurseKpi[] {
  const { medsDue, tasksOpen, pendingResults, beds } = counts;
  // Labs are unknown only if pending results came without a number for them. With { imaging: 2,
  // labs: null } the figure is 2 with the badge 'labs unknown'; with no pending results at all
  // there is no badge.
  const isLabUnknown = pendingResults !== undefined && asNumber(pendingResults.labs) === undefined;
  // A degraded entry for medicines or tasks takes the number away even if a count came along, so
  // that a doubtful one is not read as fact. Beds appear only when the counts hold them, and "of
  // 20" is added only if the total is known.
  return [
    { label: 'Patients', value: counts.patients, type: 'ALL', help: `Everybody in ${scopeLabel}.` },
    { label: 'IPD', value: counts.ipd, type: 'IPD', help: `Inpatients in ${scopeLabel}.` },
    { label: 'OPD', value: counts.opd, type: 'OPD', help: `Outpatients in ${scopeLabel}.` },
    { label: 'ED', value: counts.ed, type: 'ED', help: `Emergency patients in ${scopeLabel}.` },
    {
      label: 'No visit',
      value: counts.noVisit,
      type: 'NO_VISIT',
      help: `In the care of ${scopeLabel}, without a visit or stay now.`,
    },
    {
      label: 'New today',
      value: counts.newToday,
      help: `Admissions, ED arrivals, outpatient visits and enrolments that began today in ${scopeLabel}. Counted within the patients above, not separately.`,
    },
    {
      label: 'Needs attention',
      value: counts.needsAttention,
      alert: true,
      help: 'Marked critical or warning, or a high NEWS2 reading.',
    },
    {
      label: 'Meds due',
      value: degraded.medsDue ? undefined : medsDue?.due,
      badge: late(medsDue?.overdue),
      unavailable: degraded.medsDue ? COUNTED : undefined,
      help: 'Doses scheduled in this window and not yet given.',
    },
    {
      label: 'Tasks open',
      value: degraded.tasksOpen ? undefined : tasksOpen?.open,
      badge: late(tasksOpen?.overdue),
      unavailable: degraded.tasksOpen ? COUNTED : undefined,
      help: `Tasks of ${scopeLabel} that nobody has finished.`,
    },
    { label: 'Discharges expected', value: counts.dischargeReady, help: 'Ready to go home.' },
    ...(degraded.labs === 'not_configured'
      ? []
      : [
          {
            label: 'Pending results',
            value: pendingResults?.imaging,
            badge: isLabUnknown ? 'labs unknown' : undefined,
            unavailable: degraded.labs && (LAB_REASONS[degraded.labs] ?? COUNTED),
            help: 'Imaging not yet reported. Labs come from the lab system.',
          },
        ]),
    ...(beds
      ? [
          {
            label: 'Beds',
            value: beds.occupied,
            badge: beds.total === undefined ? undefined : `of ${beds.total}`,
            help: 'Occupied beds on the wards in scope.',
          },
        ]
      : []),
  ];
}
