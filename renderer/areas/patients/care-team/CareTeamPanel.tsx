/*
 * Draws the care team of a patient as a card: present members, the nurses who cover the bed, and
 * former members behind a toggle. `CareTeamPanel` loads the team and runs the removals, and passes
 * each member down to be drawn. `BedNurses` loads for itself, so its failure leaves the team
 * standing. A removal reloads the team when it is done; one that still waits to be sent is
 * recognised through the local cache, since the server goes on naming that member.
 */
import { Button, CloseButton, UnstyledButton } from '@mantine/core';
import { IconChevronDown, IconChevronRight, IconUserPlus } from '@tabler/icons-react';
import { type CSSProperties, useState } from 'react';
import { nursesOfBed } from '#areas/nursing/services/bedNurses';
import { localCache } from '#core/cache/localCache';
import { paddedDay } from '#core/display/dates';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { AvatarImage } from '#ui/documents/viewer/AvatarImage';
import { PageCard } from '#ui/page/PageCard';
import { PersonAvatar } from '#ui/people/PersonAvatar';
import type { CareAssignment } from '../services/careAssignment';
import { careTeamService } from '../services/careTeamService';
import { assignedSinceText, careMemberName, careTeamRole } from '../shared/care-team/careTeamRules';
import '../shared/care-team/care-team.css';

export interface CareTeamPanelProps {
  /**
   * Without it nothing is loaded.
   */
  patientId?: string;
  /** Where the patient lies: whoever covers this bed now is named too. */
  bedId?: string;
  /**
   * Sent with the request only when given; it is part of the choice, as the patient is.
   */
  facilityId?: string;
  /**
   * Hides the assign and remove buttons and the encounter tag. The tag for a waiting removal
   * stays.
   */
  readOnly?: boolean;
  /** Opens the way to assign staff; without it nobody is added here. */
  onAssignDoctor?: () => void;
  /** The signed-in person, who is marked. */
  userId?: string;
}

/**
 * Used both for the changes that concern the team and for the deletions that wait in the cache, so
 * the two speak of the same records.
 */
const collection = 'care-assignments';

/** Who looks after the patient now, and who did. */
export function CareTeamPanel(props: CareTeamPanelProps) {
  const { patientId = '', bedId, facilityId, readOnly = false, onAssignDoctor, userId } = props;
  // `encounters` is named beside the assignments because a member can come from an active
  // encounter without any assignment.
  const team = useLoaded({
    choice: [patientId, facilityId],
    when: patientId !== '',
    changes: [collection, 'encounters'],
    load: signal => careTeamService.getCareTeam(patientId, facilityId ? { facilityId } : {}, signal),
  });
  // One action serves all rows. Its running arguments tell which member is being removed: that row
  // shows dots, and the buttons of the others are disabled meanwhile.
  const remove = useAction(
    (member: CareAssignment) => careTeamService.unassignDoctor(patientId, member._id),
    {
      reload: team,
      failed: 'The member could not be removed.',
    },
  );
  // A removal that waits to be sent: the server still names the member.
  const leaving = new Set(localCache.getDeletedIds(collection).map(String));
  const placeholder = (
    <div className="ct-wait" role="status" aria-label="Loading">
      <span className="mk-skel" />
      <span className="mk-skel" />
    </div>
  );
  // `isEmpty` is always false because a team without present members can still have a history and
  // a covered bed; the content itself says that nobody is assigned. A member from an encounter
  // gets a tag instead of a remove button, and an assigned one loses the button while the removal
  // waits, so it cannot be asked for twice.
  return (
    <PageCard
      title="Care Team"
      tools={
        !readOnly &&
        onAssignDoctor && (
          <Button
            size="compact-sm"
            variant="subtle"
            title="Add or change doctor"
            leftSection={<IconUserPlus size={14} />}
            onClick={onAssignDoctor}
          >
            Assign
          </Button>
        )
      }
    >
      <ActionError of={remove} />
      <Loaded
        from={team}
        failed="The care team could not be loaded."
        skeleton={placeholder}
        waiting={placeholder}
        isEmpty={() => false}
      >
        {({ active, history }) => (
          <>
            {active.length === 0 && <p className="ct-none">No doctors assigned</p>}
            <ul className="ct-members">
              {active.map(member => (
                <Member key={member._id} member={member} isOwn={isOwn(member, userId)}>
                  {leaving.has(member._id) && <Tag color="warning">Removal waits to be sent</Tag>}
                  {!readOnly && member.isImplicit && (
                    <Tag title="Assigned via an active encounter — remove or end the encounter to release this doctor">
                      via encounter
                    </Tag>
                  )}
                  {!readOnly && !member.isImplicit && !leaving.has(member._id) && (
                    <RemoveButton
                      name={careMemberName(member)}
                      running={remove.running?.[0]._id === member._id}
                      waits={remove.busy}
                      onClick={() => remove.run(member)}
                    />
                  )}
                </Member>
              ))}
            </ul>
            {bedId && <BedNurses bedId={bedId} />}
            {history.length > 0 && <History members={history} />}
          </>
        )}
      </Loaded>
    </PageCard>
  );
}

