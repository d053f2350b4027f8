import { Alert } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { useMemo } from 'react';
import { ConditionTag, conditionOf, dangerOf, isInDanger } from '#areas/patients/shared/ConditionTag';
import { today } from '#core/kit/dates';
import { holdsTyped } from '#core/kit/searchText';
import { capital } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { usualColor } from '#ui/badges/usualColors';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { SaveFileButton } from '#ui/files/SaveFileButton';
import { saveCsv } from '#ui/files/saveFile';
import { PageCard } from '#ui/page/PageCard';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { personColumn } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { loadMedicationList } from './loadMedicationList';
import type { MedicationListRow } from './medicationListRow';
import './medicine-round.css';

interface NurseMedicationListProps {
  userId: string;
  /** Opens somebody's administration record. */
  onOpen: (patientId: string) => void;
}

const columns: Column<MedicationListRow>[] = [
  personColumn('patient', 'Patient', row => [row.name, row.mrn, row.age]),
  {
    id: 'type',
    title: 'Type',
    value: row => row.type,
    cell: row => row.type && <Tag color={usualColor(row.type) ?? 'neutral'}>{row.type}</Tag>,
  },
  {
    id: 'medicines',
    title: 'Active medicines',
    value: row => capital(row.medications.join(', ')),
    whole: true,
  },
  {
    id: 'dispensed',
    title: 'Pharmacy',
    value: row => (row.isDispensed ? 'Dispensed' : 'Awaiting dispense'),
    cell: row => (
      <Tag color={row.isDispensed ? 'neutral' : 'warning'}>
        {row.isDispensed ? 'Dispensed' : 'Awaiting dispense'}
      </Tag>
    ),
  },
  {
    id: 'condition',
    title: 'Condition',
    value: row => conditionOf(row).word,
    cell: row => <ConditionTag of={row} />,
  },
  { id: 'location', title: 'Location', value: row => row.location, whole: true },
];

const exported: Column<MedicationListRow>[] = [
  { id: 'name', title: 'Patient Name', value: row => row.name },
  { id: 'mrn', title: 'Patient ID / MRN', value: row => row.mrn },
  { id: 'age', title: 'Age', value: row => row.age },
  { id: 'type', title: 'Department / Type', value: row => row.type },
  { id: 'condition', title: 'Clinical Condition', value: row => conditionOf(row).word },
  { id: 'medicines', title: 'Active Medications', value: row => row.medications.join(', ') },
  { id: 'location', title: 'Ward Location', value: row => row.location },
];

/** Everybody of the facility who takes medicines now. */
export function NurseMedicationList({ userId, onOpen }: NurseMedicationListProps) {
  const [search, setSearch] = useKept('medications.search', '');
  const [whose, setWhose] = useKept<'all' | 'mine'>('medications.whose', 'all');
  const list = useLoaded({
    remember: 'nursing.medicationList',
    choice: [userId],
    load: signal => loadMedicationList(userId, signal),
    changes: ['medications', 'patients', 'encounters'],
  });
  const shown = useMemo(
    () =>
      (list.data?.rows ?? []).filter(row => {
        const text = [row.name, row.mrn, ...row.medications].join(' ');
        return (whose === 'all' || row.isMine) && holdsTyped(text, search);
      }),
    [list.data, search, whose],
  );
  const save = useAction(() => saveCsv(`prescriptions_eMAR_${today()}.csv`, shown, exported), {
    done: false,
    failed: 'The file could not be saved.',
  });
  return (
    <PageCard title="Patients with medicines" count={list.data && shown.length} flush>
      <Toolbar
        right={
          <SaveFileButton of={save} disabled={shown.length === 0}>
            Export
          </SaveFileButton>
        }
      >
        <SearchBox value={search} onChange={setSearch} placeholder="Patient or medicine" />
        <ViewTabs
          label="Whose patients"
          value={whose}
          onChange={setWhose}
          options={[
            { value: 'all', label: 'All patients' },
            { value: 'mine', label: 'My patients' },
          ]}
        />
      </Toolbar>
      <ActionError of={save} />
      <Loaded from={list} failed="The medicines could not be loaded.">
        {({ isPartial, isMineUnknown, ordersRead }) => (
          <>
            {isMineUnknown && whose === 'mine' && (
              <Alert color="warning" icon={<IconAlertTriangle size={18} />} m="md" py="xs" role="status">
                Not all of your patients could be looked up: see “All patients” too.
              </Alert>
            )}
            {isPartial && (
              <Alert color="warning" icon={<IconAlertTriangle size={18} />} m="md" py="xs" role="status">
                Not all could be loaded: somebody may be missing here, or a medicine of theirs.
              </Alert>
            )}
            {ordersRead !== undefined && (
              <p className="mr-rest">
                Of the newest {ordersRead.toLocaleString('en')} orders; what was ordered before is not listed.
              </p>
            )}
            <DataTable
              name="medications"
              label="Patients with medicines"
              rows={shown}
              columns={columns}
              rowKey={row => row.id}
              people
              critical={dangerOf}
              first={isInDanger}
              pageSize={25}
              onOpen={row => onOpen(row.id)}
              openLabel="Medicines"
              filtered={search !== '' || whose === 'mine'}
              onClearFilters={() => {
                setSearch('');
                setWhose('all');
              }}
              empty="Nobody takes medicines at the moment"
            />
          </>
        )}
      </Loaded>
    </PageCard>
  );
}
