/*
 * Parts a bag of whole blood into component units that share its volume. The draft holds a list of
 * outputs, which the form edits by their place, and the remaining volume is worked out anew at
 * each render. The draft has no check of its own: save tests the list as a whole, then each output
 * in turn, and sends all of them in one splitUnit call once none is refused.
 */
import { ActionIcon, Button, Select, Text } from '@mantine/core';
import { IconTrash } from '@tabler/icons-react';
import { asNumber, idOf } from '#core/kit/answers';
import { hospitalDay } from '#core/kit/dates';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { DateInput } from '#ui/inputs/DateInput';
import { NumberField } from '#ui/inputs/NumberField';
import { type BloodUnit, bloodBankService } from '../services/bloodBankService';
import { splitRefusal } from '../services/bloodKeeping';
import { BLOOD_COMPONENTS, fromBloodGroupCode, toBloodComponentCode } from '../vocabulary';
import {
  asServerDay,
  keepingQuestion,
  type OutputDraft,
  splitProblem,
  unitName,
  volumeOf,
} from './bloodRules';

/**
 * The same object serves as each blank output. That works because edits replace a row with a copy;
 * writing into the row would change every blank one that shares it.
 */
const EMPTY: OutputDraft = { component: '', volumeMl: '', expiryDate: '' };
/** Whole blood is what is parted. */
const PARTS = BLOOD_COMPONENTS.filter(name => name !== 'Whole Blood');

interface SplitBloodUnitModalProps {
  unit: BloodUnit;
  onSuccess: () => void;
  onClose: () => void;
}

/** Makes several components of one bag of whole blood, which is then gone. */
export function SplitBloodUnitModal({ unit, onSuccess, onClose }: SplitBloodUnitModalProps) {
  // A bag without a readable volume counts as 0 mL, so the first output with a volume already
  // pushes the remainder below zero.
  const sourceMl = asNumber(unit.volumeMl) ?? 0;
  const prompt = usePrompt();
  const draft = useDraft({
    first: { outputs: [EMPTY] as readonly OutputDraft[] },
    // The cheap test of the whole list comes first, so nobody answers questions about outputs that
    // do not fit the bag anyway. Any throw on the way ends the save before splitUnit, so the bag
    // is parted completely or not at all by this form.
    async save({ outputs }) {
      const problem = splitProblem(outputs, sourceMl, hospitalDay());
      if (problem) throw new Error(problem);
      for (const output of outputs) {
        // splitRefusal gets the component as a server code, while keepingQuestion below gets the
        // output with the word from the select list. Mixing up the two forms would compare names
        // that do not match.
        const part = { ...output, component: toBloodComponentCode(output.component) };
        const refusal = splitRefusal(unit, part, hospitalDay());
        if (refusal) throw new Error(`${output.component} ${refusal}.`);
        // Questions come one after another in the order of the outputs, and the message of a
        // refusal names the component, because several dates stand in the form.
        const question = keepingQuestion(output, unit.collectionDate);
        if (question && !(await prompt.confirm(question)))
          throw new Error(`Correct the expiry date of ${output.component.toLowerCase()}.`);
      }
      // An output may lack an expiry date. The key is then left out of the request instead of
      // being sent empty.
      return bloodBankService.splitUnit(
        idOf(unit),
        outputs.map(({ component, volumeMl, expiryDate }) => ({
          component: String(toBloodComponentCode(component)),
          volumeMl: Number(volumeMl),
          ...(expiryDate && { expiryDate: asServerDay(expiryDate) }),
        })),
      );
    },
    done: 'Unit split into component units.',
    failed: 'Failed to split unit.',
    onDone: onSuccess,
  });
  const { outputs } = draft.values;
  // Copies the list and replaces just the output at this place, leaving the others as the same
  // objects.
  const change = (place: number, changes: Partial<OutputDraft>) =>
    draft.change({
      outputs: outputs.map((output, index) => (index === place ? { ...output, ...changes } : output)),
    });
  // Outputs of 200 and 280 mL from a bag of 450 mL give 450 - 480 = -30, which is shown in red.
  // Typing is not stopped at that point; splitProblem refuses the list on saving.
  const remaining = sourceMl - volumeOf(outputs);
  // The remove button appears from two outputs on, so the form keeps at least one. Outputs are
  // numbered by place, so removing the first makes the second "Output 1".
  return (
    <FormDialog title="Split Blood Unit" size={640} draft={draft} submit="Split Unit" onClose={onClose}>
      <Text size="sm" mb="md">
        Source: <b>{unitName(unit)}</b> — {fromBloodGroupCode(unit.bloodGroup)} whole blood, {sourceMl} mL.
        Remaining after outputs:{' '}
        <Text span fw={600} c={remaining < 0 ? 'red.7' : undefined}>
          {remaining} mL
        </Text>
      </Text>
      {outputs.map((output, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: outputs have no name but their place
        <fieldset key={index} className="bb-output">
          <legend>Output {index + 1}</legend>
          <Select
            label="Component"
            withAsterisk
            data={PARTS}
            value={output.component || null}
            onChange={component => change(index, { component: component ?? '' })}
          />
          <NumberField
            label="Volume (mL)"
            withAsterisk
            min={1}
            placeholder="e.g. 200"
            value={output.volumeMl}
            onChange={volume => change(index, { volumeMl: asNumber(volume) ?? '' })}
          />
          <DateInput
            label="Expiry Date"
            max=""
            value={output.expiryDate}
            onChange={event => change(index, { expiryDate: event.target.value })}
          />
          {outputs.length > 1 && (
            <ActionIcon
              aria-label={`Remove output ${index + 1}`}
              title="Remove"
              variant="default"
              size="lg"
              onClick={() => draft.change({ outputs: outputs.filter((_, place) => place !== index) })}
            >
              <IconTrash size={16} />
            </ActionIcon>
          )}
        </fieldset>
      ))}
      <Button variant="subtle" onClick={() => draft.change({ outputs: [...outputs, EMPTY] })}>
        + Add Component
      </Button>
    </FormDialog>
  );
}
