/*
 * Puts a user's own settings and those of the whole workshop side by side in one row of tabs. The
 * personal tabs come from the shared user settings; the workshop's tabs are marked visible for a
 * supervisor only. Each workshop tab passes `onBar` on to its form.
 */
import { useContext } from 'react';
import { userSettingsTabs } from '#areas/auth/shared/userSettingsTabs';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { PageHeader } from '#ui/page/PageHeader';
import { SettingsTabs } from '#ui/settings/SettingsTabs';
import type { ScreenProps } from '#ui/shell/screen';
import { MaintenanceStart } from '../shared/workshop';
import { PlacesTradesSettings } from './PlacesTradesSettings';
import { PurchaseApprovalSettings } from './PurchaseApprovalSettings';
import { RegisterNumberingSettings } from './RegisterNumberingSettings';

interface MaintenanceSettingsPageProps extends ScreenProps {
  onUserUpdate?: (fields: Partial<StoredSessionUser>) => void;
  initialTab?: string;
}

/** What somebody in the workshop sets for themselves, and the supervisor for all. */
export function MaintenanceSettingsPage({ onUserUpdate, initialTab }: MaintenanceSettingsPageProps) {
  // Read from the context directly and with `?.`, so the personal tabs can be built even when
  // there is no workshop data yet.
  const start = useContext(MaintenanceStart);
  // Comparing with true turns "not known yet" into false, so the workshop tabs stay hidden until
  // the data names a supervisor.
  const visible = start?.data?.user.isSupervisor === true;
  const own = userSettingsTabs({
    only: ['profile', 'security', 'notifications'],
    subtitle: 'How you appear to the departments you look after.',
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
            id: 'maintenance',
            label: 'Maintenance setup',
            visible,
            render: ({ onBar }) => <PurchaseApprovalSettings onBar={onBar} />,
          },
          {
            id: 'places',
            label: 'Places and trades',
            visible,
            render: ({ onBar }) => <PlacesTradesSettings onBar={onBar} />,
          },
          {
            id: 'numbering',
            label: 'Register numbering',
            visible,
            render: ({ onBar }) => <RegisterNumberingSettings onBar={onBar} />,
          },
        ]}
      />
    </>
  );
}
