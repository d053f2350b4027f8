/*
 * Lets staff end an emergency visit, or hands an inpatient over to the shared discharge dialog.
 * For emergency patients the visit is looked up first, and the form is drawn once there is one to
 * end. The form keeps what is typed in a draft, while the visit's readings are loaded beside it
 * and fetched again when they change. Pressing the button passes through the questions about
 * leaving and about required forms before the draft is submitted. The entries are then turned into
 * the body of the discharge request, and after success the caller is told and the dialog closes.
 */
import { Alert, Button, Checkbox, Select, SimpleGrid, Textarea } from '@mantine/core';
import type { FormEvent } from 'react';
import { PatientFormsBar, useFormsBarReady } from '#areas/forms/shared/PatientFormsBar';
import { useRequiredFormsCheck } from '#areas/forms/shared/useRequiredFormsCheck';
import { DischargeDialog } from '#areas/inpatient/shared/inpatientDialogs';
import { hasHappened, isGoneWithoutForms, useLeavingHospital } from '#areas/inpatient/shared/leavingHospital';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { DiagnosisCombobox } from '#areas/patients/shared/DiagnosisCombobox';
import type { DiagnosisOption } from '#areas/patients/shared/diagnosis/diagnosisOption';
import { useWholePatient } from '#areas/patients/shared/useWholePatient';
import { asText, isRecord } from '#core/kit/answers';
import { parseMoment } from '#core/kit/dates';
import { Below } from '#ui/data/Below';
import { LoadFailed } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useKeptDraft } from '#ui/dialogs/keptTyping';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateTimeInput } from '#ui/inputs/DateTimeInput';
import { PatientTitle } from '#ui/people/PatientBar';
import { patientName } from '#ui/people/patientFacts';
import { signsAtTriage } from '../services/criticalFindings';
import { type DepartureForm, departureBody, EMPTY_DEPARTURE, isLongStay } from '../services/departureRules';
import {
  CONDITIONS_AT_DISPOSITION,
  DISCIPLINES,
  DISPOSITIONS,
  ED_DIAGNOSIS_CATEGORIES,
  ED_OUTCOMES,
  ED_SYNDROMES,
  LOS_REASONS,
  TRAUMA_MECHANISMS,
  TRAUMA_SITES,
  TRAUMA_TYPES,
} from '../services/departureWords';
import { emergencyService } from '../services/emergencyService';
import type { LeavingPatient, PatientDischargeModalProps } from '../shared/emergencyTypes';
import { MeasuredSinceTriage, TriageVisitSummary } from '../triage/TriageHistory';
import { type FoundVisit, findVisit, patientIdOf } from './findVisit';

const NO_VISIT = 'Could not find an active emergency visit for this patient.';

/** Ends a visit to the emergency department, or the stay of an inpatient. */
export function PatientDischarge(props: PatientDischargeModalProps) {
  const { isOpen = true, patient, onClose, onDischarged } = props;
  if (!isOpen) return null;
  const patientId = patientIdOf(patient);
  // The type is compared in capitals, so “ed” counts as well. Any other type, or none, leads to
  // the inpatient dialog. The patient's identifier is the key in both cases, so that another
  // patient starts with a fresh form instead of the entries of the former one.
  if (asText(patient.type).toUpperCase() === 'ED')
    return <Departure key={patientId} patient={patient} onClose={onClose} onDischarged={onDischarged} />;
  return (
    <DischargeDialog
      key={patientId}
      stay={{ patient, patientId, type: 'IPD', admissionId: asText(patient.admissionId) || undefined }}
      isClinical
      onDischarged={() => onDischarged?.()}
      onClose={onClose}
    />
  );
}

/**
 * Finds the visit before any field is drawn, because saving, the readings and the form checks all
 * need its identifier. Until then a dialog with only a Close button shows the wait, a failed
 * look-up with a retry, or the notice that there is no visit.
 */
function Departure(props: PatientDischargeModalProps) {
  const { patient, onClose } = props;
  const patientId = patientIdOf(patient);
  const found = useLoaded({
    choice: [patientId, patient.emergencyVisitId],
    // A look-up that finds nothing gives null, which keeps it apart from undefined, the state
    // before an answer. Without this the dialog would show loading rows for ever instead of the
    // notice.
    load: async () => (await findVisit(patient)) ?? null,
  });
  if (found.data) return <DepartureFields {...props} visit={found.data} />;
  return (
    <Dialog
      title={<Title patient={patient} />}
      onClose={onClose}
      foot={
        <Button variant="default" onClick={onClose}>
          Close
        </Button>
      }
    >
      {found.data === null ? (
        <Alert color="info">{NO_VISIT}</Alert>
      ) : found.error && !found.loading ? (
        <LoadFailed
          what="The emergency visit could not be looked up."
          error={found.error}
          onRetry={found.reload}
          busy={found.refreshing}
        />
      ) : (
        <SkeletonRows rows={4} />
      )}
    </Dialog>
  );
}

