/*
 * Keeps what is entered for a registered patient's appointment and sends it through the submit
 * function it is given. Entries and the chosen patient are held in state; the draft is put
 * together from them on each render and is what the checks and the request read. Sending checks
 * first, builds the request and its display, and turns a refusal into a problem to show. A caller
 * may look for the doctor's only department beforehand and hand the result to send.
 */
import { useRef, useState } from 'react';
import type { Patient } from '#areas/patients/services/patient';
import type { ServedDepartment } from '#areas/patients/shared/care-team/assignDepartmentRules';
import { loadServedDepartments } from '#areas/patients/shared/care-team/servedDepartments';
import { formatDay } from '#core/kit/dates';
import { apiErrorMessage } from '#core/kit/errors';
import { getFacilityId } from '#core/session/sessionStore';
import { patientName } from '#ui/people/patientFacts';
import type { NewAppointment } from '../services/appointment';
import { useDoctorDay } from '../services/useDoctorDay';
import { useClinicName, useDepartmentChoices, useDoctorChoices } from '../shared/bookingLists';
import { addMinutesToTime } from '../shared/doctorDayRules';
import {
  type BookingDisplay,
  type BookingDraft,
  bookingDisplay,
  bookingFailure,
  bookingRequest,
  checkBooking,
  type DepartmentChoice,
  newBooking,
  noTimes,
} from './bookingRules';

/**
 * A rejected promise is how a refusal is told; send turns it into the problem shown.
 */
export type SubmitBooking = (request: NewAppointment, display: BookingDisplay) => Promise<unknown>;

interface Problem {
  message: string;
  /** Another time or doctor would help. */
  isClash?: boolean;
}

/** Where a booking begins: a patient, or a free place on a doctor's day. */
export interface BookingStart {
  patient?: Patient;
  /** "YYYY-MM-DD" */
  date?: string;
  /** "HH:MM" */
  time?: string;
  /** The doctor's user. */
  providerId?: string;
}

