import { Select, Text, TextInput } from '@mantine/core';
import { contactAttempt } from '#areas/departments/services/contactAttempt';
import { CONTACT_CHANNELS, CONTACT_OUTCOMES } from '#areas/departments/vocabulary';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { patientName } from '#ui/people/patientFacts';
import type { HivBoardClient } from '../services/hivRecords';
import { AboutClient } from '../shared/AboutClient';

interface LogContactProps {
  departmentId: string;
  client: HivBoardClient;
  reload: { reload: () => Promise<void> };
  onClose: () => void;
}

export function LogContact({ departmentId, client, reload, onClose }: LogContactProps) {
  const { first, check, save } = contactAttempt(departmentId, client.enrolmentId);
  const draft = useDraft({
    first,
    check,
    save,
    done: 'Contact logged',
    reload,
    onDone: onClose,
  });
  return (
    <FormDialog
      title={<AboutClient title="Log contact" patientId={client.patientId} name={patientName(client)} />}
      draft={draft}
      submit="Log contact"
      onClose={onClose}
    >
      <Text mb="sm">
        <b>{client.phone || 'No phone recorded'}</b>
      </Text>
      <Text size="sm" c="dimmed" mb="sm">
        Whoever else answers learns nothing of the clinic.
      </Text>
      <Select
        label="Channel"
        placeholder="—"
        mb="sm"
        data={CONTACT_CHANNELS.options}
        {...draft.field('channel')}
      />
      <Select
        label="Outcome"
        placeholder="—"
        mb="sm"
        data={CONTACT_OUTCOMES.options}
        {...draft.field('outcome')}
      />
      <TextInput label="Notes" maxLength={300} mb="md" {...draft.field('notes')} />
    </FormDialog>
  );
}
