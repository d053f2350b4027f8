/*
 * Puts the personal settings page into the administrators' shell and adds buttons to further
 * settings for those who run a facility. The buttons need both an administering role and a known
 * facility id. Vaccinations also requires the feature to be visible and a narrower set of roles,
 * so an owner without an admin role sees only the email button.
 */
import { Button } from '@mantine/core';
import { isFeatureVisible } from '#core/access/features';
import { holdsRole, normalizeUserRoles } from '#core/kit/roles';
import { getFacilityId, type StoredSessionUser } from '#core/session/sessionStore';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import { UserSettingsPage } from './UserSettingsPage';

interface AdminSettingsViewProps extends ScreenProps {
  onUserUpdate: (fields: Partial<StoredSessionUser>) => void;
}

/**
 * Spelled with spaces, because hyphens are turned into spaces before the comparison:
 * `facility-admin` matches "facility admin". An entry with a hyphen would never match.
 */
const FACILITY_ADMIN_ROLES = [
  'admin',
  'super admin',
  'superadmin',
  'owner',
  'facility admin',
  'facility owner',
];

/** The settings among the administrators' and the front desk's views. */
export function AdminSettingsView({ onUserUpdate, ...props }: AdminSettingsViewProps) {
  // One matching role is enough; people without any still get their own settings, just no extra
  // buttons.
  const administers = normalizeUserRoles(props.user).some(role =>
    FACILITY_ADMIN_ROLES.includes(role.replaceAll('-', ' ')),
  );
  return (
    <AdminDashboardShell {...props} activePage="settings" breadcrumbItems={['Settings']}>
      <UserSettingsPage
        user={props.user}
        onUserUpdate={onUserUpdate}
        tools={
          administers &&
          getFacilityId() && (
            <>
              {isFeatureVisible('immunization') &&
                holdsRole(props.user, ['admin', 'super admin', 'superadmin']) && (
                  <Button variant="default" onClick={() => props.onNavigate('vaccineSettings')}>
                    Vaccinations
                  </Button>
                )}
              <Button variant="default" onClick={() => props.onNavigate('emailSettings')}>
                Email notifications
              </Button>
            </>
          )
        }
      />
    </AdminDashboardShell>
  );
}
