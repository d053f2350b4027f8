/*
 * Lays out the settings screen as a list of tabs: the user's own profile, the security and
 * notification tabs shared with other areas, and the facility tab. Each tab written here brings a
 * render function that passes the page's callbacks down to its panel. The facility tab is marked
 * visible only for a user who holds one of the roles in PHARMACY_ADMINS.
 */
import { ProfileCredentialsPanel, userSettingsTabs } from '#areas/auth/shared/userSettingsTabs';
import { FACILITY_ADMINS, holdsRole } from '#core/kit/roles';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { PageHeader } from '#ui/page/PageHeader';
import { SettingsTabs } from '#ui/settings/SettingsTabs';
import type { ScreenProps } from '#ui/shell/screen';
import { PharmacyBillingPanel } from './PharmacyBillingPanel';

/** Who runs a pharmacy, and may rename it and set its money. */
const PHARMACY_ADMINS = [...FACILITY_ADMINS, 'pharmacy admin', 'pharmacy owner', 'pharmacy manager'];

interface PharmacySettingsPageProps extends ScreenProps {
  /**
   * Takes any part of the stored user, so a caller can pass just the fields that changed. The page
   * hands it to the profile panel as it is.
   */
  onUserUpdate: (fields: Partial<StoredSessionUser>) => void;
}

/** What staff of the pharmacy set for themselves, and its administrators for all. */
export function PharmacySettingsPage({ user, onNavigate, onUserUpdate }: PharmacySettingsPageProps) {
  return (
    <>
      <PageHeader title="Settings" />
      <SettingsTabs
        tabs={[
          {
            id: 'profile',
            label: 'Profile & credentials',
            render: ({ onBar }) => (
              <ProfileCredentialsPanel
                onBar={onBar}
                onUserUpdate={onUserUpdate}
                subtitle="How you appear to patients and colleagues at the pharmacy."
              />
            ),
          },
          ...userSettingsTabs({ only: ['security', 'notifications'] }),
          {
            id: 'facility',
            label: 'Facility & billing',
            visible: holdsRole(user, PHARMACY_ADMINS),
            render: () => <PharmacyBillingPanel onNavigate={onNavigate} />,
          },
        ]}
      />
    </>
  );
}
