import { Alert, Button, Text } from '@mantine/core';
import { IconCircleCheck } from '@tabler/icons-react';
import { Fragment, type ReactNode, useRef, useState } from 'react';
import { PatientFormsBar } from '#areas/forms/shared/PatientFormsBar';
import { appointmentsService } from '#areas/frontdesk/services/appointmentsService';
import { toLocalIsoDate } from '#core/display/dates';
import type { Fields } from '#core/kit/answers';
import { formatDateTime, formatDay, formatTime, timeNow } from '#core/kit/dates';
import { getFacilityId, getFacilityName } from '#core/session/sessionStore';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { Dialog } from '#ui/dialogs/Dialog';
import { patientAge } from '#ui/people/patientFacts';
import { DoctorAwayNotice } from '../shared/care-team/DoctorAwayNotice';
import { diagnosisText } from '../shared/diagnosis/listedDiagnosis';
import { type AddedPatient, setLastAddedPatient } from '../shared/lastAddedPatient';
import { usePresentVisit } from '../shared/usePresentVisit';
import { AppointmentStep } from './AppointmentStep';
import { appointmentRequest, checkAppointment, emptyAppointment, startOf } from './appointmentRules';
import { type AssignmentProgress, assignDoctorWithVisit } from './assignDoctor';
import { CandidateRow } from './CandidateRow';
import { type ChosenDepartment, DoctorStep } from './DoctorStep';
import type { DoctorRow } from './doctorRules';
import { PatientStep } from './PatientStep';
import type { AddedToFacility } from './registerPatient';
import type { RegistrationForm } from './registrationRules';
import { useDepartments, useDoctors } from './useDoctors';
import { useRegistration } from './useRegistration';
import './registration.css';

interface AddPatientModalProps {
  onClose: () => void;
  /** Gets the patient's row once the doctor's step is done, for lists that show it at once. */
  onPatientAdded?: (patient: AddedPatient) => void;
  /** Where the screen has them already. */
  doctors?: readonly Fields[];
}

interface Step {
  content: ReactNode;
  /** Its buttons; `leave` asks before what was typed is thrown away. */
  foot: (leave: () => void) => ReactNode;
  submit: () => unknown;
}

const nobody: Fields = {};

const STEPS = ['Patient', 'Doctor', 'First appointment'];

/** Registers a patient, and offers a doctor and a first appointment right away. */
export function AddPatientModal({ onClose, onPatientAdded, doctors: given }: AddPatientModalProps) {
  const facility = { id: getFacilityId(), name: getFacilityName() };
  const [step, setStep] = useState(1);
  const [patient, setPatient] = useState<AddedPatient | null>(null);
  const [notice, setNotice] = useState<AddedToFacility>();
  const [doctor, setDoctor] = useState<DoctorRow | null>(null);
  const [department, setDepartment] = useState<ChosenDepartment | null>(null);
  const [appointment, setAppointment] = useState(emptyAppointment);
  const [booked, setBooked] = useState('');
  const progress = useRef<AssignmentProgress>({});
  // Only somebody who was registered before can be in the hospital already.
  const present = usePresentVisit((notice && patient?._id) || '', patient ?? nobody);
  const isInside = notice !== undefined && (present?.type === 'inpatient' || present?.type === 'emergency');
  const doctors = useDoctors(facility.id, given);
  const departments = useDepartments(facility.id);

  const registration = useRegistration((added, told) => {
    setPatient(added);
    setNotice(told);
    setStep(2);
  });

  const assign = useAction(async (chosen: DoctorRow | null) => {
    if (!patient) return;
    if (chosen && !patient._id)
      throw new Error(
        'The patient is registered, but the server did not tell under which number. Skip this step, and assign the doctor from the list of patients.',
      );
    if (chosen && patient._id) {
      await assignDoctorWithVisit(
        {
          patientId: patient._id,
          doctor: chosen,
          facilityId: facility.id,
          department: department ?? undefined,
          isInside,
        },
        progress.current,
      );
    }
    const row = {
      ...patient,
      doctor: chosen?.name ?? 'Not Assigned',
      department: department?.name ?? 'N/A',
    };
    setPatient(row);
    setLastAddedPatient(row);
    onPatientAdded?.(row);
    const now = timeNow();
    setAppointment(before => ({
      ...before,
      department: before.department || (department?.name ?? ''),
      date: before.date || toLocalIsoDate(now),
      time: before.time || formatTime(now),
    }));
    setStep(chosen ? 3 : 4);
  });

  const book = useAction(
    async () => {
      const wrong = checkAppointment(appointment);
      if (wrong) throw new Error(wrong);
      if (!patient) return;
      const { body, localOnlyFields } = appointmentRequest(appointment, patient, doctor, facility);
      await appointmentsService.create(body, { localOnlyFields });
      const start = startOf(appointment);
      const when = appointment.time ? formatDateTime(start) : formatDay(start);
      setBooked(appointment.isWalkIn ? `Walk-in, waits since ${formatTime(start)}` : `Appointment: ${when}`);
      setStep(4);
    },
    { failed: 'Failed to schedule appointment. Please try again.' },
  );

  const away = (date?: string) => (
    <DoctorAwayNotice providerId={doctor?.userId ?? ''} doctorName={doctor?.name} date={date} mt="md" />
  );
  const isNew = registration.tab === 'new';
  const isAsking = registration.duplicates.length > 0;
  const steps: Record<number, Step> = {
    1: {
      content: <PatientStep registration={registration} />,
      submit: registration.submit,
      foot: leave => (
        <>
          <Button variant="default" onClick={leave} disabled={registration.busy}>
            Cancel
          </Button>
          <Button type="submit" loading={registration.busy} disabled={registration.closed !== ''}>
            {isNew ? 'Register patient' : 'Add to this facility'}
          </Button>
        </>
      ),
    },
    2: {
      content: (
        <>
          <ActionError of={assign} />
          {notice && <Notice notice={notice} />}
          {isInside && (
            <Alert color="warning" mb="md">
              This patient is {present?.type === 'inpatient' ? 'in a ward' : 'in the emergency department'}{' '}
              now. A doctor chosen here joins their care; no outpatient visit is opened.
            </Alert>
          )}
          <DoctorStep
            doctors={doctors}
            departments={departments}
            doctor={doctor}
            onDoctor={setDoctor}
            department={department}
            onDepartment={setDepartment}
          />
          {!isInside && away()}
        </>
      ),
      submit: () => assign.run(doctor),
      foot: () => (
        <>
          <Button variant="default" onClick={() => assign.run(null)} disabled={assign.busy}>
            Skip
          </Button>
          <Button type="submit" loading={assign.busy} disabled={!doctor}>
            Assign doctor
          </Button>
        </>
      ),
    },
    3: {
      content: (
        <>
          <ActionError of={book} />
          <AppointmentStep
            form={appointment}
            onForm={changes => {
              book.clearError();
              setAppointment(before => ({ ...before, ...changes }));
            }}
            departments={departments.data ?? []}
          />
          {away(appointment.date)}
        </>
      ),
      submit: () => book.run(),
      foot: () => (
        <>
          <Button variant="default" onClick={() => setStep(4)} disabled={book.busy}>
            Not now
          </Button>
          <Button type="submit" loading={book.busy}>
            Book appointment
          </Button>
        </>
      ),
    },
    4: {
      content: patient && <Finished patient={patient} notice={notice} booked={booked} />,
      submit: onClose,
      foot: () => <Button type="submit">Done</Button>,
    },
  };
  const { content, foot, submit } = steps[step]!;

  return (
    <Dialog
      title="Add patient"
      size={820}
      onClose={onClose}
      onSubmit={submit}
      busy={registration.busy || assign.busy || book.busy}
      unsaved={step === 1 && registration.isTouched}
      // Buttons of their own for each step: a click on one must not end on the next step's in its place.
      // Namesakes bring buttons of their own.
      foot={step === 1 && isAsking ? undefined : leave => <Fragment key={step}>{foot(leave)}</Fragment>}
    >
      <ol className="reg-steps">
        {STEPS.map((label, place) => (
          <li
            key={label}
            data-reached={place < step || undefined}
            aria-current={place + 1 === step ? 'step' : undefined}
          >
            {label}
          </li>
        ))}
      </ol>
      {step > 1 && step < 4 && patient && (
        <Text size="sm" c="dimmed" mb="md">
          {[patient.name, patient.veltoId, patientAge(patient), step === 3 && `Doctor: ${patient.doctor}`]
            .filter(Boolean)
            .join(' · ')}
        </Text>
      )}
      {step > 1 && notice && isNew && <NotTakenOver form={registration.form} />}
      {content}
    </Dialog>
  );
}

