/*
 * Shows one consultation request and collects the department's answer: accepting with a
 * consultant, notes and intake forms, or declining with a reason. The request handed in is
 * completed by a fresh load, and the staff and form lists load beside it. The draft runs through
 * checkReview, is turned into a response by responseOf and goes to the service. Afterwards the
 * user learns whether the answer was sent or is still waiting on this computer, and the dialog
 * closes.
 */
import { Checkbox, Group, Radio, Select, Text, Textarea, Title } from '@mantine/core';
import { useState } from 'react';
import {
  type ConsultationRequest,
  consultationRequestsService,
} from '#areas/doctor/services/consultationRequestsService';
import { ConsultationUrgency } from '#areas/doctor/shared/consultations';
import { objectivesInWords } from '#areas/doctor/vocabulary';
import { activityLogService } from '#areas/facility/services/activityLogService';
import { clinicalFormsService } from '#areas/forms/services/clinicalFormsService';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { usePresentVisit } from '#areas/patients/shared/usePresentVisit';
import { useWholePatient } from '#areas/patients/shared/useWholePatient';
import { staffService } from '#areas/staff/services/staffService';
import { asText, idOf } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { LoadFailed } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useKeptDraft } from '#ui/dialogs/keptTyping';
import { useDraft } from '#ui/dialogs/useDraft';
import { Toast } from '#ui/feedback/Toast';
import { FactList } from '#ui/page/FactList';
import { PatientTitle } from '#ui/people/PatientBar';
import {
  checkReview,
  consultantsOf,
  type FormRow,
  formRowsOf,
  type Review,
  responseOf,
} from './consultationRules';

/**
 * Missing forms mean that nobody has touched them, which differs from an empty list. From the
 * first change on, the draft holds the full list of rows.
 */
type ReviewDraft = Omit<Review, 'forms'> & { forms?: FormRow[] };

interface ConsultationReviewDialogProps {
  /**
   * May be partial: the id and the patient are read from it directly, while other fields are
   * completed by getById.
   */
  consultation: ConsultationRequest;
  onClose: () => void;
  /**
   * Also called when the answer is only waiting to be sent, so it does not prove that the server
   * has it.
   */
  onResponded?: () => void;
}

const UNTIL_READ = 0;

