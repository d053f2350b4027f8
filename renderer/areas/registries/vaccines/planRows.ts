import { asText, inside } from '#core/kit/answers';
import { timeNow } from '#core/kit/dates';
import {
  type DoseStatusKey,
  formatShortDate,
  getDoseStatus,
  givenByText,
  groupByAgeLabel,
  isDoseDueNow,
  PLAN_STATUS_FILTERS,
} from '../services/doseStatus';
import { type ImmunizationRecord, type PlannedDose, plannedDoseOf } from '../services/plannedDose';

export type PlanFilter = keyof typeof PLAN_STATUS_FILTERS;

const ADDED = 'Added for this child';

export const wasGiven = (dose: PlannedDose) => dose.status === 'complete' || dose.immunizationRecordId !== '';
const isOfSchedule = (dose: PlannedDose) =>
  dose.ageInDays !== undefined && !dose.isCustom && !dose.prescriptionReason;

/** How far a plan is. A dose that can't be given any more is no part of the whole. */
export function planFigures(plan: readonly PlannedDose[]) {
  const count = (test: (dose: PlannedDose) => boolean) => plan.filter(test).length;
  const total = count(dose => !dose.windowClosed || wasGiven(dose));
  const given = count(wasGiven);
  return {
    total,
    given,
    percent: total === 0 ? 0 : Math.round((given * 100) / total),
    overdue: count(PLAN_STATUS_FILTERS.overdue),
    due: count(PLAN_STATUS_FILTERS.due),
    missed: count(PLAN_STATUS_FILTERS.missed),
    dueNow: plan.filter(isDoseDueNow),
  };
}

export interface PlanGroup {
  label: string;
  doses: PlannedDose[];
}

/** By the age at which doses are due; what was added for this child comes last. */
export function planGroups(
  plan: readonly PlannedDose[],
  { filter, hidesGiven }: { filter?: PlanFilter; hidesGiven?: boolean } = {},
): PlanGroup[] {
  const groups = [
    ...groupByAgeLabel(plan.filter(isOfSchedule)).map(({ label, items }) => ({ label, doses: items })),
    { label: ADDED, doses: plan.filter(dose => !isOfSchedule(dose)) },
  ];
  return groups
    .map(({ label, doses }) => ({
      label,
      doses: doses
        .filter(dose => !(hidesGiven && wasGiven(dose)) && (!filter || PLAN_STATUS_FILTERS[filter](dose)))
        .sort((a, b) => (a.sortOrder ?? 0) - (b.sortOrder ?? 0) || a.dueDate.localeCompare(b.dueDate)),
    }))
    .filter(({ doses }) => doses.length > 0);
}

const BESIDE = 'record-';
export const isBesidePlan = ({ _id }: Pick<PlannedDose, '_id'>): boolean => _id.startsWith(BESIDE);

/** Doses that were given and belong to none of the plan, the newest first, in the shape of the plan's own. */
export function dosesBeside(
  plan: readonly PlannedDose[],
  recorded: readonly ImmunizationRecord[],
): PlannedDose[] {
  const known = new Set(plan.map(dose => dose.immunizationRecordId));
  return recorded
    .filter(record => !record.isVoided && !known.has(record._id))
    .sort((a, b) => b.administeredDate.localeCompare(a.administeredDate))
    .map(record =>
      plannedDoseOf({
        id: `${BESIDE}${record._id}`,
        status: 'complete',
        immunizationRecordId: record._id,
        immunizationRecord: { notes: record.notes },
        vaccineName: record.vaccineName,
        doseNumber: record.doseNumber,
        lotNumber: record.lotNumber,
        administeredAt: record.administeredDate,
        administeredByName: record.administeredByName,
        administeredByRole: record.administeredByRole,
        reactionSeverity: record.reactionSeverity,
        adverseReactions: record.adverseReactions,
      }),
    );
}

const LATE: readonly DoseStatusKey[] = ['overdue', 'defaulter', 'missed'];

/** What stands beside a dose: by whom and from which lot, or when it was planned and where it goes. */
export function doseDetail(dose: PlannedDose, isBeside = false, now = timeNow()): string {
  const status = getDoseStatus(dose, now);
  if (status.key === 'given')
    return [
      givenByText(dose.administeredByName || (dose.administeredByRole && 'unknown'), dose.administeredByRole),
      dose.lotNumber && `lot ${dose.lotNumber}`,
      dose.isLotRecalled && 'lot recalled: ask a doctor whether to repeat',
      isBeside ? 'not on the plan' : dose.givenInto,
    ]
      .filter(Boolean)
      .join(' · ');
  const due = formatShortDate(dose.dueDate, now);
  const planned = formatShortDate(dose.originalDueDate, now);
  return [
    LATE.includes(status.key) && dose.dueDate && `due ${due}`,
    dose.originalDueDate && planned !== due && `planned ${planned}`,
    status.detail,
    // Of one that can't be given any more nobody asks where it goes.
    ...(status.key === 'missed' ? [] : new Set([dose.route, dose.site])),
  ]
    .filter(Boolean)
    .join(' · ');
}

/** Why a dose was put off. As long as a single deferral lasts, the state of the dose says it. */
export function deferralText(dose: PlannedDose, now = timeNow()): string {
  const { deferralHistory, deferredReason, deferredByName } = dose;
  const count = deferralHistory.length;
  if (count < 2 && getDoseStatus(dose, now).key === 'deferred') return '';
  const last = inside(deferralHistory.at(-1));
  const reason = deferredReason || asText(last.reason);
  if (!reason) return '';
  const by = deferredByName || asText(last.byName);
  return `${count < 2 ? 'Was deferred:' : `Deferred ${count} times · last:`} ${reason}${by && ` (${by})`}`;
}