/**
 * Builds the person from the nested patient, then the row over it, then the patient's identifier.
 * The order matters: a later spread wins, so the row's own `_id` cannot end up as that of the
 * person whose allergies are looked up.
 */
function Title({ patient }: { patient: LeavingPatient }) {
  // Rows of visits carry the person under `patient`.
  const person = useWholePatient({
    ...(isRecord(patient.patient) && patient.patient),
    ...patient,
    _id: patientIdOf(patient),
  });
  return (
    <PatientTitle
      title="Discharge from emergency"
      patient={person}
      allergies={usePatientAllergies(person).allergies}
    />
  );
}

/**
 * The departure form plus the diagnosis as it was picked from the list. The picked option stays in
 * the dialog: `save` takes it out and sends only its code and code set.
 */
interface Entered extends DepartureForm {
  coded: DiagnosisOption | null;
}

/**
 * Only the outcome is required, and one made of spaces counts as missing. An empty object means
 * that nothing is wrong.
 */
const check = ({ outcome }: Entered) =>
  outcome.trim() ? {} : { outcome: 'Outcome is required for emergency discharge.' };

/**
 * Turns the entries into what the service gets. A time that cannot be read becomes an empty
 * string, and one that can is sent in UTC: 14:30 in a zone two hours ahead goes out as 12:30Z. A
 * diagnosis typed without picking from the list has no `coded`, so its code and code set are empty
 * while its text still goes along.
 */
function save(visitId: string, { coded, ...form }: Entered): Promise<unknown> {
  return emergencyService.discharge(
    visitId,
    departureBody({
      ...form,
      dateTimeSeen: parseMoment(form.dateTimeSeen)?.toISOString() ?? '',
      finalDiagnosisCode: coded?.icdCode ?? '',
      finalDiagnosisCodeSet: coded?.codeSetKey ?? '',
    }),
  );
}

/**
 * Draws the form for a visit that is known to exist and guards its submission. The draft owns the
 * entries, `triaged` owns the readings, and `submit` brings the two together.
 */