/** Somebody takes the case over, or the department says why not. */
export function ConsultationReviewDialog({
  consultation: given,
  onClose,
  onResponded,
}: ConsultationReviewDialogProps) {
  const id = idOf(given);
  // State keeps this object the same across renders, so the patient hooks get a stable reference
  // instead of a new object each time. The price is that another patientId passed to a dialog
  // already open is not picked up; mount a new dialog for another request.
  const [row] = useState(() => ({ _id: asText(given.patientId), name: given.patientName }));
  const patient = useWholePatient(row);
  const { allergies } = usePatientAllergies(patient);
  const visit = usePresentVisit(row._id, row);
  // A request whose id starts with "local_" is not fetched, and the dialog then works from what it
  // was given.
  const whole = useLoaded({
    choice: [id],
    when: !id.startsWith('local_'),
    load: signal => consultationRequestsService.getById(id, signal),
  });
  // Loaded apart from the request, so a failure here only replaces the consultant select with a
  // retry; the notes and the decline fields stay usable.
  const staff = useLoaded({ load: signal => staffService.getAllPaginated({}, signal) });
  const known = useLoaded({ load: signal => clinicalFormsService.list({}, signal) });
  // The loaded fields come last and win over the given ones. Until they arrive, spreading
  // undefined adds nothing and the given request stands alone.
  const consultation = { ...given, ...whole.data };
  const department = consultation.departmentName || 'target';
  const asking = consultation.requestingDoctorName || 'the requesting doctor';
  const consultants = consultantsOf(staff.data ?? []);
  // Until somebody chooses among them, the forms are those of the whole request, which may name another specialty.
  const formsIn = ({ forms }: ReviewDraft) => forms ?? formRowsOf(consultation, known.data);
  const draft = useDraft<ReviewDraft, unknown>({
    first: { decision: 'accept', consultantId: '', notes: '', reason: '' },
    check: checkReview,
    // The forms are filled in here because an untouched draft holds none; sending review as it is
    // would lose the rows shown on screen. The confidential mark goes to the service as a separate
    // argument.
    save: async review => {
      await consultationRequestsService.respond(
        id,
        responseOf({ ...review, forms: formsIn(review) }, consultation),
        consultation.confidential,
      );
      return review;
    },
    failed: 'Failed to submit response',
    done: false,
    // The log entry is not awaited and its failure is swallowed, so an answer already saved is
    // never reported as failed because of it. With waits set, the success message gives way to a
    // warning that names the people to phone, since they have not been told.
    onDone: (_review, waits) => {
      const accepted = draft.values.decision === 'accept';
      void activityLogService
        .log({
          action: 'VIEW',
          module: 'consultation',
          page: 'departments',
          resourceType: 'consultation-request',
          resourceId: id,
        })
        ?.catch(() => {});
      if (waits) {
        // False after declining, even if a consultant had been picked before the decision changed.
        const consultant =
          accepted && consultants.find(each => each.value === draft.values.consultantId)?.label;
        // Empty parts drop out: an accepted request names the asking doctor "and" the consultant,
        // a declined one the asking doctor alone.
        const whom = [asking, consultant].filter(Boolean).join(' and ');
        Toast.warning(
          `Saved on this computer, not sent yet. Nobody knows of it: please phone ${whom}.`,
          UNTIL_READ,
        );
      } else Toast.success(accepted ? 'Consultation accepted successfully' : 'Consultation declined');
      onResponded?.();
      onClose();
    },
  });
  // What a confidential clinic answers leaves nothing on this device.
  const kept = consultation.confidential ? [] : (['decision', 'notes', 'reason'] as const);
  // The id in the key keeps the answers to different requests apart. The consultant and the forms
  // are not among the kept fields; only the decision and the two texts are.
  useKeptDraft(`consultation answer ${id}`, draft, kept);
  const { decision } = draft.values;
  const forms = formsIn(draft.values);
  // Writes back the whole list with one row replaced, because the draft may not hold any forms
  // yet. With two forms, unticking the first stores both, and from then on formsIn returns the
  // stored list instead of deriving it.
  const setForm = (formCode: string, changes: Partial<FormRow>) =>
    draft.change({ forms: forms.map(each => (each.formCode === formCode ? { ...each, ...changes } : each)) });

  // The skeleton covers the fields only while the request or the forms have no data yet; a later
  // reload leaves them in place. Unticking a form hides its assignee but keeps it in the row, so
  // ticking it again brings back the same choice. The consultant, notes and reason likewise live
  // in the draft and not in the fields, so switching the decision back and forth does not clear
  // them.
  return (
    <FormDialog
      title={<PatientTitle title="Consultation Request Review" patient={patient} allergies={allergies} />}
      sub={consultation.consultationNumber}
      size={720}
      draft={draft}
      submit={decision === 'accept' ? 'Accept & Respond' : 'Decline'}
      danger={decision === 'decline'}
      onClose={onClose}
    >
      <FactList
        facts={[
          // Whoever is sent has to know where to go.
          [
            'Where',
            visit && ([visit.ward, visit.bed && `Bed ${visit.bed}`].filter(Boolean).join(' · ') || '—'),
          ],
          ['Requesting Doctor', consultation.requestingDoctorName || 'N/A'],
          ['Department', consultation.departmentName || 'N/A'],
          ['Urgency', <ConsultationUrgency key="urgency" of={consultation.urgency} />],
          ['Requested', formatDateTime(consultation.createdAt, 'short', '--')],
          ['Provisional Diagnosis', consultation.provisionalDiagnosis || '--', true],
          ['Object of Consultation', objectivesInWords(consultation.objectOfConsultation) || '--', true],
          ['Clinical Notes', consultation.clinicalNotes, true],
        ]}
      />
      <Title order={3} mt="lg" mb="sm">
        Department Response
      </Title>
      {(whole.loading && !whole.data) || (known.loading && !known.data) ? (
        <SkeletonRows />
      ) : (
        <>
          <Radio.Group label="Decision" withAsterisk mb="md" {...draft.field('decision')}>
            <Group mt={6}>
              <Radio value="accept" label="Accept — willing to take over this case" />
              <Radio value="decline" label="Decline — provide opinion only" />
            </Group>
          </Radio.Group>
          {decision === 'accept' ? (
            <>
              {staff.error !== null && !staff.data ? (
                <LoadFailed
                  error={staff.error}
                  what="The staff could not be loaded."
                  onRetry={staff.reload}
                />
              ) : (
                <Select
                  label="Assign to Doctor"
                  placeholder={staff.data ? 'Select consultant' : 'Loading staff...'}
                  data={consultants}
                  disabled={!staff.data}
                  withAsterisk
                  searchable
                  mb="md"
                  {...draft.field('consultantId')}
                />
              )}
              <Textarea
                label="Assessment Notes"
                placeholder="Brief notes on the request review (the assigned doctor will fill detailed clinical forms)..."
                rows={4}
                withAsterisk
                mb="md"
                {...draft.field('notes')}
              />
              {forms.length > 0 && (
                <section aria-label="Required Intake Forms">
                  <Title order={3}>Required Intake Forms</Title>
                  <Text size="sm" c="dimmed" mb="sm">
                    The following forms are required by the {department} department:
                  </Text>
                  {forms.map(({ formCode, formName, isTicked, assignee }) => (
                    <Group key={formCode} justify="space-between" mb="sm">
                      <Checkbox
                        label={`${formName} (Required)`}
                        checked={isTicked}
                        onChange={event => setForm(formCode, { isTicked: event.currentTarget.checked })}
                      />
                      {isTicked && (
                        <Select
                          aria-label={`Assignee of ${formName}`}
                          data={[
                            { value: 'consultant', label: 'Consultant' },
                            { value: 'requesting', label: 'Requesting Doctor' },
                          ]}
                          allowDeselect={false}
                          value={assignee}
                          onChange={value => setForm(formCode, { assignee: value as FormRow['assignee'] })}
                        />
                      )}
                    </Group>
                  ))}
                </section>
              )}
            </>
          ) : (
            <Textarea
              label="Reason for Declining"
              placeholder="Provide the reason for declining this consultation..."
              rows={3}
              withAsterisk
              mb="md"
              {...draft.field('reason')}
            />
          )}
        </>
      )}
    </FormDialog>
  );
}
