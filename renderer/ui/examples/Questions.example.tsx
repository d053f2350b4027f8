import { Button, Group, Text } from '@mantine/core';
import { useState } from 'react';
import { ReasonDialog } from '#ui/dialogs/ReasonDialog';
import { usePrompt } from '#ui/dialogs/usePrompt';

/** Asks for a reason, for a name and for a yes. */
export function Questions() {
  const prompt = usePrompt();
  const [cancelling, setCancelling] = useState(false);
  const [said, setSaid] = useState('');

  const rename = async () => {
    const name = await prompt.ask({ title: 'Rename the list', label: 'Name', value: 'My ward' });
    if (name) setSaid(`Renamed to ${name}`);
  };
  const leave = async () => {
    const sure = await prompt.confirm({
      title: 'Leave the round?',
      message: 'Two patients are left.',
      confirmLabel: 'Leave',
    });
    if (sure) setSaid('Left the round');
  };
  return (
    <Group p="lg">
      <Button onClick={() => setCancelling(true)}>Cancel appointment</Button>
      <Button onClick={rename}>Rename</Button>
      <Button onClick={leave}>Leave</Button>
      <Text role="status">{said}</Text>
      {cancelling && (
        <ReasonDialog
          title="Cancel this appointment?"
          sub="Peter Kaupa · today at 14:30"
          reasons={['Patient did not come', 'Doctor is away']}
          confirmLabel="Cancel appointment"
          danger
          onConfirm={async reason => setSaid(`Cancelled: ${reason}`)}
          onClose={() => setCancelling(false)}
        />
      )}
    </Group>
  );
}

export function ReasonExample() {
  return (
    <main>
      <ReasonDialog
        title="Cancel this appointment?"
        sub="Peter Kaupa · today at 14:30"
        message="The patient is told by message."
        reasons={['Patient did not come', 'Doctor is away']}
        confirmLabel="Cancel appointment"
        danger
        onConfirm={async () => {}}
        onClose={() => {}}
      />
    </main>
  );
}
