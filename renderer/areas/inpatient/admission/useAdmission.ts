/*
 * Holds the state of the admission form and sends it. The patient and mode start a look-up of the
 * open visit or stay, the ward loads its beds, and from these come the warnings, the bed number
 * and whether details must be typed. On saving, the draft calls send through a ref; it fills in
 * what has not loaded yet, asks problemWith, and hands the request to submitAdmission. Failures
 * become messages for the draft, and a conflict over the bed also clears the choice. After
 * success, text words the result and finish reports it to the caller.
 */
import { useEffect, useRef, useState } from 'react';
import { departmentsOf, departmentsService } from '#areas/departments/services/departmentsService';
import { namedVisitOf } from '#areas/patients/services/patient';
import { userIdOfStaff } from '#areas/staff/services/staffService';
import { usePermissions } from '#core/access/accessControl';
import { getUserDisplayName } from '#core/display/names';
import { inOtherWords, isRefusal, statusOf } from '#core/http/ApiError';
import { idOf, recordOf } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { useLoaded } from '#ui/data/useLoaded';
import { useDraft } from '#ui/dialogs/useDraft';
import type { FoundStaff } from '#ui/inputs/StaffSearch';
import { patientName } from '#ui/people/patientFacts';
import { patientDeath } from '#ui/people/patientIdentity';
import { useIsServerAvailable } from '#ui/shell/usePresence';
import { bedManagementService } from '../services/bedManagementService';
import { findWhereabouts, placeOfStay } from '../services/whereabouts';
import { usualDepartmentOf } from '../setup/wardRules';
import type {
  AdmissionOutcome,
  AdmitTransferModalProps,
  AdmitTransferMode,
  InpatientPerson,
} from '../shared/admissionTypes';
import { loadAvailableBeds } from '../shared/loadAvailableBeds';
import { personId } from '../shared/personId';
import { wardGenderWarning } from '../shared/wardGenderWarning';
import {
  type AdmissionForm,
  admitModeOptions,
  FROM_EMERGENCY,
  getsFirstBed,
  isTransfer,
  lacksVisit,
  MOVE,
  needsBed,
  type OpenEncounter,
  problemWith,
} from './admissionRules';
import { lookupOpenEncounter } from './lookupOpenEncounter';
import { type AdmissionSteps, isAdmittedAlready, submitAdmission } from './submitAdmission';

/**
 * The three functions that the draft needs but that are built further down, from values which
 * themselves depend on the draft.
 */
interface Sending {
  send: (form: AdmissionForm) => Promise<unknown>;
  text: () => string;
  finish: (answer: unknown) => void;
}

const TAKEN = 'This bed is already occupied. Please select a different bed.';
/**
 * Stands for a look-up that has not answered yet or was not needed. It claims nothing, unlike
 * UNSURE, which says that asking failed.
 */
const NOTHING: OpenEncounter = {};
const UNSURE: OpenEncounter = { isUnsure: true };
export const UNCHECKED_WARD = 'Whether this ward takes only men or only women could not be checked.';
export const uncheckedStay = (patient: InpatientPerson) =>
  `Whether ${patientName(patient)} is in a ward or the emergency department already could not be checked.`;

/** Who looks after the patient already, where the row says it. */
function usualDoctor(patient: InpatientPerson | undefined): { id: string; name: string } {
  const { doctorId, doctor } = namedVisitOf(patient ?? {});
  return { id: doctorId, name: doctor };
}

