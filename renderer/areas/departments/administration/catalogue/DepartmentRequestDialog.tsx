import { Text, Textarea } from '@mantine/core';
import { counted } from '#core/display/counts';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { NumberField } from '#ui/inputs/NumberField';
import { departmentsService } from '../../services/departmentsService';
import { withPolicyReason } from './policyReason';

export interface RequestTarget {
  /** Without a template it is the limit that is asked for. */
  templateCode?: string;
  name?: string;
}

interface DepartmentRequestDialogProps {
  target: RequestTarget;
  currentLimit: number | undefined;
  onClose: () => void;
  onDone: () => void;
}

/** Asks the Platform Admin for a department above the facility's level, or for more of them. */
export function DepartmentRequestDialog({
  target,
  currentLimit,
  onClose,
  onDone,
}: DepartmentRequestDialogProps) {
  const { templateCode, name } = target;
  const least = (currentLimit ?? 0) + 1;
  const draft = useDraft<{ justification: string; limit: number | '' }, unknown>({
    first: { justification: '', limit: (currentLimit ?? 1) + 1 },
    check: ({ justification, limit }) => ({
      ...(justification.trim().length < 10 && {
        justification: 'Please explain why the facility needs this (at least 10 characters).',
      }),
      ...(!templateCode && limit === '' && { limit: 'How many departments does the facility need?' }),
    }),
    save: ({ justification, limit }) =>
      withPolicyReason(
        departmentsService.createRequest(
          templateCode,
          templateCode ? undefined : Number(limit),
          justification.trim(),
        ),
      ),
    done: 'Request sent to the Platform Admin.',
    onDone,
  });
  return (
    <FormDialog
      title={templateCode ? `Request ${name}` : 'Request a higher department limit'}
      draft={draft}
      submit="Send request"
      onClose={onClose}
    >
      <Text size="sm" mb="md">
        {templateCode
          ? 'This department is above the facility’s service level. A Platform Admin decides whether to allow it as an exception.'
          : `This clinic can run ${counted(currentLimit ?? 0, 'clinical department')} at its level. A Platform Admin decides whether to allow more.`}
      </Text>
      {!templateCode && (
        <NumberField
          label="Departments needed"
          min={least}
          max={50}
          decimals={0}
          mb="md"
          {...draft.field('limit')}
        />
      )}
      <Textarea
        label="Why does the facility need it?"
        placeholder="e.g. A visiting specialist runs a clinic here twice a month"
        withAsterisk
        maxLength={2000}
        autosize
        minRows={3}
        mb="md"
        {...draft.field('justification')}
      />
    </FormDialog>
  );
}
