import { Select, SimpleGrid, Textarea } from '@mantine/core';
import { referralsService } from '#areas/referrals/services/referralsService';
import { asText, idOf } from '#core/kit/answers';
import { getFacilityId } from '#core/session/sessionStore';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { RecordSearch } from '#ui/inputs/RecordSearch';
import { PatientCell } from '#ui/people/PatientCell';
import { patientName } from '#ui/people/patientFacts';
import { departmentWorkspaceService } from '../../services/departmentWorkspaceService';
import type { Enrolment } from '../../services/enrolment';
import { REFERRAL_PRIORITY_LABELS } from '../../workspace/IncomingReferralsCard';

interface NewInternalReferralDialogProps {
  departmentId: string;
  onClose: () => void;
  onDone: () => void;
}

type Priority = 'routine' | 'urgent' | 'emergency';

const nameOf = ({ name, firstName, lastName }: Readonly<Record<string, unknown>>) =>
  asText(name) || [firstName, lastName].map(asText).filter(Boolean).join(' ');

/** Sends one of the department's patients to another department of the hospital. */
export function NewInternalReferralDialog({ departmentId, onClose, onDone }: NewInternalReferralDialogProps) {
  const facilityId = getFacilityId() ?? '';
  const draft = useDraft({
    first: {
      patient: null as Enrolment | null,
      to: '',
      clinician: '',
      priority: 'routine' as Priority,
      reason: '',
    },
    check: ({ patient, to, reason }) => ({
      ...(!patient && { patient: 'Choose a patient.' }),
      ...(!to && { to: 'Choose the department to refer to.' }),
      ...(!reason.trim() && { reason: 'Add a reason for the referral.' }),
    }),
    save: ({ patient, to, clinician, priority, reason }) =>
      departmentWorkspaceService.createReferral(departmentId, {
        patientId: patient!.patientId,
        referredToDepartmentId: to,
        referredToClinicianId: clinician || undefined,
        reasonForReferral: reason.trim(),
        priority,
      }),
    done: 'Internal referral sent.',
    onDone,
  });
  const { to, clinician } = draft.values;
  const departments = useLoaded({
    choice: [facilityId],
    load: signal => referralsService.getFacilityDepartments(facilityId, signal),
  });
  const clinicians = useLoaded({
    choice: [facilityId, to],
    load: signal => referralsService.getClinicians({ facilityId, ...(to && { departmentId: to }) }, signal),
  });
  const others = (departments.data ?? [])
    .filter(each => idOf(each) !== departmentId)
    .map(each => ({ value: idOf(each), label: asText(each.name) || asText(each.departmentName) }));
  const people = clinicians.data ?? [];

  const chooseClinician = (id: string | null) => {
    const own = asText(people.find(each => idOf(each) === id)?.departmentId);
    const isListed = others.some(({ value }) => value === own);
    draft.change({ clinician: id ?? '', ...(!to && isListed && { to: own }) });
  };
  return (
    <FormDialog title="New internal referral" draft={draft} submit="Send referral" onClose={onClose}>
      <RecordSearch<Enrolment>
        label="Patient (from this department)"
        placeholder="Search name or MRN…"
        what="patients"
        search={async (text, signal) =>
          (await departmentWorkspaceService.listEnrolments(departmentId, { q: text, limit: 8 }, signal)).rows
        }
        itemKey={each => each._id}
        itemName={patientName}
        drawItem={each => <PatientCell patient={{ ...each }} />}
        required
        autoFocus
        mb="md"
        {...draft.field('patient')}
      />
      <SimpleGrid cols={1} mb="md">
        <Select
          label="Refer to department"
          placeholder="Choose a department…"
          description={departments.error ? 'The departments could not be loaded.' : undefined}
          data={others}
          withAsterisk
          searchable
          {...draft.field('to')}
          // Of another department nobody is known yet.
          onChange={id => draft.change({ to: id ?? '', clinician: '' })}
        />
        <Select
          label="Specific clinician (optional)"
          placeholder={
            to ? 'Any clinician in that department' : 'Any doctor — picking one auto-fills the department'
          }
          data={people.map(each => ({
            value: idOf(each),
            label: [nameOf(each), !to && asText(each.department ?? each.departmentName)]
              .filter(Boolean)
              .join(' · '),
          }))}
          value={clinician || null}
          onChange={chooseClinician}
          disabled={people.length === 0}
          searchable
          clearable
        />
      </SimpleGrid>
      <Select
        label="Priority"
        data={REFERRAL_PRIORITY_LABELS.options}
        allowDeselect={false}
        mb="md"
        {...draft.field('priority')}
      />
      <Textarea
        label="Reason for referral"
        placeholder="Why are you referring this patient?"
        rows={3}
        withAsterisk
        mb="md"
        {...draft.field('reason')}
      />
    </FormDialog>
  );
}
