import type { Fields } from '../../kit/table';

/** How orders and price lists call the same thing; the first that fits counts. */
const KINDS: [kind: string, words: RegExp][] = [
  ['x_ray', /x[-_ ]?ray|radiograph/i],
  ['ultrasound', /ultrasound|sonogra|echocardio/i],
  ['ct_scan', /\bct\b|ct_scan/i],
  ['mri', /\bmri\b/i],
  ['mammography', /mammogra/i],
];
const REGIONS: [region: string, words: RegExp][] = [
  ['chest', /chest|thorax|\blungs?\b/i],
  ['abdomen', /abdom/i],
  ['pregnancy', /obstetric|pregnan|fetal|foetal/i],
  ['pelvis', /pelvi/i],
  ['spine', /spine|cervical|thoracic|lumbar/i],
  ['head', /head|skull|brain/i],
  ['wrist', /wrist/i],
  ['hand', /\bhand|finger|thumb/i],
  ['arm', /\barm\b|forearm|elbow|humerus|radius|ulna/i],
  ['foot', /\bfoot|\bfeet|heel|\btoes?\b/i],
  ['leg', /\bleg\b|thigh|femur|knee|tibia|fibula/i],
  ['teeth', /dental|tooth|teeth/i],
  ['thyroid', /thyroid/i],
  ['breast', /breast|mammogra/i],
  ['heart', /heart|cardiac|echocardio/i],
];

const named = (list: [string, RegExp][], text: string) => list.find(([, words]) => words.test(text))?.[0];

/**
 * The same for an order ("Chest X-ray PA/Lateral") and for its line of a price list ("Chest X-ray, two views"), whoever
 * worded them. Empty where nobody can say which examination is meant.
 */
export function examinationOf({ modality, bodyPart, studyDescription, views }: Fields): string {
  const text = [bodyPart, studyDescription].filter(Boolean).join(' ');
  const kind = named(KINDS, String(modality ?? '')) ?? named(KINDS, text);
  const region = named(REGIONS, text);
  if (!kind || !region) return '';
  // Only a chest is priced by its views.
  const isTwice =
    (Array.isArray(views) && views.length > 1) || /two views|\b(pa|ap)\b.*\blat/i.test(String(text));
  return [kind, region, kind === 'x_ray' && region === 'chest' && isTwice && 'two views']
    .filter(Boolean)
    .join(' ');
}
