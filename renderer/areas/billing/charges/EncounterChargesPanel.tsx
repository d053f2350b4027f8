/*
 * Lists the charge accounts and leads from a patient or a row to the view of one account. A choice
 * made in the picker either opens that account at once or narrows the table, depending on whether
 * the patient has other accounts. A choice made before the accounts have loaded is kept and
 * decided again when they arrive, unless a dialog is open. The dialogs and the way back from an
 * account reload the list.
 */
import { Alert, Button } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import { momentText } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { Toolbar } from '#ui/page/Toolbar';
import { moneyColumn, patientColumn } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { type ChargeAccount, chargesService } from '../services/chargesService';
import { type BillingPatient, billingPatientOf } from '../services/facilityPatients';
import { PatientEncounterPicker } from '../shared/PatientEncounterPicker';
import { useBillingRights } from '../shared/useBillingRights';
import { CHARGE_ENCOUNTER_TYPES } from '../vocabulary';
import { AccountView } from './AccountView';
import { BulkGenerateInvoicesModal } from './BulkGenerateInvoicesModal';
import { PostChargeModal } from './PostChargeModal';

const columns: Column<ChargeAccount>[] = [
  patientColumn(row => ({ ...row, patientName: row.patientName || row.encounterId.slice(0, 8) })),
  { id: 'type', title: 'Encounter', value: row => CHARGE_ENCOUNTER_TYPES.label(row.encounterType) },
  {
    id: 'place',
    title: 'Ward and bed',
    // Parts that are missing are dropped, so a patient who is still here shows the place alone,
    // and one who has gone shows "left" with the time after it.
    value: row => [row.place, row.endedAt && `left ${momentText(row.endedAt)}`].filter(Boolean).join(' · '),
  },
  { id: 'charges', title: 'Charges', value: row => row.chargeCount, align: 'right' },
  moneyColumn('total', 'Running total', row => row.runningTotal),
  {
    id: 'status',
    title: 'Status',
    // The plain status is the column's value, while the cell shows a tag. Any status other than
    // 'ready' or 'closed' appears as "Open".
    value: row => row.status,
    cell: row =>
      row.status === 'ready' ? (
        <Tag color="good">Ready for invoice</Tag>
      ) : row.status === 'closed' ? (
        <Tag>Closed</Tag>
      ) : (
        <Tag color="info">Open</Tag>
      ),
  },
];

/**
 * The spread would carry over the account's own status, such as 'ready'. It is blanked here so
 * that it isn't taken for a field of the patient.
 */
const patientOfAccount = (account: ChargeAccount): BillingPatient =>
  billingPatientOf({ ...account, encounterStatus: 'active', status: undefined });

/** What was charged to the patients who are here, until it becomes an invoice. */
export function EncounterChargesPanel() {
  // While this is set, the account view replaces the whole panel. The panel's other state lives on
  // beneath it, so the chosen patient is still there on return.
  const [open, setOpen] = useState<BillingPatient>();
  const [chosen, setChosen] = useState<BillingPatient | null>(null);
  /** Chosen before the accounts had come. */
  const [early, setEarly] = useState<BillingPatient | null>(null);
  const [dialog, setDialog] = useState<'charge' | 'bulk'>();
  const rights = useBillingRights();
  const accounts = useLoaded({
    load: signal => chargesService.listChargeAccounts(signal),
    changes: ['charge-items', 'invoices'],
  });
  // Gives an empty list while the accounts are loading, so an empty result alone doesn't mean that
  // the patient has none. Callers check accounts.data as well.
  const accountsFor = (patient: BillingPatient | null) =>
    (accounts.data ?? []).filter(({ patientId }) => patientId === patient?._id);
  const choose = (patient: BillingPatient | null) => {
    // Remembers the patient only while there is no data. The check after this function calls it
    // during render once the accounts are there. This line then clears the memory, which keeps
    // that render from repeating without end.
    setEarly(accounts.data ? null : patient);
    // An earlier stay may not be billed yet.
    const hasOthers = accountsFor(patient).some(({ encounterId }) => encounterId !== patient?.encounterId);
    // Opens directly only if no other account could be overlooked. With a present visit and an
    // unbilled earlier stay, the patient is set as chosen and the table shows what is open.
    // Clearing the picker also ends in the else branch and brings back all rows.
    if (patient?.encounterId && accounts.data && !hasOthers) setOpen(patient);
    else setChosen(patient);
  };
  // Not from under somebody who has begun to type.
  if (early && accounts.data && !dialog) choose(early);
  if (open) {
    // Reloads because charges or invoices may have changed in the account view.
    const back = () => {
      setOpen(undefined);
      void accounts.reload();
    };
    // The key makes React build a new view for another encounter instead of carrying state over
    // from the last one.
    return <AccountView key={open.encounterId} patient={open} onBack={back} />;
  }
  // Narrows the table if it has entries. If the chosen patient has no account, the table below
  // keeps showing all rows.
  const own = accountsFor(chosen);
  // Nothing was charged in it yet, so it is in no list.
  const isNew = Boolean(chosen?.encounterId) && !own.some(each => each.encounterId === chosen?.encounterId);
  return (
    <>
      <PageHeader title="Encounter Charges">
        {rights.mayWrite && (
          <>
            <Button variant="default" onClick={() => setDialog('bulk')}>
              Bulk generate invoices
            </Button>
            <Button leftSection={<IconPlus size={16} />} onClick={() => setDialog('charge')}>
              Post charge
            </Button>
          </>
        )}
      </PageHeader>
      <PageCard flush>
        <Toolbar>
          <PatientEncounterPicker w={360} value={chosen} onChange={choose} />
          {chosen && isNew && (
            <Button
              variant="default"
              onClick={() => {
                // This panel goes on rendering behind the account view. A remembered choice would
                // be carried out when the accounts arrive, and could reopen the account after the
                // user had gone back.
                setEarly(null);
                setOpen(chosen);
              }}
            >
              Open the active encounter
            </Button>
          )}
        </Toolbar>
        {accounts.data && chosen && !chosen.encounterId && own.length === 0 && (
          <Alert color="yellow" m="md" role="status">
            {chosen.patientName || 'This patient'} has no active encounter, so there is no charge account.
            Admit or register an encounter first.
          </Alert>
        )}
        <Loaded
          from={accounts}
          failed="The charge accounts could not be loaded."
          empty={<EmptyState type="billing" title="No charge accounts" />}
        >
          {rows => (
            <DataTable
              label="Charge accounts"
              name="charge accounts"
              people
              rows={own.length > 0 ? own : rows}
              columns={columns}
              rowKey={row => row.encounterId}
              pageSize={20}
              onOpen={account => setOpen(patientOfAccount(account))}
            />
          )}
        </Loaded>
      </PageCard>
      {dialog === 'charge' && (
        <PostChargeModal
          onClose={() => setDialog(undefined)}
          onSuccess={() => {
            // Closing the dialog also frees an early choice that was waiting for it.
            setDialog(undefined);
            void accounts.reload();
          }}
        />
      )}
      {dialog === 'bulk' && (
        <BulkGenerateInvoicesModal
          onClose={() => setDialog(undefined)}
          onSuccess={() => void accounts.reload()}
        />
      )}
    </>
  );
}
