import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import type { Pregnancy } from './maternity';
import { latestRisk, type PsychMeasure, type RiskAssessment } from './mentalHealth';
import { isPregnancyAcute } from './pregnancyRisks';
import { isMentalHealth, suicideRiskOf } from './suicideRisk';

const LEVELS = ['low', 'moderate', 'high', 'critical'] as const;
export type RiskLevel = (typeof LEVELS)[number];

interface RiskFactor {
  code: string;
  label: string;
  kind: 'boolean' | 'scale' | 'number';
  unit?: string;
  options?: { value: string; label: string }[];
  severityOf: (value: unknown) => RiskLevel | undefined;
}

const ifTrue = (level: RiskLevel) => (value: unknown) => (value === true ? level : undefined);
const from =
  (moderate: number, high: number) =>
  (value: unknown): RiskLevel | undefined =>
    Number(value) >= high ? 'high' : Number(value) >= moderate ? 'moderate' : undefined;

const RISK_FACTORS: readonly RiskFactor[] = [
  { code: 'suicidal', label: 'Thoughts of suicide', kind: 'boolean', severityOf: ifTrue('critical') },
  {
    code: 'pressure',
    label: 'Blood pressure not under control',
    kind: 'boolean',
    severityOf: ifTrue('high'),
  },
  { code: 'stopped', label: 'Stopped treatment by themselves', kind: 'boolean', severityOf: ifTrue('high') },
  { code: 'hba1c', label: 'HbA1c', kind: 'number', unit: '%', severityOf: from(7, 9) },
  { code: 'falls', label: 'Falls in the last year', kind: 'number', severityOf: from(1, 3) },
  {
    code: 'alcohol',
    label: 'Alcohol',
    kind: 'scale',
    options: [
      { value: 'none', label: 'None' },
      { value: 'hazardous', label: 'Hazardous' },
      { value: 'dependent', label: 'Dependent' },
    ],
    severityOf: value => (value === 'dependent' ? 'high' : value === 'hazardous' ? 'moderate' : undefined),
  },
  { code: 'smoking', label: 'Smokes', kind: 'boolean', severityOf: ifTrue('moderate') },
  { code: 'alone', label: 'Lives alone', kind: 'boolean', severityOf: ifTrue('low') },
];

export interface RecordedFactor {
  enrolmentId: string;
  factorCode: string;
  value: unknown;
  recordedAt: string;
  recordedBy?: string;
  [more: string]: unknown;
}

const severityOf = ({ factorCode, value }: RecordedFactor) =>
  RISK_FACTORS.find(({ code }) => code === factorCode)?.severityOf(value);

const factorsOf = (call: Call, enrolmentId: string): (RecordedFactor & Row)[] =>
  call.table<RecordedFactor>('ehr:enrolment-risk-factors').by('enrolmentId', enrolmentId);

const ASSESSED: Readonly<Record<string, RiskLevel>> = {
  none: 'low',
  low: 'low',
  medium: 'moderate',
  high: 'high',
};

/** Thoughts of suicide that a clinic has noted count until Mental Health has assessed them; then its word does. */
function severityNow(call: Call, factor: RecordedFactor): RiskLevel | undefined {
  const severity = severityOf(factor);
  if (factor.factorCode !== 'suicidal' || !severity) return severity;
  const { patientId = '' } =
    call.table<{ patientId: string }>('ehr:department-enrolments').get(factor.enrolmentId) ?? {};
  const latest = latestRisk(
    call.table<RiskAssessment>('ehr:psych-risk-assessments').by('patientId', patientId),
  );
  const isAssessed = latest && latest.createdAt >= factor.recordedAt && !suicideRiskOf(call, patientId);
  return isAssessed ? ASSESSED[latest.riskToSelf] : severity;
}

/** What a clinic has found with its own questions counts in its own lists. */
function foundHere(call: Call, enrolmentId: string): RiskLevel | undefined {
  const enrolments = call.table<{ patientId: string; departmentId: string }>('ehr:department-enrolments');
  const { patientId = '', departmentId } = enrolments.get(enrolmentId) ?? {};
  const isOfHere = (each: { enrolmentId: string }) =>
    enrolments.get(each.enrolmentId)?.departmentId === departmentId;
  const assessments = call
    .table<RiskAssessment>('ehr:psych-risk-assessments')
    .by('patientId', patientId)
    .filter(isOfHere);
  const measures = call.table<PsychMeasure>('ehr:psych-measures').by('patientId', patientId).filter(isOfHere);
  const isAsked = assessments.length > 0 || measures.length > 0 || isMentalHealth(call, departmentId);
  if (isAsked && suicideRiskOf(call, patientId)) return 'critical';
  const pregnancies = call.table<Pregnancy>('ehr:pregnancies').by('patientId', patientId).filter(isOfHere);
  if (pregnancies.some(each => isPregnancyAcute(call, each))) return 'critical';
  return ASSESSED[latestRisk(assessments)?.overall ?? ''];
}

/** The level follows from what was recorded; where nobody has looked there is none. */
export function riskLevelOf(call: Call, enrolmentId: string): RiskLevel | undefined {
  const levels = [
    foundHere(call, enrolmentId),
    ...factorsOf(call, enrolmentId).map(each => severityNow(call, each) ?? 'low'),
  ].filter(level => level !== undefined);
  return LEVELS[Math.max(...levels.map(level => LEVELS.indexOf(level)))];
}

export const riskSheet = (call: Call, enrolmentId: string): Fields => ({
  riskLevel: riskLevelOf(call, enrolmentId),
  definitions: RISK_FACTORS.map(({ severityOf: _rule, ...definition }) => definition),
  current: factorsOf(call, enrolmentId).map(each => ({ ...each, severity: severityNow(call, each) })),
});

/** Records what was changed; null takes a factor back. */
export function recordFactors(call: Call, enrolmentId: string, changed: Fields): void {
  const table = call.table<RecordedFactor>('ehr:enrolment-risk-factors');
  const known = factorsOf(call, enrolmentId);
  const recordedAt = new Date().toISOString();
  for (const [factorCode, value] of Object.entries(changed)) {
    if (!RISK_FACTORS.some(({ code }) => code === factorCode)) continue;
    const before = known.find(each => each.factorCode === factorCode);
    if (before) table.remove(before._id);
    if (value !== null && value !== undefined && value !== '')
      table.add({ enrolmentId, factorCode, value, recordedAt, recordedBy: call.user._id });
  }
}
