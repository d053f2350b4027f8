import { Alert, Select, SimpleGrid, Text, Textarea, TextInput, Title } from '@mantine/core';
import { LoadFailed } from '#ui/data/Loaded';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { useUnclear } from '#ui/data/useUnclear';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { NumberField } from '#ui/inputs/NumberField';
import { splitDrugStrength } from '../services/medicineNames';
import { inWords, pharmacyErrorCode, pharmacyErrorMessage } from '../services/pharmacyErrors';
import { pharmacyService } from '../services/pharmacyService';
import { useOpenRecalls } from '../stock/useOpenRecalls';
import { stockResultOf } from '../ward-supply/stockResults';
import {
  type BatchForm,
  type BatchIngredient,
  batchBodyOf,
  batchIngredientsOf,
  type CompoundingFormula,
  checkBatch,
  type Lot,
  lotsOf,
} from './compoundingRules';

const FIRST: BatchForm = { formulaId: '', ingredients: [], actualYield: '', wastage: '', notes: '' };

const lotChosen = (lots: readonly Lot[], lotNumber: string | null) => ({
  lotNumber: lotNumber ?? '',
  expiryDate: lots.find(lot => lot.lotNumber === lotNumber)?.expiryDate ?? '',
});

interface NewCompoundingBatchModalProps {
  formulas: LoadedState<CompoundingFormula[]>;
  reload: { reload: () => Promise<void> };
  onClose: () => void;
}

export function NewCompoundingBatchModal({ formulas, reload, onClose }: NewCompoundingBatchModalProps) {
  const unclear = useUnclear();
  const recalls = useOpenRecalls();
  const draft = useDraft({
    first: FIRST,
    check: (form: BatchForm) => checkBatch(form),
    save: form =>
      pharmacyService
        .createCompoundingBatch(batchBodyOf(form))
        .catch(
          inWords(error =>
            pharmacyErrorCode(error) === 'INSUFFICIENT_INGREDIENT'
              ? 'Not enough stock of one or more ingredients to prepare this batch.'
              : pharmacyErrorMessage(error),
          ),
        ),
    reload,
    done: 'Batch created: somebody else has to check it now',
    onFailed: unclear.onFailed,
    onDone: onClose,
  });
  const { field, values, change } = draft;
  const offered = formulas.data?.filter(({ superseded }) => !superseded) ?? [];
  const formula = offered.find(({ id }) => id === values.formulaId);
  const stock = useLoaded({
    choice: [values.formulaId],
    when: formula !== undefined,
    load: async signal => {
      const names = (formula?.ingredients ?? []).filter(each => each.medicineId);
      const found = names.map(async ({ medicineName }) => {
        const search = splitDrugStrength(medicineName).name;
        return (await pharmacyService.getStockInventory({ search, limit: 100 }, signal)).rows;
      });
      return (await Promise.all(found)).flat().map(stockResultOf);
    },
    changes: ['stock-inventory'],
  });
  const lots = lotsOf(stock.data ?? [], recalls.keys);
  const set = (at: number, changes: Partial<BatchIngredient>) =>
    change({
      ingredients: values.ingredients.map((each, place) => (place === at ? { ...each, ...changes } : each)),
    });
  return (
    <FormDialog
      title="New Compounding Batch"
      size={760}
      draft={draft}
      submit="Create Batch"
      onClose={onClose}
    >
      {Boolean(formulas.error) && !formulas.data && (
        <LoadFailed
          error={formulas.error}
          what="The formulas could not be loaded."
          onRetry={formulas.reload}
        />
      )}
      <Select
        label="Formula"
        withAsterisk
        placeholder="Select a formula..."
        searchable
        mb="md"
        data={offered.map(({ id, name }) => ({ value: id, label: name }))}
        {...field('formulaId')}
        value={values.formulaId || null}
        onChange={id => {
          const chosen = offered.find(each => each.id === id);
          change({ formulaId: id ?? '', ingredients: batchIngredientsOf(chosen) });
        }}
      />
      {formula && (
        <>
          {formula.instructions && (
            <Text size="sm" c="gray.7" mb="md" style={{ whiteSpace: 'pre-line' }}>
              {formula.instructions}
            </Text>
          )}
          <Title order={4} mb="xs">
            Ingredients — Lot & Expiry
          </Title>
          {recalls.areUnknown && (
            <Alert color="warning" p="xs" mb="xs">
              Recalls could not be loaded: compare the lots with the recall notices before you use them.
            </Alert>
          )}
          {field('ingredients').error && (
            <Text data-problem role="alert" size="sm" c="red.7" mb="xs">
              {field('ingredients').error}
            </Text>
          )}
          {values.ingredients.map((each, at) => {
            const { quantity, unit } = formula.ingredients[at] ?? { quantity: '', unit: '' };
            return (
              // biome-ignore lint/suspicious/noArrayIndexKey: the rows are those of the formula, in its order
              <div key={at} className="cmp-lot">
                <span>
                  {each.medicineName}{' '}
                  <small>
                    ({quantity} {unit})
                  </small>
                </span>
                {lots[each.medicineId] ? (
                  <Select
                    aria-label={`Lot of ${each.medicineName}`}
                    placeholder={lots[each.medicineId]!.length > 0 ? 'Lot #' : 'None usable'}
                    data={[...new Set(lots[each.medicineId]!.map(lot => lot.lotNumber))]}
                    value={each.lotNumber || null}
                    onChange={lotNumber => set(at, lotChosen(lots[each.medicineId]!, lotNumber))}
                  />
                ) : (
                  <TextInput
                    aria-label={`Lot of ${each.medicineName}`}
                    placeholder="Lot #"
                    value={each.lotNumber}
                    onChange={event => set(at, { lotNumber: event.currentTarget.value })}
                  />
                )}
                <DateInput
                  aria-label={`Expiry of ${each.medicineName}`}
                  max=""
                  value={each.expiryDate}
                  onChange={event => set(at, { expiryDate: event.target.value })}
                />
                <NumberField
                  aria-label={`Quantity used of ${each.medicineName}`}
                  placeholder="Qty used"
                  min={0}
                  value={each.quantityUsed}
                  onChange={quantityUsed => set(at, { quantityUsed })}
                />
              </div>
            );
          })}
        </>
      )}
      <SimpleGrid cols={2} my="md">
        <NumberField label="Actual Yield" min={0} {...field('actualYield')} />
        <NumberField label="Wastage" min={0} {...field('wastage')} />
      </SimpleGrid>
      <Textarea label="Notes" autosize minRows={2} mb="md" {...field('notes')} />
      {unclear.hint}
    </FormDialog>
  );
}
