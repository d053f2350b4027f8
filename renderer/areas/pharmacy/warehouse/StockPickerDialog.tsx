/*
 * Lets somebody tick batches, set a quantity for each, and send them as a warehouse request, a
 * transfer or a return. What differs between the three stands in `KINDS`: the words, the stock
 * that is searched and the call that sends; the dialog itself asks for the kind only to show the
 * urgency. Both searches give the same shape, `Offered`, so one list can draw either. Ticked
 * batches live in the draft and not in the search result, so a new search doesn't lose them. On
 * saving, the draft's batches become the items of the call.
 */
import { Select, TextInput } from '@mantine/core';
import { useDebouncedValue } from '@mantine/hooks';
import { useState } from 'react';
import { asNumber, asText, type Fields } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { useUnclear } from '#ui/data/useUnclear';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { NumberField } from '#ui/inputs/NumberField';
import { SearchBox } from '#ui/page/Toolbar';
import { inPharmacyWords } from '../services/pharmacyErrors';
import { pharmacyService } from '../services/pharmacyService';
import { warehouseService } from '../services/warehouseService';
import { hasExpired } from '../stock/expiry';
import { stockResultOf } from '../ward-supply/stockResults';
import { storeItemName, WAREHOUSE_URGENCIES } from './warehouseWords';
import './warehouse.css';

/** A batch that can be moved. */
interface Offered {
  /**
   * Ties a ticked batch to the same one in a later search and is sent as `stockId`. It has to be
   * the same at each search, or a ticked batch would stand in the list twice.
   */
  id: string;
  name: string;
  /** Where the name doesn't say it: tablets and injections have one strength too. */
  form?: string;
  batch: string;
  expiryDate: string;
  /**
   * Shown beside the batch and used as the upper limit of its number field. A ticked batch keeps
   * the figure it had when it was ticked.
   */
  available: number;
}
/** Without a quantity only while somebody types it. */
type Picked = Offered & { quantity: number | '' };

/**
 * How many rows one search asks for; if the service counts more, the list says that some are not
 * shown.
 */
const MOST = 500;

/** Less than one is one: whoever wants none of it takes the tick away. */
const wholeOf = (quantity: number | '' = ''): number => Math.max(1, Math.floor(Number(quantity)));

async function findInStore(search: string, signal: AbortSignal) {
  const { rows, total } = await warehouseService.getWarehouseStock({ limit: MOST, search }, signal);
  // What has expired there may not reach a patient from here.
  const good = rows.filter(row => !hasExpired(row.expiryDate));
  const offered = good.map(row => ({
    id: row.id,
    name: storeItemName(row),
    form: row.category,
    batch: row.batchNumber,
    expiryDate: row.expiryDate,
    available: row.quantity,
  }));
  // Compared with the rows as they came, before expired ones were dropped: 500 rows of 500 are
  // complete even if 20 of them have expired. Without a total nothing is said to be left out.
  return { offered, more: total !== undefined && total > rows.length };
}

/**
 * Expired batches stay in here, unlike in the search of the warehouse, so they can be sent back;
 * the list marks them as expired.
 */
async function findInPharmacy(search: string, signal: AbortSignal) {
  const { rows, total } = await pharmacyService.getStockInventory({ limit: MOST, search }, signal);
  const offered = rows.map(row => {
    // A batch without a known quantity counts as 0, and the list offers only what is above 0.
    const { key, medicineName, batchNumber, expiryDate, quantity = 0 } = stockResultOf(row);
    return { id: key, name: medicineName, batch: batchNumber, expiryDate, available: quantity };
  });
  return { offered, more: total !== undefined && total > rows.length };
}

/**
 * All that sets one kind of movement apart. A new kind needs an entry with these and no change to
 * the list or the draft.
 */
