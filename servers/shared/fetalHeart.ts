import { fetalHeartAlarm } from '#core/clinical/pregnancy';
import { isPresentReading } from '#core/clinical/vitalLimits';
import { addDays } from '#core/kit/dates';
import type { Call } from '../kit/routes';
import { dayThere } from '../kit/wallClock';
import type { BirthEntry } from '../sample/births';
import type { Patient } from '../sample/patients';
import { latestFetalHeart, newestFetalHeart, type Pregnancy } from './maternity';
import { presentEncounter } from './patientNow';
import { lastBirth } from './pregnancyNow';

/** Whoever waits for a third child listens again within it. */
const HOUR = 3_600_000;

/**
 * Whether one of several children was born last before then: whoever counts a heart after that hears the next one. How many there
 * are, nobody registers before they are born: most are twins, and after the second a slow heart was only written down late.
 */
function isAnotherAwaited(call: Call, motherId: string, at: string): boolean {
  const bornAt = (each: BirthEntry) => Date.parse(String(each.dateOfBirth ?? each.dateOfDelivery));
  const births = call
    .table<BirthEntry>('ehr:births')
    .by('motherId', motherId)
    .toSorted((a, b) => bornAt(a) - bornAt(b));
  const [before, last] = [births.at(-2), births.at(-1)];
  if (!last?.isMultipleBirth || bornAt(last) > Date.parse(at)) return false;
  const isSecond = before !== undefined && bornAt(last) - bornAt(before) < 24 * HOUR;
  return !isSecond || Date.now() - Date.parse(at) < HOUR;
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
  const bornAt = lastBirth(call, patientId)?.at;
  const hasEnded =
    // What was heard before midnight is written down after it.
    (bornAt && addDays(dayThere(call, bornAt), 1) >= heart.on) ||
    pregnancies.some(({ closedAt }) => closedAt && dayThere(call, closedAt) >= heart.on);
  // Between two births somebody listens all the time: a day later there was no other child, and the count was written down late.
  if (hasEnded && !(isPresentReading(heart.at) && isAnotherAwaited(call, patientId, heart.at)))
    return undefined;
  const { id, perMinute, at: recordedAt } = heart;
  // Whoever took note of 108 has not heard of the 80 that it is corrected to.
  return { id: `${id} ${perMinute}`, text: `Fetal heart ${perMinute} bpm`, recordedAt };
}
