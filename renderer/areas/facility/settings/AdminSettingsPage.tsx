/*
 * Builds the settings screen from two sources: the tabs that `userSettingsTabs` gives the user,
 * and the tabs for the whole facility. The flag `administers` decides both about these facility
 * tabs and about the header buttons, so the two appear together. The user's own tabs come first,
 * except the one with the id `facility`, which moves to the end under another id and label.
 */
import { Button } from '@mantine/core';
import { userSettingsTabs } from '#areas/auth/shared/userSettingsTabs';
import { isFeatureVisible } from '#core/access/features';
import { FACILITY_ADMINS, holdsRole } from '#core/kit/roles';
import { getFacilityId, type StoredSessionUser } from '#core/session/sessionStore';
import { PageHeader } from '#ui/page/PageHeader';
import { SettingsTabs } from '#ui/settings/SettingsTabs';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import { ClinicalFormsSettingsPanel } from './ClinicalFormsSettingsPanel';
import { FacilityBillingPanel } from './FacilityBillingPanel';

interface AdminSettingsPageProps extends ScreenProps {
  onUserUpdate: (fields: Partial<StoredSessionUser>) => void;
}

/** What everybody at the desk sets for themselves, and administrators for the whole facility. */
export function AdminSettingsPage({ onUserUpdate, ...frame }: AdminSettingsPageProps) {
  // `onUserUpdate` is kept out of `frame`, so the shell gets the screen props alone.
  const { user, onNavigate } = frame;
  // The role is not enough: without a facility identifier in the session there is no facility to
  // set anything for, and an administrator sees only the personal tabs.
  const administers = holdsRole(user, FACILITY_ADMINS) && Boolean(getFacilityId());
  // This list may hold a tab with the id `facility`, which the billing tab below uses too. Tabs
  // need distinct ids, hence the two filters and the new id `workplace`.
  const own = userSettingsTabs({ onUserUpdate });
  return (
    <AdminDashboardShell {...frame} activePage="settings" breadcrumbItems={['Settings']}>
      <div className="fs-page">
        <PageHeader title="Settings">
          {administers && (
            <>
              <Button variant="default" onClick={() => onNavigate('facilityFeatures')}>
                Facility features
              </Button>
              {isFeatureVisible('immunization') &&
                holdsRole(user, ['admin', 'super admin', 'superadmin']) && (
                  <Button variant="default" onClick={() => onNavigate('vaccineSettings')}>
                    Vaccinations
                  </Button>
                )}
              <Button variant="default" onClick={() => onNavigate('emailSettings')}>
                Email notifications
              </Button>
            </>
          )}
        </PageHeader>
        <SettingsTabs
          tabs={[
            ...own.filter(({ id }) => id !== 'facility'),
            {
              id: 'facility',
              label: 'Facility & billing',
              visible: administers,
              render: () => <FacilityBillingPanel />,
            },
            {
              id: 'clinical-forms',
              label: 'Clinical forms',
              visible: administers,
              render: ({ onBar }) => <ClinicalFormsSettingsPanel onBar={onBar} onNavigate={onNavigate} />,
            },
            // Whoever also works at another facility goes there from here.
            ...own
              .filter(({ id }) => id === 'facility')
              .map(tab => ({ ...tab, id: 'workplace', label: 'Switch facility' })),
          ]}
        />
      </div>
    </AdminDashboardShell>
  );
}