interface KindRules {
  title: string;
  find: (search: string, signal: AbortSignal) => Promise<{ offered: Offered[]; more: boolean }>;
  label: string;
  none: string;
  /**
   * The one free text field: notes for two of the kinds, the reason for a return.
   */
  text: readonly [label: string, placeholder: string];
  verb: string;
  done: string;
  /**
   * Called with all three arguments whatever the kind; a kind that has no use for the urgency
   * leaves it out of its signature.
   */
  send: (items: Fields[], text: string, urgency: string) => Promise<unknown>;
}

/**
 * The keys are the values that the `kind` prop can take, so the type asks for an entry for each of
 * them.
 */
const KINDS: Record<'requests' | 'transfers' | 'returns', KindRules> = {
  requests: {
    title: 'Request Stock — Warehouse → Pharmacy',
    find: findInStore,
    label: 'Select items to request',
    none: 'No stock available in warehouse',
    text: ['Notes', 'Optional notes for the warehouse...'],
    verb: 'Request',
    done: 'Stock requested from the warehouse',
    send: (items, notes, urgency) => warehouseService.createWarehouseRequest({ items, notes, urgency }),
  },
  transfers: {
    title: 'New Transfer — Warehouse → Pharmacy',
    find: findInStore,
    label: 'Select items to transfer',
    none: 'No stock available in warehouse',
    text: ['Notes', 'Optional transfer notes...'],
    verb: 'Transfer',
    done: 'Transfer created',
    send: (items, notes) => warehouseService.createWarehouseTransfer({ items, notes }),
  },
  returns: {
    title: 'Return Stock — Pharmacy → Warehouse',
    find: findInPharmacy,
    label: 'Select items to return',
    none: 'No pharmacy stock available for return',
    text: ['Reason for return', 'e.g. Overstocked, near expiry...'],
    verb: 'Return',
    done: 'Return created',
    // Here the free text goes out as `reason`, not as `notes`.
    send: (items, reason) => warehouseService.createWarehouseReturn({ items, reason }),
  },
};

interface StockPickerDialogProps {
  kind: keyof typeof KINDS;
  reload: { reload: () => Promise<void> };
  onClose: () => void;
}

/**
 * What the draft holds. The urgency stays "routine" for transfers and returns, where no field
 * shows it.
 */
interface PickerForm {
  picked: Picked[];
  text: string;
  urgency: string;
}

/**
 * Shared by every opening of the dialog, so it must not be changed in place; `tick` and `count`
 * make new arrays.
 */
const FIRST: PickerForm = { picked: [], text: '', urgency: 'routine' };

