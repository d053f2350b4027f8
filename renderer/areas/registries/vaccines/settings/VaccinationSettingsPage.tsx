/*
 * Frames the vaccination settings as a page with tabs for the schedule, its coverage and the
 * reactions. Where the user came from is settled when the page opens and decides the highlighted
 * menu entry, the breadcrumb and the target of the back button. The user's role decides only
 * whether the schedule tab can be changed, not whether it is shown.
 */
import { ActionIcon } from '@mantine/core';
import { IconArrowLeft } from '@tabler/icons-react';
import { useState } from 'react';
import { holdsRole } from '#core/kit/roles';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import { CoverageTab, ReactionsTab } from './reports';
import { ScheduleTab } from './ScheduleTab';
import { setVaccinationsReturnTab, takeVaccinationsEntry } from './settingsEntry';
import '../vaccines.css';

type Tab = 'schedule' | 'coverage' | 'reactions';

/**
 * The order here is the order of the tabs on the page.
 */
const VACCINATION_SETTINGS_TABS: readonly { value: Tab; label: string }[] = [
  { value: 'schedule', label: 'Schedule' },
  { value: 'coverage', label: 'Coverage' },
  { value: 'reactions', label: 'Reactions' },
];

/** Only they decide what every baby gets. */
export const isFacilityAdmin = (user: { role?: unknown; roles?: unknown }): boolean =>
  holdsRole(user, ['admin', 'super admin', 'superadmin']);

/** The vaccines that babies born here are given, and what has become of them. */
export function VaccinationSettingsPage({ user, onNavigate, onLogout }: ScreenProps) {
  // Taken in the state initialiser, so later renders keep the first answer and don't take the
  // entry again.
  const [isFromBirths] = useState(() => takeVaccinationsEntry() === 'registry');
  // Only the chosen tab is mounted, so changing tabs drops the state of the one left, such as the
  // schedule's result message.
  const [tab, setTab] = useState<Tab>('schedule');
  const goBack = () => {
    // Set before navigating, so the tab to return to is already in place when the registry opens.
    if (isFromBirths) setVaccinationsReturnTab('vaccinations');
    onNavigate(isFromBirths ? 'registry' : 'settings');
  };
  return (
    <AdminDashboardShell
      user={user}
      activePage={isFromBirths ? 'registry' : 'settings'}
      breadcrumbItems={[isFromBirths ? 'Birth/Child Management' : 'Settings', 'Vaccinations']}
      onNavigate={onNavigate}
      onLogout={onLogout}
    >
      <PageHeader
        back={
          <ActionIcon
            size="lg"
            aria-label={isFromBirths ? 'Back to Birth/Child' : 'Back to settings'}
            onClick={goBack}
          >
            <IconArrowLeft size={20} />
          </ActionIcon>
        }
        title="Vaccinations"
        detail="The vaccine schedule babies born here follow, based on the WHO infant schedule. Switch doses on or off, mark them mandatory, and link each vaccine to the pharmacy so giving a dose takes it from stock."
      />
      <div className="vx-tabs">
        <ViewTabs label="Part" value={tab} onChange={setTab} options={VACCINATION_SETTINGS_TABS} />
      </div>
      {tab === 'schedule' && <ScheduleTab mayChange={isFacilityAdmin(user)} />}
      {tab === 'coverage' && <CoverageTab />}
      {tab === 'reactions' && <ReactionsTab />}
    </AdminDashboardShell>
  );
}
