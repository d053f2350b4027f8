/*
 * Switches between the transfusion requests, the blood units and the donors under one header. A
 * single key selects the tab, the header texts and the screen below, and only the chosen screen is
 * mounted, so the local state of the one left behind is dropped.
 */
import { useKept } from '#ui/data/useKept';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { ScreenProps } from '#ui/shell/screen';
import { isLabAdmin } from '../shared/requests/labRoles';
import { BloodBankInventoryScreen } from './BloodBankInventoryScreen';
import { BloodDonorsScreen } from './BloodDonorsScreen';
import { TransfusionRequestsScreen } from './TransfusionRequestsScreen';
import './blood-bank.css';

/**
 * The keys are the tab values and their order is the tab order. Each entry holds the title, which
 * is also the tab's label, and then the detail line.
 */
const PAGES = {
  requests: ['Transfusion Requests', 'Incoming requests from doctors and nurses'],
  stock: ['Blood Units', 'What is in the fridges, and how long it keeps'],
  donors: ['Blood Donors', 'Donor registry and donation history'],
} as const;
type Page = keyof typeof PAGES;
const TABS = (Object.keys(PAGES) as Page[]).map(value => ({ value, label: PAGES[value][0] }));

/** The laboratory's blood bank. */
export function BloodBankPage({ user }: Pick<ScreenProps, 'user'>) {
  // Requests are the starting tab as long as no other choice has been kept.
  const [page, setPage] = useKept<Page>('blood bank', 'requests');
  const [title, detail] = PAGES[page];
  return (
    <>
      <PageHeader title={title} detail={detail}>
        <ViewTabs label="Blood bank" value={page} onChange={setPage} options={TABS} />
      </PageHeader>
      {page === 'requests' && <TransfusionRequestsScreen />}
      {page === 'stock' && <BloodBankInventoryScreen isLabAdmin={isLabAdmin(user)} />}
      {page === 'donors' && <BloodDonorsScreen />}
    </>
  );
}
