import { Button, Select } from '@mantine/core';
import { useState } from 'react';
import { formatDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { pharmacyService } from '../services/pharmacyService';
import { CompoundingBatchDetail } from './CompoundingBatchDetail';
import {
  batchOf,
  COMPOUNDING_BATCH_STATUSES,
  type CompoundingBatch,
  type CompoundingFormula,
  isPastUse,
} from './compoundingRules';
import { NewCompoundingBatchModal } from './NewCompoundingBatchModal';

type Row = CompoundingBatch;

const columns: Column<Row>[] = [
  { id: 'formula', title: 'Formula', value: row => row.formula, whole: true },
  {
    id: 'status',
    title: 'Status',
    value: row => COMPOUNDING_BATCH_STATUSES.label(row.status) || 'Unknown',
    cell: row => <COMPOUNDING_BATCH_STATUSES.Badge of={row.status || 'Unknown'} />,
    width: 150,
  },
  { id: 'prepared', title: 'Prepared By', value: row => row.preparedBy.name },
  { id: 'checked', title: 'Checked By', value: row => row.checkedBy.name },
  {
    id: 'beyond',
    title: 'Beyond Use Date',
    value: row => row.beyondUseDate,
    cell: row => (
      <>
        {formatDay(row.beyondUseDate)}{' '}
        {isPastUse(row) && row.status !== 'rejected' && <Tag color="critical">Expired</Tag>}
      </>
    ),
    width: 190,
  },
];

interface CompoundingBatchListProps {
  formulas: LoadedState<CompoundingFormula[]>;
  currentUserId: string;
}

export function CompoundingBatchList({ formulas, currentUserId }: CompoundingBatchListProps) {
  const [status, setStatus] = useState('');
  const [open, setOpen] = useState<Row>();
  const [isAdding, setIsAdding] = useState(false);
  const batches = useLoaded({
    view: [status],
    load: async signal =>
      (await pharmacyService.getCompoundingBatches(status || undefined, signal)).map(batchOf),
    changes: ['compounding-batches'],
  });
  const shown = open && (batches.data?.find(({ id }) => id === open.id) ?? open);
  return (
    <>
      <PageCard
        title="Batches"
        flush
        tools={
          <span className="cmp-tools">
            <Select
              aria-label="Status"
              allowDeselect={false}
              w={170}
              data={[{ value: '', label: 'All Statuses' }, ...COMPOUNDING_BATCH_STATUSES.options]}
              value={status}
              onChange={chosen => setStatus(chosen ?? '')}
            />
            <Button onClick={() => setIsAdding(true)}>+ New Batch</Button>
          </span>
        }
      >
        <Loaded
          from={batches}
          failed="The batches could not be loaded."
          empty="No compounding batches found."
        >
          {rows => <DataTable label="Batches" rows={rows} columns={columns} onOpen={setOpen} />}
        </Loaded>
      </PageCard>
      {isAdding && (
        <NewCompoundingBatchModal formulas={formulas} reload={batches} onClose={() => setIsAdding(false)} />
      )}
      {shown && (
        <CompoundingBatchDetail
          key={shown.id}
          batch={shown}
          formula={formulas.data?.find(({ id }) => id === shown.formulaId)}
          currentUserId={currentUserId}
          reload={batches}
          onClose={() => setOpen(undefined)}
        />
      )}
    </>
  );
}
