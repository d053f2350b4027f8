import { type PregnancyNow, pregnancyText } from '#core/clinical/pregnancy';
import { isRecord } from '#core/kit/answers';

const WITH_RAYS = ['x_ray', 'ct_scan', 'mammography', 'fluoroscopy', 'pet_scan', 'bone_scan'];

/** What has to be asked before somebody pregnant is examined with rays; empty for everybody else. */
export function radiationDoubt(modality: string, pregnancy: unknown): string {
  const known = isRecord(pregnancy) ? (pregnancy as PregnancyNow) : undefined;
  if (!known || known.bornAt || !WITH_RAYS.includes(modality)) return '';
  return `${pregnancyText(known)}: the rays can harm the child. Would ultrasound or MRI answer the question?`;
}
