/*
 * Records why a planned dose is put off and until which day. The draft starts with a suggested
 * day, combines the chosen chip and the free text into one reason, and sends both reason and day
 * to the register. The chips are not bound to the draft like the other fields, so their value,
 * change and error are wired by hand.
 */
import { Text, TextInput } from '@mantine/core';
import { dateOnly, today } from '#core/kit/dates';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { ChoiceChips } from '#ui/inputs/ChoiceChips';
import { DateInput } from '#ui/inputs/DateInput';
import { dayToSend, formatShortDate } from '../services/doseStatus';
import type { PlannedDose } from '../services/plannedDose';
import { registryService } from '../services/registryService';
import { doseName } from './giveRules';
import { DEFER_REASONS, deferredDay, OTHER, reasonOf, reasonOptions } from './planForms';

interface DeferDoseDialogProps {
  dose: PlannedDose;
  childName: string;
  onClose: () => void;
  onDone: () => void;
}

/** Puts a dose off to a later day. */
export function DeferDoseDialog({ dose, childName, onClose, onDone }: DeferDoseDialogProps) {
  const draft = useDraft({
    first: { chip: '', other: '', until: deferredDay(dose, today()) },
    // A missing reason is reported at the control that can mend it. With no chip chosen the key is
    // 'chip'; with a chip chosen but no reason from it, the key is 'other', the text field.
    check: ({ chip, other, until }) => ({
      ...(!reasonOf(chip, other) && { [chip ? 'other' : 'chip']: 'Why is it put off?' }),
      ...(!until && { until: 'Until when?' }),
    }),
    save: ({ chip, other, until }) =>
      registryService.deferScheduledVaccine(dose._id, {
        reason: reasonOf(chip, other),
        deferredUntil: dayToSend(until),
      }),
    done: 'Dose deferred.',
    failed: 'Could not defer this dose.',
    // The parent hears of the change first and closes the dialog second.
    onDone: () => {
      onDone();
      onClose();
    },
  });
  // Choosing another chip also clears the free text, so words typed for one reason are never sent
  // with the next.
  const { chip, until } = draft.values;
  // Last day of the dose's window. It is compared with the chosen day as text, which works because
  // year-first days sort by date: with a last day of 2026-03-10, 2026-03-11 brings up the notice
  // and 2026-03-10 does not. The notice informs only; the check above does not look at the window.
  const last = dateOnly(dose.windowEndsAt);
  const problem = draft.field('chip').error;
  return (
    <FormDialog
      title={`Defer ${doseName(dose)}`}
      sub={`${childName} · Due ${formatShortDate(dose.dueDate)}. The planned date is kept on record.`}
      draft={draft}
      submit="Defer dose"
      onClose={onClose}
    >
      <Text size="sm" fw={500} mb={6}>
        Why
      </Text>
      <ChoiceChips
        label="Why"
        options={reasonOptions(DEFER_REASONS)}
        value={chip}
        onChange={next => draft.change({ chip: next, other: '' })}
        className="vx-reasons"
      />
      {problem && (
        <Text size="xs" c="red.8" mt={4} role="alert" data-problem tabIndex={-1}>
          {problem}
        </Text>
      )}
      {chip === OTHER && (
        <TextInput
          aria-label="Reason"
          placeholder="Reason"
          maxLength={500}
          mt="xs"
          data-autofocus
          {...draft.field('other')}
        />
      )}
      <DateInput label="Give on" withAsterisk min={today()} max="" {...draft.field('until')} />
      {last && until > last && (
        <Text size="sm" c="orange.9" mt={6} role="status">
          After {formatShortDate(last)} this dose can no longer be given.
        </Text>
      )}
    </FormDialog>
  );
}
