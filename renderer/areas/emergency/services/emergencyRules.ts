import type { Fields } from '#core/kit/answers';
import { normalizeUserRoles } from '#core/kit/roles';
import { levelOf } from '../vocabulary';
import type { EmergencyVisit } from './emergencyVisit';

export interface EmergencyDischarge extends Fields {
  outcome: string;
  dischargeInstructions?: string;
}

/** The patient is still the emergency department's, or has just been given to a ward. */
export const OPEN_ED_VISIT_STATUSES: readonly string[] = [
  'arrived',
  'triaged',
  'treatment_in_progress',
  'observation',
  'admitted',
];

/** A visit that led to a ward keeps the status "admitted" for good: only its end tells that nobody waits any more. */
export const isOpenEdVisit = ({ endedAt, status }: EmergencyVisit): boolean =>
  !endedAt && OPEN_ED_VISIT_STATUSES.includes(status);

/**
 * Nobody has said yet how urgent they are. "Triaged" alone doesn't tell: a temperature that somebody has taken sets it,
 * too.
 */
export const needsTriage = ({ status, priority }: Pick<EmergencyVisit, 'status' | 'priority'>): boolean =>
  status === 'arrived' || (status === 'triaged' && levelOf(priority) === undefined);

const CLINICAL = ['doctor', 'nurse', 'registered nurse', 'head nurse'];

/** Who records a triage: servers refuse it from anybody else, after it was filled in. */
export const mayTriage = (user: { role?: unknown; roles?: unknown } | null | undefined): boolean =>
  normalizeUserRoles(user).some(role => CLINICAL.includes(role));

/** Who registers emergencies and lets people go; administrators may anyway. */
export const mayReceive = (user: { role?: unknown; roles?: unknown } | null | undefined): boolean =>
  normalizeUserRoles(user).some(role => [...CLINICAL, 'receptionist', 'admin', 'super admin'].includes(role));

const ED_OUTCOME_LABELS: Record<string, string> = {
  discharged: 'Discharged — recovered/stable',
  died: 'Died in ED',
  absconded: 'Absconded from ED',
  lhaor: 'Left hospital at own risk (LHAOR)',
  referred: 'Referred to another facility',
  repatriation: 'Repatriated',
  ward_transfer: 'Transferred to a ward',
  unknown: 'Outcome unknown',
  regular: 'Discharged — recovered/stable',
  against_medical_advice: 'Left against medical advice (LAMA)',
  transfer: 'Transferred to another facility',
  death: 'Died in ED',
};

export interface DischargeForm {
  dischargeSummary: string;
  /** A code of `DISCHARGE_OUTCOMES`. */
  dischargeType: string;
  followUpInstructions: string;
}

/** The general discharge form in the words of the emergency department. */
export function describeEdOutcome(form: DischargeForm): EmergencyDischarge {
  const { dischargeType } = form;
  const label = Object.hasOwn(ED_OUTCOME_LABELS, dischargeType)
    ? ED_OUTCOME_LABELS[dischargeType]
    : undefined;
  const summary = form.dischargeSummary.trim();
  const instructions = form.followUpInstructions.trim();
  return {
    outcome: [label ?? 'Discharged from ED', summary].filter(Boolean).join(' — '),
    ...(instructions && { dischargeInstructions: instructions }),
  };
}
