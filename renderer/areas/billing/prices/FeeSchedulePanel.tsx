/*
 * Shows prices in two views, the services of the fee schedule and the consultation fees of the
 * doctors, and opens the dialogs that change them. Each view has its own load, and the doctors'
 * load is tied to their view being chosen. One `opened` state says which dialog is in front and
 * what it works on. Only users with the mayDecide right are offered the ways into those dialogs,
 * and a successful save closes the dialog and reloads both lists.
 */
import { Button, Select } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import { formatDay } from '#core/kit/dates';
import { StateTag } from '#ui/badges/StateTag';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import { twoLines } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { useRegister } from '#ui/table/useRegister';
import { type BillingDoctorEntry, listBillingDoctors } from '../services/billingDoctors';
import { type FeeScheduleItem, feeScheduleService } from '../services/feeScheduleService';
import { ConsultationFee } from '../shared/DoctorFeePicker';
import { priceText } from '../shared/FeeSchedulePicker';
import { useBillingRights } from '../shared/useBillingRights';
import { FEE_SCHEDULE_CATEGORIES } from '../vocabulary';
import { AddFeeScheduleItemModal } from './AddFeeScheduleItemModal';
import { EditFeeScheduleItemModal } from './EditFeeScheduleItemModal';

/**
 * Joins just the ends that are set: both give "from … to …", a start alone gives "from …", and an
 * item with neither gives an empty string.
 */
const period = ({ effectiveFrom, effectiveTo }: FeeScheduleItem) =>
  [effectiveFrom && `from ${formatDay(effectiveFrom)}`, effectiveTo && `to ${formatDay(effectiveTo)}`]
    .filter(Boolean)
    .join(' ');

/**
 * Several columns keep a plain `value` apart from the `cell` that is drawn, so the data behind a
 * cell does not depend on its markup.
 */
const columns: Column<FeeScheduleItem>[] = [
  { id: 'code', title: 'Code', value: item => item.serviceCode },
  {
    id: 'description',
    title: 'Service',
    value: item => item.description,
    cell: twoLines(
      item => item.description,
      item => item.notes,
    ),
    whole: true,
  },
  { id: 'category', title: 'Category', value: item => FEE_SCHEDULE_CATEGORIES.label(item.category) },
  {
    id: 'price',
    title: 'Standard price',
    // The bare number, while priceText draws the cell from the whole item.
    value: item => item.standardPrice,
    cell: priceText,
    align: 'right',
  },
  { id: 'period', title: 'Effective', value: period },
  {
    id: 'status',
    title: 'Status',
    value: item => (item.isActive ? 'Active' : 'Inactive'),
    cell: item => <StateTag>{item.isActive ? 'Active' : 'Inactive'}</StateTag>,
  },
];

/**
 * The fee may be missing on an entry; the cell hands it to ConsultationFee as it is, without
 * putting 0 in its place.
 */
const doctorColumns: Column<BillingDoctorEntry>[] = [
  { id: 'doctor', title: 'Doctor', value: doctor => doctor.name, whole: true },
  { id: 'specialization', title: 'Specialization', value: doctor => doctor.specialization },
  {
    id: 'fee',
    title: 'Consultation fee',
    value: doctor => doctor.consultationFee,
    cell: doctor => <ConsultationFee fee={doctor.consultationFee} />,
    align: 'right',
  },
];

/**
 * A union on `name`, so an edit cannot be opened without its item, while an add may come with a
 * doctor or without. Testing `name` is what lets the render below read `item` or `doctor`.
 */
type Opened = { name: 'add'; doctor?: BillingDoctorEntry } | { name: 'edit'; item: FeeScheduleItem };

/** What every service costs, and what each doctor takes for a consultation. */
export function FeeSchedulePanel() {
  const [view, setView] = useState<'services' | 'doctors'>('services');
  // Undefined means that no dialog is open. As one value holds both kinds, the add and edit
  // dialogs cannot be open together.
  const [opened, setOpened] = useState<Opened>();
  const rights = useBillingRights();
  // Lives in the panel and not in the services view, so the hook and its category filter stay
  // mounted while the doctors are shown.
  const register = useRegister({
    name: 'fee schedule',
    filters: { category: '' },
    size: 20,
    ordered: true,
    load: feeScheduleService.listFeeSchedule,
    changes: ['fee-schedule'],
  });
  // The condition keeps the doctors from being asked for while the services view, which is the
  // first one shown, has no use for them.
  const doctors = useLoaded({
    when: view === 'doctors',
    load: signal => listBillingDoctors({}, signal),
    changes: ['staff', 'doctors'],
  });
  // Used alone when a dialog is dismissed, where nothing was saved and no reload is needed.
  const close = () => setOpened(undefined);
  // Reloads both lists whichever view is showing, because the add dialog opened from the services
  // view can also end up setting a doctor's fee. Neither reload is awaited, so the dialog closes
  // at once.
  const done = () => {
    close();
    void register.reload();
    void doctors.reload();
  };
  return (
    <>
      <PageHeader title="Fee Schedule">
        <ViewTabs
          label="Prices of"
          value={view}
          onChange={setView}
          options={[
            { value: 'services', label: 'Services' },
            { value: 'doctors', label: 'Doctors' },
          ]}
        />
        {rights.mayDecide && (
          <Button leftSection={<IconPlus size={16} />} onClick={() => setOpened({ name: 'add' })}>
            Add item
          </Button>
        )}
      </PageHeader>
      {view === 'services' ? (
        <Register
          of={register}
          label="Services"
          columns={columns}
          search="Service or code"
          onOpen={rights.mayDecide ? item => setOpened({ name: 'edit', item }) : undefined}
          openLabel="Edit"
          empty={<EmptyState type="billing" title="No priced services yet" />}
        >
          <Select
            aria-label="Category"
            placeholder="All categories"
            data={FEE_SCHEDULE_CATEGORIES.options}
            w={180}
            clearable
            {...register.field('category')}
          />
        </Register>
      ) : (
        <PageCard flush>
          <Loaded from={doctors} failed="The doctors could not be loaded." empty="No doctors yet">
            {rows => (
              <DataTable
                label="Doctors"
                name="doctors' fees"
                rows={rows}
                columns={doctorColumns}
                pageSize={20}
                next={doctor =>
                  rights.mayDecide
                    ? { label: 'Set fee', onClick: () => setOpened({ name: 'add', doctor }) }
                    : undefined
                }
              />
            )}
          </Loaded>
        </PageCard>
      )}
      {opened?.name === 'add' && (
        <AddFeeScheduleItemModal doctor={opened.doctor} onClose={close} onSuccess={done} />
      )}
      {opened?.name === 'edit' && (
        <EditFeeScheduleItemModal item={opened.item} onClose={close} onSuccess={done} />
      )}
    </>
  );
}