/** Nobody stands in the team for a shift: who covers the bed is asked of the ward. */
function BedNurses({ bedId }: { bedId: string }) {
  // Depends on the bed alone, and on changes to the ward assignments rather than to the care team.
  const { data, error } = useLoaded({
    choice: [bedId],
    load: signal => nursesOfBed(bedId, undefined, signal),
    changes: ['nurse-ward-assignments'],
  });
  // Its line is kept for it: cards stand below.
  if (!data && !error) return <p className="ct-none">Nurse in this shift: …</p>;
  // Three cases: names such as "A, B" are listed; an empty list gives an empty text, and `data`
  // then says that nobody covers the bed; after a failed lookup there is no `data`, and the last
  // text is shown.
  const names = data?.map(({ name }) => name).join(', ');
  return (
    <p className="ct-none">
      {names
        ? `Nurse in this shift: ${names}`
        : data
          ? 'No nurse covers this bed in this shift'
          : 'Who covers the bed could not be looked up'}
    </p>
  );
}

/**
 * A member can be matched by either id. Without a `userId` nobody is marked; the check keeps a
 * missing `accountId` from matching a missing user.
 */
const isOwn = ({ doctorId, accountId }: CareAssignment, userId: string | undefined): boolean =>
  Boolean(userId) && [doctorId, accountId].includes(userId!);

interface RemoveButtonProps {
  name: string;
  running: boolean;
  /** Somebody else is being removed. */
  waits: boolean;
  onClick: () => void;
}

function RemoveButton({ name, running, waits, onClick }: RemoveButtonProps) {
  // The button gives way to dots while its own removal runs, so it cannot be clicked again.
  if (running) return <span className="ct-running">...</span>;
  return (
    <CloseButton
      size="sm"
      title="Remove from care team"
      aria-label={`Remove ${name} from care team`}
      disabled={waits}
      onClick={onClick}
    />
  );
}

function RoleBadge({ role }: { role?: string }) {
  // The background is the role's colour with `14` appended, an alpha of 20 out of 255 or about 8
  // %. This works only while `careTeamRole` gives six-digit hex colours.
  const { label, color } = careTeamRole(role);
  return (
    <span className="ct-role" style={{ '--ct-role': color, background: `${color}14` } as CSSProperties}>
      {label}
    </span>
  );
}

interface MemberProps {
  member: CareAssignment;
  isOwn: boolean;
  /**
   * Tags and the remove button, placed after the role badge.
   */
  children: React.ReactNode;
}

function Member({ member, isOwn: own, children }: MemberProps) {
  const name = careMemberName(member);
  const { picture, specialization, encounterType } = member;
  const since = assignedSinceText(member.assignedAt);
  // Parts that are missing are filtered out before joining, so no stray separator is left.
  const details = [specialization, since && `Since ${since}`, encounterType];
  return (
    <li>
      {picture ? <AvatarImage src={picture} alt={name} className="ct-face" /> : <PersonAvatar name={name} />}
      <div>
        <b>
          {name} {own && <Tag color="info">You</Tag>}
        </b>
        <small>{details.filter(Boolean).join(' · ')}</small>
        <span className="ct-marks">
          <RoleBadge role={member.role} />
          {children}
        </span>
      </div>
    </li>
  );
}

function History({ members }: { members: readonly CareAssignment[] }) {
  // Closed at first; the count on the toggle is visible either way.
  const [isOpen, setIsOpen] = useState(false);
  const Icon = isOpen ? IconChevronDown : IconChevronRight;
  return (
    <>
      <UnstyledButton className="ct-toggle" aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
        <Icon size={14} aria-hidden /> History ({members.length})
      </UnstyledButton>
      {isOpen && (
        <ul className="ct-history">
          {members.map(member => {
            // Without an end date only the start is shown, with no arrow after it.
            const end = paddedDay(member.unassignedAt);
            return (
              <li key={member._id}>
                <b>{careMemberName(member)}</b> <RoleBadge role={member.role} />
                <small>
                  {paddedDay(member.assignedAt)}
                  {end && ` → ${end}`}
                </small>
                {member.reason && <small>{member.reason}</small>}
              </li>
            );
          })}
        </ul>
      )}
    </>
  );
}
