/*
 * Puts the tabs for somebody's own account and the kitchen's setup side by side on one page. The
 * setup tab depends on the user in the kitchen's start data, while the other tabs come ready-made
 * from userSettingsTabs.
 */
import { useContext } from 'react';
import { userSettingsTabs } from '#areas/auth/shared/userSettingsTabs';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { PageHeader } from '#ui/page/PageHeader';
import { SettingsTabs } from '#ui/settings/SettingsTabs';
import type { ScreenProps } from '#ui/shell/screen';
import { CateringStart } from '../shared/kitchen';
import { CateringSetupForm } from './CateringSetupForm';

interface CateringSettingsPageProps extends ScreenProps {
  onUserUpdate?: (fields: Partial<StoredSessionUser>) => void;
  initialTab?: string;
}

/** What somebody in the kitchen sets for themselves, and the supervisor for all. */
export function CateringSettingsPage({ onUserUpdate, initialTab }: CateringSettingsPageProps) {
  // Read with `?.` below, as the context may hold nothing or have no data yet; the setup tab is
  // hidden until the data says that this is a supervisor.
  const start = useContext(CateringStart);
  const own = userSettingsTabs({
    only: ['profile', 'security', 'notifications'],
    subtitle: 'How you appear to the wards and departments you serve.',
    onUserUpdate,
  });
  return (
    <>
      <PageHeader title="Settings" />
      <SettingsTabs
        initialTab={initialTab}
        tabs={[
          ...own,
          {
            id: 'catering',
            label: 'Catering setup',
            visible: start?.data?.user.isSupervisor === true,
            // The tabs supply `onBar`, and the form passes it on to useSettingsForm.
            render: ({ onBar }) => <CateringSetupForm onBar={onBar} />,
          },
        ]}
      />
    </>
  );
}
