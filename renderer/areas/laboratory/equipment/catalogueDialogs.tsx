/*
 * Holds the forms that add departments, tests and equipment and that edit a test or an
 * instrument's status. Each gives useDraft its first values, a save and the lists to load again,
 * and FormDialog shows that draft. Adding goes through the catalogue object, while both edits call
 * the laboratory services directly and word their own failures. The test form is the largest: it
 * also loads the stock for its reagents and can read the test afresh to compare it with what is
 * being edited.
 */
import { ActionIcon, Alert, Button, Group, Select, SimpleGrid, Switch, Text, TextInput } from '@mantine/core';
import { IconPlus, IconX } from '@tabler/icons-react';
import { counted } from '#core/display/counts';
import { readableUnits } from '#core/display/measures';
import { inOtherWords } from '#core/http/ApiError';
import { asText, firstOf, idOf } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { getLaboratoryScope } from '#core/session/requestScope';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { MoneyInput } from '#ui/inputs/MoneyInput';
import { NumberField } from '#ui/inputs/NumberField';
import { labCatalogService } from '../services/labCatalogService';
import { labEquipmentService } from '../services/labEquipmentService';
import { labInventoryService } from '../services/labInventoryService';
import { readPages } from '../shared/requests/readPages';
import {
  type CatalogueRow,
  checkEdit,
  EQUIPMENT_STATUS_CODES,
  type EquipmentRow,
  editOf,
  statusCodeOf,
  type TestEdit,
  testChanges,
  toCatalogueRow,
} from './catalogueRules';
import type { Catalogue } from './useCatalogue';

interface AddDialogProps {
  catalogue: Catalogue;
  onClose: () => void;
}

/**
 * The words people see, in the order of the map. They are not the server's codes, so a chosen one
 * has to pass through statusCodeOf before it is sent.
 */
const STATES = Object.keys(EQUIPMENT_STATUS_CODES);
/**
 * The add form starts with 'blood' and its Select cannot be cleared, so that entry has to stay in
 * this list.
 */
const SAMPLES = [
  'blood',
  'serum',
  'plasma',
  'urine',
  'stool',
  'sputum',
  'swab',
  'csf',
  'tissue',
  'fluid',
  'other',
];
/**
 * Gives one message per field, undefined where nothing is wrong, the same shape as checkEdit. A
 * name of spaces only counts as empty.
 */
const named = ({ name }: { name: string }) => ({ name: name.trim() ? undefined : 'Enter a name' });

export function AddDepartmentDialog({ catalogue, onClose }: AddDialogProps) {
  const draft = useDraft({
    first: { name: '' },
    check: named,
    save: ({ name }) => catalogue.addDepartment(name),
    reload: catalogue.departments,
    done: 'Department added',
    onDone: onClose,
  });
  return (
    <FormDialog title="Add department" draft={draft} submit="Add department" onClose={onClose}>
      <TextInput label="Name" withAsterisk {...draft.field('name')} />
    </FormDialog>
  );
}

export function AddTestDialog({ catalogue, onClose }: AddDialogProps) {
  // Only the name is checked. The 24 of the turnaround field is a placeholder, so a field left
  // alone hands '' to addTest and not 24.
  const draft = useDraft({
    first: { name: '', code: '', price: '', sampleType: 'blood', tat: '' },
    check: named,
    save: catalogue.addTest,
    reload: [catalogue.tests, catalogue.departments],
    done: 'Test added',
    onDone: onClose,
  });
  return (
    <FormDialog
      title="Add test"
      sub={catalogue.department?.name}
      draft={draft}
      submit="Add test"
      onClose={onClose}
    >
      <SimpleGrid cols={2} spacing="sm">
        <TextInput label="Name" withAsterisk {...draft.field('name')} />
        <TextInput label="Code" placeholder="Made from the name" {...draft.field('code')} />
        <MoneyInput label="Price" {...draft.field('price')} />
        <NumberField label="Turnaround" unit="h" placeholder="24" min={0} {...draft.field('tat')} />
        <Select label="Sample" allowDeselect={false} data={SAMPLES} {...draft.field('sampleType')} />
      </SimpleGrid>
    </FormDialog>
  );
}

export function AddEquipmentDialog({ catalogue, onClose }: AddDialogProps) {
  // The status starts as a word from STATES, not as a server code. An empty code passes, since the
  // check looks at the name alone.
  const draft = useDraft({
    first: { name: '', code: '', manufacturer: '', status: 'Available' },
    check: named,
    save: catalogue.addEquipment,
    reload: [catalogue.equipment, catalogue.departments],
    done: 'Equipment added',
    onDone: onClose,
  });
  return (
    <FormDialog
      title="Add equipment"
      sub={catalogue.department?.name}
      draft={draft}
      submit="Add equipment"
      onClose={onClose}
    >
      <SimpleGrid cols={2} spacing="sm">
        <TextInput label="Name" withAsterisk {...draft.field('name')} />
        <TextInput label="Code" {...draft.field('code')} />
        <TextInput label="Manufacturer" {...draft.field('manufacturer')} />
        <Select label="Status" allowDeselect={false} data={STATES} {...draft.field('status')} />
      </SimpleGrid>
    </FormDialog>
  );
}

