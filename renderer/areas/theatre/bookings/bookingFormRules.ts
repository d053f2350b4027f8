/*
 * Holds the values of a theatre booking while it is typed and turns them into what is sent.
 * `emptyBooking` gives the starting values, `checkBooking` names the fields that stand in the way,
 * and `bookingBody` builds the body without what was left empty. The body checks nothing itself,
 * so a booking has to pass the check first.
 */
import type { NamedPerson } from '#core/display/names';
import { getUserDisplayName } from '#core/display/names';
import { idOf } from '#core/kit/answers';
import { getFacilityId } from '#core/session/sessionStore';
import type { Problems } from '#ui/dialogs/useDraft';
import type { FoundPatient } from '#ui/inputs/PatientSearch';
import { deadPatient, type PlannedCase, pastDay, plannedBody } from '../shared/bookingForm';

export type Surgeon = NamedPerson & { id?: unknown; _id?: unknown };

export interface BookingForm extends PlannedCase {
  notes: string;
  preOpNote: string;
  postOpDestination: string;
  equipment: string;
  team: string;
  /**
   * The empty string is a field nobody filled in. `Number('')` is 0, so it is left out of the body
   * just as 0 is.
   */
  bloodUnits: number | '';
}

export const emptyBooking = (patient?: FoundPatient, procedure = ''): BookingForm => ({
  theatreId: '',
  patient: patient ?? null,
  procedure,
  date: '',
  time: '',
  duration: 60,
  notes: '',
  preOpNote: '',
  postOpDestination: '',
  equipment: '',
  team: '',
  bloodUnits: '',
});

/**
 * An empty result means nothing stands in the way. Where two checks speak about the same field the
 * later one wins, so their order matters.
 */
export const checkBooking = (form: BookingForm, today: string): Problems<BookingForm> => ({
  ...(!form.patient && { patient: 'Please select a patient' }),
  ...deadPatient(form.patient),
  ...(!form.procedure.trim() && { procedure: 'Please enter the procedure name' }),
  ...(!form.theatreId && { theatreId: 'Please select a theatre' }),
  ...(!(form.date && form.time) && { date: 'Please select a date and time for the booking' }),
  ...pastDay(form.date, today),
  ...(!(Number(form.duration) > 0) && { duration: 'Duration must be a positive number of minutes' }),
});

/**
 * Equipment ' C-arm ' and 2 units of blood, with the rest empty, give the requirements {
 * equipment: 'C-arm', bloodUnits: 2 }. With nothing filled in, the key `requirements` is missing
 * altogether.
 */
export function bookingBody(form: BookingForm, user: Surgeon, zone?: string) {
  const texts = Object.entries({
    preOpNote: form.preOpNote.trim(),
    postOpDestination: form.postOpDestination,
    equipment: form.equipment.trim(),
    team: form.team.trim(),
  }).filter(([, value]) => value);
  const requirements = {
    ...Object.fromEntries(texts),
    ...(Number(form.bloodUnits) > 0 && { bloodUnits: Number(form.bloodUnits) }),
  };
  const facilityId = getFacilityId();
  const surgeonNameSnapshot = getUserDisplayName(user);
  return {
    ...plannedBody(form, zone),
    surgeonId: idOf(user),
    ...(surgeonNameSnapshot && { surgeonNameSnapshot }),
    durationMinutes: Number(form.duration),
    ...(form.notes.trim() && { notes: form.notes.trim() }),
    ...(facilityId && { facilityId }),
    ...(Object.keys(requirements).length > 0 && { requirements }),
  };
}