function Notice({ notice }: { notice: AddedToFacility }) {
  return (
    <>
      {notice.alreadyAtFacility && (
        <Alert color="info" mb="md">
          This patient is registered at this facility already. Nothing was changed.
        </Alert>
      )}
      {notice.possibleDuplicates.length > 0 && (
        <Alert color="warning" mb="md" title="There may be more records of this person">
          <div className="reg-candidates">
            {notice.possibleDuplicates.map(each => (
              <CandidateRow key={each._id} patient={each} />
            ))}
          </div>
        </Alert>
      )}
    </>
  );
}

/** The record of somebody known already stays as it is: what they have just told must not get lost with the form. */
function NotTakenOver({ form }: { form: RegistrationForm }) {
  const told = [
    ['Allergies', form.allergies.join(', ')],
    ['Chronic conditions', diagnosisText(form.chronicConditions)],
    ['Acute conditions', diagnosisText(form.acuteConditions)],
  ].filter(([, text]) => text);
  return (
    told.length > 0 && (
      <Alert color="warning" mb="md" title="Not saved from the form">
        {told.map(([what, text]) => `${what}: ${text}. `)}
        Write it into the patient’s record if it is not there yet.
      </Alert>
    )
  );
}

interface FinishedProps {
  patient: AddedPatient;
  /** For somebody who was registered before. */
  notice?: AddedToFacility;
  /** What the first appointment is. */
  booked: string;
}

function Finished({ patient, notice, booked }: FinishedProps) {
  const outcome = !notice
    ? 'is registered'
    : notice.alreadyAtFacility
      ? 'was registered here already'
      : 'was added to this facility';
  const facts = [patient.veltoId, patient.doctor !== 'Not Assigned' && `Doctor: ${patient.doctor}`];
  return (
    <div className="reg-finished" role="status">
      <IconCircleCheck size={44} stroke={1.5} aria-hidden />
      <Text fw={600} fz="lg">
        {patient.name} {outcome}
      </Text>
      <Text c="dimmed">{facts.filter(Boolean).join(' · ')}</Text>
      <Text>{booked || 'No appointment was booked'}</Text>
      {patient._isLocal && (
        <Text size="sm" c="yellow.8">
          Saved on this device. The Velto ID comes once the server has been reached.
        </Text>
      )}
      <PatientFormsBar
        touchpoint="patient.registration"
        title="Registration forms"
        patientId={patient._id ?? ''}
        patient={patient}
      />
    </div>
  );
}
