/*
 * Shows the stock of blood units as a filterable register with figures above it, and lets staff
 * receive, release, split or discard units. Units and issue records are loaded together and joined
 * into rows that carry their history, while the figures come from a separate summary. The tiles
 * and the select boxes set the same filters, which are applied to the loaded rows here. Each
 * change to the stock made from this screen reloads both the rows and the summary, so that the
 * figures and the list stay in step.
 */
import { Button, Select } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import { idOf } from '#core/kit/answers';
import { hospitalDay } from '#core/kit/dates';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { EmptyState } from '#ui/feedback/EmptyState';
import type { StatTile } from '#ui/page/StatTiles';
import { Register } from '#ui/table/Register';
import { type FilteredHere, useRegister } from '#ui/table/useRegister';
import { type BloodUnit, bloodBankService } from '../services/bloodBankService';
import { MissingParts } from '../shared/requests/MissingParts';
import { readPages } from '../shared/requests/readPages';
import {
  BLOOD_COMPONENTS,
  BLOOD_GROUPS,
  fromBloodComponentCode,
  fromBloodGroupCode,
  toBloodComponentCode,
} from '../vocabulary';
import {
  byExpiry,
  freshness,
  historiesOf,
  isGone,
  LOOK_AGAIN_MS,
  stateFor,
  stockFigures,
  unitName,
  unitStatus,
} from './bloodRules';
import { BLOOD_UNIT_STATUSES } from './bloodWords';
import { ReceiveBloodUnitModal } from './ReceiveBloodUnitModal';
import { SplitBloodUnitModal } from './SplitBloodUnitModal';
import { exportedStock, historyText, type StockUnit, stockColumns } from './stockColumns';
import './blood-bank.css';

/**
 * An empty string means that the filter is not set. No select box exists for expiry; on this
 * screen its values come from the tiles.
 */
const ANY = { group: '', component: '', status: '', expiry: '' };
type Filters = typeof ANY;

/**
 * An unset filter lets every unit through, and those that are set must all match. Group and
 * component are translated from their codes first, because the select boxes hold the displayed
 * words. A unit that isGone reports as gone matches no expiry filter, whatever its date, so
 * choosing "expired" does not bring up bags that have already left the stock.
 */
const fits = (unit: BloodUnit, { group, component, status, expiry }: Filters) =>
  (!group || fromBloodGroupCode(unit.bloodGroup) === group) &&
  (!component || fromBloodComponentCode(unit.component) === component) &&
  (!status || unitStatus(unit) === status) &&
  (!expiry || (!isGone(unit) && freshness(unit, hospitalDay()) === expiry));

const HERE: FilteredHere<StockUnit, Filters> = {
  textOf: unit => `${unitName(unit)} ${unit.donorName ?? ''}`,
  fits,
};