interface EquipmentStatusDialogProps {
  equipment: EquipmentRow;
  /**
   * Used only to load the equipment list again; the status itself is sent through
   * labEquipmentService.
   */
  catalogue: Catalogue;
  onClose: () => void;
}

export function EquipmentStatusDialog({ equipment, catalogue, onClose }: EquipmentStatusDialogProps) {
  const draft = useDraft({
    first: { status: equipment.status },
    save: async ({ status }) => {
      try {
        // The await matters: a promise returned without it would reject outside this try, and the
        // catch below would never word the failure. "Out of Service" is sent as out_of_service.
        return await labEquipmentService.updateStatus(equipment.id, { status: statusCodeOf(status) });
      } catch (error) {
        throw inOtherWords(error, `Failed to update status: ${apiErrorMessage(error, 'Unknown error')}`);
      }
    },
    reload: catalogue.equipment,
    done: `Status of ${equipment.name} updated`,
    onDone: onClose,
  });
  return (
    <FormDialog title="Edit status" sub={equipment.name} draft={draft} submit="Save status" onClose={onClose}>
      <Select label="Status" allowDeselect={false} data={STATES} {...draft.field('status')} />
    </FormDialog>
  );
}

interface EditTestDialogProps {
  test: CatalogueRow;
  /**
   * Used only to load the tests again after saving.
   */
  catalogue: Catalogue;
  onClose: () => void;
}

/**
 * Puts the limits into one line so that two versions can be compared by eye. With 3.5, 5 and an
 * upper critical limit of 6 it reads "usual 3.5 to 5", the unit, then "critical at or above 6". A
 * missing usual limit shows as "?", a missing critical one is left out.
 */
const limitsText = ({ unit, low, high, criticalLow, criticalHigh }: TestEdit): string =>
  [
    `usual ${low || '?'} to ${high || '?'} ${readableUnits(unit)}`.trim(),
    criticalLow && `critical at or below ${criticalLow}`,
    criticalHigh && `critical at or above ${criticalHigh}`,
  ]
    .filter(Boolean)
    .join(' · ');

