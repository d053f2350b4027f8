import { Text } from '@mantine/core';
import { useState } from 'react';
import { formatMoney } from '#core/display/money';
import { Tag } from '#ui/badges/Tag';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { type FilteredHere, useRegister } from '#ui/table/useRegister';
import { pharmacyService } from '../services/pharmacyService';
import { MedicineName } from '../stock/stockColumns';
import {
  atRisk,
  EXPIRY_HORIZONS,
  type ExpiryAlert,
  expiryAlertOf,
  type HorizonKey,
  horizonOf,
} from './expiryRules';
import { WriteOffDialog } from './WriteOffDialog';

const columns: Column<ExpiryAlert>[] = [
  {
    id: 'medicine',
    title: 'Medicine',
    value: row => row.medicineName,
    cell: row => <MedicineName name={row.medicineName} detail={row.supplier} />,
  },
  { id: 'batch', title: 'Batch', value: row => row.batch },
  { id: 'quantity', title: 'Qty', value: row => row.quantity || undefined, align: 'right' },
  { id: 'expiry', title: 'Expiry date', value: row => row.expiryDate },
  {
    id: 'days',
    title: 'Days left',
    value: row => row.days,
    cell: ({ days }) =>
      days === undefined ? (
        '—'
      ) : (
        <Tag color={horizonOf(days)?.color}>{days < 0 ? 'Expired' : `${days}d`}</Tag>
      ),
    align: 'left',
  },
  {
    id: 'risk',
    title: 'Value at risk',
    value: atRisk,
    cell: row => (atRisk(row) > 0 ? formatMoney(atRisk(row)) : '—'),
    align: 'right',
  },
];

interface Filters {
  horizon: HorizonKey | '';
}
const ALL: Filters = { horizon: '' };

const HERE: FilteredHere<ExpiryAlert, Filters> = {
  textOf: row => `${row.medicineName} ${row.batch} ${row.supplier}`,
  fits: (row, { horizon }) => !horizon || horizonOf(row.days)?.key === horizon,
  limit: 10_000,
};

async function load(_query: object, signal?: AbortSignal) {
  const rows = (await pharmacyService.getExpiryAlerts(180, signal)).map(expiryAlertOf);
  return { rows, total: rows.length };
}

const hasExpired = ({ days, medicineId }: ExpiryAlert) => days !== undefined && days < 0 && medicineId !== '';

/** What has expired or will within half a year, while something can still be done about it. */
export function ExpiryHorizonsTab() {
  const [writtenOff, writeOff] = useState<ExpiryAlert>();
  const register = useRegister({
    name: 'expiry horizons',
    load,
    filters: ALL,
    here: HERE,
    size: 25,
    sort: { by: 'expiry' },
    changes: ['stock-inventory', 'stock-batches'],
  });
  const all = register.loaded.data?.rows;
  const writeOffStep = (row: ExpiryAlert) => ({ label: 'Write off', onClick: () => writeOff(row) });
  const value = register.rows.reduce((sum, row) => sum + atRisk(row), 0);
  const { horizon } = register.filters;
  return (
    <>
      <PageHeader
        title="Expiry horizons"
        detail="Stock expiring within 6 months — review, transfer, quarantine or mark for destruction"
      >
        {value > 0 && <Text fw={600}>Value at risk: {formatMoney(value)}</Text>}
      </PageHeader>
      <Register
        of={register}
        label="Expiring stock"
        columns={columns}
        people
        search="Search medicine, batch or supplier…"
        exportAs="expiring-stock"
        next={row => (hasExpired(row) ? writeOffStep(row) : undefined)}
        actions={row => [row.medicineId !== '' && !hasExpired(row) && writeOffStep(row)]}
        empty={
          <EmptyState
            type="prescription"
            size="small"
            title="No Expiring Stock"
            description={horizon ? 'No items in this horizon.' : 'No stock expiring within 6 months.'}
          />
        }
      >
        <ViewTabs
          label="Horizon"
          options={[
            { value: '', label: 'All', count: all?.length },
            ...EXPIRY_HORIZONS.map(({ key, label }) => ({
              value: key,
              label,
              count: all?.filter(row => horizonOf(row.days)?.key === key).length,
            })),
          ]}
          value={horizon}
          onChange={next => register.set({ horizon: next === horizon ? '' : next })}
        />
      </Register>
      {writtenOff && (
        <WriteOffDialog
          batch={{
            key: writtenOff.id,
            medicineId: writtenOff.medicineId,
            medicineName: writtenOff.medicineName,
            batchNumber: writtenOff.batch,
            expiryDate: writtenOff.expiryDate,
            quantity: writtenOff.quantity,
            unitPrice: writtenOff.unitPrice,
            drugCode: '',
            unit: '',
          }}
          reason={hasExpired(writtenOff) ? 'expired' : ''}
          onClose={() => writeOff(undefined)}
        />
      )}
    </>
  );
}
