import { asText } from '#core/kit/answers';

/** How many beds one nurse can look after, by the type of ward. */
export const NURSE_PATIENT_RATIOS: Readonly<Record<string, number>> = {
  icu: 2,
  nicu: 2,
  high_dependency: 3,
  ed_resus_bays: 4,
  emergency: 4,
  maternity: 4,
  pediatric: 4,
  surgical: 5,
  general: 5,
  private: 5,
  semi_private: 5,
};
const USUAL = 5;

export interface NurseLoad {
  tone: 'green' | 'yellow' | 'red' | 'neutral';
  /** How far the bar is filled. */
  pct: number;
  /** Beds a nurse; none where nobody has set one. */
  ratio: number | null;
}

/** How much somebody has to do, against the most demanding ward on which they work. */
export function nurseLoadGauge(beds: number, wardTypes: unknown, role: unknown): NurseLoad {
  const share = (whole: number) => Math.min(100, (beds / whole) * 100);
  if (role !== 'Nurse') return { tone: 'neutral', pct: share(10), ratio: null };
  const ratios = [wardTypes].flat().map(type => NURSE_PATIENT_RATIOS[asText(type).toLowerCase()] ?? USUAL);
  const ratio = Math.min(USUAL, ...ratios);
  const tone = beds <= ratio ? 'green' : beds <= 1.5 * ratio ? 'yellow' : 'red';
  return { tone, pct: share(2 * ratio), ratio };
}
