/*
 * Keeps what the desk enters for a caller without a record and books it in up to two rounds. The
 * first round checks the draft and searches for patients who may be the caller; if there are some,
 * it stops and shows them for comparison. The second round, asked for through bookAnyway, checks
 * again, skips the search and submits. Both rounds share one guard against running twice, and a
 * problem found in either leads back to the form.
 */
import { useRef, useState } from 'react';
import type { Duplicate } from '#areas/patients/services/patient';
import { patientService } from '#areas/patients/services/patientService';
import { dialCodeOf, digitsOf } from '#areas/patients/shared/phoneNumbers';
import { apiErrorMessage } from '#core/kit/errors';
import { getFacilityCountryCode, getFacilityId } from '#core/session/sessionStore';
import type { CallBooking } from '../services/appointment';
import { useDoctorDay } from '../services/useDoctorDay';
import { useClinicName, useDepartmentChoices, useDoctorChoices } from '../shared/bookingLists';
import { type BookingDisplay, bookingDisplay } from './bookingRules';
import {
  type CallDraft,
  type CallProblem,
  callBooking,
  checkCall,
  duplicateQuery,
  newCall,
  withEmailOfCaller,
  withMore,
} from './callInRules';

/**
 * A rejected promise is shown as a problem of the whole form.
 */
export type SubmitCall = (booking: CallBooking, display: BookingDisplay) => Promise<unknown>;

const FAILED = 'Failed to book the call appointment. Please try again.';

/** Patients who may be the caller; a search that fails never keeps anybody from booking. */
const findCandidates = async (draft: CallDraft): Promise<Duplicate[]> => {
  // A failed search looks the same as one that found nobody, and the booking goes on. The await is
  // needed: without it a rejection would pass this catch by.
  try {
    return await patientService.findDuplicates(duplicateQuery(draft));
  } catch {
    return [];
  }
};

/** What the desk enters for somebody on the telephone, and whether they are a patient already. */
export function useCallInForm(submit: SubmitCall, date = '') {
  // The dial code comes from the facility's country and is kept as digits, as newCall expects.
  const [entered, setEntered] = useState<CallDraft>(() => ({
    ...newCall(digitsOf(dialCodeOf(getFacilityCountryCode()))),
    scheduledDate: date,
  }));
  const [problem, setProblem] = useState<CallProblem>();
  const [candidates, setCandidates] = useState<Duplicate[]>([]);
  const [isComparing, setIsComparing] = useState(false);
  /** Whose record the e-mail address was taken from: the caller may be somebody else. */
  const [emailOf, setEmailOf] = useState<Duplicate>();
  const [busy, setBusy] = useState(false);
  // Set at once, unlike busy, so a double click starts one round only.
  const underWay = useRef(false);

  const doctors = useDoctorChoices();
  const departments = useDepartmentChoices();
  // The clinic comes from the hook on each render and replaces whatever the entries hold.
  const draft: CallDraft = { ...entered, clinic: useClinicName() };
  const doctor = doctors.data?.find(({ value }) => value === draft.providerId);
  const { day } = useDoctorDay(draft.providerId, draft.scheduledDate);

  const change = (fields: Partial<CallDraft>) => {
    setProblem(undefined);
    setEntered(before => ({ ...before, ...fields }));
  };
  const chooseDoctor = (providerId: string) => {
    // The doctor's department is filled in only if none is chosen and the list offers it. A
    // department chosen earlier stays, even when the new doctor belongs to another.
    const own = doctors.data?.find(({ value }) => value === providerId)?.department;
    const isOffered = departments.data?.some(({ label }) => label === own);
    change({
      providerId,
      ...(!draft.department && isOffered && { department: own }),
      // The sessions were the other doctor's.
      ...(draft.providerScheduleId && { providerScheduleId: '', time: '', toTime: '' }),
    });
  };

  // With true the search is skipped; otherwise the same candidates would stop the booking again.
  const book = async (isKnownToBeNew: boolean) => {
    if (underWay.current) return;
    const found = checkCall(draft, { doctorName: doctor?.label, day });
    setProblem(found);
    // The comparison is closed, so that the problem can be seen at its field.
    if (found) return setIsComparing(false);
    underWay.current = true;
    setBusy(true);
    try {
      const possible = isKnownToBeNew ? [] : await findCandidates(draft);
      if (possible.length > 0) {
        setCandidates(possible);
        setIsComparing(true);
        // An address already typed is never overwritten. One that is taken over is noted with its
        // owner, as the desk may still decide that the caller is somebody else.
        const known = withEmailOfCaller(possible);
        if (!draft.callerEmail && known?.email) {
          const { email } = known;
          setEntered(before => ({ ...before, callerEmail: email }));
          setEmailOf(known);
        }
        // Nothing has been sent yet. The finally block still runs and frees the form for the
        // second round.
        return;
      }
      const booking = callBooking(draft, getFacilityId());
      // The names are read from the booking, where they are already trimmed.
      const patientName = `${booking.callerFirstName} ${booking.callerLastName}`;
      await submit(booking, bookingDisplay(booking, { patientName, doctorName: doctor?.label }));
    } catch (error) {
      setIsComparing(false);
      setProblem({ field: 'form', message: apiErrorMessage(error, FAILED) });
    } finally {
      underWay.current = false;
      setBusy(false);
    }
  };

  return {
    draft,
    doctor,
    doctors,
    departments,
    day,
    busy,
    change,
    chooseDoctor,
    // There is one problem at a time, so at most one field gets a message; "form" asks for the one
    // that belongs to none.
    errorOf: (field: CallProblem['field']) => (problem?.field === field ? problem.message : undefined),
    book: () => book(false),
    /** The desk has looked at the candidates, and it is none of them. */
    bookAnyway: () => book(true),
    candidates,
    emailOf,
    isComparing,
    // Candidates and an address taken over from one of them stay as they are.
    backToForm: () => setIsComparing(false),
    // Further records are added behind those already shown, and one with a known id is not added
    // again.
    addCandidates: (more: readonly Duplicate[]) => setCandidates(known => withMore(known, more)),
  };
}

export type CallInForm = ReturnType<typeof useCallInForm>;
