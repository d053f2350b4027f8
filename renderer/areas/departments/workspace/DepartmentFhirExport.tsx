import { Button, Checkbox, Group, Popover, Stack } from '@mantine/core';
import { IconDownload } from '@tabler/icons-react';
import { useState } from 'react';
import { describePolicyError } from '#core/access/policyServices';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { Toast } from '#ui/feedback/Toast';
import { saveFile } from '#ui/files/saveFile';
import { DateInput } from '#ui/inputs/DateInput';
import { departmentWorkspaceService } from '../services/departmentWorkspaceService';

/** Takes the department's work along as one file that other systems read. */
export function DepartmentFhirExport({ departmentId }: { departmentId: string }) {
  const [isOpen, setIsOpen] = useState(false);
  const [since, setSince] = useState('');
  const [includePatients, setIncludePatients] = useState(false);
  const save = useAction(
    async () => {
      const { filename, bundle, counts } = await departmentWorkspaceService.fhirExport(departmentId, {
        since: since || undefined,
        includePatients,
      });
      const isSaved = await saveFile({
        name: filename,
        content: JSON.stringify(bundle, undefined, 2),
        type: 'application/fhir+json',
      });
      if (!isSaved) return;
      const { episodesOfCare = 0, appointments = 0, tasks = 0, patients = 0 } = counts;
      const all = [`${episodesOfCare} episodes of care`, `${appointments} appointments`, `${tasks} tasks`];
      if (includePatients) all.push(`${patients} patients`);
      Toast.success(`Saved ${filename}: ${all.join(', ')}.`);
      setIsOpen(false);
    },
    { done: false, onFailed: describePolicyError },
  );
  return (
    <Popover opened={isOpen} onChange={setIsOpen} position="bottom-end" width={280} shadow="md">
      <Popover.Target>
        <Button
          variant="default"
          leftSection={<IconDownload size={16} />}
          onClick={() => setIsOpen(open => !open)}
        >
          Export FHIR…
        </Button>
      </Popover.Target>
      <Popover.Dropdown>
        <Stack gap="sm">
          <ActionError of={save} mb={0} />
          <DateInput label="Changed since" value={since} onChange={event => setSince(event.target.value)} />
          <Checkbox
            label="Include patient records"
            checked={includePatients}
            onChange={event => setIncludePatients(event.currentTarget.checked)}
          />
          <Group justify="flex-end" gap="xs">
            <Button variant="default" size="xs" onClick={() => setIsOpen(false)}>
              Cancel
            </Button>
            <Button size="xs" loading={save.busy} onClick={() => save.run()}>
              Download Bundle
            </Button>
          </Group>
        </Stack>
      </Popover.Dropdown>
    </Popover>
  );
}
