import { checkMeasure, type MeasureField, type MeasureTexts } from '#core/clinical/measureRules';
import { ageDaysOf } from '#core/clinical/vitalLimits';
import { withUnit } from '#core/display/measures';
import type { EmergencyVisit } from './emergencyVisit';
import { triageSteps } from './triageFields';

/** "Breaths 40 /min": what was measured and is critical at this age. */
export const criticalIn = (fields: readonly MeasureField[], texts: MeasureTexts): string[] =>
  fields.flatMap(field => {
    const text = texts[field.key] ?? '';
    const check = checkMeasure(field, text);
    const isCritical = check.state === 'unusual' && check.tone === 'critical';
    return isCritical ? [measureText(field, text)] : [];
  });

export const measureText = ({ label, unit }: MeasureField, text: string) =>
  `${label} ${unit.startsWith('/') ? `${text.trim()}${unit}` : withUnit(text.trim(), unit)}`;

/** What is critical of the newest triage, whatever category somebody chose: "SpO₂ 82 %". */
export function criticalFindings({
  triageVitals,
  triageTime,
  patient,
}: Pick<EmergencyVisit, 'triageVitals' | 'triageTime' | 'patient'>): string[] {
  const texts = Object.entries(triageVitals).flatMap(([key, value]) =>
    typeof value === 'number' ? [[key, String(value)]] : [],
  );
  if (texts.length === 0) return [];
  const fields = triageSteps(ageDaysOf(patient, triageTime)).flatMap(step => step.fields);
  return criticalIn(fields, Object.fromEntries(texts));
}
