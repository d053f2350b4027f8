import { asText, firstOf, isRecord } from '#core/kit/answers';
import type { PharmacyPrescriptionRow } from '../services/prescriptionRows';

export interface CdsAlertTier {
  key: 'contra' | 'major' | 'moderate' | 'minor';
  label: string;
  /** Nobody approves on without having settled it. */
  block: boolean;
}

const TIERS: readonly [means: RegExp, tier: CdsAlertTier][] = [
  [/contra|critical/, { key: 'contra', label: 'Contraindicated', block: true }],
  [/major|severe|high/, { key: 'major', label: 'Major', block: true }],
  [/moderate|medium/, { key: 'moderate', label: 'Moderate', block: false }],
];

/** How a single finding of decision support is taken while a prescription is reviewed. */
export function cdsAlertTier(alert: unknown): CdsAlertTier {
  const given = isRecord(alert)
    ? firstOf(alert.level, alert.name, alert.value, alert.label, alert.severity)
    : alert;
  const words = asText(given).toLowerCase();
  return TIERS.find(([means]) => means.test(words))?.[1] ?? { key: 'minor', label: 'Minor', block: false };
}

const TIER_KEYS = ['contra', 'major', 'moderate', 'minor'];
const gravity = ({ tier }: { tier: string }) => TIER_KEYS.indexOf(cdsAlertTier(tier).key);

/** The gravest first: servers tell them medicine by medicine. */
export const byGravity = <Issue extends { tier: string }>(issues: readonly Issue[]): Issue[] =>
  issues.toSorted((a, b) => gravity(a) - gravity(b));

/** It may harm its patient, and nobody has taken note of that yet: such prescriptions come first in every list. */
export const isContraindicated = ({
  cdsSeverity,
  detectedIssues,
  isOverrideAcknowledged,
}: PharmacyPrescriptionRow): boolean =>
  !isOverrideAcknowledged &&
  [cdsSeverity, ...detectedIssues.map(issue => issue.tier)].some(tier => cdsAlertTier(tier).key === 'contra');

type Found = Pick<PharmacyPrescriptionRow, 'cdsSeverity' | 'detectedIssues' | 'hasAllergyWarning'>;

/** Whether decision support found something that has to be settled with the prescriber first. */
export const blocksApproval = ({ cdsSeverity, detectedIssues }: Found): boolean =>
  [cdsSeverity, ...detectedIssues.map(issue => issue.tier)].some(tier => cdsAlertTier(tier).block);

/** Nobody approves it among others: some servers tell of an allergy without saying how grave it is. */
export const needsOwnReview = (row: Found): boolean => blocksApproval(row) || row.hasAllergyWarning;