/** Price, time, ranges and what a test uses up. */
export function EditTestDialog({ test, catalogue, onClose }: EditTestDialogProps) {
  // Reads the laboratory's whole stock page by page to fill the reagent lists. The form can be
  // used meanwhile; the lists are just empty until the rows arrive.
  const stock = useLoaded({
    load: signal =>
      readPages((page, limit) =>
        labInventoryService.listLabInventory({ ...getLaboratoryScope(), page, limit }, signal),
      ),
  });
  const draft = useDraft({
    first: editOf(test),
    check: checkEdit,
    // A colleague's critical limit must not be undone by whoever changes the price.
    meanwhile: {
      // The fresh record takes the same way as the first values, through toCatalogueRow and
      // editOf. Otherwise a limit could be the number 3.5 on one side and the text "3.5" on the
      // other and look changed when it is not.
      read: async () => editOf(toCatalogueRow(await labCatalogService.getTestById(test.id))),
      parts: [
        {
          label: 'Unit and limits',
          fields: ['unit', 'criticalLow', 'low', 'high', 'criticalHigh'],
          text: limitsText,
        },
        {
          label: 'Reagents',
          fields: ['reagents'],
          text: ({ reagents: list }) => counted(list.length, 'reagent'),
        },
        { label: 'Turnaround in hours', fields: ['tat'] },
        { label: 'Available', fields: ['isAvailable'] },
      ],
    },
    // Where no second argument is given, the row the dialog was opened with is the basis for
    // telling what changed.
    save: async (edit, before = editOf(test)) => {
      try {
        // The two calls run in order and are not one unit: if this one fails, availability is not
        // sent; if the second fails, these changes have already gone out.
        await labCatalogService.updateTest(test.id, testChanges(before, edit));
        // testChanges leaves availability out, so the switch would have no effect without this
        // call. It is skipped when the switch ends where it began.
        if (edit.isAvailable !== before.isAvailable)
          await labCatalogService.updateTestAvailability(test.id, {
            availability: edit.isAvailable ? 'available' : 'not available',
          });
      } catch (error) {
        // Covers a failure of either call, so the message does not tell which of the two was
        // refused.
        throw inOtherWords(error, `Failed to update test: ${apiErrorMessage(error, 'Unknown error')}`);
      }
    },
    reload: catalogue.tests,
    done: `${test.name} updated`,
    onDone: onClose,
  });
  // Taken from the draft and not from the test, so that adding, changing and removing lines all
  // build on what is in the form now.
  const { reagents } = draft.values;
  // Each choice shows its stock in brackets, 0 where none is given. Items without an id are
  // dropped, because an empty value already means that no item is chosen.
  const items = (stock.data?.rows ?? [])
    .map(item => ({
      value: idOf(item),
      label: `${asText(firstOf(item.inventoryName, item.name))} (${asText(item.stock) || 0})`,
    }))
    .filter(({ value }) => value);
  // Swaps one line for a copy with the new fields and hands over the whole list, as the draft
  // holds reagents as a single value. change(1, { quantity: '2' }) alters the second line and
  // leaves its item alone.
  const change = (place: number, fields: object) =>
    draft.change({ reagents: reagents.map((each, at) => (at === place ? { ...each, ...fields } : each)) });
  /** The form keeps its numbers as texts. */
  const amount = (name: 'tat' | 'low' | 'high' | 'criticalLow' | 'criticalHigh') => ({
    ...draft.field(name),
    // Stands after the spread so that it replaces the field's own handler. testChanges trims the
    // limits, which works on texts only; an emptied field arrives as '' and stays ''.
    onChange: (value: number | '') => draft.change({ [name]: String(value) }),
  });
  // The unit comes from the draft, so typing another one relabels all four limits at once while
  // their numbers stay as they are.
  const bound = (label: string, name: 'low' | 'high' | 'criticalLow' | 'criticalHigh') => (
    <NumberField label={label} unit={draft.values.unit} {...amount(name)} />
  );
  // Price is bound without amount because the draft keeps it as a number. The warning about limits
  // needs an earlier unit: going from mmol/L to another unit shows it, filling in a first unit
  // does not. A new reagent line starts without an item and with quantity 1; testChanges leaves
  // out lines that still have no item or a quantity of 0.
  return (
    <FormDialog
      title="Edit test"
      sub={[test.name, test.code].filter(Boolean).join(' · ')}
      size={640}
      draft={draft}
      submit="Save test"
      onClose={onClose}
    >
      <SimpleGrid cols={3} spacing="sm" mb="md">
        <MoneyInput label="Price" {...draft.field('price')} />
        <NumberField label="Turnaround" unit="h" min={0} {...amount('tat')} />
        <TextInput label="Unit" {...draft.field('unit')} />
      </SimpleGrid>
      {test.limitsOf && (
        <Text size="sm" mb="xs">
          Unit and limits are those of <b>{test.limitsOf}</b>. The other values of this panel keep theirs.
        </Text>
      )}
      <SimpleGrid cols={4} spacing="sm" mb="md">
        {bound('Critical at or below', 'criticalLow')}
        {bound('Usual from', 'low')}
        {bound('Usual to', 'high')}
        {bound('Critical at or above', 'criticalHigh')}
      </SimpleGrid>
      {draft.values.unit.trim() !== test.unit && test.unit && (
        <Alert color="warning" mb="md">
          The limits are not converted from {test.unit}. Check each of them: they decide what is critical.
        </Alert>
      )}
      <Switch label="Available" mb="md" {...draft.tick('isAvailable')} />
      <Text size="sm" fw={600} mb={4}>
        Reagents for one test
      </Text>
      {reagents.map((reagent, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a line has no identity before its item is chosen
        <Group key={place} gap="xs" mb={6} wrap="nowrap">
          <Select
            aria-label={`Reagent ${place + 1}`}
            flex={1}
            searchable
            placeholder={stock.loading ? 'Loading…' : 'Choose an item'}
            data={items}
            value={reagent.inventoryItemId || null}
            onChange={value => change(place, { inventoryItemId: value ?? '' })}
          />
          <NumberField
            aria-label={`Quantity of reagent ${place + 1}`}
            w={100}
            min={0}
            value={reagent.quantity}
            onChange={quantity => change(place, { quantity: String(quantity) })}
          />
          <ActionIcon
            aria-label={`Remove reagent ${place + 1}`}
            onClick={() => draft.change({ reagents: reagents.filter((_, at) => at !== place) })}
          >
            <IconX size={16} />
          </ActionIcon>
        </Group>
      ))}
      <Button
        size="compact-sm"
        variant="subtle"
        leftSection={<IconPlus size={14} />}
        onClick={() => draft.change({ reagents: [...reagents, { inventoryItemId: '', quantity: '1' }] })}
      >
        Add reagent
      </Button>
    </FormDialog>
  );
}
