/*
 * Brings together what is known about one member of staff in a side panel. The person from the
 * list is drawn at once and gives way to the full record when that has loaded. Three things decide
 * which sections and buttons appear: whether the person is still active, the kind of their role,
 * and what the viewer may do. Tasks are loaded here and not in their section, because the panels
 * below them wait for that load. The panel itself saves nothing; its buttons hand the person to
 * callbacks of the parent.
 */
import { Button } from '@mantine/core';
import { roleHomeKind } from '#areas/frontdesk/shared/roleHome';
import { counted } from '#core/display/counts';
import { formatDay } from '#core/kit/dates';
import { useAllAwaited } from '#ui/data/useAllThere';
import { useLoaded } from '#ui/data/useLoaded';
import { FactList } from '#ui/page/FactList';
import { SidePanel } from '#ui/page/SidePanel';
import { licenceOf } from '../management/staffGroups';
import type { Presence } from '../services/onShift';
import { accountOf, isWaiting, type StaffMember } from '../services/staffMember';
import { staffService } from '../services/staffService';
import { isNurseRole } from '../vocabulary';
import { AtWorkSection } from './AtWorkSection';
import { FrontDeskCheckInPanel } from './FrontDeskCheckInPanel';
import { NurseReachPanel } from './NurseReachPanel';
import { QualificationsPanel } from './QualificationsPanel';
import { RadiologistReportsPanel } from './RadiologistReportsPanel';
import { RightsSection } from './RightsSection';
import { TasksSection, useTasksOf } from './TasksSection';
import { WeekSection } from './WeekSection';
import './staff-panel.css';

interface StaffPanelProps {
  /** As the list shows them; the record is read afresh. */
  person: StaffMember;
  /** Who is at work; undefined while nobody knows. */
  presence: Presence | undefined;
  /** Who may change records, and see what a nurse has reached. */
  canChange: boolean;
  onClose: () => void;
  /**
   * The callbacks receive the freshest record the panel has, not the entry from the list. A
   * missing edit removes two things: the Edit button and the Set button in the rights section.
   */
  actions: {
    message: (person: StaffMember) => void;
    assignTask: (person: StaffMember) => void;
    edit?: (person: StaffMember) => void;
    /** Shows their day: a nurse's patients and beds, the queue of the front desk. */
    day: (person: StaffMember) => void;
  };
  /** Shows what they may do, beyond their role or less. */
  onAccess?: (person: StaffMember) => void;
}

/** One member of staff beside a list: what an administrator is asked about them, the urgent first. */
export function StaffPanel(props: StaffPanelProps) {
  const { person: listed, presence, canChange, actions, onClose, onAccess } = props;
  // Keyed by the id alone, so a new object for the same person in the list does not count as
  // another choice.
  const loaded = useLoaded({
    choice: [listed._id],
    load: signal => staffService.getById(listed._id, signal),
    changes: ['staff'],
  });
  // Without a loaded record the entry from the list stands in, so the panel is never blank and
  // shows no failure text of its own. All that follows, also whether they still work here, is read
  // from this value and can change once the record arrives.
  const person = loaded.data ?? listed;
  // Called on every render, whoever the person is, since a hook may not depend on a condition. The
  // listed and the loaded person are expected to share one id, so the change from one to the other
  // keeps the same choice.
  const tasks = useTasksOf(person);
  // Holds back the panels below the tasks. As they are not mounted before this is true, their own
  // loads start only then.
  const areTasksThere = useAllAwaited(tasks);
  // A colleague may have removed them while the panel stands open.
  const hasLeft = !person.isActive;
  // Somebody who has left gets no licence warning, as the notice that they have gone takes its
  // place. For the others, 0 days left reads "today" and not "in 0 days".
  const licence = hasLeft ? undefined : licenceOf(person);
  // Chooses the day button and the panel for nurses, radiologists or receptionists. The rights
  // section goes by isNurseRole instead, so a new nursing role has to be known to both.
  const kind = roleHomeKind(person.role);
  return (
    <SidePanel
      title={person.name || 'Staff member'}
      sub={[person.role, person.department, person.employeeId].filter(Boolean).join(' · ')}
      onClose={onClose}
      foot={
        !hasLeft && (
          <>
            {!isWaiting(person) && <Button onClick={() => actions.message(person)}>Message</Button>}
            <Button variant="default" onClick={() => actions.assignTask(person)}>
              Assign Task
            </Button>
            {actions.edit && (
              <Button variant="default" onClick={() => actions.edit?.(person)}>
                Edit
              </Button>
            )}
            {onAccess && !isWaiting(person) && (
              <Button variant="default" onClick={() => onAccess(person)}>
                Access
              </Button>
            )}
          </>
        )
      }
    >
      <div className="spn">
        {hasLeft && (
          <p className="spn-warning" role="status">
            <b>No longer works here</b>
            {person.deletedAt && `, since ${formatDay(person.deletedAt)}`}
          </p>
        )}
        {licence && (
          <p className="spn-warning" data-expired={licence.expired || undefined}>
            <b>{`Licence ${licence.expired ? 'expired' : 'expires'} ${formatDay(licence.expiryDate)}`}</b>
            {!licence.expired &&
              (licence.daysLeft === 0 ? ', today' : `, in ${counted(licence.daysLeft, 'day')}`)}
            {person.licenseNumber && ` · ${person.licenseNumber}`}
          </p>
        )}
        {!hasLeft && (kind === 'nurse' || kind === 'receptionist') && (
          <Button mb="xs" size="xs" variant="default" onClick={() => actions.day(person)}>
            {kind === 'nurse' ? 'Patients and ward beds' : 'Day at the front desk'}
          </Button>
        )}
        {!hasLeft && <AtWorkSection person={person} presence={presence} />}
        {!hasLeft && isNurseRole(person.role) && (
          <RightsSection userId={accountOf(person)} onSet={actions.edit && (() => actions.edit?.(person))} />
        )}
        {!hasLeft && <WeekSection person={person} />}
        <section>
          <h3>Contact</h3>
          <FactList
            facts={[
              ['Phone', person.phone],
              ['Email', person.email],
              ['Username', person.username],
              ['Room', person.room],
              ['Speaks', person.languages.join(', ')],
              ['Emergency contact', person.emergencyContactNumber],
              ['Address', person.address, true],
              ['About', person.bio, true],
            ]}
          />
        </section>
        <TasksSection tasks={tasks} />
        {/* They may be many or none, and would push away what stands below them. */}
        {areTasksThere && (
          <>
            {kind === 'nurse' && canChange && (
              <NurseReachPanel userId={accountOf(person)} nurseName={person.name} />
            )}
            {kind === 'radiologist' && <RadiologistReportsPanel name={person.name} />}
            {kind === 'receptionist' && <FrontDeskCheckInPanel />}
            <QualificationsPanel person={person} canChange={canChange && !hasLeft} />
          </>
        )}
      </div>
    </SidePanel>
  );
}
