/*
 * Holds the answers of a catering request from the first suggestion through the check to what is
 * sent. The check returns one message for each field at fault, so an empty object means that it
 * can be sent.
 */
import { asNumber } from '#core/kit/answers';

export interface CateringRequestDraft {
  department: string;
  occasion: string;
  date: string;
  /**
   * Compared as text after the day, so both need leading zeros: "2026-03-04 12:30" is before
   * "2026-03-04 15:00". Without a given clock nothing counts as passed.
   */
  time: string;
  /**
   * Empty until answered; as a number that is 0, which the check refuses.
   */
  people: number | '';
  location: string;
  needs: string[];
  dietaryNotes: string;
  /**
   * Starts as the asking department; if blanked, requestBody puts that department back.
   */
  chargeTo: string;
  notes: string;
}

export const firstRequest = (department: string, today: string): CateringRequestDraft => ({
  department,
  occasion: '',
  date: today,
  time: '12:30',
  people: '',
  location: '',
  needs: [],
  dietaryNotes: '',
  chargeTo: department,
  notes: '',
});

/** `now` is the clock on the wall: a meal of this morning can't be asked for any more. */
export const checkRequest = (
  { department, occasion, people, needs, date, time }: CateringRequestDraft,
  now = { day: '', time: '' },
) => ({
  ...(!department.trim() && { department: 'Say which department.' }),
  ...(!occasion.trim() && { occasion: 'Say what the occasion is.' }),
  ...(!date && { date: 'On which day?' }),
  ...(!time && { time: 'At what time?' }),
  ...(date && time && `${date} ${time}` < `${now.day} ${now.time}` && { time: 'This time has passed.' }),
  ...(!(Number(people) > 0) && { people: 'Say how many people.' }),
  ...(needs.length === 0 && { needs: 'Choose what you need.' }),
});

/** Who asks pays, unless another department does. */
export const requestBody = (request: CateringRequestDraft) => ({
  ...request,
  people: asNumber(request.people),
  chargeTo: request.chargeTo.trim() || request.department,
});
