import { Select } from '@mantine/core';
import { useState } from 'react';
import { formatMoney } from '#core/display/money';
import type { Page } from '#core/kit/answers';
import type { ReadQuery } from '#core/session/facilityReads';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageHeader } from '#ui/page/PageHeader';
import { badgeColumn, patientColumn } from '#ui/table/columns';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { useRegister } from '#ui/table/useRegister';
import { type ClaimWorklistRow, invoicePayersService } from '../services/invoicePayersService';
import { patientsOfNameless } from '../services/patientsOfNameless';
import { PAYER_CLAIM_STATUSES } from '../vocabulary';
import { claimState } from './claimRules';
import { PayersClaimsModal } from './PayersClaimsModal';

async function listNamedClaims(query: ReadQuery, signal?: AbortSignal): Promise<Page<ClaimWorklistRow>> {
  const page = await invoicePayersService.listClaims(query, signal);
  const found = await patientsOfNameless(page.rows, signal);
  const rows = page.rows.map(row => {
    const patient = row.patientName ? undefined : found.get(row.patientId);
    return patient ? { ...row, patientName: patient.patientName, mrn: patient.mrn } : row;
  });
  return { ...page, rows };
}

const columns: Column<ClaimWorklistRow>[] = [
  { id: 'invoice', title: 'Invoice', value: row => row.invoiceNumber || '—' },
  patientColumn(row => ({ patientName: row.patientName || row.patientId, mrn: row.mrn })),
  {
    id: 'payer',
    title: 'Payer',
    value: row => [row.payerName, row.policyNumber].filter(Boolean).join(' · '),
    whole: true,
  },
  { id: 'claim', title: 'Claim #', value: row => row.claimId || '—' },
  {
    id: 'cover',
    title: 'Cover',
    align: 'right',
    value: row => row.coverageAmount,
    cell: row => (
      <>
        {formatMoney(row.coverageAmount)}
        {row.approvedAmount !== undefined && (
          <small className="bl-second">appr {formatMoney(row.approvedAmount)}</small>
        )}
      </>
    ),
  },
  badgeColumn('status', 'Status', claimState, PAYER_CLAIM_STATUSES),
];

/** The claims against all insurers, whichever invoice they are for. */
export function ClaimsWorklist() {
  const [open, setOpen] = useState<ClaimWorklistRow>();
  const register = useRegister({
    name: 'claims',
    filters: { claimStatus: 'all' },
    size: 20,
    ordered: true,
    load: listNamedClaims,
    changes: ['invoice-payers'],
  });
  return (
    <>
      <PageHeader title="Insurance Claims" />
      <Register
        of={register}
        label="Claims"
        columns={columns}
        people
        search="Invoice, patient, payer or claim"
        onOpen={setOpen}
        openLabel="Manage"
        empty={<EmptyState type="billing" title="No claims yet" />}
      >
        <Select
          aria-label="Status"
          placeholder="All statuses"
          data={PAYER_CLAIM_STATUSES.options}
          w={180}
          clearable
          value={register.filters.claimStatus === 'all' ? null : register.filters.claimStatus}
          onChange={claimStatus => register.set({ claimStatus: claimStatus ?? 'all' })}
        />
      </Register>
      {open && (
        <PayersClaimsModal
          invoice={{
            id: open.invoiceId,
            invoiceNumber: open.invoiceNumber,
            patientName: open.patientName,
            patient: { _id: open.patientId, mrn: open.mrn },
            totalAmount: open.invoiceTotal,
          }}
          onChanged={() => void register.reload()}
          onClose={() => setOpen(undefined)}
        />
      )}
    </>
  );
}
