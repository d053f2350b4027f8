import { fetalHeartAlarm } from '#core/clinical/pregnancy';
import { isPresentReading } from '#core/clinical/vitalLimits';
import type { Call } from '../kit/routes';
import { dayThere } from '../kit/wallClock';
import type { BirthEntry } from '../sample/births';
import type { Patient } from '../sample/patients';
import { latestFetalHeart, newestFetalHeart, type Pregnancy } from './maternity';
import { presentEncounter } from './patientNow';
import { lastBirth } from './pregnancyNow';

/**
 * Whether one of several children was born last before then: whoever counts a heart after that hears the next one. How many there
 * are, nobody registers before they are born.
 */
function isAnotherAwaited(call: Call, motherId: string, at: string): boolean {
  const births = call.table<BirthEntry>('ehr:births').by('motherId', motherId);
  const bornAt = (each: BirthEntry) => Date.parse(String(each.dateOfBirth ?? each.dateOfDelivery));
  const last = [...births].sort((a, b) => bornAt(a) - bornAt(b)).at(-1);
  return last?.isMultipleBirth === true && bornAt(last) <= Date.parse(at);
}

/** The newest count of the heart of a child that is not born yet, where it is too slow or too fast. */
export function fetalHeartDanger(
  call: Call,
  { _id: patientId, isDeceased }: Pick<Patient, '_id' | 'isDeceased'>,
): { id: string; text: string; recordedAt: string } | undefined {
  const pregnancies = call.table<Pregnancy>('ehr:pregnancies').by('patientId', patientId);
  const { ancVisits = [], isTwins } = pregnancies.findLast(({ status }) => status === 'active') ?? {};
  const heart = newestFetalHeart(ancVisits, latestFetalHeart(call, { patientId, isTwins }));
  if (isDeceased || !heart || !fetalHeartAlarm(heart.perMinute)) return undefined;
  if (!isPresentReading(heart.at, presentEncounter(call, patientId)?.startedAt)) return undefined;
  const ends = [lastBirth(call, patientId)?.at, ...pregnancies.map(({ closedAt }) => closedAt)];
  const hasEnded = ends.some(at => at && dayThere(call, at) >= heart.on);
  // Between two births somebody listens all the time: a day later there was no other child, and the count was written down late.
  if (hasEnded && !(isPresentReading(heart.at) && isAnotherAwaited(call, patientId, heart.at)))
    return undefined;
  const { id, perMinute, at: recordedAt } = heart;
  // Whoever took note of 108 has not heard of the 80 that it is corrected to.
  return { id: `${id} ${perMinute}`, text: `Fetal heart ${perMinute} bpm`, recordedAt };
}
