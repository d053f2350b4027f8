import { Alert, Button, Select, Text, TextInput } from '@mantine/core';
import { useState } from 'react';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { asText } from '#core/kit/answers';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { saying } from '../services/clinicAnswers';
import type { StiVisitProps } from './stiContext';
import { reviewText } from './stiWords';

/** Reviews with a clinician that are booked, and a way to book another one. */
export function StiClinicianBooking(props: StiVisitProps) {
  const { client, visit } = props;
  const [isOpen, setIsOpen] = useState(false);
  const booked = client.record.clinicianReviews;
  if (visit.voided || (!client.canEdit && booked.length === 0)) return null;
  return (
    <div className="st-booking">
      {booked.map(each => (
        <Text key={each._id} size="sm">
          Booked: {reviewText(each)}
        </Text>
      ))}
      {client.canEdit && (
        <Button variant="default" size="xs" disabled={client.writes.busy} onClick={() => setIsOpen(true)}>
          Book review with HEO / clinician…
        </Button>
      )}
      {isOpen && <BookingDialog {...props} onClose={() => setIsOpen(false)} />}
    </div>
  );
}

function BookingDialog({ client, episode, visit, onClose }: StiVisitProps & { onClose: () => void }) {
  const { departmentId, enrolmentId, writes, name } = client;
  const members = useLoaded({
    choice: [departmentId],
    load: signal => departmentWorkspaceService.stiClinicians(departmentId, signal),
  });
  const draft = useDraft({
    first: {
      officerId: '',
      dueOn: '',
      reason: episode.sexRecorded === 'M' ? 'Male client: HEO review' : '',
    },
    check: ({ officerId, dueOn }) => ({
      ...(!officerId && { officerId: 'Choose a clinic member' }),
      ...(!dueOn && { dueOn: 'Choose the day' }),
      ...(dueOn && dueOn < visit.visitDate && { dueOn: 'This day lies before the visit' }),
    }),
    save: ({ officerId, dueOn, reason }) =>
      saying(
        departmentWorkspaceService.bookStiClinicianReview(departmentId, enrolmentId, visit._id, {
          officerId,
          dueOn,
          ...(reason.trim() && { reason: reason.trim() }),
        }),
      ),
    ...writes.after(onClose),
  });
  return (
    <FormDialog title="Book a review" sub={name} draft={draft} submit="Book" onClose={onClose}>
      <Loaded from={members} failed="Could not load the clinic members." empty={null}>
        {rows => (
          <Select
            label="Clinician"
            placeholder="Choose a clinic member…"
            searchable
            mb="sm"
            data={rows.map(each => ({
              value: asText(each.userId),
              label: [asText(each.displayName), each.roles && `(${asText(each.roles)})`]
                .filter(Boolean)
                .join(' '),
            }))}
            {...draft.field('officerId')}
          />
        )}
      </Loaded>
      <DateInput label="Review date" min={visit.visitDate} max="" mb="sm" {...draft.field('dueOn')} />
      <TextInput label="Reason" maxLength={300} mb="sm" {...draft.field('reason')} />
      {members.data?.length === 0 ? (
        <Alert color="yellow" mb="md">
          No current clinic members. Add the HEO as a member of the clinic first.
        </Alert>
      ) : (
        <Text size="sm" c="dimmed" mb="md">
          Only members of this clinic are listed (STI records are confidential). To book someone else, add
          them as a member first.
        </Text>
      )}
    </FormDialog>
  );
}