/** Everything that the admission form knows: the patient, where they come from, where they go. */
export function useAdmission(
  props: AdmitTransferModalProps & { onDone: (outcome: AdmissionOutcome) => void },
) {
  const { has } = usePermissions();
  const [found, setFound] = useState<InpatientPerson | null>(null);
  // A patient given by the caller goes before one who was searched for.
  const patient = props.patient ?? found ?? undefined;
  const patientId = personId(patient);
  const [doctor, setDoctor] = useState<FoundStaff | null>(null);
  const [wantsManual, setManual] = useState(false);
  const [isAnyway, setAnyway] = useState(false);
  const [isGenderMeant, setGenderMeant] = useState(false);
  // Set after a conflict over the bed and not taken back while the form lives: from then on the
  // bed given by the caller no longer counts, and one has to be picked from the list.
  const [isTaken, setTaken] = useState(false);
  // A ref, because it must outlast a failed try and needs no new render. Choosing another patient
  // empties it; choosing another mode does not.
  const steps = useRef<AdmissionSteps>({});
  const bed = isTaken ? undefined : props.bed;

  const departments = useLoaded({
    load: async signal => departmentsOf(await departmentsService.getForNewWork({}, signal)),
  });
  const wards = useLoaded({ load: signal => bedManagementService.getWards({}, signal), changes: ['wards'] });

  // Somebody who was searched for may be anywhere: the record does not say it. A chosen bed leaves what ends in one.
  const offered = admitModeOptions(props.patient, has('ward', 'assign')).filter(
    ({ value }) => !props.bed || needsBed(value),
  );
  // The caller's mode goes first. Otherwise a single offered mode is chosen at once, while two or
  // more leave it blank for the user.
  const first: AdmissionForm = {
    mode: props.mode ?? (offered.length === 1 ? offered[0]!.value : ''),
    wardId: props.bed?.wardId ?? '',
    bedId: props.bed?.bedId ?? '',
    condition: '',
    department: '',
    chiefComplaint: '',
    priority: '',
    notes: '',
    reason: '',
  };
  const usual = usualDoctor(patient);
  // The doctor picked in the form wins, by account id and else by record id. With nobody picked it
  // is the one whom the patient's row names.
  const doctorId = (doctor && (userIdOfStaff(doctor as never) || idOf(doctor))) || usual.id;

  // What is sent depends on what the form's own values load below.
  const latest = useRef<Sending>(undefined);
  const draft = useDraft<AdmissionForm, unknown>({
    first,
    // Going through the ref at the time of the call gives the functions of the latest render, not
    // those of the render in which the draft was set up.
    save: async form => latest.current?.send(form),
    failed: 'Transfer failed. Please try again.',
    done: () => latest.current?.text() ?? '',
    onDone: answer => latest.current?.finish(answer),
  });
  const form = draft.values;
  const { mode } = form;
  // A caller may open the form in a mode that is not among those offered. A move or an admission
  // from the emergency department is then added to the list, so that the current mode has an entry
  // in it.
  const led = mode && [MOVE, FROM_EMERGENCY].find(({ value }) => value === mode);
  const modes = led && !offered.some(({ value }) => value === mode) ? [...offered, led] : offered;

  // The condition in when guards the load: it runs with a patient id and a mode, which the
  // assertion and the cast rely on.
  const encounter = useLoaded({
    choice: [patientId, mode],
    when: patientId !== '' && mode !== '',
    load: () => lookupOpenEncounter(patient!, mode as AdmitTransferMode),
  });
  const beds = useLoaded({
    choice: [form.wardId],
    when: needsBed(mode) && form.wardId !== '',
    load: signal => loadAvailableBeds(form.wardId, signal),
    changes: ['beds'],
  });
  const ward = wards.data?.find(({ id }) => id === form.wardId);
  const chosenBed = beds.data?.find(({ id }) => id === form.bedId);
  // The number from the loaded list goes first, then that of the bed given by the caller, which
  // covers the time before the list is there. After a conflict both can be missing, and it is ''.
  const bedNumber = chosenBed?.number ?? bed?.bedNumber ?? '';
  const offeredDepartments = departments.data?.filter(({ name }) => name) ?? [];
  const usualDepartment = usualDepartmentOf(offeredDepartments, ward);
  // Takes the ward and form as arguments because send asks again with a ward that it may just have
  // loaded.
  const genderWarningOf = (goal: typeof ward, { mode: way }: AdmissionForm) =>
    needsBed(way) ? wardGenderWarning(goal, patient, isGenderMeant) : undefined;
  const open = encounter.data ?? NOTHING;
  // What no visit tells has to be typed: said at once, and not only after pressing the button.
  const isManual = wantsManual || (encounter.data !== undefined && lacksVisit(mode, open));
  const state = {
    form,
    open,
    isManual,
    isAnyway,
    genderWarning: genderWarningOf(ward, form),
    doctorId,
    isOffline: !useIsServerAvailable('ehr'),
  };

  /** Why an admission was refused, where a colleague was faster: "this visit is over" would not tell where the patient is. */
  const admittedMeanwhile = async (): Promise<string | undefined> => {
    // A failed look-up gives undefined, and so does a stay that the form knew already: it is no
    // news, and the first error is shown instead.
    const now = await findWhereabouts(patientId).catch(() => undefined);
    if (!now?.stay || now.stay._id === encounter.data?.admissionId) return undefined;
    // Not awaited: the message does not depend on it, and the form learns of the new stay when it
    // arrives.
    void encounter.reload();
    const place = placeOfStay(now.stay) || 'without a bed so far';
    return `${patient ? patientName(patient) : 'This patient'} was admitted meanwhile: ${place}.`;
  };

  // Checks in order: the patient, a recorded death, what is open and which ward it is, and then
  // the form's own rules. Nothing is written before all of them have passed.
  const send = async (entered: AdmissionForm) => {
    if (!patient || !patientId) throw new Error('Please choose the patient.');
    if (patientDeath(patient)) throw new Error(`${patientName(patient)} is recorded as deceased.`);
    // Pressed while it is still looked up, nobody is without a visit or a stay, and no ward is open to everybody.
    const [looked, allWards] = await Promise.all([
      encounter.data ??
        (entered.mode ? lookupOpenEncounter(patient, entered.mode).catch(() => UNSURE) : NOTHING),
      wards.data ?? (needsBed(entered.mode) ? bedManagementService.getWards({}).catch(() => undefined) : []),
    ]);
    const goal = allWards?.find(({ id }) => id === entered.wardId);
    // Overrides what the last render knew with the entered form and the fresh answers, so the
    // rules judge what will be sent.
    const now = { ...state, form: entered, open: looked, genderWarning: genderWarningOf(goal, entered) };
    const problem = problemWith(now);
    // Opens the fields for typing before the error is thrown, so that the user can fill in what is
    // missing and press again.
    if (problem?.isManual) setManual(true);
    if (problem) throw new Error(problem.message);
    // What the form has said already keeps nobody from a bed.
    if (looked.isUnsure && !encounter.data && !encounter.error) throw new Error(uncheckedStay(patient));
    // Speaks up when the read failed just now. If wards.error was there before, the form goes on.
    if (!allWards && !wards.error) throw new Error(UNCHECKED_WARD);
    const department = usualDepartmentOf(offeredDepartments, goal);
    const request = { ...now, patient, ward: goal, bedNumber, usualDepartment: department };
    try {
      return await submitAdmission(request, steps.current);
    } catch (error) {
      // Closed now, the dialog would leave somebody in a bed whom no list names.
      const without = steps.current.endedId
        ? ` The former stay has ended already: ${patientName(patient)} is on no ward's list until this is saved. Try again now.`
        : '';
      // Asked after a refusal, and not for a transfer, where a stay is expected. Its message
      // replaces the others, including the one about a taken bed.
      const admitted = isRefusal(error) && !isTransfer(entered.mode) && (await admittedMeanwhile());
      if (admitted) throw new Error(admitted);
      // Without a bed it says something else, such as that the patient is in the department already.
      if (statusOf(error) !== 409 || !needsBed(entered.mode) || isAdmittedAlready(error))
        throw without ? inOtherWords(error, `${apiErrorMessage(error)}${without}`) : error;
      // What is left is a conflict over the bed. The given bed is dropped, the chosen one cleared
      // and the list loaded again, while steps keeps what has been done for the next try.
      setTaken(true);
      draft.change({ bedId: '' });
      void beds.reload();
      throw new Error(`${TAKEN}${without}`);
    }
  };
  const text = () => {
    const name = patient ? patientName(patient) : 'The patient';
    // Leaves out what is unknown: bed 12 in Ward A gives "bed 12, Ward A", and without a number
    // just "Ward A".
    const place = [bedNumber && `bed ${bedNumber}`, ward?.name].filter(Boolean).join(', ');
    if (mode === 'opd-to-ed') return `${name} was sent to the emergency department`;
    if (getsFirstBed(state)) return `${name} was given ${place}`;
    return mode === 'ipd-transfer' ? `${name} was moved to ${place}` : `${name} was admitted to ${place}`;
  };
  const finish = (answer: unknown) => {
    if (!patient || !mode) return;
    const goesToBed = needsBed(mode);
    // Empty texts become null. The ward and bed are passed on for modes that need a bed, and an
    // admission id is not read from the answer to a transfer.
    props.onDone({
      patient: { ...patient, _id: patientId },
      admissionId: (!isTransfer(mode) && idOf(recordOf(answer))) || null,
      doctorId: doctorId || null,
      doctorName: (doctor ? getUserDisplayName(doctor) : usual.name) || null,
      wardId: (goesToBed && form.wardId) || null,
      wardName: (goesToBed && ward?.name) || null,
      bedId: (goesToBed && form.bedId) || null,
      bedName: (goesToBed && bedNumber) || null,
      transferType: mode,
    });
  };
  // Has no list of dependencies and so runs after each render, which keeps the ref on functions
  // that see the current values.
  useEffect(() => {
    latest.current = { send, text, finish };
  });

  return {
    draft,
    form,
    state,
    patient,
    choosePatient: (next: InpatientPerson | null) => {
      setFound(next);
      setManual(false);
      setAnyway(false);
      steps.current = {};
      // What spoke against the former patient, or another way to a bed, says nothing of this one.
      draft.clearError();
    },
    modes,
    // Typing by hand and going on anyway were decided for the former mode, so both are taken back.
    chooseMode: (next: AdmitTransferMode) => {
      draft.change({ mode: next });
      setManual(false);
      setAnyway(false);
      draft.clearError();
    },
    encounter,
    wards,
    ward,
    // A bed belongs to its ward, so it is cleared with it. The gender warning was acknowledged for
    // the former ward and has to be judged anew.
    chooseWard: (wardId: string) => {
      draft.change({ wardId, bedId: '' });
      setGenderMeant(false);
    },
    beds,
    /** The bed that was decided before, unless somebody took it meanwhile. */
    fixedBed: bed,
    departments: offeredDepartments.map(({ name }) => name ?? ''),
    /** Where nobody chooses: the ward's own. */
    usualDepartment,
    doctor,
    setDoctor,
    usualDoctor: usual,
    // Reaches problemWith through state on the next try; it sends nothing by itself.
    goOnAnyway: () => setAnyway(true),
    acknowledgeGender: () => setGenderMeant(true),
  };
}
export type AdmissionFormState = ReturnType<typeof useAdmission>;