function DepartureFields(props: PatientDischargeModalProps & { visit: FoundVisit }) {
  const { patient, visit, onClose, onDischarged } = props;
  const forms = useRequiredFormsCheck();
  // Whoever lets somebody go sees how they were when somebody looked last.
  const triaged = useLoaded({
    choice: [visit.visitId],
    // Loaded again after a change to emergency visits or vitals, so that readings taken while the
    // form stands open reach both the summary and the question asked on submit.
    load: signal => emergencyService.getById(visit.visitId, signal),
    changes: ['emergency', 'patient-vitals'],
  });
  const patientId = patientIdOf(patient);
  const draft = useDraft({
    first: { ...EMPTY_DEPARTURE, coded: null } as Entered,
    check,
    save: form => save(visit.visitId, form),
    done: `${patientName(patient)} has left the emergency department`,
    failed: 'Failed to discharge patient.',
    // The caller hears of the discharge before the dialog closes, and neither happens when saving
    // fails.
    onDone: () => {
      onDischarged?.();
      onClose();
    },
  });
  // The visit is part of the name, so text kept for one visit is not mixed up with that of
  // another, even for the same patient.
  useKeptDraft(`emergency discharge ${visit.visitId}`, draft, ['notes', 'dischargeInstructions']);
  const { field, tick, values, change } = draft;
  // A patient sent to a ward does not leave the hospital. This one flag changes the button,
  // replaces the notes on leaving with a hint about the bed, and skips the question whether
  // leaving is meant.
  const staysHere = values.outcome === 'transfer_to_ward';
  const leaving = useLeavingHospital(patientId, patientName(patient));
  // The forms bar and both checks of forms get this same object, so that they speak of the same
  // visit.
  const encounter = { patientId, encounterId: visit.visitId, encounterType: 'ED' };
  const bar = useFormsBarReady();
  // Runs the checks in a fixed order and stops at the first refusal, with the entries untouched.
  // It takes the place of the draft's own submit in the dialog, so the button and the Enter key
  // cannot get round the questions. The event is optional, and its default is prevented because
  // the browser would otherwise send the form and reload the page.
  const submit = async (event?: FormEvent<HTMLFormElement>) => {
    event?.preventDefault();
    const isOver = hasHappened(values.outcome);
    // An outcome that has already happened cannot be held up by missing forms, so here somebody is
    // asked instead. The check that may refuse to close is then skipped further down.
    if (isOver && !(await isGoneWithoutForms(encounter))) return;
    const signs = triaged.data && signsAtTriage(triaged.data);
    // Death is passed on by itself, as the question for it differs from that for a patient who
    // walks out. The signs come from the loaded visit, which is how readings such as a saturation
    // of 92 with a pulse of 118 get into the question.
    if (!staysHere && !(await leaving.isMeant(values.outcome === 'death', signs))) return;
    // For example, a transfer to a ward that has not happened yet skips the question above but
    // still has to pass the required forms. The draft is submitted last, since nothing may be sent
    // before the answers are in.
    if (isOver || (await forms.mayClose(encounter))) draft.submit();
  };
  // Decides which fields stand beside the category. Trauma shows mechanism, site and type of
  // injury, four columns in all; another category shows its syndromes in two. Changing the
  // category empties the syndrome, because the list of syndromes belongs to the category.
  const isTrauma = values.diagnosisCategory === 'trauma';
  return (
    <FormDialog
      title={<Title patient={patient} />}
      size={860}
      draft={{ ...draft, submit }}
      submit={staysHere ? 'Send to a ward' : 'Discharge'}
      onClose={onClose}
    >
      <PatientFormsBar
        touchpoint="ed.assessment"
        also={['ed.triage']}
        patient={patient}
        onReady={bar.onReady}
        {...encounter}
      />
      {triaged.data && <TriageVisitSummary visit={triaged.data} />}
      {triaged.data && <MeasuredSinceTriage visit={triaged.data} />}
      <Below of={[triaged, bar.ready, ...leaving.awaited]}>
        <SimpleGrid cols={2}>
          <Select
            label="Outcome"
            placeholder="Choose how the visit ended"
            data={ED_OUTCOMES}
            withAsterisk
            data-autofocus
            {...field('outcome')}
          />
          <Select label="Disposition" clearable data={DISPOSITIONS} {...field('disposition')} />
          <Select
            label="Condition at disposition"
            clearable
            data={CONDITIONS_AT_DISPOSITION}
            {...field('conditionAtDisposition')}
          />
          <DateTimeInput label="Seen at" {...field('dateTimeSeen')} />
        </SimpleGrid>
        {values.outcome === 'death' && (
          <Checkbox label="Dead on arrival" mt="sm" {...tick('deadOnArrival')} />
        )}
        {!staysHere && leaving.notes}
        {staysHere && (
          <Alert color="info" mt="sm">
            The patient stays in the list as “Admitted, waits for a bed” until a ward has given them one.
          </Alert>
        )}
        <Checkbox.Group
          label="Seen by"
          mt="md"
          value={values.disciplineSeen}
          onChange={disciplineSeen => change({ disciplineSeen })}
        >
          <SimpleGrid cols={4} mt={6} spacing={6}>
            {DISCIPLINES.map(({ value, label }) => (
              <Checkbox key={value} value={value} label={label} />
            ))}
          </SimpleGrid>
        </Checkbox.Group>
        <section className="em-part" aria-label="Diagnosis">
          <h3>Diagnosis</h3>
          <DiagnosisCombobox
            label="Final diagnosis"
            mb="sm"
            value={values.finalDiagnosis}
            item={values.coded}
            onChange={(finalDiagnosis, coded) => change({ finalDiagnosis, coded })}
          />
          <SimpleGrid cols={isTrauma ? 4 : 2}>
            <Select
              label="Category"
              clearable
              data={ED_DIAGNOSIS_CATEGORIES}
              {...field('diagnosisCategory')}
              onChange={category => change({ diagnosisCategory: category ?? '', syndrome: '' })}
            />
            {isTrauma && (
              <>
                <Select label="Mechanism" clearable data={TRAUMA_MECHANISMS} {...field('traumaMechanism')} />
                <Select label="Site" clearable data={TRAUMA_SITES} {...field('traumaSite')} />
                <Select label="Type of injury" clearable data={TRAUMA_TYPES} {...field('traumaType')} />
              </>
            )}
            {!isTrauma && values.diagnosisCategory && (
              <Select
                label="Syndrome"
                clearable
                data={ED_SYNDROMES[values.diagnosisCategory] ?? []}
                searchable
                {...field('syndrome')}
                value={values.syndrome || null}
              />
            )}
          </SimpleGrid>
          <Checkbox label="Family violence" mt="sm" {...tick('familyViolence')} />
        </section>
        {isLongStay(visit.began) && (
          <Checkbox.Group
            className="em-part"
            label="Reason for Length of Stay > 12 Hours"
            value={values.losReasons}
            onChange={losReasons => change({ losReasons })}
          >
            {LOS_REASONS.map(({ value, label }) => (
              <Checkbox key={value} value={value} label={label} mt={6} />
            ))}
          </Checkbox.Group>
        )}
        <section className="em-part" aria-label="Notes">
          <Textarea label="Notes" autosize minRows={2} mb="sm" {...field('notes')} />
          <Textarea label="Discharge instructions" autosize minRows={2} {...field('dischargeInstructions')} />
        </section>
      </Below>
      {forms.dialog}
    </FormDialog>
  );
}
