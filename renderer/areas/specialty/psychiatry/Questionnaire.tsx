/*
 * Asks the questions of one instrument and saves the answers with the date they were given. The
 * draft holds one answer per question, in the order of the items, and the total, the count, the
 * alert and the save button all follow from that list on each render. After a save the parent gets
 * the answer and whether it speaks of self-harm, and then the form closes.
 */
import { Alert, Button, Group } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { useId } from 'react';
import { today } from '#core/kit/dates';
import { ActionError } from '#ui/data/ActionError';
import { LEAVES_FORM } from '#ui/dialogs/innerForm';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { PageCard } from '#ui/page/PageCard';
import type { Instrument } from './psychRecords';
import {
  type Answers,
  answered,
  isSelfHarmItem,
  SELF_HARM_ALERT,
  speaksOfSelfHarm,
  totalOf,
} from './psychRules';

interface QuestionnaireProps {
  of: Instrument;
  /** What 0 to 3 mean. */
  labels: readonly string[];
  save: (body: object) => Promise<unknown>;
  /**
   * Gets the raw answer and the form's own judgement on self-harm, so the parent can warn even
   * when the answer carries no alert.
   */
  onSaved: (answer: unknown, isSelfHarm: boolean) => void;
  onClose: () => void;
}

/** The questions of a score, one row each. It can only be saved whole. */
export function Questionnaire({ of: instrument, labels, save, onSaved, onClose }: QuestionnaireProps) {
  const { code, items, max } = instrument;
  // Unanswered questions start as undefined and not as 0, because 0 is a real answer and would
  // count towards a complete form.
  const draft = useDraft<{ administeredOn: string; answers: Answers }, unknown>({
    first: { administeredOn: today(), answers: items.map(() => undefined) },
    // Only the date is checked here. That nothing is left out is kept by the save button, which
    // stays disabled until the count matches the number of questions.
    check: ({ administeredOn }) => ({ ...(!administeredOn && { administeredOn: 'When was it asked?' }) }),
    save: ({ administeredOn, answers }) => save({ instrument: code, answers, administeredOn }),
    done: false,
    onDone: answer => {
      // The draft can be named inside its own options because this runs after a save, when
      // useDraft has long returned. The parent is told before the form closes.
      onSaved(answer, speaksOfSelfHarm(code, draft.values.answers));
      onClose();
    },
  });
  const { answers } = draft.values;
  const count = answered(answers);
  const isWhole = count === items.length;
  // Builds a new list with one place replaced: setting question index 1 to 2 turns [0, undefined,
  // 3] into [0, 2, 3]. The positions must not shift, as they tie answers to questions.
  const answer = (item: number, value: number) =>
    draft.change({ answers: answers.map((old, at) => (at === item ? value : old)) });
  // The question's text is the key of its row, so the items of one instrument have to differ. The
  // alert appears as soon as a critical answer is chosen, before anything is saved.
  return (
    <form onSubmit={draft.submit} aria-label={instrument.label} noValidate>
      <PageCard
        title={instrument.label}
        flush
        tools={
          <Group gap="xs">
            Date <DateInput aria-label="Date" w={150} {...draft.field('administeredOn')} />
          </Group>
        }
      >
        <div className="ps-questions">
          <ActionError of={draft} />
          <p>Over the last 2 weeks, how often has the patient been bothered by…</p>
          {items.map((item, at) => (
            <Item
              key={item}
              number={at + 1}
              text={item}
              labels={labels}
              isCritical={isSelfHarmItem(code, at)}
              value={answers[at]}
              onChange={value => answer(at, value)}
            />
          ))}
          <p className="ps-legend">
            0 = not at all · 1 = several days · 2 = more than half the days · 3 = nearly every day
          </p>
          {speaksOfSelfHarm(code, answers) && (
            <Alert color="red" role="alert" icon={<IconAlertTriangle size={18} />}>
              {SELF_HARM_ALERT}
            </Alert>
          )}
          <div className="ps-foot">
            <b aria-live="polite">
              Total{isWhole ? '' : ' so far'} {totalOf(answers)} / {max}
            </b>
            <Button
              {...LEAVES_FORM}
              variant="default"
              disabled={draft.busy}
              onClick={() => draft.leave(onClose)}
            >
              Cancel
            </Button>
            <Button type="submit" loading={draft.busy} disabled={!isWhole}>
              Save ({count}/{items.length} answered)
            </Button>
          </div>
        </div>
      </PageCard>
    </form>
  );
}

interface ItemProps {
  number: number;
  text: string;
  labels: readonly string[];
  isCritical: boolean;
  /**
   * Undefined until somebody answers, so that no button is checked; 0 checks the first.
   */
  value?: number;
  onChange: (value: number) => void;
}

function Item({ number, text, labels, isCritical, value, onChange }: ItemProps) {
  // Groups the four radio buttons of this question. With a shared name, a choice in one row would
  // clear another row.
  const id = useId();
  // The spoken label joins number and meaning, and leaves out the meaning if there is none. It
  // tests for undefined because a plain truth test would drop the number 0.
  return (
    <fieldset className="ps-item" data-critical={isCritical || undefined}>
      <legend>
        {number}. {text}
      </legend>
      {[0, 1, 2, 3].map(each => (
        <label key={each} title={labels[each]}>
          <input
            type="radio"
            name={id}
            aria-label={[each, labels[each]].filter(part => part !== undefined).join(', ')}
            checked={value === each}
            onChange={() => onChange(each)}
          />
          {each}
        </label>
      ))}
    </fieldset>
  );
}
