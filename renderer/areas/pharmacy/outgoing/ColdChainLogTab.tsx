import { Autocomplete, Button, Pill, SimpleGrid, Textarea } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import { inOtherWords } from '#core/http/ApiError';
import { formatTime, parseMoment, toIsoDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { ChosenPill } from '#ui/inputs/ChosenPill';
import { NumberField } from '#ui/inputs/NumberField';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { PageHeader } from '#ui/page/PageHeader';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { type RegisterQuery, useRegister } from '#ui/table/useRegister';
import { pharmacyErrorMessage } from '../services/pharmacyErrors';
import { pharmacyService } from '../services/pharmacyService';
import { StockMedicineSearch } from '../ward-supply/StockMedicineSearch';
import {
  COLD_CHAIN_RANGE,
  type ColdChainReading,
  checkReading,
  coldChainReadingOf,
  type ReadingForm,
  readingBody,
} from './coldChainRules';

function momentText(at: string): string {
  const moment = parseMoment(at);
  return moment ? `${toIsoDay(moment)} ${formatTime(moment)}` : '—';
}

const degrees = (value: number | undefined) => (value === undefined ? '—' : `${value} °C`);

const columns: Column<ColdChainReading>[] = [
  {
    id: 'device',
    title: 'Device',
    value: row => row.device,
    cell: row => (
      <span className="ps-lines">
        <b>{row.device || '—'}</b>
        {row.location !== row.device && <small>{row.location}</small>}
        <SyncPendingBadge item={row} />
      </span>
    ),
  },
  { id: 'at', title: 'Time', value: row => momentText(row.at) },
  { id: 'min', title: 'Lowest', value: row => row.min, cell: row => degrees(row.min), align: 'right' },
  { id: 'max', title: 'Highest', value: row => row.max, cell: row => degrees(row.max), align: 'right' },
  {
    id: 'state',
    title: 'State',
    value: row => (row.isExcursion ? 'Excursion' : 'In range'),
    cell: row => (
      <Tag color={row.isExcursion ? 'critical' : 'good'}>{row.isExcursion ? 'Excursion' : 'In range'}</Tag>
    ),
  },
  { id: 'medicines', title: 'Stored medicines', value: row => row.medicines, whole: true },
  { id: 'notes', title: 'Notes', value: row => row.notes, whole: true },
  { id: 'by', title: 'Recorded by', value: row => row.recorder || 'Pharmacy staff' },
];

async function load({ page, limit, search }: RegisterQuery<object>, signal?: AbortSignal) {
  const found = await pharmacyService.getColdChainLogs({ page, limit, search }, signal);
  return { total: found.total, rows: found.rows.map(coldChainReadingOf) };
}

/** The temperatures of fridges and cold stores, and when they were wrong. */
export function ColdChainLogTab() {
  const [isNew, setIsNew] = useState(false);
  const register = useRegister({
    name: 'cold chain',
    load,
    ordered: true,
    changes: ['cold-chain-logs'],
  });
  return (
    <>
      <PageHeader
        title="Cold-chain log"
        detail={`Safe from ${COLD_CHAIN_RANGE.min} to ${COLD_CHAIN_RANGE.max} °C`}
      >
        <Button leftSection={<IconPlus size={16} />} onClick={() => setIsNew(true)}>
          New reading
        </Button>
      </PageHeader>
      <Register
        of={register}
        label="Cold-chain readings"
        columns={columns}
        people
        critical={row => row.isExcursion}
        search="Device, location or medicine"
        exportAs="cold-chain-log"
        empty="No reading yet"
      />
      {isNew && (
        <NewReadingDialog
          known={register.rows}
          reload={register}
          onSaved={() => register.set({})}
          onClose={() => setIsNew(false)}
        />
      )}
    </>
  );
}

const EMPTY: ReadingForm = {
  deviceId: '',
  location: '',
  minTemp: '',
  maxTemp: '',
  notes: '',
  medicines: [],
};

interface NewReadingDialogProps {
  /** Earlier readings: their devices and places are offered. */
  known: readonly ColdChainReading[];
  reload: { reload: () => Promise<void> };
  onSaved: () => void;
  onClose: () => void;
}

const once = (texts: string[]) => [...new Set(texts.filter(Boolean))].sort();

function NewReadingDialog({ known, reload, onSaved, onClose }: NewReadingDialogProps) {
  const draft = useDraft({
    first: EMPTY,
    check: checkReading,
    save: (form: ReadingForm) =>
      pharmacyService.createColdChainLog(readingBody(form)).catch((error: unknown) => {
        throw inOtherWords(
          error,
          pharmacyErrorMessage(error, 'Could not save this reading. Please try again.'),
        );
      }),
    reload,
    done: 'Reading saved',
    onDone: () => {
      onSaved();
      onClose();
    },
  });
  const { values, field, change } = draft;
  const isOutside =
    (values.minTemp !== '' && values.minTemp < COLD_CHAIN_RANGE.min) ||
    (values.maxTemp !== '' && values.maxTemp > COLD_CHAIN_RANGE.max);
  const temperature = { unit: '°C', decimals: 1, withAsterisk: true };
  return (
    <FormDialog title="New reading" draft={draft} submit="Save reading" onClose={onClose}>
      <SimpleGrid cols={{ base: 1, xs: 2 }} mb="sm">
        <Autocomplete
          label="Device"
          withAsterisk
          data={once(known.map(row => row.device))}
          {...field('deviceId')}
        />
        <Autocomplete
          label="Location"
          placeholder="As the device if left blank"
          data={once(known.map(row => row.location))}
          {...field('location')}
        />
        <NumberField label="Lowest temperature" {...temperature} {...field('minTemp')} />
        <NumberField label="Highest temperature" {...temperature} {...field('maxTemp')} />
      </SimpleGrid>
      {isOutside && (
        <p className="ps-outside" role="status">
          Outside {COLD_CHAIN_RANGE.min} to {COLD_CHAIN_RANGE.max} °C: this is an excursion. Keep the
          medicines apart until somebody has decided about them. What can't be used is written off under
          Write-offs.
        </p>
      )}
      <StockMedicineSearch
        label="Stored medicines"
        placeholder="Add what is kept in it…"
        mb="xs"
        value={null}
        onChange={picked =>
          picked &&
          !values.medicines.some(each => each.key === picked.key) &&
          change({ medicines: [...values.medicines, picked] })
        }
      />
      {values.medicines.length > 0 && (
        <Pill.Group mb="sm">
          {values.medicines.map(each => (
            <ChosenPill
              key={each.key}
              name={each.medicineName}
              onRemove={() => change({ medicines: values.medicines.filter(other => other !== each) })}
            >
              {each.medicineName} {each.batchNumber && `(${each.batchNumber})`}
            </ChosenPill>
          ))}
        </Pill.Group>
      )}
      <Textarea label="Notes" rows={2} mb="md" {...field('notes')} />
    </FormDialog>
  );
}
