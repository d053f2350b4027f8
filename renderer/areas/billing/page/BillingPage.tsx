/*
 * Puts the billing sections behind one row of tabs and draws the chosen one inside the dashboard
 * shell. The SECTIONS table drives it: its keys become the section type and the tab values, its
 * labels the tab texts, its components the content. The chosen key is held by `useKept`, which is
 * also handed the section that a notice asks for. A change of tab first asks whether the present
 * section may be left, then switches in a transition. The cashier shift panel stands apart from
 * the sections and opens from a button shown to those who may take money.
 */
import { Button } from '@mantine/core';
import { IconCash } from '@tabler/icons-react';
import { type ComponentType, startTransition, useState } from 'react';
import { idOf } from '#core/kit/answers';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useKept } from '#ui/data/useKept';
import { lazyDialog } from '#ui/dialogs/lazyDialog';
import { mayLeave } from '#ui/dialogs/unsaved';
import { PageCard } from '#ui/page/PageCard';
import { TabbedPage } from '#ui/page/TabbedPage';
import { ViewTabs } from '#ui/page/ViewTabs';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import { Awaited, type ScreenProps, screen } from '#ui/shell/screen';
import { InvoicesSection } from '../invoices/InvoicesSection';
import { useBillingRights } from '../shared/useBillingRights';
import './billing-page.css';

/**
 * The dynamic import keeps the panel's code out of the page's own chunk, and `then` picks its
 * named export out of the module.
 */
const CashierShiftPanel = lazyDialog(() =>
  import('../shifts/CashierShiftPanel').then(m => m.CashierShiftPanel),
);

/** Whoever opens the page wants its invoices; the rest is fetched when it is first asked for. */
const SECTIONS = {
  invoices: ['Invoices', InvoicesSection],
  deposits: [
    'Deposits',
    screen(() => import('../deposits/AdvanceDepositsPanel').then(m => m.AdvanceDepositsPanel)),
  ],
  charges: [
    'Charges',
    screen(() => import('../charges/EncounterChargesPanel').then(m => m.EncounterChargesPanel)),
  ],
  creditNotes: [
    'Credit Notes',
    screen(() => import('../adjustments/CreditNotesPanel').then(m => m.CreditNotesPanel)),
  ],
  writeOffs: [
    'Write-Offs',
    screen(() => import('../adjustments/WriteOffsPanel').then(m => m.WriteOffsPanel)),
  ],
  plans: ['Payment Plans', screen(() => import('../plans/PaymentPlansPanel').then(m => m.PaymentPlansPanel))],
  claims: ['Claims', screen(() => import('../claims/ClaimsWorklist').then(m => m.ClaimsWorklist))],
  estimates: [
    'Estimates',
    screen(() => import('../estimates/CostEstimatesPanel').then(m => m.CostEstimatesPanel)),
  ],
  feeSchedule: [
    'Fee Schedule',
    screen(() => import('../prices/FeeSchedulePanel').then(m => m.FeeSchedulePanel)),
  ],
  packages: [
    'Packages',
    screen(() => import('../prices/ServicePackagesPanel').then(m => m.ServicePackagesPanel)),
  ],
} satisfies Record<string, [label: string, Section: ComponentType]>;

/**
 * Derived from the table, so a new entry there extends this type and the tabs together, with no
 * second list to keep in step.
 */
export type BillingSection = keyof typeof SECTIONS;
/**
 * Tabs follow the order in which the table is written, because string keys keep their insertion
 * order. `Object.entries` widens the keys to `string`, hence the cast. The entry `creditNotes`
 * becomes `{ value: 'creditNotes', label: 'Credit Notes' }`.
 */
const options = Object.entries(SECTIONS).map(([value, [label]]) => ({
  value: value as BillingSection,
  label,
}));

interface BillingPageProps extends ScreenProps {
  /** The section that a notice is about. */
  asked?: BillingSection;
}

/** All that concerns money between the facility and its patients. */
export function BillingPage({ user, onNavigate, onLogout, asked }: BillingPageProps) {
  const [section, setSection] = useKept<BillingSection>('billing section', 'invoices', asked);
  const rights = useBillingRights();
  const [showsShift, setShowsShift] = useState(false);
  // The state changes after `mayLeave` has agreed, so a refusal leaves both the tab and the
  // section as they were. `startTransition` wraps `setSection` itself, after the await: an update
  // that follows an await inside a transition's callback would not belong to that transition.
  const go = async (next: BillingSection) => {
    // The former section stays until the next one has come: a skeleton in between would hold it up.
    if (await mayLeave()) startTransition(() => setSection(next));
  };
  // The capital letter matters: JSX would read a lower-case name as an HTML tag.
  const [, Section] = SECTIONS[section];
  return (
    <AdminDashboardShell
      user={user}
      activePage="billing"
      breadcrumbItems={['Billing & Finance']}
      onNavigate={onNavigate}
      onLogout={onLogout}
    >
      <TabbedPage
        tabs={
          <div className="bl-sections">
            <ViewTabs label="Section" value={section} onChange={go} options={options} />
            {rights.mayTakeMoney && (
              <Button
                variant="default"
                leftSection={<IconCash size={16} />}
                onClick={() => setShowsShift(true)}
              >
                Cashier shift
              </Button>
            )}
          </div>
        }
      >
        <Awaited
          fallback={
            <PageCard>
              <SkeletonRows />
            </PageCard>
          }
        >
          <Section key={section} />
        </Awaited>
      </TabbedPage>
      {showsShift && <CashierShiftPanel userId={idOf(user)} onClose={() => setShowsShift(false)} />}
    </AdminDashboardShell>
  );
}
