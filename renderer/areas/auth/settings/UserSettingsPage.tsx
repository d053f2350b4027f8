import type { ReactNode } from 'react';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { PageHeader } from '#ui/page/PageHeader';
import { SettingsTabs } from '#ui/settings/SettingsTabs';
import { userSettingsTabs } from '../shared/userSettingsTabs';
import './user-settings.css';

interface UserSettingsPageProps {
  user?: StoredSessionUser;
  onUserUpdate?: (fields: Partial<StoredSessionUser>) => void;
  /** Ways from here to further settings, at the right of the title. */
  tools?: ReactNode;
  /** What is said of the profile, where others than usual see it. */
  subtitle?: string;
}

/** What every member of staff sets for themselves, inside the frame of their dashboard. */
export const UserSettingsPage = ({ tools, ...given }: UserSettingsPageProps) => (
  <div className="us-page">
    <PageHeader title="Settings">{tools}</PageHeader>
    <SettingsTabs tabs={userSettingsTabs(given)} />
  </div>
);
