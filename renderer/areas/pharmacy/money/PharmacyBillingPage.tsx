import { Box } from '@mantine/core';
import { useState } from 'react';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { ScreenProps } from '#ui/shell/screen';
import type { PharmacyBillingRow } from './billingRows';
import { PharmacyBillingList } from './PharmacyBillingList';
import { PharmacyClaimsScreen } from './PharmacyClaimsScreen';
import { PharmacyInvoiceDetail } from './PharmacyInvoiceDetail';
import './money.css';

const TABS = [
  { value: 'invoices', label: 'Invoices' },
  { value: 'claims', label: 'Claims' },
] as const;

/** The pharmacy's own money: its invoices, and what payers owe it. */
export function PharmacyBillingPage({ onNavigate }: ScreenProps) {
  const [tab, setTab] = useState<(typeof TABS)[number]['value']>('invoices');
  const [open, setOpen] = useState<PharmacyBillingRow>();
  if (open) return <PharmacyInvoiceDetail key={open.id} order={open} onBack={() => setOpen(undefined)} />;
  return (
    <>
      <PageHeader title="Billing" />
      <Box mb="md">
        <ViewTabs label="Part" value={tab} onChange={setTab} options={TABS} />
      </Box>
      {tab === 'invoices' ? (
        <PharmacyBillingList onOpen={setOpen} onNewSale={() => onNavigate('new-sale')} />
      ) : (
        <PharmacyClaimsScreen />
      )}
    </>
  );
}
