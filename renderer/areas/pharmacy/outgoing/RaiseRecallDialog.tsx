import { TagsInput, Text, Textarea } from '@mantine/core';
import { inOtherWords } from '#core/http/ApiError';
import { asText } from '#core/kit/answers';
import { isSameText } from '#core/kit/words';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { batchKey } from '../services/batchNumbers';
import { pharmacyErrorMessage } from '../services/pharmacyErrors';
import { pharmacyService } from '../services/pharmacyService';
import { stockProcurementApi } from '../services/stockProcurementApi';
import { StockMedicineSearch } from '../ward-supply/StockMedicineSearch';
import { type StockResult, stockResultOf } from '../ward-supply/stockResults';

interface RecallForm {
  drug: StockResult | null;
  batchNumbers: string[];
  reason: string;
}
const EMPTY: RecallForm = { drug: null, batchNumbers: [], reason: '' };
const INCOMPLETE = 'Choose a drug, at least one batch, and give a reason.';

interface RaiseRecallDialogProps {
  reload: { reload: () => Promise<void> };
  onClose: () => void;
}

/** What the shelf says against it: a batch that lies there under another medicine alone. */
async function otherMedicineOf(batchNumber: string, drug: StockResult): Promise<string> {
  const found = await Promise.all(
    [...new Set([batchNumber, batchKey(batchNumber)])].map(search =>
      // What can't be read must not hold up a recall.
      pharmacyService.getAllStock({ search, limit: 100 }).catch(() => ({ rows: [] })),
    ),
  );
  const there = found
    .flatMap(({ rows }) => rows)
    .filter(row => batchKey(row.batchNumber) === batchKey(batchNumber))
    .map(stockResultOf);
  const isKnown = there.some(({ drugCode }) => isSameText(drugCode, drug.drugCode));
  return !isKnown && there[0] ? `${batchNumber} is ${there[0].medicineName} here.` : '';
}

/** Takes batches out of use, here and everywhere else. */
export function RaiseRecallDialog({ reload, onClose }: RaiseRecallDialogProps) {
  const prompt = usePrompt();
  const draft = useDraft({
    first: EMPTY,
    check: ({ drug, batchNumbers, reason }) => ({
      ...(!drug?.drugCode && { drug: 'Choose a drug.' }),
      ...(batchNumbers.length === 0 && { batchNumbers: 'Choose at least one batch.' }),
      ...(!reason.trim() && { reason: 'Give a reason.' }),
    }),
    wrong: INCOMPLETE,
    save: async ({ drug, batchNumbers, reason }) => {
      const { drugCode, medicineName } = drug!;
      const others = await Promise.all(batchNumbers.map(batch => otherMedicineOf(batch, drug!)));
      const isMeant =
        others.every(other => !other) ||
        (await prompt.confirm({
          title: 'Is this the right medicine?',
          message: `${others.filter(Boolean).join(' ')} Recall ${medicineName} anyway?`,
          confirmLabel: `Recall ${medicineName}`,
          cancelLabel: 'Correct it',
          danger: true,
        }));
      if (!isMeant) throw new Error('Nothing was recalled yet. Correct the medicine or the batches.');
      await stockProcurementApi
        .raiseRecall({ drugCode, medicineName, batchNumbers, reason: reason.trim() })
        .catch((error: unknown) => {
          throw inOtherWords(error, pharmacyErrorMessage(error, 'Could not raise the recall.'));
        });
      const count = batchNumbers.length;
      return `Recall raised. ${count} batch${count === 1 ? '' : 'es'} quarantined across all facilities and removed from dispensing.`;
    },
    reload,
    done: text => text,
    onDone: onClose,
  });
  const { values, field, change } = draft;
  const code = values.drug?.drugCode ?? '';
  const batches = useLoaded({
    choice: [code],
    when: code !== '',
    load: async signal => {
      const { rows } = await pharmacyService.getAllStock({ search: code, limit: 100 }, signal);
      const own = rows.filter(row => asText(row.drugCode) === code);
      return [...new Set(own.map(row => asText(row.batchNumber)).filter(Boolean))];
    },
  });
  return (
    <FormDialog title="Raise recall" draft={draft} submit="Raise recall" danger onClose={onClose}>
      <StockMedicineSearch
        label="Drug"
        required
        mb="sm"
        value={values.drug}
        error={field('drug').error}
        onChange={drug =>
          // Batches belong to their medicine.
          change({ drug, batchNumbers: drug?.batchNumber ? [drug.batchNumber] : [] })
        }
      />
      <TagsInput
        label="Batches"
        withAsterisk
        mb="sm"
        disabled={!values.drug}
        description={
          batches.error
            ? 'The batches in stock could not be loaded: type the numbers from the notice.'
            : 'Choose from the stock, or type a number and press Enter: patients may have a batch that is gone here.'
        }
        data={batches.data ?? []}
        {...field('batchNumbers')}
      />
      <Textarea label="Reason" withAsterisk autosize minRows={2} mb="sm" {...field('reason')} />
      <Text size="sm" c="gray.7" mb="md">
        From now on no pharmacy can dispense these batches.
      </Text>
    </FormDialog>
  );
}
