/*
 * Adds a batch to the stock or edits one that is there, in one form. Without a `row` the form
 * starts empty and can be filled by a scan or from the catalogue; with one it starts from that row
 * and sends only what was changed. Before anything is saved, the barcode is compared with the
 * stock, so that one code does not end up on two medicines. A new batch is also checked against
 * what is known of its batch number. `useDraft` holds the entries and runs the checks, the saving
 * and the comparison with changes made by others meanwhile.
 */
import { Autocomplete, Checkbox, Select, SimpleGrid, Text, Textarea, TextInput } from '@mantine/core';
import { useRef, useState } from 'react';
import { unparted } from '#core/display/measures';
import { inOtherWords } from '#core/http/ApiError';
import { asText, idOf, isRecord } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { Toast } from '#ui/feedback/Toast';
import { DateInput } from '#ui/inputs/DateInput';
import { MoneyInput } from '#ui/inputs/MoneyInput';
import { NumberField } from '#ui/inputs/NumberField';
import { ScanField, type Scanned } from '#ui/inputs/ScanField';
import { SuggestInput } from '#ui/inputs/SuggestInput';
import { useArrivalCheck } from '../procurement/useArrivalCheck';
import { pharmacyService } from '../services/pharmacyService';
import { stockProcurementApi } from '../services/stockProcurementApi';
import type { StockChange } from './StockDialogs';
import {
  applyBarcodeMatch,
  applyCatalogueLine,
  buildAddStockBody,
  buildStockUpdateBody,
  catalogueLineOf,
  DRUG_CLASSIFICATIONS,
  EMPTY_STOCK_ITEM,
  SCHEDULE_CLASSES,
  STRENGTH_UNITS,
  type StockItemForm,
  stockItemFormOf,
  strengthOf,
  unlinked,
  validateStockItemForm,
  withoutScanned,
} from './stockItemForm';
import { type StockRow, stockRowName, stockRowOf, stockRowPack } from './stockRows';

/** The schedule class is no part of a new item: it is set once that exists. */
async function addItem(form: StockItemForm): Promise<void> {
  // The answer may be the record itself or have it under `data`, so the id is looked for in both
  // shapes. It is needed only for the second request, which sets the schedule class.
  const answer = await pharmacyService.addStock(buildAddStockBody(form));
  const id = idOf(isRecord(answer) && isRecord(answer.data) ? answer.data : answer);
  if (!form.scheduleClass || !id) return;
  await pharmacyService.updateStock(id, { scheduleClass: form.scheduleClass }).catch((error: unknown) => {
    // The item is there: saving the form again would add it a second time.
    const why = apiErrorMessage(error, 'the server refused it');
    Toast.warning(
      `${form.medicationName} was added without its schedule class (${why}). Edit the item to set it.`,
      0,
    );
  });
}

/** The item with this code on its packs, if it is among the first that the search finds. */
async function findByBarcode(code: string) {
  // The search also finds other things than barcodes, so the hits are compared with the code
  // itself. Capitals don't matter, and spaces around the stored code are dropped; those around
  // `code` are not, so the caller has to trim it.
  const { rows } = await pharmacyService.getStockInventory({ page: 1, limit: 20, search: code });
  return rows.find(({ barcode }) => asText(barcode).trim().toLowerCase() === code.toLowerCase());
}

/** Two medicines with one code would be taken for each other at the next delivery. */
async function checkBarcode(code: string, row: StockRow): Promise<void> {
  // When editing, a search that fails stops the saving, as the former barcode can simply be kept.
  // For a new item `checkScanned` turns the same failure into a question.
  const found = await findByBarcode(code).catch((error: unknown) => {
    throw inOtherWords(
      error,
      `Whether another medicine has barcode ${code} could not be checked. Try again, or keep the former one.`,
    );
  });
  // Batches of the same medicine share a barcode, so a hit with the same pack is no conflict, and
  // that includes the edited batch itself.
  const pack = found && stockRowPack(stockRowOf(found));
  if (pack && pack !== stockRowPack(row)) throw takenBarcode(code, pack);
}

const takenBarcode = (code: string, pack: string) =>
  new Error(`Barcode ${code} already belongs to ${pack}. If that is wrong, correct it there first.`);

