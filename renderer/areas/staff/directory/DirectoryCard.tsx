/*
 * Draws one person as a list item: name, role and, when actions are given, usual hours, today's
 * shift, working days and the buttons. The shift is worked out while drawing, from the week, if
 * the caller has it, and the person's own record. Without actions the card only says that the
 * account is managed elsewhere, which is how AllStaffDirectory shows the laboratory's accounts.
 * The card keeps no state: each button hands the person to a callback.
 */
import { ActionIcon, Button } from '@mantine/core';
import { IconTrash } from '@tabler/icons-react';
import { formatTime } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { StoredAvatar } from '#ui/people/StoredAvatar';
import type { StaffMember } from '../services/staffMember';
import { resolveDayShift, todayDayKey } from '../services/weeklyHours';
import type { WeeklyOverviewEntry } from '../services/weeklyOverview';
import { shiftCode, specializationLabel } from '../vocabulary';
import { normalizeStaffRole } from './directoryRules';

export interface DirectoryActions {
  message: (person: StaffMember) => void;
  profile: (person: StaffMember) => void;
  assignTask: (person: StaffMember) => void;
  /**
   * Left out, there is no Edit button: the caller decides by this who may change somebody.
   */
  edit?: (person: StaffMember) => void;
  /**
   * AllStaffDirectory leaves it out on the user's own card, and the bin goes with it.
   */
  remove?: (person: StaffMember) => void;
}

interface DirectoryCardProps {
  person: StaffMember;
  /** Their week, where it is known. */
  week?: WeeklyOverviewEntry;
  /** Nothing for accounts of the laboratory's own server. */
  actions?: DirectoryActions;
  isOpen?: boolean;
}

/** Somebody of the directory: what they are, whether they work today, and what can be done about them. */
export function DirectoryCard({ person, week, actions, isOpen }: DirectoryCardProps) {
  // workingDays has to be a list, even if an empty one, as its length is read below; the hours may
  // be missing and then show a dash.
  const { name, role, employeeId, department, specialization, startTime, endTime, workingDays } = person;
  // One word for the many spellings of the servers: "Head Nurse" reads Nurse, and a role that fits
  // no pattern, such as "Billing Officer", reads Support Staff.
  const label = normalizeStaffRole(role);
  const { key, index } = todayDayKey();
  // week is undefined while the overview is loading or when it has no row for them, so the person
  // goes along with it.
  const { code } = resolveDayShift(week, person, key, index);
  const today = shiftCode(code);
  // The mark is not part of StaffMember, hence the cast. Only a plain true counts; Message and
  // Assign Task are then disabled, while Profile, Edit and Delete stay usable.
  const isWaiting = (person as { _isLocal?: boolean })._isLocal === true;
  // Twenty cards have twenty buttons called Message; with the name added, a screen reader can tell
  // them apart.
  const about = (text: string) => `${text}: ${name}`;
  // A false isOpen becomes undefined so that aria-current is left off, not written as "false". Of
  // the shift's label only the part before " (" is printed, as the tile's title has the whole of
  // it.
  return (
    <li className="dir-card" aria-label={name} aria-current={isOpen || undefined}>
      <header>
        <StoredAvatar name={name || 'Unknown'} src={person.profilePicture} size={40} />
        <span>
          <b>{name || 'Unknown'}</b>
          <small>
            {[employeeId, department, specializationLabel(specialization)].filter(Boolean).join(' • ')}
          </small>
        </span>
        <Tag>{label}</Tag>
      </header>
      {actions ? (
        <>
          <SyncPendingBadge item={person} />
          <dl>
            <div>
              <dt>Timing</dt>
              <dd>{startTime || endTime ? `${formatTime(startTime)} - ${formatTime(endTime)}` : '—'}</dd>
            </div>
            <div>
              <dt>Today's Shift</dt>
              <dd>
                <span
                  className="dir-tile"
                  title={today.label}
                  style={{ background: `var(--mantine-color-${today.color}-1)` }}
                >
                  {today.letter}
                </span>{' '}
                {today.label.split(' (')[0]}
              </dd>
            </div>
            <div>
              <dt>Working Days</dt>
              <dd>
                {workingDays.length === 0
                  ? '—'
                  : workingDays.map(day => (
                      <span key={day} className="dir-tile" title={day}>
                        {day.charAt(0).toUpperCase()}
                      </span>
                    ))}
              </dd>
            </div>
          </dl>
          <footer>
            <Button
              size="compact-sm"
              aria-label={about('Message')}
              disabled={isWaiting}
              title={isWaiting ? 'Available once this staff member has synced' : undefined}
              onClick={() => actions.message(person)}
            >
              Message
            </Button>
            <Button
              size="compact-sm"
              variant="default"
              aria-label={about('Profile')}
              onClick={() => actions.profile(person)}
            >
              Profile
            </Button>
            <Button
              size="compact-sm"
              variant="default"
              aria-label={about('Assign Task')}
              disabled={isWaiting}
              onClick={() => actions.assignTask(person)}
            >
              Assign Task
            </Button>
            {actions.edit && (
              <Button
                size="compact-sm"
                variant="default"
                aria-label={about('Edit')}
                onClick={() => actions.edit?.(person)}
              >
                Edit
              </Button>
            )}
            {actions.remove && (
              <ActionIcon
                size="sm"
                ml="auto"
                variant="subtle"
                color="red"
                title="Delete"
                aria-label={about('Delete')}
                onClick={() => actions.remove?.(person)}
              >
                <IconTrash size={16} />
              </ActionIcon>
            )}
          </footer>
        </>
      ) : (
        <p title="Lab system users can't be messaged from here">Managed via Lab Dashboard</p>
      )}
    </li>
  );
}
