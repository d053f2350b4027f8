import { ActionIcon, Button, SimpleGrid, Text, Textarea, TextInput, Title } from '@mantine/core';
import { IconX } from '@tabler/icons-react';
import { asText, type Fields, firstOf, idOf } from '#core/kit/answers';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { NumberField } from '#ui/inputs/NumberField';
import { SuggestInput } from '#ui/inputs/SuggestInput';
import { inWords, pharmacyErrorMessage } from '../services/pharmacyErrors';
import { pharmacyService } from '../services/pharmacyService';
import {
  type CompoundingFormula,
  checkFormula,
  type FormulaForm,
  type FormulaIngredient,
  formulaBodyOf,
  formulaFormOf,
  formulaOf,
  ingredientsText,
  NO_INGREDIENT,
} from './compoundingRules';

const stocked = (medicine: Fields) =>
  [asText(firstOf(medicine.name, medicine.medicineName)), asText(medicine.strength)]
    .filter(Boolean)
    .join(' ');

interface CompoundingFormulaEditorProps {
  formula?: CompoundingFormula;
  reload: { reload: () => Promise<void> };
  onClose: () => void;
}

export function CompoundingFormulaEditor({ formula, reload, onClose }: CompoundingFormulaEditorProps) {
  const draft = useDraft({
    first: formulaFormOf(formula),
    check: checkFormula,
    save: (form: FormulaForm, before?: FormulaForm) => {
      const body = formulaBodyOf(form, before);
      const sending: Promise<unknown> = formula
        ? pharmacyService.updateCompoundingFormula(formula.id, body)
        : pharmacyService.createCompoundingFormula(body);
      return sending.catch(inWords(pharmacyErrorMessage));
    },
    meanwhile: formula && {
      read: async () => {
        const now = (await pharmacyService.getCompoundingFormulas()).map(formulaOf);
        const same = now.find(({ id }) => id === formula.id);
        return same && formulaFormOf(same);
      },
      parts: [
        { label: 'Yield', fields: ['yieldQuantity', 'yieldUnit'] },
        { label: 'Ingredients', fields: ['ingredients'], text: ingredientsText },
      ],
    },
    reload,
    done: formula ? 'Formula saved' : 'Formula created',
    onDone: onClose,
  });
  const { field, values, change } = draft;
  const { ingredients } = values;
  const set = (at: number, changes: Partial<FormulaIngredient>) =>
    change({
      ingredients: ingredients.map((each, place) => (place === at ? { ...each, ...changes } : each)),
    });
  return (
    <FormDialog
      title={formula ? 'Edit Formula' : 'New Compounding Formula'}
      size={760}
      draft={draft}
      submit={formula ? 'Save Changes' : 'Create Formula'}
      onClose={onClose}
    >
      <TextInput label="Formula Name" withAsterisk mb="md" {...field('name')} />
      <Textarea label="Instructions" autosize minRows={3} mb="md" {...field('instructions')} />
      <SimpleGrid cols={3} mb="md">
        <NumberField label="Yield Quantity" min={0} {...field('yieldQuantity')} />
        <TextInput label="Yield Unit" placeholder="e.g. mL, tabs" {...field('yieldUnit')} />
        <NumberField label="Shelf Life (days)" min={0} decimals={0} {...field('shelfLifeDays')} />
      </SimpleGrid>
      <Title order={4} mb="xs">
        Ingredients
      </Title>
      {field('ingredients').error && (
        <Text data-problem role="alert" size="sm" c="red.7" mb="xs">
          {field('ingredients').error}
        </Text>
      )}
      {ingredients.map((each, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a row is its place, whatever stands in it
        <div key={at} className="cmp-ingredient">
          <SuggestInput
            ariaLabel={`Ingredient ${at + 1}`}
            placeholder="Medicine name"
            value={each.medicineName}
            onChange={medicineName =>
              // Amount and unit were those of the medicine that stood here.
              set(at, { medicineName, medicineId: '', ...(each.medicineId && { quantity: '', unit: '' }) })
            }
            onPick={medicine => {
              const isOther = each.medicineId !== '' && each.medicineId !== idOf(medicine);
              set(at, {
                medicineName: stocked(medicine),
                medicineId: idOf(medicine),
                unit: (!isOther && each.unit) || asText(medicine.unit),
                ...(isOther && { quantity: '' }),
              });
            }}
            search={async search =>
              search ? pharmacyService.getMedicines({ search, page: 1, limit: 10 }) : []
            }
            itemKey={idOf}
            itemName={stocked}
            itemSub={medicine =>
              [medicine.dosageForm, medicine.drugCode].map(asText).filter(Boolean).join(' · ')
            }
          />
          <NumberField
            aria-label={`Quantity of ingredient ${at + 1}`}
            placeholder="Qty"
            min={0}
            value={each.quantity}
            onChange={quantity => set(at, { quantity })}
          />
          <TextInput
            aria-label={`Unit of ingredient ${at + 1}`}
            placeholder="Unit"
            value={each.unit}
            onChange={event => set(at, { unit: event.currentTarget.value })}
          />
          <ActionIcon
            variant="subtle"
            color="gray"
            aria-label={`Remove ingredient ${at + 1}`}
            disabled={ingredients.length === 1}
            onClick={() => change({ ingredients: ingredients.filter((_, place) => place !== at) })}
          >
            <IconX size={16} />
          </ActionIcon>
        </div>
      ))}
      <Button
        variant="subtle"
        size="xs"
        mb="md"
        onClick={() => change({ ingredients: [...ingredients, NO_INGREDIENT] })}
      >
        + Add Ingredient
      </Button>
    </FormDialog>
  );
}