/**
 * Makes '100 mg' and '100MG' the same text, '100mg', so spelling alone does not make another
 * medicine.
 */
const plain = (text: string) => text.replace(/\s/g, '').toLowerCase();
/**
 * An empty side means that it isn't known, which is no difference: 'Furosemide' against '' is
 * false, against 'Frusol' true.
 */
const isOther = (one: string, other: string) =>
  plain(one) !== '' && plain(other) !== '' && plain(one) !== plain(other);

/** Somebody may have chosen another medicine after the scan. Answers what they have to compare themselves. */
async function checkScanned(form: StockItemForm): Promise<string> {
  // Without a barcode there is nothing to compare, and the empty text stands for no doubt.
  const code = form.barcode.trim();
  if (!code) return '';
  let found: Awaited<ReturnType<typeof findByBarcode>>;
  try {
    found = await findByBarcode(code);
  } catch {
    // The name and strength as they are in the form now, not as they were scanned. An empty
    // strength is left out of the sentence.
    const medicine = unparted([form.medicationName.trim(), strengthOf(form)].filter(Boolean).join(' '));
    // Returned instead of thrown, so that `save` can put it to the person who holds the pack.
    return `Whether barcode ${code} belongs to another medicine could not be checked. Look whether the pack says ${medicine}`;
  }
  // Name and strength are compared one by one, and a difference in either refuses the code. If the
  // scan found Furosemide and the form now says Frusol, this throws; 'furosemide' passes.
  const row = found && stockRowOf(found);
  if (row && (isOther(row.name, form.medicationName) || isOther(row.strength, strengthOf(form))))
    throw takenBarcode(code, stockRowPack(row));
  return '';
}

interface StockItemDialogProps extends StockChange {
  /** The batch to edit; without it a new one is added. */
  row?: StockRow;
  categories: readonly string[];
}

