import { Group, Select, Stack, TextInput } from '@mantine/core';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { NumberText } from '#ui/inputs/NumberText';
import { changesOf } from '../services/changesOf';
import { type SurveillanceStockItem, surveillanceStockItemOf } from '../services/pharmacyStock';
import { recordInList } from '../services/recordInList';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import {
  CONTROLLED_SCHEDULE_CLASSES,
  DRUG_CLASSIFICATIONS,
  type DrugForm,
  drugChanges,
  drugForm,
  stockName,
} from './stockRules';

interface EditDrugDetailsModalProps {
  item: SurveillanceStockItem;
  onClose: () => void;
  onSaved: (item: SurveillanceStockItem) => void;
}

const NOT_SET = { value: '', label: '— Not set —' };
/** What is stored stays a choice, however it is spelt. */
const withOwn = (choices: readonly string[], own: string) =>
  (own && !choices.includes(own) ? [own, ...choices] : choices).map(value => ({
    value,
    label: value === 'unscheduled' ? 'Unscheduled' : value,
  }));

/** The fields that were emptied: the server keeps what it has of them. */
const keptOf = (before: DrugForm, after: DrugForm) =>
  Object.keys(before).some(name => before[name as keyof DrugForm] && !after[name as keyof DrugForm].trim());

const itemNow = (item: SurveillanceStockItem) =>
  recordInList(
    item._id,
    paging =>
      surveillanceApiClient.getPharmacyInventory({
        search: item.drugCode || item.drugName || item.genericName,
        ...paging,
      }),
    surveillanceStockItemOf,
    'inventory',
  );

/** What a medicine is, and from which quantity on it has to be ordered. */
export function EditDrugDetailsModal({ item, onClose, onSaved }: EditDrugDetailsModalProps) {
  const first = drugForm(item);
  const draft = useDraft({
    first,
    check: ({ reorderLevel }) => (Number(reorderLevel) < 0 ? { reorderLevel: 'Not below zero' } : {}),
    save: async (form, before = first) => {
      const changes = changesOf(drugChanges(form), drugChanges(before));
      await surveillanceApiClient.updatePharmacyInventory(item._id, changes);
      return { ...item, ...changes };
    },
    // A reorder level entered here must not take a medicine off the register that a colleague has put on it.
    meanwhile: {
      read: async () => {
        const now = await itemNow(item);
        return now && drugForm(now);
      },
    },
    done: (): string =>
      keptOf(first, draft.values)
        ? 'Drug details saved. What was emptied stays as it was.'
        : 'Drug details saved',
    failed: 'Save failed',
    onDone: saved => {
      onSaved(saved);
      onClose();
    },
  });
  return (
    <FormDialog
      title="Edit Drug Details"
      sub={[
        item.drugName || stockName(item),
        item.genericName !== item.drugName && item.genericName,
        item.facilityName,
      ]
        .filter(Boolean)
        .join(' · ')}
      draft={draft}
      submit="Save Changes"
      onClose={onClose}
    >
      <Stack gap="sm">
        <Group grow align="flex-start">
          <TextInput
            label="Dose Form"
            placeholder="e.g. Tablet, Capsule, Syrup"
            {...draft.field('doseForm')}
          />
          <TextInput label="Strength" placeholder="e.g. 500mg, 250mg/5ml" {...draft.field('strength')} />
        </Group>
        <Group grow align="flex-start">
          <NumberText label="Reorder Level" placeholder="0" unit="units" {...draft.field('reorderLevel')} />
          <Select
            label="Schedule Class"
            allowDeselect={false}
            data={[
              ...(item.scheduleClass ? [] : [NOT_SET]),
              ...withOwn(['unscheduled', ...CONTROLLED_SCHEDULE_CLASSES], item.scheduleClass),
            ]}
            {...draft.field('scheduleClass')}
          />
        </Group>
        <Select
          label="Classification"
          searchable
          allowDeselect={false}
          data={[NOT_SET, ...withOwn(DRUG_CLASSIFICATIONS, item.classification)]}
          {...draft.field('classification')}
        />
      </Stack>
    </FormDialog>
  );
}
