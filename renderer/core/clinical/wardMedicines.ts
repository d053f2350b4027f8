import { dateOnly, hospitalDay } from '#core/kit/dates';
import { isOnceOnly } from './medicineFacts';
import { withUsualNames } from './medicineWords';

const INTO_THE_BODY = /intra(ven|musc)|subcut|infusion|injection|\b(iv|im|sc)\b/i;
const INTO_A_VEIN = /intraven|\biv\b/i;
/** Kept under lock. Codeine and tramadol are opioids too, and many take them at home. */
const UNDER_LOCK = /morphine|fentanyl|pethidine|oxycodone|hydromorphone|methadone|ketamine/i;

interface GivenMedicine {
  medicationName: string;
  route: string;
  form: string;
  frequency?: string;
  instructions?: string;
  startDate?: string;
}

/**
 * What a ward gives by the needle or under two signatures goes home with nobody unless a doctor writes it. A single dose
 * of a later day, such as the next one of a course, somebody else gives. The day is the hospital's.
 */
export function isOfTheWard(order: GivenMedicine, day = hospitalDay()): boolean {
  const { medicationName, route, form, startDate } = order;
  // By what they hold: "Oramorph" is morphine, and whoever needs "Lantus" needs it at home.
  const names = withUsualNames(medicationName);
  if (UNDER_LOCK.test(names)) return true;
  const way = `${route} ${form} ${medicationName}`;
  // Into a vein nobody gives themselves insulin.
  const isOfHome = /insulin/i.test(names) && !INTO_A_VEIN.test(way);
  const isGivenThere = INTO_THE_BODY.test(way) && !isOfHome;
  return isGivenThere && !(isOnceOnly(order) && dateOnly(startDate) > day);
}

/** Why such a medicine was ended: a summary written afterwards still names it to the doctor. */
export const STAY_HAS_ENDED = 'The stay has ended';
