import { asNumber, asText, type Fields, firstOf, inside } from '#core/kit/answers';
import { byHospitalClock, formatTime } from '#core/kit/dates';
import { number, text } from '#core/kit/records';

const ORDINALS = ['1st', '2nd', '3rd', '4th', '5th', '6th'];
const SETS: Record<number, string> = { 2: 'twin', 3: 'triplet', 4: 'quadruplet' };
const MIDNIGHT = /T00:00(:00(\.0+)?)?Z?$|^\d{4}-\d{2}-\d{2}$/;

/** For the readers of lists: what `babyMark` needs of each row. */
export const ofOneDelivery = {
  birthOrderInSet: number('birthOrderInSet', 'patient.birthOrderInSet'),
  numberOfBirths: number('numberOfBirths', 'patient.numberOfBirths'),
  bornAt: text('bornAt', 'patient.bornAt'),
};

/** "2nd twin"; empty for whoever came alone. */
export function placeAmongSiblings(record: object): string {
  const own = record as Fields;
  const child = inside(own.childPatient);
  const order = asNumber(firstOf(own.birthOrderInSet, own.birthOrder, child.birthOrderInSet));
  const size = asNumber(firstOf(own.numberOfBirths, child.numberOfBirths)) ?? 0;
  if (!order || !(own.isMultipleBirth === true || size > 1)) return '';
  return `${ORDINALS[order - 1] ?? `${order}th`} ${SETS[size] ?? 'of several'}`;
}

/**
 * "2nd twin, 04:26", from the record of a patient or of a birth: all that tells babies of one delivery apart as long as they
 * have no names. For whoever came alone it is empty.
 */
export function babyMark(record: object): string {
  const own = record as Fields;
  const place = placeAmongSiblings(record);
  const moment = asText(firstOf(own.bornAt, own.dateOfBirth, own.dateOfDelivery));
  const time = !place || MIDNIGHT.test(moment) ? '' : formatTime(byHospitalClock(moment), '');
  return [place, time].filter(Boolean).join(', ');
}

/** "Baby of Mere Vuli, 2nd twin, 04:26": wherever a baby is chosen. Its name may say already which one it is. */
export function nameWithMark(name: string, record: object): string {
  const place = placeAmongSiblings(record);
  const isSaid = place !== '' && name.endsWith(`, ${place}`);
  return [isSaid ? name.slice(0, -place.length - 2) : name, babyMark(record)].filter(Boolean).join(', ');
}