/** A new batch, or the details of one that is there. */
export function StockItemDialog({ row, categories, reload, onClose }: StockItemDialogProps) {
  // Taken once, when the dialog opens. It is the state that changes are measured against, so it
  // must not move while somebody is typing.
  const [first] = useState(() => (row ? stockItemFormOf(row) : EMPTY_STOCK_ITEM));
  const checkArrival = useArrivalCheck();
  const draft = useDraft({
    first,
    check: form => validateStockItemForm(form, !row),
    // `before` is what the entries are compared with to find the changes. If none is given, it is
    // the state on opening.
    save: async (form: StockItemForm, before = first) => {
      if (!row) {
        const { medicationName: medicineName, batchNumber, expiryDate } = form;
        // The form gives no drug code to this check, so the batch is described by its name, number
        // and expiry date.
        const batch = { drugCode: '', medicineName, batchNumber, expiryDate };
        // Comes before the questions: a barcode that certainly belongs to another medicine throws
        // here, and nobody is asked about a delivery that can't be saved anyway.
        const doubt = await checkScanned(form);
        // Without a batch number there is no batch to look up, but a doubt about the barcode still
        // has to be asked, so the list is empty and the doubt goes along. The item is added only
        // after this has been answered; if it throws, nothing is stored.
        if (batchNumber || doubt) await checkArrival(batchNumber ? [batch] : [], [doubt]);
        return addItem(form);
      }
      if (!row.id)
        throw new Error('This row has no identifier, so it cannot be changed. Reload and try again.');
      // Holds only the fields that differ from `before`. Sending the whole form would overwrite
      // what a colleague has saved in the other fields.
      const changes = buildStockUpdateBody(form, before);
      // Runs before the update, and only for a new code: one that was left alone or emptied can't
      // collide with another medicine.
      if (changes.barcode) await checkBarcode(String(changes.barcode), row);
      // Saving without a change sends no request and still ends as a success.
      if (Object.keys(changes).length > 0) await pharmacyService.updateStock(row.id, changes);
    },
    // Only what was changed is sent, so only the same fields can collide.
    meanwhile: row && {
      // Reads the batch as it is now. The search by drug code can bring several batches of one
      // medicine, so the id picks the right one. If it is not among the 100 asked for, the answer
      // is undefined.
      read: async () => {
        const { rows } = await pharmacyService.getStockInventory({
          search: row.drugCode || row.name,
          limit: 100,
        });
        const now = rows.map(stockRowOf).find(({ id }) => id === row.id);
        return now && stockItemFormOf(now);
      },
      parts: [
        { label: 'Medicine', fields: ['medicationName'] },
        {
          label: 'Strength',
          fields: ['strengthValue', 'strengthUnit', 'strengthText'],
          text: strengthOf,
        },
        { label: 'Quantity', fields: ['stock'] },
      ],
      onlyClashes: true,
    },
    reload,
    done: row ? 'Stock item updated' : 'Added to stock',
    failed: row
      ? reason => `Failed to update stock item: ${reason || 'Unknown error'}`
      : 'Failed to add the stock item.',
    onDone: onClose,
  });
  const { values, field, change } = draft;
  // Replenishment orders from the supplier of this name.
  const suppliers = useLoaded({
    remember: 'pharmacy supplier names',
    // Blank names are dropped and equal ones listed once. The field still takes a name that is not
    // in the list.
    load: async signal => {
      const all = await stockProcurementApi.allSuppliers(signal);
      return [...new Set(all.map(each => asText(each.name)).filter(Boolean))];
    },
    changes: ['suppliers'],
  });

  // `scan` waits for the search, and its own `values` would be those from when it began. The ref
  // is renewed at each render, so what was typed during the wait is seen.
  const shown = useRef(values);
  shown.current = values;
  // What the last scan filled in, kept so that the next one can take it back.
  const scanned = useRef<Partial<StockItemForm>>({});
  // First takes back what the former scan brought, then enters the new findings. In the other
  // order the clearing could remove what has just been filled in. Without it, a second pack could
  // keep details of the first, such as its strength.
  const fill = (found: Partial<StockItemForm>) => {
    change(withoutScanned(shown.current, scanned.current));
    change(found);
    scanned.current = found;
  };
  // Answers the line to show under the scan field. A search that fails is answered too and not
  // thrown, since the code is worth keeping without it.
  const scan = async (code: string): Promise<Scanned> => {
    let match: Awaited<ReturnType<typeof findByBarcode>>;
    try {
      match = await findByBarcode(code);
    } catch {
      // Only the code goes in, but details from a former scan are still cleared, as they may
      // belong to another medicine.
      fill({ barcode: code });
      const text = `Barcode ${code} kept, but stock could not be searched (offline?). Enter the medicine details.`;
      return { text, color: 'warning' };
    }
    // Also called without a match, so that an unknown code enters the form as well.
    fill(applyBarcodeMatch(code, match, categories));
    if (!match)
      return {
        text: `Barcode ${code} is new here. Enter the medicine details — the barcode is saved with it.`,
        color: 'warning',
      };
    const name = [match.medicineName, match.strength].map(asText).filter(Boolean).join(' ');
    return { text: `Barcode ${code}: ${unparted(name)}. Add this delivery's batch, expiry and quantity.` };
  };
  /** A field that makes the medicine another one than in the catalogue. */
  const ownField = (name: 'strengthValue' | 'strengthUnit' | 'category') => ({
    ...field(name),
    // Takes the place of the handler from `field`. A text field gives an event and a select gives
    // the value or null, so the two are told apart first. The link to the catalogue is undone
    // before the new value is set, as the entry no longer describes that line.
    onChange: (given: unknown) => {
      const text = isRecord(given) ? (given.currentTarget as HTMLInputElement).value : asText(given);
      // Another unit without a number is no strength: the one that is printed on the pack stays.
      change({ ...unlinked(values), ...(name === 'strengthValue' && { strengthText: '' }), [name]: text });
    },
  });
  // Adds the present value to the list, since a select can't show one that it doesn't have.
  // ['Tablets'] with 'Drops' gives both; with '' it stays ['Tablets'].
  const choices = (list: readonly string[], value: string) => [...new Set([...list, value])].filter(Boolean);

  return (
    <FormDialog
      title={row ? 'Edit stock item' : 'Add stock'}
      sub={row && stockRowName(row)}
      size={760}
      draft={draft}
      submit={row ? 'Save changes' : 'Add stock'}
      onClose={onClose}
    >
      {!row && (
        <ScanField
          label="Barcode"
          placeholder="Scan the pack, or type the code and press Enter"
          everywhere
          mb={0}
          onScan={scan}
        />
      )}
      <SimpleGrid cols={{ base: 1, xs: 2 }} mb="md" mt={row ? 0 : 'sm'} verticalSpacing="sm">
        {row ? (
          <TextInput label="Medicine" withAsterisk {...field('medicationName')} />
        ) : (
          <SuggestInput
            label="Medicine"
            required
            placeholder="Type to search the Velto catalogue"
            value={values.medicationName}
            error={field('medicationName').error}
            onChange={medicationName => change({ ...unlinked(values), medicationName })}
            search={async search => {
              // Fewer than two letters would find too much. The second condition applies after a
              // pick: the field then holds the name of the chosen line, and searching for it would
              // offer the same medicines again.
              if (search.length < 2 || search === values.catalogueLine?.genericName) return [];
              const { rows } = await pharmacyService.getDrugCatalogue({ search, limit: 8 });
              return rows.map(catalogueLineOf);
            }}
            itemKey={line => line.id}
            itemName={line => [line.genericName, line.strength].filter(Boolean).join(' ')}
            itemSub={line => [line.dosageForm, line.atcCode].filter(Boolean).join(' · ')}
            onPick={line => change(applyCatalogueLine(line))}
          />
        )}
        <div>
          <SimpleGrid cols={2} spacing="xs">
            <TextInput label="Strength" inputMode="decimal" {...ownField('strengthValue')} />
            <Select
              label="Unit"
              allowDeselect={false}
              data={[...STRENGTH_UNITS]}
              {...ownField('strengthUnit')}
            />
          </SimpleGrid>
          {values.strengthText && (
            <Text size="xs" c="gray.7" mt={4}>
              Kept as printed: <b>{values.strengthText}</b>
            </Text>
          )}
        </div>
        {!row && !values.catalogueLine && <TextInput label="Generic name" {...field('genericName')} />}
        <Select
          label="Category"
          placeholder="Tablets"
          searchable
          clearable
          data={choices(categories, values.category)}
          {...ownField('category')}
          value={values.category || null}
        />
        <Select
          label="Classification"
          placeholder="Choose"
          searchable
          clearable
          data={[...DRUG_CLASSIFICATIONS]}
          {...field('classification')}
          value={values.classification || null}
        />
        {row && (
          <TextInput
            label="Barcode"
            placeholder="Scan the pack, or type the code"
            // A scan takes the place of the former code.
            onClick={event => event.currentTarget.select()}
            // Scanners end with it, and nobody has looked at the form yet.
            onKeyDown={event => event.key === 'Enter' && event.preventDefault()}
            {...field('barcode')}
          />
        )}
        <TextInput label="Batch number" {...field('batchNumber')} />
        <DateInput label="Expiry date" required={!row} max="" {...field('expiryDate')} />
        <DateInput label="Manufacturing date" {...field('manufacturingDate')} />
        <NumberField
          label="Quantity"
          withAsterisk={!row}
          disabled={row?.isControlledDrug}
          description={row?.isControlledDrug && 'Counted in the controlled-drugs register, with a witness'}
          {...field('stock')}
        />
        <NumberField
          label="Reorder level"
          min={0}
          placeholder="10 if left blank"
          {...field('reorderLevel')}
        />
        <MoneyInput label="Purchase price, each" {...field('purchasePrice')} />
        <MoneyInput label="Selling price, each" {...field('sellingPrice')} />
        <Autocomplete label="Supplier" data={suppliers.data ?? []} {...field('supplier')} />
        <TextInput label="Manufacturer" {...field('manufacturer')} />
        <Select
          label="Schedule class"
          placeholder="None"
          clearable
          data={[...SCHEDULE_CLASSES]}
          {...field('scheduleClass')}
          value={values.scheduleClass || null}
        />
        <Checkbox
          label="Controlled drug"
          pb={8}
          style={{ alignSelf: 'end' }}
          {...draft.tick('isControlledDrug')}
        />
      </SimpleGrid>
      <Textarea label="Remarks" autosize minRows={2} mb="md" {...field('remarks')} />
    </FormDialog>
  );
}
