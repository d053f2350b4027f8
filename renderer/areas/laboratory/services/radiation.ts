import { type PregnancyNow, pregnancyText } from '#core/clinical/pregnancy';
import { asText, type Fields, isRecord } from '#core/kit/answers';
import { inSentence } from '#core/kit/words';

/** What is injected collects in the bladder, whatever part is looked at. */
const INJECTED = ['pet_scan', 'bone_scan'];
const WITH_RAYS = ['x_ray', 'ct_scan', 'mammography', 'fluoroscopy', ...INJECTED];

const LOWER_PARTS =
  /abdom|belly|pelvi|\bhips?\b|femur|femoral|thigh|lumb|sacr|coccy|kidney|renal|ureter|bladder|urethr|bowel|colon|rect(um|al)|uter(us|ine)|groin|inguin|\b([ap]xr|nof|tap)\b/i;
const OF_LOWER_PARTS =
  /(whole|full).?body|skelet|trauma (series|views?)|\bkub\b|\biv[up]\b|urogra|cystogra|enema|barium (meal|follow)|salping|\bhsg\b/i;
const UPPER_SPINE = /cervic|thora|dorsal|neck|\b[ct].?spine/i;
const FAR_PARTS = [
  /head|skull|brain|fac(e|ial)|sinus|nose|nasal|jaw|mandib|maxill|tooth|teeth|dental|\bopg\b|palate|orbit|\beyes?\b|\bears?\b|mastoid/i,
  /neck|throat|thyroid|carotid|cervical spine|\b[ct].?spine|thora|dorsal|chest|\bcxr\b|lung|pulmon|heart|cardi|coronary|\bribs?\b|sternum|breast|swallow|o?esophag/i,
  /clavic|collar|shoulder|scapul|humer|elbow|arms?\b|radius|ulna|wrist|carpal|scaphoid|hand|finger|thumb/i,
  /knee|patell|\blegs?\b|\btib|\bfib|ankle|foot|feet|heel|calcane|tarsal|\btoes?\b|limb/i,
];

/**
 * Whether the rays of an examination reach the womb: not at chest, arms, legs or head. The part is typed freely, and one that
 * nobody here knows ("L/S", "Abdomin") may be near. What was only described by its complaints names no part.
 */
export function reachesWomb({ modality, bodyPart, studyDescription }: Fields): boolean {
  const kind = asText(modality) || 'x_ray';
  if (!WITH_RAYS.includes(kind) || kind === 'mammography') return false;
  const part = `${asText(bodyPart)} ${asText(studyDescription)}`;
  const isUnknown = asText(bodyPart).trim() !== '' && !FAR_PARTS.some(far => far.test(part));
  const isLowerSpine = /\bspin(e|al)\b/i.test(part) && !UPPER_SPINE.test(part);
  const isLower = LOWER_PARTS.test(part) || OF_LOWER_PARTS.test(part) || isLowerSpine;
  return INJECTED.includes(kind) || isLower || isUnknown;
}

/**
 * What has to be asked before somebody pregnant is examined with rays; empty for everybody else, and for a wrist or a chest:
 * those rays don't reach the child, and the picture must not wait. Where no part is named, it is asked.
 */
export function radiationDoubt(examination: Fields, pregnancy: unknown): string {
  const known = isRecord(pregnancy) ? (pregnancy as PregnancyNow) : undefined;
  const { modality, bodyPart } = examination;
  if (!known || known.bornAt || !WITH_RAYS.includes(asText(modality))) return '';
  if (asText(bodyPart).trim() && !reachesWomb(examination)) return '';
  return `${pregnancyText(known)}: the rays can harm the child. Would ultrasound or MRI answer the question?`;
}

/** What can be answered where a pregnancy is not ruled out: some can't be asked, and can't wait. */
export const PREGNANCY_ANSWERS = [
  { value: 'not_pregnant', label: 'Not pregnant' },
  { value: 'cannot_wait', label: 'Not ruled out: the doctor wants it done now' },
] as const;

/** The answer as it stands in the course of an examination; nothing where it was not asked. */
export function pregnancyAnswerOf(given: unknown): string | undefined {
  const answer = PREGNANCY_ANSWERS.find(({ value }) => value === given);
  return answer && `Asked about a pregnancy: ${inSentence(answer.label)}`;
}