/** What the front desk enters for a registered patient, and what becomes of it. */
export function useBookingForm(submit: SubmitBooking, first: BookingStart) {
  // The start is read on the first render only; a later change of it does not reach a form that is
  // already open.
  const [patient, setPatient] = useState<Patient | null>(first.patient ?? null);
  // A given time makes the booking a timed one of half an hour: "10:00" gives From "10:00" and To
  // "10:30". Without it the type stays open, and the request then says "queue".
  const [entered, setEntered] = useState<BookingDraft>(() => ({
    ...newBooking(),
    scheduledDate: first.date ?? '',
    providerId: first.providerId ?? '',
    ...(first.time && {
      bookingType: 'timed',
      time: first.time,
      toTime: addMinutesToTime(first.time, 30),
    }),
  }));
  const [problem, setProblem] = useState<Problem>();
  const [busy, setBusy] = useState(false);
  // The ref changes at once while busy waits for the next render, so a second click in between
  // cannot send the booking twice.
  const underWay = useRef(false);

  const doctors = useDoctorChoices();
  const departments = useDepartmentChoices();
  // Patient and clinic are laid over the entries here, so whatever the entries hold for them is
  // ignored.
  const draft: BookingDraft = {
    ...entered,
    patientId: patient?._id ?? '',
    clinic: useClinicName(),
  };
  const doctor = doctors.data?.find(({ value }) => value === draft.providerId);
  // A walk-in asks for no doctor's day: an empty id keeps it from loading.
  const { day } = useDoctorDay(draft.isWalkIn ? '' : draft.providerId, draft.scheduledDate);

  // The doctor names a department by its label, so the id is found by comparing labels. An unknown
  // label gives an empty list.
  const ownDepartments: ServedDepartment[] = (departments.data ?? [])
    .filter(({ label }) => label === doctor?.department)
    .map(({ value, label }) => ({ id: value, name: label, isHome: true }));

  // Any edit takes the old problem away. Building on the state before lets several changes in one
  // event add up.
  const change = (fields: Partial<BookingDraft>) => {
    setProblem(undefined);
    setEntered(before => ({ ...before, ...fields }));
  };

  const choosePatient = (chosen: Patient | null) => {
    setPatient(chosen);
    // Their usual doctor is taken only if none is chosen yet and the list offers that doctor.
    const theirs = chosen?.visit.doctorId;
    const isOffered = doctors.data?.some(({ value }) => value === theirs);
    // What was typed before anybody was chosen is meant for them; what stands there of somebody else is not.
    const kept = (typed: string) => (patient ? '' : typed);
    // With nobody chosen before, a typed city wins over the record's. Going from one patient to
    // another drops it and takes the new record's village, then city; clearing the patient empties
    // both fields.
    change({
      patientCity: kept(draft.patientCity) || chosen?.village || chosen?.city || '',
      patientEmail: kept(draft.patientEmail) || (chosen?.email ?? ''),
      ...(!draft.providerId && isOffered && { providerId: theirs }),
    });
  };

  // Times typed by hand, without a session, stay when the doctor changes.
  const chooseDoctor = (providerId: string) =>
    // The sessions were the other doctor's.
    change({ providerId, ...(draft.providerScheduleId && { providerScheduleId: '', time: '', toTime: '' }) });

  // Clearing the date makes bookingRequest use the present moment. Switching back empties the
  // type, so it has to be chosen again.
  const switchWalkIn = (isWalkIn: boolean) =>
    // A walk-in is here now, whatever day was chosen before.
    change({ isWalkIn, type: isWalkIn ? 'walk_in' : '', ...(isWalkIn && noTimes()) });

  /** The first thing that is missing or wrong. */
  const check = (): boolean => {
    // Being deceased comes before everything else, even for a walk-in, which checkBooking lets
    // through early.
    const message = patient?.isDeceased
      ? 'This patient is recorded as deceased and cannot be booked.'
      : checkBooking(draft, { doctorName: doctor?.label, day });
    setProblem(message ? { message } : undefined);
    return !message;
  };

  // Where a choice is given, its department replaces the one in the draft, name and id together.
  const send = async (choice?: DepartmentChoice) => {
    if (underWay.current || !check()) return;
    underWay.current = true;
    setBusy(true);
    const request = bookingRequest(draft, getFacilityId(), choice);
    const names = { patientName: patient ? patientName(patient) : undefined, doctorName: doctor?.label };
    try {
      await submit(request, bookingDisplay(request, names));
    } catch (error) {
      // The date is worded for reading, since it goes into the sentence about a clash. An empty
      // one stays empty and is left out there.
      const when = {
        date: draft.scheduledDate && formatDay(draft.scheduledDate, 'long'),
        time: draft.time,
      };
      // The fallback is empty on purpose of bookingFailure, which has its own words for an error
      // without a message.
      setProblem(bookingFailure(apiErrorMessage(error, ''), doctor?.label, when));
    } finally {
      underWay.current = false;
      setBusy(false);
    }
  };

  /** Under which department the patient comes, where the doctor works in one only. */
  const findOnlyDepartment = async (): Promise<DepartmentChoice | undefined> => {
    setBusy(true);
    try {
      const served = await loadServedDepartments(draft.providerId, ownDepartments);
      const [only, ...others] = served;
      // None, several and a failed load all give undefined, so the caller cannot tell them apart.
      return only && others.length === 0 ? { departmentId: only.id, departmentName: only.name } : undefined;
    } catch {
      return undefined;
    } finally {
      setBusy(false);
    }
  };

  return {
    draft,
    patient,
    doctor,
    doctors,
    departments,
    ownDepartments,
    day,
    problem,
    busy,
    change,
    choosePatient,
    chooseDoctor,
    switchWalkIn,
    check,
    findOnlyDepartment,
    send,
  };
}

export type BookingForm = ReturnType<typeof useBookingForm>;
