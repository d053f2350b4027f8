/*
 * Collects the medical side of a referral: priority, date, free texts and attached files. Texts
 * and choices go into the draft through change, whereas files travel by their own callback because
 * they are not part of the draft. The vitals are only shown, so that the sender knows what goes
 * along.
 */
import { Button, FileButton, Group, Text, Textarea, TextInput } from '@mantine/core';
import { IconPaperclip } from '@tabler/icons-react';
import { formatDateTime } from '#core/kit/dates';
import { DateInput } from '#ui/inputs/DateInput';
import { ViewTabs } from '#ui/page/ViewTabs';
import { REFERRAL_PRIORITY_STYLES } from '../vocabulary';
import type { StepProps } from './DestinationStep';
import { vitalsSnapshot, vitalsSummaryLine } from './referralDraft';

interface ReasonStepProps extends StepProps {
  files: readonly File[];
  /**
   * Replaces the whole list; adding and removing both build a new array.
   */
  onFiles: (files: File[]) => void;
}

/** Why the patient is referred, and how urgent it is. */
export function ReasonStep({ draft, change, busy, files, onFiles }: ReasonStepProps) {
  // Builds the props that the five text fields have in common. The empty string for a missing
  // value keeps a field controlled, and the computed key makes the patch touch that field alone.
  const text = (name: 'reasonShort' | 'reasonForReferral' | 'diagnosis' | 'clinicalSummary' | 'notes') => ({
    disabled: busy,
    value: draft[name] ?? '',
    // Typed by the one part that is used, so the same handler fits both TextInput and Textarea.
    onChange: (event: { currentTarget: { value: string } }) => change({ [name]: event.currentTarget.value }),
  });
  const vitals = vitalsSnapshot(draft.vitals);
  // The line also decides whether the note appears: if it is empty, nothing is announced.
  const line = vitalsSummaryLine(vitals);
  // The priority falls back to routine for display only and is not written to the draft. The
  // options are shared vocabulary, so toReversed turns a copy. Files are removed by position, so
  // that one of two files with the same name can go while the other stays.
  return (
    <div className="rf-fields">
      <div>
        <Text size="sm" fw={600} mb={6}>
          Priority
        </Text>
        <ViewTabs
          label="Priority"
          value={draft.priority ?? 'routine'}
          onChange={priority => change({ priority })}
          options={REFERRAL_PRIORITY_STYLES.options.toReversed()}
        />
      </div>
      <div className="rf-pair">
        <TextInput label="In a few words" placeholder="Hernia repair" {...text('reasonShort')} />
        <DateInput
          label="Referral date"
          withAsterisk
          disabled={busy}
          value={draft.referralDate ?? ''}
          onChange={event => change({ referralDate: event.target.value })}
        />
      </div>
      <Textarea
        label="Reason for referral"
        withAsterisk
        autosize
        minRows={3}
        maxRows={10}
        {...text('reasonForReferral')}
      />
      <TextInput label="Diagnosis" {...text('diagnosis')} />
      <Textarea label="Clinical summary" autosize minRows={2} maxRows={10} {...text('clinicalSummary')} />
      <TextInput label="Notes" {...text('notes')} />
      {line && (
        <p className="rf-note">
          Goes along: {line}, measured {formatDateTime(vitals?.recordedAt)}
        </p>
      )}
      <Group gap="xs">
        <FileButton multiple disabled={busy} onChange={chosen => onFiles([...files, ...chosen])}>
          {props => (
            <Button {...props} variant="default" size="xs" leftSection={<IconPaperclip size={14} />}>
              Attach files
            </Button>
          )}
        </FileButton>
        {files.map((file, index) => (
          <Button
            key={`${file.name} ${file.lastModified} ${file.size}`}
            size="compact-xs"
            variant="light"
            disabled={busy}
            aria-label={`Remove ${file.name}`}
            onClick={() => onFiles(files.filter((_, place) => place !== index))}
          >
            {file.name} ×
          </Button>
        ))}
      </Group>
    </div>
  );
}
