/*
 * Lets a ward's paper statement be typed in and sent for a given day. The row supplies the ward
 * and the provisional count shown for comparison, and the form starts from its own blanks, not
 * from that count. The draft checks the values, saves them, reloads the lists it was given and
 * then closes the dialog.
 */
import { Alert, Select, TextInput } from '@mantine/core';
import { formatOpsDateLong, formatOpsDateShort } from '#core/display/facilityTime';
import { choiceOf } from '#ui/dialogs/choiceOf';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { NumberField } from '#ui/inputs/NumberField';
import { FactList } from '#ui/page/FactList';
import type { StatementRow } from '../services/cateringRecords';
import { cateringService } from '../services/cateringService';
import { useKitchen } from '../shared/kitchen';

interface PaperStatementModalProps {
  row: StatementRow;
  /**
   * The day chosen on the page, which may be an earlier one.
   */
  date: string;
  reload: readonly { reload: () => Promise<void> }[];
  onClose: () => void;
}

/**
 * The empty string is a field not filled in, which must stay distinct from a count of 0.
 */
type Count = number | '';
/**
 * The order here is the order of the fields. The names also serve as keys of the form, the labels
 * and the saved counts.
 */
const COUNTS = ['normal', 'soft', 'special', 'fasting'] as const;
const LABELS = { normal: 'Normal', soft: 'Light or soft', special: 'Special', fasting: 'Fasting' };

interface PaperForm extends Record<(typeof COUNTS)[number], Count> {
  specialDiet: string;
  signedByName: string;
}

/** An empty count would be sent as nobody, and a ward would get no trays. */
function checkPaper(form: PaperForm) {
  // Compares with the empty string exactly, so 0 passes. With normal empty and soft 0, only normal
  // gets a message.
  const missing = COUNTS.filter(name => form[name] === '').map(name => [name, 'How many? Write 0 for none.']);
  return {
    ...Object.fromEntries(missing),
    ...(!form.signedByName.trim() && { signedByName: 'Write the name signed on the paper.' }),
  };
}

/** Enters the counts of a ward that has signed on paper. */
export function PaperStatementModal({ row, date, reload, onClose }: PaperStatementModalProps) {
  const { settings } = useKitchen();
  const { wardId, wardName, usingDate, totals } = row;
  // Fasting starts at 0 and may be left alone; the other three counts have to be typed.
  const empty: PaperForm = {
    normal: '',
    soft: '',
    special: '',
    fasting: 0,
    signedByName: '',
    specialDiet: settings.specialDiets[0] ?? '',
  };
  const draft = useDraft({
    first: empty,
    check: checkPaper,
    // The four counts travel together as the rest of the form. A diet is preselected even when
    // nobody needs one, so it is sent only if special is above 0.
    save: ({ specialDiet, signedByName, ...counts }) =>
      cateringService.paperStatement({
        wardId,
        date,
        ...counts,
        signedByName: signedByName.trim(),
        ...(Number(counts.special) > 0 && { specialDiet }),
      }),
    done: 'Paper statement recorded. The ward is asked to check it in Ward Meals.',
    reload,
    onDone: onClose,
  });
  return (
    <FormDialog title="Record paper statement" draft={draft} submit="Save statement" onClose={onClose}>
      <FactList
        facts={[
          ['Ward', wardName],
          ['Date', formatOpsDateLong(date)],
          [
            'Now using',
            usingDate
              ? `${formatOpsDateShort(usingDate)} signed count of ${totals.patients ?? totals.meals}, provisional`
              : 'No count',
          ],
        ]}
      />
      <div className="ml-counts">
        {COUNTS.map(name => (
          <NumberField key={name} label={LABELS[name]} min={0} decimals={0} {...draft.field(name)} />
        ))}
      </div>
      <div className="ml-fields">
        {Number(draft.values.special) > 0 && (
          <Select label="Special diet" data={settings.specialDiets} {...choiceOf(draft, 'specialDiet')} />
        )}
        <TextInput label="Signed on paper by" withAsterisk {...draft.field('signedByName')} />
        <Alert color="info">
          Replaces the provisional count. Marked as a paper statement entered by you, and the ward is asked to
          check it in Ward Meals.
        </Alert>
      </div>
    </FormDialog>
  );
}
