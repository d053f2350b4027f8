/*
 * Records how severe the reaction to a given dose was and what was seen, or clears one entered by
 * mistake. The draft starts from what the dose already holds, so the same form serves for a first
 * entry and for a correction. The severity steers the rest: "none" hides the text and empties it
 * on saving, "severe" adds advice on reporting.
 */
import { Alert, Radio, Stack, Textarea } from '@mantine/core';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useKeptDraft } from '#ui/dialogs/keptTyping';
import { useDraft } from '#ui/dialogs/useDraft';
import { formatShortDate } from '../services/doseStatus';
import type { PlannedDose } from '../services/plannedDose';
import { registryService } from '../services/registryService';
import { doseName } from './giveRules';

interface ReactionDialogProps {
  dose: PlannedDose;
  childName: string;
  onClose: () => void;
  onDone: () => void;
}

/**
 * Value, label and hint of each choice, in the order shown. The first of the three is what is
 * sent, and the form compares it with "none" and "severe".
 */
const REACTIONS = [
  ['mild', 'Mild', 'Local swelling, low fever'],
  ['moderate', 'Moderate', 'High fever, persistent crying'],
  ['severe', 'Severe', 'Seizure, anaphylaxis, hospital care'],
  ['none', 'No reaction', 'Clear a reaction recorded by mistake'],
] as const;

/** What a dose has done to a child, or that it has done nothing after all. */
export function ReactionDialog({ dose, childName, onClose, onDone }: ReactionDialogProps) {
  // A stored "none" opens with no choice made, so the user has to pick one. Otherwise the form
  // could be saved at once without anybody having answered.
  const known = dose.reactionSeverity === 'none' ? '' : dose.reactionSeverity;
  const draft = useDraft({
    first: { severity: known, seen: dose.adverseReactions },
    check: ({ severity }) => (severity ? {} : { severity: 'How severe was it?' }),
    save: ({ severity, seen }) => {
      // Choosing "none" drops the text at this point and not in the draft, so going back to
      // another severity shows it again. With "Fever" stored and "none" chosen, null is sent to
      // clear it; with nothing stored and nothing typed, the field is left out.
      const text = severity === 'none' ? '' : seen.trim();
      return registryService.recordImmunizationReaction(dose.immunizationRecordId, {
        reactionSeverity: severity,
        // What was there and is gone has to go on the server too.
        ...((text || dose.adverseReactions) && { adverseReactions: text || null }),
      });
    },
    done: 'Reaction recorded.',
    failed: 'Could not record the reaction.',
    onDone: () => {
      onDone();
      onClose();
    },
  });
  // Kept under the dose's own id, so that what was typed for one dose does not turn up at another.
  useKeptDraft(`reaction ${dose._id}`, draft);
  const given = `given ${formatShortDate(dose.administeredAt)}`;
  return (
    <FormDialog
      title="Record a reaction"
      sub={[childName, doseName(dose), given, dose.lotNumber && `lot ${dose.lotNumber}`]
        .filter(Boolean)
        .join(' · ')}
      draft={draft}
      submit="Save reaction"
      onClose={onClose}
    >
      <Radio.Group label="How severe" withAsterisk mb="md" {...draft.field('severity')}>
        <Stack gap="xs" mt={6}>
          {REACTIONS.map(([value, label, hint]) => (
            <Radio key={value} value={value} label={label} description={hint} />
          ))}
        </Stack>
      </Radio.Group>
      {draft.values.severity !== 'none' && (
        <Textarea
          label="What was seen"
          placeholder="e.g. Swelling at the site, fever 38.4 °C the next day"
          rows={3}
          maxLength={2000}
          {...draft.field('seen')}
        />
      )}
      {draft.values.severity === 'severe' && (
        <Alert color="critical" mt="md">
          A severe reaction should also be reported to the immunisation programme. Future doses of this
          vaccine will be flagged.
        </Alert>
      )}
    </FormDialog>
  );
}
