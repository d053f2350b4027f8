import { SimpleGrid, Text } from '@mantine/core';
import type { ReactNode } from 'react';
import { asText } from '#core/kit/answers';
import { useUnclear } from '#ui/data/useUnclear';
import { FormDialog } from '#ui/dialogs/FormDialog';
import type { Meanwhile } from '#ui/dialogs/meanwhileRules';
import { type Problems, useDraft } from '#ui/dialogs/useDraft';
import { inPharmacyWords } from '../services/pharmacyErrors';
import type { SuppliedWard } from '../services/wardSupplyCalls';
import { WardPicker } from './WardPicker';
import { type WardLineLayout, WardStockLineEditor } from './WardStockLineEditor';
import { blankLine, filledLines, unfinishedWardLine, type WardStockFormLine } from './wardSupplyRules';

export interface WardFormProps {
  wards: readonly SuppliedWard[] | undefined;
  /** The list behind it: a refusal often tells that it is old. */
  reload?: { reload: () => Promise<void> };
  onClose: () => void;
}

export interface WardStockForm {
  wardId: string;
  lines: WardStockFormLine[];
  requisitionId: string;
}

interface LinesFormProps extends WardFormProps {
  title: string;
  submit: string;
  done: string;
  note?: ReactNode;
  layout: WardLineLayout;
  /** Said when no line says anything. */
  none: string;
  first: WardStockForm;
  send: (form: WardStockForm) => Promise<unknown>;
  /** For a list that others may have changed since it was opened. */
  meanwhile?: Meanwhile<WardStockForm>;
  /** What else is asked; it may change the form. */
  children?: (form: WardStockForm, change: (changes: Partial<WardStockForm>) => void) => ReactNode;
}

const freed = ({ lines }: WardStockForm): Partial<WardStockForm> => ({
  requisitionId: '',
  lines: lines.map(line => ({ ...line, requisitionItemId: undefined })),
});

/** The form that most of what the pharmacy writes for a ward has in common. */
export function WardLinesForm(props: LinesFormProps) {
  const { wards, title, submit, done, note, layout, none, first, send, children } = props;
  const { meanwhile, reload, onClose } = props;
  // A par level may be missing, which is nought; any other quantity must be given.
  const kept = ({ lines }: WardStockForm) =>
    layout === 'list' ? lines.filter(line => line.of) : filledLines(lines);
  const unclear = useUnclear();
  const draft = useDraft({
    first,
    check: (form): Problems<WardStockForm> => {
      const problem =
        kept(form).length === 0 ? none : unfinishedWardLine(form.lines, ['list', 'issue'].includes(layout));
      return {
        ...(!form.wardId && { wardId: 'Select a ward first.' }),
        ...(problem && { lines: problem }),
      };
    },
    save: (form: WardStockForm) => send({ ...form, lines: kept(form) }).catch(inPharmacyWords()),
    meanwhile,
    reload,
    done,
    onFailed: unclear.onFailed,
    onDone: onClose,
  });
  const { values, field, change } = draft;
  return (
    <FormDialog title={title} size={920} draft={draft} submit={submit} onClose={onClose}>
      {note && (
        <Text size="sm" c="gray.7" mb="sm">
          {note}
        </Text>
      )}
      <SimpleGrid cols={{ base: 1, xs: 2 }} mb="md">
        <WardPicker
          wards={wards}
          {...field('wardId')}
          // A requisition that was chosen here is the former ward's.
          onChange={wardId => change({ wardId: asText(wardId), ...(!first.requisitionId && freed(values)) })}
        />
        {children?.(values, change)}
      </SimpleGrid>
      <WardStockLineEditor
        layout={layout}
        lines={values.lines}
        error={field('lines').error}
        onChange={lines => change({ lines })}
      />
      {unclear.hint}
    </FormDialog>
  );
}

export const emptyWardForm = (): WardStockForm => ({ wardId: '', lines: [blankLine()], requisitionId: '' });

/** What a form's line says of its medicine. */
export const medicineOf = ({ of }: WardStockFormLine) => ({
  drugCode: of?.drugCode ?? '',
  medicineName: of?.medicineName ?? '',
});