/** The bags in the fridges: what there is of each group, what spoils, and what comes in and goes out. */
export function BloodBankInventoryScreen({ isLabAdmin = false }: { isLabAdmin?: boolean }) {
  const [isReceiving, setIsReceiving] = useState(false);
  const [splitting, setSplitting] = useState<BloodUnit>();
  const prompt = usePrompt();
  const stock = useRegister({
    name: 'blood units',
    // The issue records may fail on their own: their error becomes undefined and the stock is
    // still listed. A failure to read the units themselves fails the whole load.
    load: async (_, signal) => {
      const [all, records] = await Promise.all([
        readPages((page, limit) => bloodBankService.getUnits({ page, limit }, signal)),
        bloodBankService.getIssueRecords(signal).catch(() => undefined),
      ]);
      const histories = historiesOf(all.rows, records ?? []);
      // Histories are looked up by unitName, so this key has to stay the one historiesOf builds
      // its map with. A unit without an entry gets an undefined history.
      const rows = all.rows.map((unit): StockUnit => ({ ...unit, history: histories.get(unitName(unit)) }));
      // Only a failed request sets the flag. An empty list of records is truthy, so a blood bank
      // that has issued nothing yet is not shown as missing data.
      return { ...all, rows: rows.toSorted(byExpiry), isHistoryMissing: !records };
    },
    filters: ANY,
    here: HERE,
    size: 25,
    changes: ['bloodUnits'],
    every: LOOK_AGAIN_MS,
  });
  const summary = useLoaded({
    load: signal => bloodBankService.getInventorySummary(undefined, signal),
    changes: ['bloodUnits'],
  });

  // Serves both release and discard; the target status picks the wording of the question and
  // whether it is marked as dangerous. A unit being released shows its history in the question,
  // and one being discarded warns if it is reserved for a patient.
  const setStatus = useAction(
    async (unit: StockUnit, status: 'discarded' | 'available') => {
      const isSure = await prompt.confirm({
        title: `Mark unit ${unitName(unit)} as "${status}"?`,
        message:
          status === 'discarded'
            ? `${unitStatus(unit) === 'reserved' ? 'It is kept for a patient, who then needs another unit. ' : ''}Nobody can use it any more, and it does not come back.`
            : [
                historyText(unit.history),
                'It can be given to patients from then on. Its tests have to be negative.',
              ]
                .filter(Boolean)
                .join(' '),
        confirmLabel: status === 'discarded' ? 'Discard unit' : 'Release unit',
        cancelLabel: 'Leave as it is',
        danger: status === 'discarded',
      });
      // Declining returns an empty text before anything is sent. The done option passes the
      // returned text on as it is, so there is no success wording for an action that did not
      // happen.
      if (!isSure) return '';
      await bloodBankService.updateUnitStatus(idOf(unit), status, unit);
      return `Unit marked as ${status}.`;
    },
    { done: text => text, failed: 'Failed to update unit status.', reload: [stock, summary] },
  );

  // Conditions that do not hold leave false or undefined in the list in place of an action. A
  // quarantined unit with a recorded reaction, for example, gets no Release and no Split, and
  // Discard only for a laboratory administrator.
  const actionsOf = (unit: StockUnit) => {
    // What has expired can only be thrown away.
    const state = stateFor(unit, hospitalDay());
    return [
      // Whoever it made ill, nobody else gets it.
      state === 'quarantined' &&
        !unit.history?.reaction && {
          label: 'Release',
          onClick: () => void setStatus.run(unit, 'available'),
          disabled: setStatus.busy,
        },
      state === 'available' &&
        toBloodComponentCode(unit.component) === 'whole_blood' && {
          label: 'Split',
          onClick: () => setSplitting(unit),
        },
      isLabAdmin &&
        !['discarded', 'issued'].includes(state) && {
          label: 'Discard',
          danger: true,
          onClick: () => void setStatus.run(unit, 'discarded'),
          disabled: setStatus.busy,
        },
    ];
  };

  const units = stock.loaded.data?.rows;
  // The loader puts this flag beside the rows, and the cast makes it readable here. It stays
  // undefined until the first load has finished.
  const isHistoryMissing = (stock.loaded.data as { isHistoryMissing?: boolean } | undefined)
    ?.isHistoryMissing;
  // The summary decides whether there are figures at all; rows that have not arrived yet count as
  // an empty list.
  const figures = summary.data && stockFigures(summary.data, units ?? [], hospitalDay());
  // The tiles tell two kinds of missing figure apart: null when the summary failed and nothing was
  // loaded before, undefined while it is still awaited. If a later refresh fails, the earlier
  // figures remain.
  const unknown = summary.error && !summary.data ? null : undefined;
  // Three of the tiles also work as filters through stock.tile. The expiry tiles take a colour
  // only when their count is above zero, and the last tile is left out once the figures are there
  // but hold no groups.
  const tiles: StatTile[] = [
    { label: 'Total Units', value: figures ? figures.total : unknown },
    {
      label: 'Available',
      value: figures ? figures.available : unknown,
      ...stock.tile({ status: 'available' }),
    },
    {
      label: 'Expiring Soon (7d)',
      value: figures ? figures.expiringSoon : unknown,
      color: figures?.expiringSoon ? 'warning' : undefined,
      ...stock.tile({ expiry: 'soon' }),
    },
    {
      label: 'Expired',
      value: figures ? figures.expired : unknown,
      color: figures?.expired ? 'critical' : undefined,
      ...stock.tile({ expiry: 'expired' }),
    },
    ...(figures && !figures.groups
      ? []
      : [{ label: 'Blood Groups Stocked', value: figures ? figures.groups : unknown }]),
  ];
  const reload = () => void Promise.all([stock.reload(), summary.reload()]);

  return (
    <>
      <ActionError of={setStatus} />
      <MissingParts of={isHistoryMissing ? ['why units came back, and reactions to them'] : []} />
      <Register
        of={stock}
        label="Blood units"
        columns={stockColumns}
        tiles={tiles}
        search="Search by unit number or donor..."
        failed="Failed to load blood unit inventory."
        exportAs="blood-units"
        exportColumns={exportedStock}
        actions={actionsOf}
        tools={
          <Button leftSection={<IconPlus size={16} />} onClick={() => setIsReceiving(true)}>
            Receive unit
          </Button>
        }
        empty={
          <EmptyState
            title="No Blood Units Found"
            description="No blood units match the current filters, or inventory is empty."
            size="small"
          />
        }
      >
        <Select
          aria-label="Blood group"
          placeholder="All Blood Groups"
          data={BLOOD_GROUPS}
          clearable
          w={150}
          {...stock.field('group')}
        />
        <Select
          aria-label="Component"
          placeholder="All Components"
          data={BLOOD_COMPONENTS}
          clearable
          w={147}
          {...stock.field('component')}
        />
        <Select
          aria-label="Status"
          placeholder="All Statuses"
          data={BLOOD_UNIT_STATUSES.options}
          clearable
          w={121}
          {...stock.field('status')}
        />
      </Register>
      {isReceiving && (
        <ReceiveBloodUnitModal
          onSuccess={() => {
            // The dialog closes first and the reload is not awaited, so the user does not wait for
            // the lists.
            setIsReceiving(false);
            reload();
          }}
          onClose={() => setIsReceiving(false)}
        />
      )}
      {splitting && (
        <SplitBloodUnitModal
          unit={splitting}
          onSuccess={() => {
            // Clearing the unit is what closes the split dialog, since the same state holds both
            // the choice and the open flag.
            setSplitting(undefined);
            reload();
          }}
          onClose={() => setSplitting(undefined)}
        />
      )}
    </>
  );
}
