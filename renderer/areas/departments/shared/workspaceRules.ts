import { byHospitalClock, formatDay, hospitalDay, parseDay } from '#core/kit/dates';
import type { DepartmentAccess } from '../services/workspace/access';
import {
  ENROLMENT_RECORD_TABS,
  type RecordTab,
  SPECIALTY_MODULE_LABELS,
  takesNewPatients,
} from '../vocabulary';

type Rights = Pick<DepartmentAccess, 'tabs' | 'state'>;

const levelOf = ({ tabs }: Pick<Rights, 'tabs'>, tab: RecordTab) => tabs[tab] ?? 'none';

/** The parts of a record that somebody sees, in their order. */
export const visibleTabs = (access: Pick<Rights, 'tabs'>): RecordTab[] =>
  ENROLMENT_RECORD_TABS.codes.filter(tab => levelOf(access, tab) !== 'none');

export const isSwitchedOff = (state: string): boolean => ['disabled', 'locked_off'].includes(state);

/** A department that takes nobody new goes on writing down what it does for its patients. */
export const mayEdit = (access: Rights, tab: RecordTab): boolean =>
  levelOf(access, tab) === 'edit' && !isSwitchedOff(access.state);

export const mayEnrol = (access: Rights): boolean =>
  levelOf(access, 'registration') === 'edit' && takesNewPatients(access.state);

/** Accepting a referral enrols its patient. */
export const mayDecideReferrals = (access: Rights): boolean => levelOf(access, 'followup') === 'edit';

/** The name of a record's part; a clinic's own is called after the clinic. */
export const tabLabel = (tab: RecordTab, specialtyModule = ''): string =>
  tab === 'specialty' && SPECIALTY_MODULE_LABELS.has(specialtyModule)
    ? SPECIALTY_MODULE_LABELS.label(specialtyModule)
    : ENROLMENT_RECORD_TABS.label(tab);

const DAY = 86_400_000;

/** The day on which a patient is expected, as the department has it. */
export const dueDay = (dueAt: string): string => formatDay(byHospitalClock(dueAt));

/** How many days ago something was due; nothing due today is late yet. */
export function daysLate(dueAt: string, day = hospitalDay()): number {
  const due = parseDay(byHospitalClock(dueAt));
  const now = parseDay(day);
  return due && now ? Math.max(0, Math.round((now.getTime() - due.getTime()) / DAY)) : 0;
}
