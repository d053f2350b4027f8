const INTO_THE_BODY = /intra(ven|musc)|subcut|infusion|injection|\b(iv|im|sc)\b/i;
const OPIOIDS = /morphine|fentanyl|pethidine|oxycodone|hydromorphone|methadone|ketamine/i;

interface GivenMedicine {
  medicationName: string;
  route: string;
  form: string;
}

/** What a ward gives by the needle or under two signatures goes home with nobody unless a doctor writes it. */
export const isOfTheWard = ({ medicationName, route, form }: GivenMedicine): boolean =>
  OPIOIDS.test(medicationName) ||
  (INTO_THE_BODY.test(`${route} ${form} ${medicationName}`) && !/insulin/i.test(medicationName));

/** Why such a medicine was ended: a summary written afterwards still names it to the doctor. */
export const STAY_HAS_ENDED = 'The stay has ended';
