import { Button, Select } from '@mantine/core';
import { IconPlus, IconUserOff } from '@tabler/icons-react';
import { useState } from 'react';
import { holdsTyped } from '#core/kit/searchText';
import { Tag } from '#ui/badges/Tag';
import { vocabulary } from '#ui/badges/vocabulary';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { patientName } from '#ui/people/patientFacts';
import { badgeColumn, patientColumn } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { type SamplePatient, samplePatients } from './samplePatients';

const encounterType = vocabulary({ IPD: ['IPD'], OPD: ['OPD'], ED: ['ED'] });
const condition = vocabulary({
  stable: ['Stable'],
  critical: ['Critical'],
  waiting: ['Waiting'],
  urgent: ['Urgent'],
  moderate: ['Moderate', 'yellow'],
});

// Columns stand outside the component, in a file of their own once there are many.
export const patientColumns: Column<SamplePatient>[] = [
  patientColumn(patient => patient),
  badgeColumn('type', 'Type', row => row.type, encounterType),
  { id: 'ward', title: 'Ward', value: row => row.ward },
  {
    id: 'vitals',
    title: 'Vitals',
    cell: row => row.vitals.map(vital => <Tag key={vital}>{vital}</Tag>),
  },
  { id: 'note', title: 'Note', value: row => row.note },
  {
    id: 'status',
    title: 'Status',
    value: row => row.condition,
    cell: row => <condition.Badge of={row.condition} dot />,
  },
];

/** A list as most screens have it: title and main action, tools, table, pages. */
export function ListScreen() {
  const [search, setSearch] = useState('');
  const [type, setType] = useState('all');
  const rows = samplePatients(148).filter(
    row => (type === 'all' || row.type === type) && holdsTyped(patientName(row), search),
  );
  return (
    <div style={{ padding: 20 }}>
      <PageHeader title="Patients">
        <Button leftSection={<IconPlus size={16} />}>Register patient</Button>
      </PageHeader>
      <PageCard flush>
        <Toolbar right={<Button variant="default">Filters</Button>}>
          <SearchBox value={search} onChange={setSearch} placeholder="Name, patient number or phone" />
          <ViewTabs
            label="Type of visit"
            value={type}
            onChange={setType}
            options={[{ value: 'all', label: 'All' }, ...encounterType.options]}
          />
          <Select aria-label="Ward" placeholder="Ward" data={['Ward 1', 'Ward 3']} w={170} clearable />
        </Toolbar>
        <DataTable
          label="Patients"
          rows={rows}
          columns={patientColumns}
          people
          pageSize={12}
          critical={row => row.condition === 'critical'}
          onOpen={row => console.log('open', row.id)}
          actions={row => [
            { label: 'Print label', onClick: () => console.log('label', row.id) },
            row.type === 'IPD' && {
              label: 'Discharge',
              icon: <IconUserOff size={16} />,
              danger: true,
              onClick: () => {},
            },
          ]}
          filtered={search !== '' || type !== 'all'}
          onClearFilters={() => {
            setSearch('');
            setType('all');
          }}
          empty="No patients yet"
        />
      </PageCard>
    </div>
  );
}
