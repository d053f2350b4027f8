import { asText } from '#core/kit/answers';
import { vocabulary } from '#ui/badges/vocabulary';

/** How a stay ended. */
export const dischargeOutcome = vocabulary({
  discharged: ['Discharged', 'good'],
  died: ['Died', 'neutral'],
  absconded: ['Absconded', 'warning'],
  lhaor: ['LHAOR (left hospital at own risk)', 'warning'],
  referred: ['Referred to another facility', 'info'],
  repatriation: ['Repatriation', 'info'],
  ward_transfer: ['Inter-departmental ward transfer', 'info'],
  unknown: ['Unknown', 'neutral'],
});

export const DISCHARGE_OUTCOMES = dischargeOutcome.options;
export const DEFAULT_DISCHARGE_OUTCOME = 'discharged';

/** Older records and screens still hold these words. */
const LEGACY_DISCHARGE_OUTCOMES: Record<string, string> = {
  regular: 'discharged',
  against_medical_advice: 'lhaor',
  transfer: 'referred',
  death: 'died',
  deceased: 'died',
};

/** The outcome that is sent; nothing for a word that no server knows. */
export function normalizeDischargeOutcome(value: unknown): string | undefined {
  const word = asText(value);
  if (dischargeOutcome.has(word)) return word;
  return Object.hasOwn(LEGACY_DISCHARGE_OUTCOMES, word) ? LEGACY_DISCHARGE_OUTCOMES[word] : undefined;
}
