/*
 * Shows the profile of one member of staff, with the work panels that belong to their role. The
 * person comes from the options of the navigation or, failing that, from the signed-in user, and
 * the id read from them drives the load of the full record. Until that record is there, the page
 * is drawn from what was handed in, so header and facts do not wait for the answer. The role then
 * picks the panels: live ones for receptionists and nurses, placeholders for the other kinds.
 */
import { ActionIcon } from '@mantine/core';
import { IconArrowLeft } from '@tabler/icons-react';
import { staffMemberOf } from '#areas/staff/services/staffMember';
import { staffService } from '#areas/staff/services/staffService';
import type { Fields } from '#core/kit/answers';
import { StateTag } from '#ui/badges/StateTag';
import { LoadFailed } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { StoredAvatar } from '#ui/people/StoredAvatar';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import { ROLE_HOME_PANELS, roleHomeKind } from '../shared/roleHome';
import { FrontDeskPanels } from './FrontDeskPanels';
import { NursePanels } from './NursePanels';
import { PlaceholderPanel } from './PlaceholderPanel';
import { displayText, memberIdOf, titleCase } from './profileRules';
import './staff-profile.css';

interface StaffProfileViewProps extends ScreenProps {
  /** The member of staff, as the screen that leads here knows them; without one it is the person's own. */
  initialOptions?: Fields | null;
}

/** One member of staff and what they have to do today. */
export function StaffProfileView({ user, onNavigate, onLogout, initialOptions }: StaffProfileViewProps) {
  // Options count only if an identifier can be read from them. An empty object, for example, gives
  // '' and falls back to the user, so the page does not end up without a person.
  const given = initialOptions && memberIdOf(initialOptions) ? initialOptions : user;
  const id = memberIdOf(given);
  const loaded = useLoaded({
    choice: [id],
    load: signal => staffService.getById(id, signal),
    changes: ['staff'],
  });
  // The loaded record wins as soon as it exists. Before that, and after a failed first load, the
  // given record is brought into the same shape, so the code below reads one kind of member either
  // way.
  const member = loaded.data ?? staffMemberOf(given);
  const kind = roleHomeKind(member.role);
  // Icon and label head the page for every kind, but the panels of the table are drawn only for
  // kinds other than receptionist and nurse, which have components of their own.
  const { icon, label, panels } = ROLE_HOME_PANELS[kind];
  const name = member.name || 'Staff member';
  // Missing ends are dropped before joining: 08:00 and 16:00 read "08:00 – 16:00", a lone start
  // reads "08:00", and neither gives an empty text that is shown as a dash.
  const hours = [member.startTime, member.endTime].filter(Boolean).join(' – ');
  // The values stay unknown because displayText accepts plain values as well as records with a
  // name or label.
  const facts: [label: string, value: unknown][] = [
    ['Department', member.department],
    ['Staff ID', member.employeeId],
    ['Phone', member.phone],
    ['Email', member.email],
    ['Hours', hours],
  ];

  // The failure notice needs an error and no loaded record, so a failed refresh leaves the earlier
  // record standing without it. The facts below the notice are drawn in both cases.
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
          <StoredAvatar name={name} src={member.profilePicture} size={56} />
          <dl>
            {facts.map(([title, value]) => (
              <div key={title}>
                <dt>{title}</dt>
                <dd>{displayText(value)}</dd>
              </div>
            ))}
          </dl>
          <StateTag>{titleCase(member.status)}</StateTag>
        </div>
      </PageCard>
      <div className="sp-home">
        {kind === 'receptionist' ? (
          <FrontDeskPanels onAppointments={() => onNavigate('appointments')} />
        ) : kind === 'nurse' ? (
          <NursePanels
            userId={member.userId}
            departmentId={member.departmentId}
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
