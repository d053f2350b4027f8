/*
 * Lists the balances left over from partial fills, in an open and a fulfilled tab, page by page
 * from the service. The tab and the search travel with each query through load, so the narrowing
 * is not done here. An open row offers two ways on: dispensing the rest, which is handed to the
 * parent through onDispense, or writing it off. The write-off goes through a dialog that asks for
 * a reason, and the register is passed to that dialog as what to reload.
 */
import { Text } from '@mantine/core';
import { useState } from 'react';
import { unparted } from '#core/display/measures';
import { inOtherWords } from '#core/http/ApiError';
import { Tag } from '#ui/badges/Tag';
import { ReasonDialog } from '#ui/dialogs/ReasonDialog';
import { EmptyState } from '#ui/feedback/EmptyState';
import { ViewTabs } from '#ui/page/ViewTabs';
import { dayColumn, patientColumn } from '#ui/table/columns';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { type RegisterQuery, useRegister } from '#ui/table/useRegister';
import { countText } from '../services/countedUnits';
import type { OwingRecord } from '../services/owings';
import { pharmacyErrorMessage } from '../services/pharmacyErrors';
import { pharmacyService } from '../services/pharmacyService';
import { NOT_PERMITTED, usePharmacyCapabilities } from '../services/usePharmacyCapabilities';
import '../prescriptions/prescriptions.css';

const TABS = [
  { value: 'open', label: 'Open' },
  { value: 'fulfilled', label: 'Fulfilled' },
] as const;

/**
 * Both spellings of the status occur in the check, so a row counts as written off with either.
 * Without the second one such a row would be tagged as fulfilled.
 */
const isWrittenOff = ({ status }: OwingRecord) => ['written-off', 'written_off'].includes(status);

const columns: Column<OwingRecord>[] = [
  patientColumn(row => row.person),
  {
    id: 'medicine',
    title: 'Medication',
    value: row => row.medicationName,
    // An open row bears no tag. Whatever else is not written off is shown as fulfilled, so a new
    // status would also get that tag unless a case is added here.
    cell: row => (
      <span className="ui-whole">
        {unparted(row.medicationName)}{' '}
        {row.status !== 'open' &&
          (isWrittenOff(row) ? (
            <>
              <Tag color="neutral">Written off</Tag>
              {row.writeOffReason && <small className="rx-more">{row.writeOffReason}</small>}
            </>
          ) : (
            <Tag color="good">Fulfilled</Tag>
          ))}
      </span>
    ),
  },
  { id: 'quantity', title: 'Qty owed', value: row => countText(row.quantityOwed, row.unit) },
  dayColumn('created', 'Date created', row => row.createdAt, { missing: 'N/A' }),
  { id: 'order', title: 'Order', value: row => row.orderNumber },
];

/**
 * The starting filter, and also the source of the type that load gets its query in: a further
 * filter added here reaches getOwings through the spread.
 */
const FILTERS = { status: 'open' };

/**
 * The search is taken out of the query and sent under the name patientName. The tab "open" with "
 * Kila " typed gives status "open" and patientName "Kila"; with nothing typed the key is left out
 * altogether.
 */
const load = ({ search, ...query }: RegisterQuery<typeof FILTERS>, signal?: AbortSignal) =>
  pharmacyService.getOwings({ ...query, ...(search && { patientName: search.trim() }) }, signal);

interface OwingsPageProps {
  /** Leads to the prescription that the rest belongs to. */
  onDispense: (owing: OwingRecord) => void;
}

/** What the pharmacy still owes its patients after handing out a part. */
export function OwingsPage({ onDispense }: OwingsPageProps) {
  const { permissions } = usePharmacyCapabilities();
  // The row whose write-off is being asked about. The dialog is open exactly while this is set,
  // and closing it sets it back to undefined.
  const [written, writeOff] = useState<OwingRecord>();
  const register = useRegister({
    name: 'pharmacy owings',
    load,
    filters: FILTERS,
    tabs: ['status'],
    size: 20,
    ordered: true,
    changes: ['owings'],
  });
  // Both row steps test the tab and the row's own status, so a row that is no longer open gets
  // neither step even while it is listed under the open tab.
  const isOpen = register.filters.status === 'open';
  const typed = register.search.trim();
  return (
    <>
      <Text size="sm" c="gray.7" mb="sm">
        Partial-fill balances owed to patients. An owing closes itself once the remainder is fully dispensed —
        use Write Off only when it will never be fulfilled.
      </Text>
      <Register
        of={register}
        label="Owings"
        columns={columns}
        people
        search="Search by patient name"
        next={row =>
          isOpen && row.status === 'open' ? { label: 'Dispense', onClick: () => onDispense(row) } : undefined
        }
        actions={row =>
          isOpen && row.status === 'open'
            ? [
                {
                  label: 'Write Off',
                  danger: true,
                  disabled: !permissions.canApproveWriteOff,
                  hint: permissions.canApproveWriteOff ? undefined : NOT_PERMITTED,
                  // Only opens the dialog; nothing is sent before a reason is confirmed there.
                  onClick: () => writeOff(row),
                },
              ]
            : []
        }
        empty={
          <EmptyState
            type="billing"
            size="small"
            title={isOpen ? 'No Open Owings' : 'No Fulfilled Owings'}
            description={
              typed
                ? `No owings match "${typed}".`
                : isOpen
                  ? 'No outstanding partial-fill balances right now.'
                  : 'No owings have been fulfilled or written off yet.'
            }
          />
        }
      >
        <ViewTabs label="State" options={TABS} {...register.field('status')} />
      </Register>
      {written && (
        <ReasonDialog
          title="Write off owing"
          message={`${written.patientName} — ${written.medicationName} (${written.quantityOwed} owed). This cannot be undone.`}
          placeholder="Reason for writing off this owing…"
          confirmLabel="Write Off"
          danger
          required={false}
          onConfirm={async reason => {
            // The dialog is told that the reason is not required, so an empty one is turned away
            // here, with this wording and before any request.
            if (!reason) throw new Error('A reason is required to write off this owing.');
            try {
              await pharmacyService.writeOffOwing(written.id, reason);
            } catch (error) {
              // Thrown again in readable words instead of being swallowed: a normal return would
              // pass for a finished write-off.
              throw inOtherWords(
                error,
                pharmacyErrorMessage(error, 'Failed to write off this owing. Please try again.'),
              );
            }
          }}
          done="Owing written off"
          reload={register}
          onClose={() => writeOff(undefined)}
        />
      )}
    </>
  );
}
