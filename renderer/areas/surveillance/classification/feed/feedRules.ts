import { asNumber, asText } from '#core/kit/answers';
import { EVENT_LOG_SOURCES } from '../../audit/events/eventLogRules';
import type { SurveillanceEvent } from '../../services/surveillanceEvent';

/** The systems that events come from, with the colours of their badges. */
export const EVENT_SOURCES = EVENT_LOG_SOURCES;

/** What a tally can stand for: shown of a capture from which nothing was derived. */
export const EVENT_MAPPING_INDICATORS: readonly (readonly [
  programme: string,
  indicator: string,
  label: string,
])[] = [
  ['SCREENING', 'SCREENING_MISSED_APPOINTMENTS', 'Missed Appointments'],
  ['REFERRALS', 'REFERRALS_MADE', 'Referrals Made'],
  ['REFERRALS', 'REFERRALS_COMPLETED', 'Referrals Completed'],
  ['REFERRALS', 'ACCESS_BARRIER_TRANSPORT', 'Transport Barrier'],
  ['REFERRALS', 'ACCESS_BARRIER_COST', 'Cost Barrier'],
  ['REFERRALS', 'ACCESS_BARRIER_REPEAT_NOSHOW', 'Repeat No-show'],
  ['IMMUNIZATION', 'IMMUNIZATION_COMPLETED', 'Immunization Completed'],
  ['IMMUNIZATION', 'IMMUNIZATION_DUE', 'Immunization Due'],
  ['SCREENING', 'SCREENING_COMPLETED', 'Screening Completed'],
  ['SCREENING', 'SCREENING_DUE', 'Screening Due'],
  ['MCH', 'MCH_HIGH_RISK_PREGNANCY', 'High Risk Pregnancy'],
  ['MCH', 'MCH_ANTENATAL_VISITS', 'Antenatal Visits'],
  ['MCH', 'MCH_ANTENATAL_EARLY_VISITS', 'Early ANC Visits'],
  ['MCH', 'MCH_UNDER5_VISITS', 'Under-5 Visits'],
  ['PHARMACY', 'PHARMACY_FEVER_MED_DISPENSED', 'Fever Medication'],
  ['PHARMACY', 'PHARMACY_COUGH_TREATMENT_DISPENSED', 'Cough Treatment'],
  ['PHARMACY', 'PHARMACY_ORS_DISPENSED', 'ORS Dispensed'],
  ['PHARMACY', 'PHARMACY_ANTIBIOTIC_DISPENSED', 'Antibiotics Dispensed'],
  ['PHARMACY', 'PHARMACY_LATE_REFILLS', 'Late Refills'],
  ['PHARMACY', 'PHARMACY_MISSED_REFILLS', 'Missed Refills'],
  ['PHARMACY', 'PHARMACY_PRESCRIPTIONS_WRITTEN', 'Prescriptions Written'],
  ['PHARMACY', 'PHARMACY_PRESCRIPTIONS_FILLED', 'Prescriptions Filled'],
  ['PHARMACY', 'PHARMACY_EXPIRED_STOCK', 'Expired Stock'],
  ['PHARMACY', 'PHARMACY_WASTAGE_UNITS', 'Wastage Units'],
];

const COLORS: Readonly<Record<string, string>> = {
  REFERRALS: 'cyan',
  IMMUNIZATION: 'green',
  SCREENING: 'violet',
  MCH: 'orange',
  PHARMACY: 'violet',
  DENGUE: 'red',
  NCD: 'blue',
};
export const signalColor = (programme: string): string => COLORS[programme] ?? 'gray';

/** Offered where the programmes could not be read. */
export const USUAL_PROGRAMMES = [
  'DENGUE',
  'TUBERCULOSIS',
  'NCD',
  'MCH',
  'IMMUNIZATION',
  'PHARMACY',
  'REFERRALS',
];

const QUICK = 'gp_quick_capture';

/** It was worked out of a tally, and nobody has reported it by itself. */
export const isDerived = ({ payload }: SurveillanceEvent): boolean =>
  Boolean(payload.derivedFrom) || payload.captureMode === QUICK;

/** What stands before the programme: the code by which an event was classified, or how it came. */
export function chainStart({ payload }: SurveillanceEvent): { code?: string; word?: string } {
  const code = asText(payload.icd10Code);
  if (code) return { code };
  if (payload.captureMode === QUICK) return { word: 'gp-capture' };
  return payload.captureMode ? {} : { word: 'direct' };
}

export type DedupStatus = 'Duplicate' | 'Derived' | 'Processed' | 'New';
const DONE = ['processed', 'completed', 'matched'];

export function dedupStatus(event: SurveillanceEvent): DedupStatus {
  if (event.dedupKey && event.duplicateOf) return 'Duplicate';
  if (isDerived(event)) return 'Derived';
  return DONE.includes(event.status.toLowerCase()) ? 'Processed' : 'New';
}

/** How sure the mapping was; the grade looks at the exact value. */
export function confidenceOf(value: unknown): { text: string; grade: 'high' | 'medium' | 'low' } | undefined {
  const score = asNumber(value);
  if (score === undefined) return undefined;
  return { text: `${Math.round(score)}%`, grade: score >= 85 ? 'high' : score >= 65 ? 'medium' : 'low' };
}

/** The events of one capture, of all that came from its facility on that day. */
export function ownSignals(events: readonly SurveillanceEvent[], captureId: string): SurveillanceEvent[] {
  return events.filter(({ payload }) => !payload.derivedFrom || asText(payload.derivedFrom) === captureId);
}
