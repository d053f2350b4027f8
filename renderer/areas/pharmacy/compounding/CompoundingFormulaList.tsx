import { Button } from '@mantine/core';
import { useState } from 'react';
import { StateTag } from '#ui/badges/StateTag';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import type { LoadedState } from '#ui/data/useLoaded';
import { statusActionOf } from '#ui/dialogs/statusActions';
import { useStatusActions } from '#ui/dialogs/useStatusActions';
import { PageCard } from '#ui/page/PageCard';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { inWords, pharmacyErrorMessage } from '../services/pharmacyErrors';
import { pharmacyService } from '../services/pharmacyService';
import { CompoundingFormulaEditor } from './CompoundingFormulaEditor';
import type { CompoundingFormula } from './compoundingRules';

type Row = CompoundingFormula;

const columns: Column<Row>[] = [
  { id: 'name', title: 'Name', value: row => row.name, whole: true },
  {
    id: 'yield',
    title: 'Yield',
    value: row => `${row.yieldQuantity ?? '—'} ${row.yieldUnit}`.trim(),
    width: 120,
  },
  { id: 'ingredients', title: 'Ingredients', value: row => row.ingredients.length, width: 120 },
  {
    id: 'life',
    title: 'Shelf Life',
    value: row => (row.shelfLifeDays ? `${row.shelfLifeDays} days` : '—'),
    width: 120,
  },
  {
    id: 'status',
    title: 'Status',
    value: row => (row.superseded ? 'Superseded' : 'Active'),
    cell: row => <StateTag>{row.superseded ? 'Superseded' : 'Active'}</StateTag>,
    width: 130,
  },
];

const supersede = statusActionOf<Row>()({
  label: 'Supersede',
  when: row => !row.superseded,
  warn: row => `Supersede "${row.name}"? It can't be chosen for new batches any more.`,
  keep: 'Keep formula',
  send: row =>
    pharmacyService
      .updateCompoundingFormula(row.id, { superseded: true })
      .catch(inWords(pharmacyErrorMessage)),
  done: row => `${row.name} superseded`,
});

export function CompoundingFormulaList({ formulas }: { formulas: LoadedState<Row[]> }) {
  const [edited, setEdited] = useState<Row | 'new'>();
  const steps = useStatusActions<Row>({ about: row => row.name, reload: formulas });
  return (
    <>
      <ActionError of={steps} />
      <PageCard
        title="Formulas"
        flush
        tools={<Button onClick={() => setEdited('new')}>+ New Formula</Button>}
      >
        <Loaded
          from={formulas}
          failed="The formulas could not be loaded."
          empty="No compounding formulas yet."
        >
          {rows => (
            <DataTable
              label="Formulas"
              rows={rows}
              columns={columns}
              next={row => ({ label: 'Edit', onClick: () => setEdited(row) })}
              actions={row => steps.rowActions(row, [supersede])}
            />
          )}
        </Loaded>
      </PageCard>
      {steps.dialog}
      {edited && (
        <CompoundingFormulaEditor
          formula={edited === 'new' ? undefined : edited}
          reload={formulas}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  );
}
