import { COMA_SCORE, UNCONSCIOUS } from '#core/clinical/consciousness';
import { checkMeasure, type MeasureField, type MeasureTexts } from '#core/clinical/measureRules';
import { findingInShort, warningInWords } from '#core/clinical/patientWarnings';
import { ageDaysOf } from '#core/clinical/vitalLimits';
import { withUnit } from '#core/display/measures';
import type { EmergencyVisit, TriageAssessment } from './emergencyVisit';
import { GRAVE_SIGNS, triageSteps } from './triageFields';

/** "Breaths 40 /min": what was measured and is critical at this age. */
export const criticalIn = (fields: readonly MeasureField[], texts: MeasureTexts): string[] =>
  fields.flatMap(field => {
    const check = checkMeasure(field, texts[field.key] ?? '');
    const isCritical = check.state === 'unusual' && check.tone === 'critical';
    return isCritical ? [measureText(field, String(check.value))] : [];
  });

export const measureText = ({ label, unit }: MeasureField, text: string) =>
  `${label} ${unit.startsWith('/') ? `${text}${unit}` : withUnit(text, unit)}`;

/** What triage saw and nobody may wait with, though each number may be normal. */
export function criticalSigns(found: TriageAssessment, graveSigns = GRAVE_SIGNS): string[] {
  // Servers send null for what nobody entered.
  const { eye, verbal, motor } = found.gcs ?? {};
  const { airwayBreathing, circulatory, disability } = found.clinicalSigns ?? {};
  return [
    UNCONSCIOUS[found.avpu ?? ''] ?? '',
    // What was not assessed counts as whole: two low parts are enough.
    (eye || 4) + (verbal || 5) + (motor || 6) < COMA_SCORE.coma ? `GCS under ${COMA_SCORE.coma}` : '',
    ...[airwayBreathing, circulatory, disability].flatMap(
      signs => signs?.filter(sign => graveSigns.includes(sign)) ?? [],
    ),
  ].filter(Boolean);
}

type Triaged = Pick<EmergencyVisit, 'triageVitals' | 'triageAssessment'> &
  Partial<Pick<EmergencyVisit, 'triageSigns'>>;

/** Those of the newest triage of a visit, without what somebody has seen otherwise since. */
export const signsAtTriage = ({
  triageSigns,
  triageVitals,
  triageAssessment: { avpu, gcs, clinicalSigns },
}: Triaged): string[] =>
  triageSigns ?? criticalSigns({ avpu: triageVitals.consciousnessLevel ?? avpu, gcs, clinicalSigns });

type Found = Triaged &
  Pick<EmergencyVisit, 'triageTime' | 'patient'> &
  Partial<Pick<EmergencyVisit, 'criticalResults' | 'latestVitals'>>;

/** What is critical, whatever category somebody chose: "Potassium 6.9 mmol/L", "Unresponsive", "SpO₂ 82 %". */
export function criticalFindings(visit: Found): string[] {
  const { triageVitals, latestVitals, triageTime, patient, criticalResults = [] } = visit;
  // What nobody has measured since triage takes the place of nothing.
  const texts = [triageVitals, latestVitals ?? {}]
    .flatMap(vitals => Object.entries(vitals))
    .flatMap(([key, value]) => (typeof value === 'number' ? [[key, String(value)]] : []));
  const fields = triageSteps(ageDaysOf(patient, triageTime), Boolean(patient?.pregnancy)).flatMap(
    step => step.fields,
  );
  return [
    ...criticalResults.map(findingInShort),
    ...signsAtTriage(visit),
    ...criticalIn(fields, Object.fromEntries(texts)).map(warningInWords),
  ];
}
