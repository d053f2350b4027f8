/*
 * Sends a consultation request in two steps of one dialog: a department is picked from a
 * searchable list, then the request is written. isWriting tells which step is on show, and one
 * submit handler serves both, first moving on and then sending. The chosen department and the
 * written values are held above both steps, so going back loses neither. The values are also kept
 * as a draft for the patient, which is dropped once the request has gone through.
 */
import { Button, Checkbox, Radio, Text, Textarea, TextInput, UnstyledButton } from '@mantine/core';
import { IconArrowLeft, IconCheck } from '@tabler/icons-react';
import { useState } from 'react';
import { type DepartmentRecord, departmentsService } from '#areas/departments/services/departmentsService';
import { activityLogService } from '#areas/facility/services/activityLogService';
import { namedVisitOf, patientOf } from '#areas/patients/services/patient';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { counted } from '#core/display/counts';
import { asText, expectList, idOf } from '#core/kit/answers';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { LoadFailed, Oldness } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { useKeptDraft } from '#ui/dialogs/keptTyping';
import { SearchBox } from '#ui/page/Toolbar';
import { PatientTitle } from '#ui/people/PatientBar';
import type { IdentifiedPatient } from '#ui/people/patientIdentity';
import {
  type ConsultationRequest,
  consultationRequestsService,
} from '../services/consultationRequestsService';
import { CONSULTATION_OBJECTIVES, CONSULTATION_URGENCIES } from '../vocabulary';
import {
  type ConsultationForm,
  headOf,
  intakeFormsOf,
  isComplete,
  searchDepartments,
  specialtyOf,
  takesConsultations,
} from './consultationRules';
import './consultations.css';

export interface DepartmentConsultationRequestModalProps {
  patient: IdentifiedPatient & { _id?: string; id?: string };
  onClose: () => void;
  /** The request has been sent, or waits on this device. */
  onSuccess: (request?: ConsultationRequest) => void;
}

/**
 * Also the measure for unsaved changes, compared as JSON text. Since change spreads over the
 * former values, the order of the keys stays the same, and a field that is typed in and emptied
 * again counts as untouched.
 */
const EMPTY: ConsultationForm = {
  provisionalDiagnosis: '',
  objectOfConsultation: [],
  urgency: 'routine',
  clinicalNotes: '',
};

/**
 * Fixes the order of the radio buttons, and as literal values these codes can index
 * CONSULTATION_URGENCIES and go into the form's urgency.
 */
const URGENCIES = ['routine', 'urgent', 'emergency'] as const;

/**
 * Departments that take no consultations are dropped right here, so neither the search nor the
 * number of available ones counts them. Standing outside the component, it is the same function at
 * each render.
 */
const loadDepartments = async (signal: AbortSignal) =>
  expectList<DepartmentRecord>(await departmentsService.getForNewWork({}, signal), 'departments').filter(
    takesConsultations,
  );

