/*
 * Keeps one draft of name, time, outcome and note, opened as a small form over the ward's board
 * row. The draft's check names what is missing per field, and its save sends the values with the
 * day, meal and ward to the catering service. The same draft feeds the inputs, the choice and the
 * dialog, so a value lives in one place only.
 */
import { Text, TextInput } from '@mantine/core';
import { facilityNow, formatOpsTime } from '#core/display/facilityTime';
import { SegmentChoice } from '#ui/clinical/SegmentChoice';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { TimeInput } from '#ui/inputs/TimeInput';
import { FactList } from '#ui/page/FactList';
import type { WardRow } from '../services/cateringRecords';
import { cateringService } from '../services/cateringService';
import { useKitchen } from '../shared/kitchen';
import { mealWord } from '../vocabulary';

interface PaperReceiptModalProps {
  ward: Pick<WardRow, 'wardId' | 'wardName' | 'delivery'>;
  date: string;
  meal: string;
  reload: { reload: () => Promise<void> };
  onClose: () => void;
}

/**
 * The value 'issue' is compared in the check and in the form below: it brings up the note field
 * and makes the note compulsory.
 */
const OUTCOMES = [
  { value: 'correct', label: 'All correct' },
  { value: 'issue', label: 'Something was wrong' },
];

/** Enters a receipt that a ward has signed on the printed sheet. */
export function PaperReceiptModal({ ward, date, meal, reload, onClose }: PaperReceiptModalProps) {
  const { tz } = useKitchen();
  const { wardId, wardName, delivery } = ward;
  // Compared as text, which holds only while both times are written with two-digit hours. With
  // 12:30 on the facility's clock, 12:45 is refused and 12:30 passes; for a day other than the
  // facility's today no time counts as still to come.
  const isToCome = (time: string) => {
    const now = facilityNow(tz);
    return date === now.day && time > now.time;
  };
  // The outcome starts as null, so somebody has to choose it: nothing is received as correct by
  // default.
  const draft = useDraft({
    first: { receivedByName: '', time: facilityNow(tz).time, outcome: null as string | null, note: '' },
    check: ({ receivedByName, time, outcome, note }) => ({
      ...(!receivedByName.trim() && { receivedByName: 'Write the name on the signed sheet.' }),
      ...(!time && { time: 'Write the time on the sheet.' }),
      ...(isToCome(time) && { time: 'This time is still to come.' }),
      ...(!outcome && { outcome: 'Was everything right?' }),
      ...(outcome === 'issue' && !note.trim() && { note: 'Say what was wrong.' }),
    }),
    // The check trims only to test for blanks, so name and note are trimmed again here before they
    // are sent.
    save: ({ receivedByName, time, outcome, note }) =>
      cateringService.paperReceipt({
        date,
        meal,
        wardId,
        time,
        outcome,
        receivedByName: receivedByName.trim(),
        note: note.trim(),
      }),
    done: 'Receipt saved.',
    reload,
    onDone: onClose,
  });
  // An empty name stays an empty text, so the fact then ends with the time and has no loose "by".
  const by = delivery.dispatchedByName && ` by ${delivery.dispatchedByName}`;
  return (
    <FormDialog title="Record paper receipt" size={460} draft={draft} submit="Save receipt" onClose={onClose}>
      <FactList
        facts={[
          ['Ward', `${wardName}, ${mealWord(meal)}`],
          ['Dispatched', `${formatOpsTime(delivery.dispatchedAt, tz)}${by}`],
        ]}
      />
      <TextInput label="Received by" mt="sm" withAsterisk {...draft.field('receivedByName')} />
      <div className="ml-fields">
        <TimeInput label="Time on the sheet" {...draft.field('time')} />
        <SegmentChoice
          label="Meals received"
          required
          options={OUTCOMES}
          value={draft.values.outcome}
          onChange={outcome => draft.change({ outcome })}
          error={draft.field('outcome').error as string | undefined}
        />
        {draft.values.outcome === 'issue' && (
          <TextInput label="What was wrong" withAsterisk {...draft.field('note')} />
        )}
        <Text size="sm" c="gray.7">
          Shown as received on paper, recorded by you.
        </Text>
      </div>
    </FormDialog>
  );
}
