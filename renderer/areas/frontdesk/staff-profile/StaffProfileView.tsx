import { ActionIcon } from '@mantine/core';
import { IconArrowLeft } from '@tabler/icons-react';
import { staffService, userIdOfStaff } from '#areas/staff/services/staffService';
import { getUserDisplayName } from '#core/display/names';
import { asText, type Fields, firstOf } from '#core/kit/answers';
import { Tag } from '#ui/badges/Tag';
import { LoadFailed } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { StoredAvatar } from '#ui/people/StoredAvatar';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import { FrontDeskPanels } from './FrontDeskPanels';
import { NursePanels } from './NursePanels';
import { PlaceholderPanel } from './PlaceholderPanel';
import { displayText, memberIdOf, memberOf, titleCase } from './profileRules';
import { ROLE_HOME_PANELS, roleHomeKind } from './roleHome';
import './staff-profile.css';

interface StaffProfileViewProps extends ScreenProps {
  /** The member of staff, as the screen that leads here knows them; without one it is the person's own. */
  initialOptions?: Fields | null;
}

const photoOf = ({ avatar, profilePicture, profilePhoto, photo }: Fields) =>
  asText(firstOf(avatar, profilePicture, profilePhoto, photo));

/** One member of staff and what they have to do today. */
export function StaffProfileView({ user, onNavigate, onLogout, initialOptions }: StaffProfileViewProps) {
  const given = initialOptions && memberIdOf(initialOptions) ? initialOptions : user;
  const id = memberIdOf(given);
  const loaded = useLoaded({
    choice: [id],
    load: async signal => memberOf(await staffService.getById(id, signal)) ?? null,
    changes: ['staff'],
  });
  const member: Fields = { ...given, ...loaded.data };
  const role = firstOf(member.role, Array.isArray(member.roles) ? member.roles[0] : undefined);
  const kind = roleHomeKind(role);
  const { icon, label, panels } = ROLE_HOME_PANELS[kind];
  const name = getUserDisplayName(member, 'Staff member');
  const hours = [member.startTime, member.endTime].map(asText).filter(Boolean).join(' – ');
  const facts: [label: string, value: unknown][] = [
    ['Department', firstOf(member.department, member.departmentName)],
    ['Staff ID', firstOf(member.employeeId, member.staffNumber)],
    ['Phone', firstOf(member.phone, member.phoneNumber)],
    ['Email', member.email],
    ['Hours', hours],
  ];

  return (
    <AdminDashboardShell
      user={user}
      activePage="staff"
      breadcrumbItems={['Staff Management', name]}
      onNavigate={onNavigate}
      onLogout={onLogout}
    >
      <PageHeader
        title={name}
        detail={`${icon} ${label}`}
        back={
          <ActionIcon
            variant="default"
            size="lg"
            aria-label="Back to staff"
            onClick={() => onNavigate('staff')}
          >
            <IconArrowLeft size={18} />
          </ActionIcon>
        }
      />
      <PageCard>
        {loaded.error && !loaded.data ? (
          <LoadFailed
            error={loaded.error}
            what="The staff record could not be loaded."
            onRetry={loaded.reload}
            busy={loaded.refreshing}
          />
        ) : null}
        <div className="sp-person">
          <StoredAvatar name={name} src={photoOf(member)} size={56} />
          <dl>
            {facts.map(([title, value]) => (
              <div key={title}>
                <dt>{title}</dt>
                <dd>{displayText(value)}</dd>
              </div>
            ))}
          </dl>
          <Tag color={member.isActive === false ? 'neutral' : 'good'}>
            {titleCase(firstOf(member.status, member.isActive === false ? 'inactive' : 'active'))}
          </Tag>
        </div>
      </PageCard>
      <div className="sp-home">
        {kind === 'receptionist' ? (
          <FrontDeskPanels onAppointments={() => onNavigate('appointments')} />
        ) : kind === 'nurse' ? (
          <NursePanels
            userId={userIdOfStaff(member)}
            departmentId={asText(member.departmentId)}
            onOpenPatient={patient => onNavigate('patientDetails', patient)}
          />
        ) : (
          <div className="sp-panels">
            {panels.map(panel => (
              <PlaceholderPanel key={panel.title} panel={panel} />
            ))}
          </div>
        )}
      </div>
    </AdminDashboardShell>
  );
}
