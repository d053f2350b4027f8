import { dateOnly, today } from '#core/kit/dates';

const INTO_THE_BODY = /intra(ven|musc)|subcut|infusion|injection|\b(iv|im|sc)\b/i;
const OPIOIDS = /morphine|fentanyl|pethidine|oxycodone|hydromorphone|methadone|ketamine/i;

interface GivenMedicine {
  medicationName: string;
  route: string;
  form: string;
  startDate?: string;
}

/**
 * What a ward gives by the needle or under two signatures goes home with nobody unless a doctor writes it. What is only to
 * begin on a later day, such as the next dose of a course, somebody else gives.
 */
export const isOfTheWard = ({ medicationName, route, form, startDate }: GivenMedicine): boolean =>
  !(dateOnly(startDate) > today()) &&
  (OPIOIDS.test(medicationName) ||
    (INTO_THE_BODY.test(`${route} ${form} ${medicationName}`) && !/insulin/i.test(medicationName)));

/** Why such a medicine was ended: a summary written afterwards still names it to the doctor. */
export const STAY_HAS_ENDED = 'The stay has ended';