/** Chooses a department, then says what is asked of it. */
export function DepartmentConsultationRequestModal(props: DepartmentConsultationRequestModalProps) {
  const { patient, onClose, onSuccess } = props;
  // Shown in the dialog's title, so the allergies stay in sight through both steps.
  const { allergies } = usePatientAllergies(patient);
  const departments = useLoaded({ load: loadDepartments });
  const [search, setSearch] = useState('');
  // The whole record is kept, not its place in the list. A search that hides the chosen department
  // does not undo the choice, and "Next" stays enabled.
  const [chosen, choose] = useState<DepartmentRecord>();
  const [isWriting, setWriting] = useState(false);
  const [form, setForm] = useState(EMPTY);
  // Builds on the state before it and not on the form of this render, so two changes in quick
  // succession both survive.
  const change = (changes: Partial<ConsultationForm>) => setForm(before => ({ ...before, ...changes }));
  // The patient's id is part of the key, so a draft begun for one patient does not turn up for
  // another. Only the form's values are in it; the department has to be chosen again.
  const forget = useKeptDraft(
    `consultation request ${idOf(patient)}`,
    { values: form, change },
    // What a confidential clinic is asked leaves nothing on this device.
    chosen?.confidential ? [] : undefined,
  );

  const send = useAction(
    async () => {
      // The _id of the patient's visit is sent under the name encounterId.
      const { admissionId, _id: encounterId } = namedVisitOf({ ...patient });
      // The trimmed texts come after the spread form so that they replace the raw ones. Visit ids
      // are added only if there are any: a patient without an admission gives a request without
      // the admissionId key, not one with an empty value.
      const wanted = {
        patientId: idOf(patient),
        departmentId: idOf(chosen),
        ...form,
        provisionalDiagnosis: form.provisionalDiagnosis.trim(),
        clinicalNotes: form.clinicalNotes.trim(),
        ...(admissionId && { admissionId }),
        ...(encounterId && { encounterId }),
      };
      // The comparison with true turns a missing confidential mark into false, so the service gets
      // a plain boolean.
      const request = await consultationRequestsService.create(wanted, chosen?.confidential === true);
      // Logged after the request exists, because its id goes into the entry. Not awaited, so the
      // log does not hold up the message of success.
      void activityLogService.log({
        action: 'VIEW',
        module: 'consultation',
        page: 'patientDetails',
        resourceType: 'consultation-request',
        resourceId: idOf(request),
      });
      // Handed on to onDone below, which passes it to the caller.
      return request;
    },
    {
      // No server calls anybody: an urgent request would lie there unseen.
      done: () =>
        form.urgency === 'routine'
          ? 'Consultation request submitted'
          : `Consultation request submitted. It waits until somebody opens it: phone ${asText(chosen?.name) || 'the department'} as well.`,
      failed: 'Failed to submit consultation request',
      // The draft goes first, because the caller may take the dialog away in onSuccess. Nothing in
      // the sending step itself touches the draft, so a failed attempt leaves the text in place.
      onDone: request => {
        forget();
        onSuccess(request);
      },
    },
  );

  // Before the list has arrived this is an empty array; the line about no matches therefore also
  // tests departments.data, or it would show during loading.
  const shown = searchDepartments(departments.data ?? [], search);
  // Where a list and an error are both present, the list stays and Oldness stands above it;
  // LoadFailed is for the case without any list.
  return (
    <Dialog
      title={<PatientTitle title="Request Department Consultation" patient={patient} allergies={allergies} />}
      sub={<Place of={patient} />}
      size={680}
      onClose={onClose}
      busy={send.busy}
      unsaved={JSON.stringify(form) !== JSON.stringify(EMPTY)}
      onSubmit={() => {
        // In the first step submitting moves on only with a chosen department. In the second
        // isComplete is tested here as well as on the button, so an incomplete form is not sent
        // whichever way the submit came about.
        if (!isWriting) setWriting(chosen !== undefined);
        else if (isComplete(form)) void send.run();
      }}
      foot={leave => (
        <>
          <Button variant="default" onClick={leave} disabled={send.busy}>
            Cancel
          </Button>
          {isWriting ? (
            <Button type="submit" disabled={!isComplete(form)} loading={send.busy}>
              Submit Request
            </Button>
          ) : (
            <Button type="submit" disabled={!chosen}>
              Next
            </Button>
          )}
        </>
      )}
    >
      {!isWriting && (
        <>
          <div className="cr-search">
            <SearchBox
              value={search}
              onChange={setSearch}
              placeholder="Search departments by name or specialty..."
              width={380}
            />
            {departments.data && (
              <Text size="sm" c="gray.7" role="status">
                {counted(shown.length, 'department')} available
              </Text>
            )}
          </div>
          {departments.data ? (
            <Oldness from={departments} />
          ) : departments.error ? (
            <LoadFailed
              error={departments.error}
              what="Failed to load departments"
              onRetry={departments.reload}
              busy={departments.loading}
            />
          ) : (
            // As high as the list: the buttons stay where they are.
            <SkeletonRows rows={12} />
          )}
          {departments.data && shown.length === 0 && (
            <Text size="sm" my="md">
              No departments match “{search}”
            </Text>
          )}
          <ul className="cr-departments" aria-label="Departments">
            {shown.map(department => (
              <li key={idOf(department)}>
                <UnstyledButton
                  aria-pressed={idOf(department) === idOf(chosen)}
                  onClick={() => choose(department)}
                >
                  <b>{department.name}</b>
                  {specialtyOf(department) && <Tag>{specialtyOf(department)}</Tag>}
                  {idOf(department) === idOf(chosen) && <IconCheck size={16} aria-label="Chosen" />}
                  {headOf(department) && <span>{headOf(department)}</span>}
                  {asText(department.consultationInstructions) && (
                    <span>{asText(department.consultationInstructions)}</span>
                  )}
                </UnstyledButton>
              </li>
            ))}
          </ul>
        </>
      )}
      {isWriting && chosen && (
        <div className="cr-form">
          <Button
            variant="subtle"
            size="compact-sm"
            leftSection={<IconArrowLeft size={14} />}
            disabled={send.busy}
            onClick={() => setWriting(false)}
          >
            Back
          </Button>
          <Summary of={chosen} />
          <TextInput
            label="Provisional Diagnosis"
            withAsterisk
            placeholder="e.g. Suspected lung carcinoma"
            data-autofocus
            value={form.provisionalDiagnosis}
            onChange={event => change({ provisionalDiagnosis: event.currentTarget.value })}
          />
          <Checkbox.Group
            label="Object of Consultation"
            withAsterisk
            value={form.objectOfConsultation}
            onChange={objectOfConsultation => change({ objectOfConsultation })}
          >
            {CONSULTATION_OBJECTIVES.map(({ value, label }) => (
              <Checkbox key={value} value={value} label={label} my={6} />
            ))}
          </Checkbox.Group>
          <Radio.Group label="Urgency" value={form.urgency} onChange={urgency => change({ urgency })}>
            <div className="cr-row">
              {URGENCIES.map(code => (
                <Radio key={code} value={code} label={CONSULTATION_URGENCIES[code].label} />
              ))}
            </div>
          </Radio.Group>
          <Textarea
            label="Clinical Notes"
            withAsterisk
            rows={5}
            placeholder="Describe the clinical reason for this consultation request..."
            value={form.clinicalNotes}
            onChange={event => change({ clinicalNotes: event.currentTarget.value })}
          />
          {intakeFormsOf(chosen).length > 0 && (
            <Text size="sm" c="gray.7">
              Upon acceptance, the following forms will need to be completed:{' '}
              {intakeFormsOf(chosen).join(', ')}
            </Text>
          )}
        </div>
      )}
      <ActionError of={send} mt="md" />
    </Dialog>
  );
}

/**
 * The line under the title: kind of patient, ward and bed. The patient's own patientType goes
 * before the type of the visit, and empty parts fall away with their separator: type "inpatient"
 * in ward "A" with bed "12" gives "INPATIENT · A · Bed 12", without a bed "INPATIENT · A".
 */
function Place({ of }: { of: object }) {
  const { type, ward, bed } = namedVisitOf({ ...of });
  const kind = patientOf({ ...of }).patientType || type;
  return [kind.toUpperCase(), ward, bed && `Bed ${bed}`].filter(Boolean).join(' · ');
}

/**
 * Repeats the choice above the form, where the list of departments is no longer on show. The head
 * and the required forms are each left out when there are none, together with the words around
 * them.
 */
function Summary({ of: department }: { of: DepartmentRecord }) {
  const head = headOf(department);
  const forms = intakeFormsOf(department);
  return (
    <Text size="sm">
      <b>{department.name}</b>
      {head && ` (Head: ${head})`}
      {forms.length > 0 && <span> · Required forms on acceptance: {forms.join(', ')}</span>}
    </Text>
  );
}