/** Chooses what is moved, and how much of each. */
export function StockPickerDialog({ kind, reload, onClose }: StockPickerDialogProps) {
  const { title, find, label, none, text, verb, done, send } = KINDS[kind];
  const [search, setSearch] = useState('');
  // Follows the typed text once it has rested for 300 ms. It is trimmed first, so a space at the
  // end starts no new search.
  const [asked] = useDebouncedValue(search.trim(), 300);
  // Between typing and asking, the rows still belong to the earlier search; `behind` is true for
  // that time.
  const stock = useLoaded({
    view: [asked],
    behind: search.trim() !== asked,
    // Searches for `asked` and not for `search`, so that the rows fit the view they are loaded
    // for.
    load: signal => find(asked, signal),
  });
  const unclear = useUnclear();
  const draft = useDraft({
    first: FIRST,
    // The heading of the list becomes the problem, such as "Select items to return."; it is shown
    // below the list while nothing is ticked.
    check: ({ picked }) => (picked.length > 0 ? {} : { picked: `${label}.` }),
    save: async (form: PickerForm) => {
      // A field can still be empty or hold a fraction when the form is sent, so `wholeOf` is
      // applied here as well as on leaving the field: 2.7 becomes 2, and empty or 0 becomes 1.
      const items = form.picked.map(({ id, name, batch, quantity }) => ({
        stockId: id,
        medicationName: name,
        quantity: wholeOf(quantity),
        batchNumber: batch,
      }));
      await send(items, form.text.trim(), form.urgency).catch(inPharmacyWords());
    },
    reload,
    done,
    onFailed: unclear.onFailed,
    onDone: onClose,
  });
  const { values, field, change } = draft;
  const { picked } = values;
  // Ticking starts with a quantity of 1. Taking the tick away drops the whole entry, so a quantity
  // typed before is gone when it is ticked again.
  const tick = (item: Offered) =>
    change({
      picked: picked.some(({ id }) => id === item.id)
        ? picked.filter(({ id }) => id !== item.id)
        : [...picked, { ...item, quantity: 1 }],
    });
  // Takes an empty quantity too, so that somebody can clear the field before typing another
  // number. An id that isn't ticked changes nothing.
  const count = (id: string, quantity: number | '') =>
    change({ picked: picked.map(each => (each.id === id ? { ...each, quantity } : each)) });
  return (
    <FormDialog
      title={title}
      size={680}
      draft={draft}
      submit={`${verb} ${picked.length} item(s)`}
      onClose={onClose}
    >
      <div className="wh-search">
        <b>{label}</b>
        <SearchBox value={search} onChange={setSearch} placeholder="Medicine or batch" width={240} />
      </div>
      <Loaded from={stock} failed="The stock could not be loaded.">
        {({ offered, more }) => {
          // Tells which ticked batches the present search has found as well; the others are put on
          // top, so that they can still be seen and unticked.
          const there = new Set(offered.map(({ id }) => id));
          // Gives the ticked copy, with its quantity, in place of the one just found. If A was
          // ticked and the next search finds B and C, the list is A, B, C; if it finds B, A and C,
          // then A stays between them.
          const byId = new Map(picked.map(item => [item.id, item]));
          // Each stays where it stands when it is ticked; what another search has found comes first.
          const rows: (Offered & { quantity?: number | '' })[] = [
            ...picked.filter(({ id }) => !there.has(id)),
            ...offered.filter(item => item.id && item.available > 0).map(item => byId.get(item.id) ?? item),
          ];
          // Tells a search that found nothing from a stock that has nothing to offer.
          if (rows.length === 0)
            return <p className="wh-none">{asked ? `Nothing matches “${asked}”` : none}</p>;
          // Whether `quantity` is undefined decides if a row is ticked: an empty field is still a
          // ticked one, so the row keeps its tick and its number field while somebody types.
          // Leaving the field makes the number whole and at least 1.
          return (
            <>
              <ul className="wh-offered" aria-label={label}>
                {rows.map(item => (
                  <li key={item.id}>
                    <label>
                      <input
                        type="checkbox"
                        checked={item.quantity !== undefined}
                        onChange={() => tick(item)}
                      />
                      <span>
                        {item.name}
                        <small>
                          {item.form && `${item.form} · `}Qty: {item.available.toLocaleString('en')} · Batch:{' '}
                          {item.batch || '—'}
                          {item.expiryDate && ` · Exp: ${formatDay(item.expiryDate)}`}
                          {hasExpired(item.expiryDate) && <b> expired</b>}
                        </small>
                      </span>
                    </label>
                    {item.quantity !== undefined && (
                      <NumberField
                        aria-label={`Quantity of ${item.name}`}
                        size="xs"
                        w={90}
                        min={1}
                        max={item.available}
                        decimals={0}
                        error={Number(item.quantity) > item.available}
                        value={item.quantity}
                        onChange={typed => count(item.id, asNumber(typed) ?? '')}
                        onBlur={() => count(item.id, wholeOf(item.quantity))}
                      />
                    )}
                  </li>
                ))}
              </ul>
              {more && <p className="wh-more">Not all of them are shown. Search to find the others.</p>}
            </>
          );
        }}
      </Loaded>
      {field('picked').error && (
        <p className="wh-problem" data-problem>
          {asText(field('picked').error)}
        </p>
      )}
      {kind === 'requests' && (
        <Select
          label="Urgency"
          allowDeselect={false}
          mb="sm"
          data={WAREHOUSE_URGENCIES.options}
          {...field('urgency')}
        />
      )}
      <TextInput label={text[0]} placeholder={text[1]} mb="md" {...field('text')} />
      {unclear.hint}
    </FormDialog>
  );
}
