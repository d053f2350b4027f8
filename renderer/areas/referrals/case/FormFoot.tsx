import { Button, Group } from '@mantine/core';
import { holdsRefusedEntry } from '#ui/inputs/typedEntry';

interface FormFootProps {
  submit: string;
  busy: boolean;
  disabled?: boolean;
  onCancel: () => void;
  onSubmit: () => void;
}

/** The buttons under a form that stands in a section of the case. */
export const FormFoot = ({ submit, busy, disabled, onCancel, onSubmit }: FormFootProps) => (
  <Group justify="flex-end" gap="xs" mt="md">
    <Button variant="default" disabled={busy} onClick={onCancel}>
      Cancel
    </Button>
    <Button
      loading={busy}
      disabled={disabled}
      onClick={event => {
        // The buttons need not stand in a form element, so the inputs are looked for in the
        // section around them. An input that holds a refused entry stops the submit. Without such
        // a section there is nothing to check, and the submit goes ahead.
        const section = event.currentTarget.closest('section');
        if (!section || !holdsRefusedEntry(section)) onSubmit();
      }}
    >
      {submit}
    </Button>
  </Group>
);
