/*
 * Holds the form for booking a case directly, from its empty state through its check to the body
 * that is sent. checkCase answers with problems keyed by field, and an empty object means that
 * nothing is wrong. caseBody does not check again, so it expects a form that has passed.
 */
import { resolveStaffUserId } from '#areas/staff/services/staffService';
import { getUserDisplayName } from '#core/display/names';
import type { Problems } from '#ui/dialogs/useDraft';
import type { FoundStaff } from '#ui/inputs/StaffSearch';
import { deadPatient, type PlannedCase, pastDay, plannedBody } from '../shared/bookingForm';
import { NO_PLACE } from '../shared/postOpPlace';

interface ScheduledCase extends PlannedCase {
  surgeon: FoundStaff | null;
  urgency: string;
  isMajorCase: boolean;
  place: typeof NO_PLACE;
  consentObtained: boolean;
  preOpNote: string;
  notes: string;
}

/**
 * All empty forms share the one NO_PLACE object, so a place has to be replaced as a whole and not
 * changed in place.
 */
export const emptyCase = (today: string): ScheduledCase => ({
  theatreId: '',
  patient: null,
  surgeon: null,
  procedure: '',
  date: today,
  time: '',
  duration: 60,
  urgency: 'routine',
  isMajorCase: false,
  place: NO_PLACE,
  consentObtained: false,
  preOpNote: '',
  notes: '',
});

/**
 * A condition that fails spreads nothing, so its key is absent. A missing date is reported under
 * time as well.
 */
export const checkCase = (form: ScheduledCase, today: string): Problems<ScheduledCase> => ({
  ...(!form.theatreId && { theatreId: 'Select a theatre' }),
  ...(!form.patient && { patient: 'Select a patient' }),
  ...deadPatient(form.patient),
  ...(!form.procedure.trim() && { procedure: 'Enter a procedure name' }),
  ...(form.isMajorCase &&
    !form.place.bedId && {
      place: 'Major cases require a reserved post-op bed ("no bed, no surgery").',
    }),
  ...(!(form.date && form.time) && { time: 'Invalid date/time' }),
  ...pastDay(form.date, today),
});

/**
 * The fields here are laid over those of plannedBody. An emptied duration gives 0 and so becomes
 * 60, and 45.9 is cut to 45.
 */
export function caseBody(form: ScheduledCase, zone?: string) {
  const { surgeon, isMajorCase, place, preOpNote, notes, urgency, consentObtained } = form;
  return {
    ...plannedBody(form, zone),
    durationMinutes: Math.trunc(Number(form.duration)) || 60,
    urgency,
    isMajorCase,
    consentObtained,
    ...(surgeon && {
      surgeonId: resolveStaffUserId(surgeon),
      surgeonNameSnapshot: getUserDisplayName(surgeon),
    }),
    ...(notes.trim() && { notes: notes.trim() }),
    // A bed that was chosen before the box was taken back is kept for nobody.
    ...(isMajorCase && place.bedId && { plannedPostOpBedId: place.bedId }),
    ...(preOpNote.trim() && { requirements: { preOpNote: preOpNote.trim() } }),
  };
}
