import { Button, Select } from '@mantine/core';
import { useMemo } from 'react';
import { pageWhere } from '#core/kit/pageWhere';
import { PageHeader } from '#ui/page/PageHeader';
import { SearchBox } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { ScreenProps } from '#ui/shell/screen';
import { Register } from '#ui/table/Register';
import { type RegisterQuery, useRegister } from '#ui/table/useRegister';
import type { PrescriptionPage } from '../services/dispensingCalls';
import { pharmacyService } from '../services/pharmacyService';
import { hasLeft } from '../services/prescriptionRows';
import { CDS_SEVERITY_STYLES } from '../vocabulary';
import { isContraindicated } from './cdsAlertTier';
import { prescriptionColumns as columns } from './prescriptionColumns';
import { usePrescriptionActions } from './usePrescriptionActions';
import './prescriptions.css';

/** The lists of the prescriptions page, in the order of a prescription's way. */
export const PHARMACY_ORDER_TABS = [
  { value: 'pending', label: 'Pending', empty: 'No prescriptions wait for review' },
  { value: 'approved', label: 'Approved', empty: 'Nothing waits to be dispensed' },
  { value: 'stock-hold', label: 'Stock hold', empty: 'No prescription waits for stock' },
  { value: 'awaiting-collection', label: 'Awaiting collection', empty: 'Everything was collected' },
  { value: 'completed', label: 'Completed', empty: 'Nothing was completed yet' },
  { value: 'returned', label: 'Returned', empty: 'Nothing was returned' },
] as const;

const FILTERS = { tab: 'pending', cdsSeverity: '' };

async function load(
  { tab = 'pending', ...query }: RegisterQuery<typeof FILTERS>,
  signal?: AbortSignal,
): Promise<PrescriptionPage> {
  const read = (page: number, limit: number) =>
    tab === 'pending'
      ? pharmacyService.getPendingPrescriptions({ ...query, page, limit }, signal)
      : pharmacyService.getPrescriptions({ tab, ...query, page, limit }, signal);
  const found = await pageWhere(read, query, row => !hasLeft(row, tab));
  if (tab !== 'awaiting-collection') return found;
  // "dispensed" reads as if somebody were still at it.
  return { ...found, rows: found.rows.map(row => ({ ...row, status: 'ready_for_collection' })) };
}

const PENDING = [
  columns.rx,
  columns.patient,
  columns.medicines,
  columns.prescriber,
  columns.cds,
  columns.waitsSince,
];
const OTHERS = [
  columns.rx,
  columns.patient,
  columns.medicines,
  columns.prescriber,
  columns.status,
  columns.received,
];

interface PrescriptionsPageProps extends ScreenProps {
  initialTab?: string;
}

/** Prescriptions of the facility, by how far they have come. */
export function PrescriptionsPage({ initialTab, onNavigate }: PrescriptionsPageProps) {
  const filters = useMemo(() => ({ ...FILTERS, tab: initialTab ?? FILTERS.tab }), [initialTab]);
  const register = useRegister({
    name: initialTab ? undefined : 'pharmacy prescriptions',
    load,
    filters,
    tabs: ['tab'],
    size: 25,
    ordered: true,
    changes: ['orders', 'prescriptions', 'dispensing'],
  });
  const { tab } = register.filters;
  const actions = usePrescriptionActions({ reload: [register], rows: register.rows });
  const isPending = tab === 'pending';
  const openPatient = (patientId: string) =>
    onNavigate('patient-profile', { patientId, returnTo: 'prescriptions' });
  return (
    <>
      <PageHeader title="Prescriptions" />
      {actions.notices}
      <Register
        of={register}
        label="Prescriptions"
        columns={isPending ? PENDING : OTHERS}
        people
        critical={row => isPending && isContraindicated(row)}
        first={isPending ? isContraindicated : undefined}
        empty={PHARMACY_ORDER_TABS.find(each => each.value === tab)?.empty}
        next={row => actions.next(row, tab)}
        actions={row => [
          ...actions.more(row, tab),
          row.patientId !== '' && {
            label: 'Medicines of the patient',
            onClick: () => openPatient(row.patientId),
          },
        ]}
        chosen={
          isPending && actions.mayChoose
            ? (rows, unchoose) => (
                <>
                  <Button
                    variant="default"
                    disabled={actions.busy || !actions.canVerify}
                    onClick={() => actions.openReturn(rows)}
                  >
                    Return
                  </Button>
                  <Button
                    loading={actions.busy}
                    disabled={!actions.canVerify}
                    onClick={async () => (await actions.approveAll(rows)) && unchoose()}
                  >
                    Approve {rows.length}
                  </Button>
                </>
              )
            : undefined
        }
      >
        {/* Its width is the same with and without the field at the end: the tabs stay under the pointer. */}
        <SearchBox
          value={register.search}
          onChange={register.setSearch}
          placeholder="Patient, medicine or Rx ID"
          width={230}
        />
        <ViewTabs label="State" options={PHARMACY_ORDER_TABS} {...register.field('tab')} />
        {isPending && (
          <Select
            aria-label="CDS severity"
            placeholder="CDS severity"
            w={160}
            clearable
            data={CDS_SEVERITY_STYLES.options}
            {...register.field('cdsSeverity')}
          />
        )}
      </Register>
      {actions.dialogs}
    </>
  );
}
