/*
 * Shows the nurses assigned to one operation beside the number each role needs, and lets people
 * with roster rights add or remove them. The team and the need are loaded separately and reloaded
 * together after each change. Adding opens a panel of candidates for a chosen role: eligible
 * people are added at once, while the others need a written reason that is sent as an override.
 * Refusals by the roster are turned into one sentence, which the alert of the card shows for plain
 * adding and removing, and the reason dialog receives for an override.
 */
import { Alert, Button, Group, Select, Text } from '@mantine/core';
import { useState } from 'react';
import {
  type CaseTeamMember,
  type EligibleTheatreStaff,
  rosterService,
} from '#areas/staff/services/rosterService';
import { usePermissions } from '#core/access/accessHooks';
import { ApiError } from '#core/http/ApiError';
import { asText } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { holdsTyped } from '#core/kit/searchText';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { ReasonDialog } from '#ui/dialogs/ReasonDialog';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { PageCard } from '#ui/page/PageCard';
import { Row, Rows } from '#ui/page/Rows';
import { SearchBox } from '#ui/page/Toolbar';
import { BOOKINGS } from '../services/operatingTheatresService';
import { THEATRE_TEAM_ROLES } from '../vocabulary';

// Nurses whom a surgeon names on the booking are among them.
const CHANGES = ['theatre-case-staff', 'rosters', BOOKINGS];

/** The roster says why it refuses somebody; one sentence for all reasons. */
function refusalText(error: unknown): string {
  // Only an ApiError carries an answer with reasons. Two reasons such as "On leave" and
  // "Certificate expired" become "On leave · Certificate expired"; without a usable list, the
  // general message of the error is used.
  const reasons = error instanceof ApiError ? error.data?.reasons : undefined;
  const texts = Array.isArray(reasons) ? reasons.map(asText).filter(Boolean) : [];
  return texts.length > 0 ? texts.join(' · ') : apiErrorMessage(error, 'Unexpected error');
}

/**
 * The one id for a candidate: it is the key of the row, what is sent on adding, and what marks the
 * busy row. These must agree, or the spinner would not be found on the row that was pressed.
 */
const personKey = (person: EligibleTheatreStaff) => person.staffId || person._id;

/**
 * The panel does not show a plain refusal itself but hands it up, so that it stands in the same
 * alert as a failed removal.
 */
interface CandidatesProps {
  bookingId: string;
  onAdded: () => void;
  onClose: () => void;
  onRefused: (problem: string) => void;
}

/** Who could nurse in this operation, with why somebody can't. */
function Candidates({ bookingId, onAdded, onClose, onRefused }: CandidatesProps) {
  // The role to be filled. It decides who is eligible, so changing it loads the candidates anew,
  // and it is also the role that is assigned.
  const [role, setRole] = useState('scrub');
  // False shows those rostered to theatre; true includes the other nursing staff too, and brings
  // the search box with it.
  const [isWide, setIsWide] = useState(false);
  // Kept when the list is narrowed again, though it has no effect there; it applies once more when
  // the list is widened.
  const [sought, setSought] = useState('');
  // The person for whom a reason is being asked. The dialog is open exactly as long as somebody is
  // set here.
  const [overriding, setOverriding] = useState<EligibleTheatreStaff>();
  // A new role or a switch between the narrow and the wide list makes a new choice, and so a new
  // load.
  const candidates = useLoaded({
    choice: [bookingId, role, isWide],
    load: signal =>
      rosterService.getEligibleTheatreStaff(bookingId, role, { includeUnrostered: isWide }, signal),
  });
  // The plain way, without an override. The server can still refuse somebody who was listed as
  // eligible, for instance if things changed since the list was loaded.
  const add = useAction(
    (staffId: string, wanted: string) => rosterService.assignCaseStaff(bookingId, { staffId, role: wanted }),
    {
      done: 'Added to the team',
      onDone: onAdded,
      // The panel stays open after a refusal, so another person can be chosen straight away.
      onFailed: error => onRefused(refusalText(error)),
    },
  );
  // The first argument of the running call is the staff id, which tells which row shows the
  // spinner. The other Add buttons are disabled meanwhile.
  const adding = add.running?.[0];
  // Only an explicit false counts. The answer chooses between two wordings of the dialog: not on
  // the roster today, or failing a check.
  const isOffRoster = overriding?.rostered === false;
  const name = overriding?.name || 'this person';
  return (
    <div className="tbd-new">
      <Group align="flex-end" mb="sm">
        <Select
          label="Role"
          data={THEATRE_TEAM_ROLES.options}
          allowDeselect={false}
          value={role}
          onChange={value => value && setRole(value)}
        />
        {isWide && <SearchBox placeholder="Search by name" value={sought} onChange={setSought} />}
        <Button variant="default" onClick={onClose}>
          Cancel
        </Button>
      </Group>
      {isWide && (
        <Text size="sm" mb="sm">
          Showing all nursing staff at this facility. Anyone not on a theatre session today is marked{' '}
          <b>off-roster</b> and needs a reason to add — which is stored on the assignment.{' '}
          <Button size="compact-xs" variant="subtle" onClick={() => setIsWide(false)}>
            Show only rostered staff
          </Button>
        </Text>
      )}
      <Loaded
        from={candidates}
        failed="Who is available could not be loaded."
        empty={
          <Text size="sm">
            {isWide
              ? 'No active nursing staff found at this facility. Check staff records and their facility assignment.'
              : 'Nobody is rostered to this theatre on the day of the case. Roster a theatre session on the Roster Board — or add someone off-roster for this case now.'}
          </Text>
        }
      >
        {all => {
          // The search applies only to the wide list. In the narrow one the box is hidden, and a
          // text left in it would otherwise hide people without a visible cause.
          const found = isWide ? all.filter(({ name }) => holdsTyped(name, sought)) : all;
          // Meant for a search that matches nobody; an empty answer from the server has its own
          // text in the "empty" property above.
          if (found.length === 0) return <Text size="sm">Nobody has this name.</Text>;
          // Both filters keep the order in which the people came. Somebody is in one list or the
          // other, never in both, as the same mark is tested both ways.
          const [free, others] = [found.filter(each => each.eligible), found.filter(each => !each.eligible)];
          // The first list assigns with one press. In the second, the button only opens the reason
          // dialog, and nothing is sent until that is confirmed.
          return (
            <>
              <h4>Available ({free.length})</h4>
              {free.length === 0 && <Text size="sm">Nobody eligible for this role.</Text>}
              <Rows label="Available" rows={free}>
                {person => (
                  <Row key={personKey(person)} title={person.name}>
                    <Button
                      size="compact-xs"
                      aria-label={`Add ${person.name}`}
                      loading={adding === personKey(person)}
                      disabled={add.busy}
                      onClick={() => void add.run(personKey(person), role)}
                    >
                      Add
                    </Button>
                  </Row>
                )}
              </Rows>
              {others.length > 0 && <h4>Not available ({others.length})</h4>}
              <Rows label="Not available" rows={others}>
                {person => (
                  <Row key={personKey(person)} title={person.name} detail={person.reasons.join(' · ')}>
                    {!person.rostered && <Tag color="warning">off-roster</Tag>}
                    <Button
                      size="compact-xs"
                      variant="default"
                      aria-label={`Add ${person.name} anyway`}
                      title="Assign despite the check — you will be asked for a reason, and it is recorded against the assignment"
                      onClick={() => setOverriding(person)}
                    >
                      Add anyway
                    </Button>
                  </Row>
                )}
              </Rows>
            </>
          );
        }}
      </Loaded>
      {!isWide && (
        <Text size="sm" mt="sm">
          Nobody suitable on the theatre roster? Staff who are not rostered to theatre today can still be
          added, with a reason.{' '}
          <Button size="compact-xs" variant="subtle" onClick={() => setIsWide(true)}>
            Include off-roster staff
          </Button>
        </Text>
      )}
      {overriding && (
        <ReasonDialog
          title={isOffRoster ? `Add ${name} off-roster?` : `Add ${name} anyway?`}
          message={
            <>
              {overriding.reasons.map(reason => (
                <p key={reason}>{reason}</p>
              ))}
              <p>
                {isOffRoster
                  ? 'They are not on a theatre session today. Adding them here does not roster them — it records them on this case only.'
                  : 'This overrides a credential check for a live surgical case.'}
              </p>
            </>
          }
          label="Why is this being overridden?"
          placeholder="e.g. emergency list added after the roster was built"
          confirmLabel={isOffRoster ? 'Add off-roster' : 'Add anyway'}
          danger
          done="Added to the team"
          onConfirm={async reason => {
            // The same id as in the plain way, so an override reaches the same person as an
            // ordinary assignment would.
            const staffId = personKey(overriding);
            // The flag and the reason go together: the flag asks for the assignment despite the
            // checks, and the reason is what was typed in the dialog.
            const body = { staffId, role, override: true, reason };
            // An error is thrown on and not swallowed, so the dialog learns of the failure and the
            // lines after this one do not run.
            await rosterService.assignCaseStaff(bookingId, body).catch(error => {
              // An error with reasons is replaced by one whose message is the joined sentence; any
              // other passes unchanged, with all it carries.
              throw error instanceof ApiError && error.data?.reasons ? new Error(refusalText(error)) : error;
            });
            // Reached only after success. The parent then takes the whole panel away, and this
            // dialog with it.
            onAdded();
          }}
          onClose={() => setOverriding(undefined)}
        />
      )}
    </div>
  );
}

/** The nurses of one operation, as the roster knows them. */
export function TheatreNursingTeam({
  bookingId,
  canManage = true,
}: {
  bookingId: string;
  /**
   * True unless the caller says otherwise; the roster permissions are checked in addition.
   */
  canManage?: boolean;
}) {
  const [adding, setAdding] = useState(false);
  // One text for both adding and removing: a later refusal replaces an earlier one, and a
  // successful change clears it.
  const [problem, setProblem] = useState('');
  const { has } = usePermissions();
  const prompt = usePrompt();
  // Managing the operation is not enough by itself: one of the two roster rights is needed as
  // well, and either will do.
  const mayAssign = canManage && (has('roster', 'assign') || has('roster', 'update'));
  // Besides the reloads after changes made here, the listed topics renew the team when rosters,
  // assignments or bookings change elsewhere.
  const team = useLoaded({
    choice: [bookingId],
    load: signal => rosterService.getCaseTeam(bookingId, signal),
    changes: CHANGES,
  });
  // Loaded apart from the team, so the members can be shown without it. While it is missing,
  // neither the tags nor the note about a missing staffing profile appear.
  const needed = useLoaded({
    choice: [bookingId],
    load: signal => rosterService.getCaseRequirement(bookingId, signal),
    changes: CHANGES,
  });
  // Runs after adding and after removing. Both loads are needed, since one nurse more or less
  // changes the list and also the numbers assigned for the roles.
  const changed = () => {
    setProblem('');
    void team.reload();
    void needed.reload();
  };
  // Goes by the id of the entry in the team and not by a staff id, so it takes away this one
  // assignment.
  const remove = useAction((member: CaseTeamMember) => rosterService.removeCaseStaff(member._id), {
    done: 'Taken off the case',
    onDone: changed,
    // The list is left as it was; the reason stands in the alert above it until it is dismissed or
    // a change succeeds.
    onFailed: error => setProblem(refusalText(error)),
  });
  const askToRemove = async (member: CaseTeamMember) => {
    // Nothing is sent before the answer has come, and a no ends here without any change.
    const yes = await prompt.confirm({
      title: `Take ${member.name || 'this person'} off this case?`,
      confirmLabel: 'Take off',
      danger: true,
    });
    if (yes) void remove.run(member);
  };
  // The button for adding is hidden while the panel is open and while the team is loading. For the
  // tags of the roles, 1 assigned of 2 needed reads "1/2"; their colour follows the shortfall that
  // came with the answer and is not worked out from these two numbers.
  return (
    <PageCard
      title="Theatre Nursing Team"
      tools={
        mayAssign &&
        !adding &&
        !team.loading && (
          <Button size="xs" variant="default" onClick={() => setAdding(true)}>
            + Add to team
          </Button>
        )
      }
    >
      {problem && (
        <Alert
          color="red"
          mb="sm"
          role="alert"
          withCloseButton
          closeButtonLabel="Dismiss"
          onClose={() => setProblem('')}
        >
          {problem}
        </Alert>
      )}
      {needed.data && !needed.data.configured && (
        <Text size="sm" mb="sm">
          No staffing profile is set for this theatre category, so what this case needs is unknown. Anyone
          rostered to theatre can be added.
        </Text>
      )}
      {needed.data?.configured && (
        <Group gap="xs" mb="sm">
          {needed.data.roles.map(({ role, count, assigned, short }) => (
            <Tag key={role} color={short > 0 ? 'warning' : 'good'} title={`${assigned} of ${count} assigned`}>
              {THEATRE_TEAM_ROLES.label(role)} {assigned}/{count}
            </Tag>
          ))}
        </Group>
      )}
      {adding && (
        <Candidates
          bookingId={bookingId}
          onRefused={setProblem}
          onClose={() => setAdding(false)}
          onAdded={() => {
            // Closing the panel discards its role, its search and any open reason dialog; the next
            // opening starts again with the scrub role and the narrow list.
            setAdding(false);
            changed();
          }}
        />
      )}
      <Loaded
        from={team}
        failed="The nursing team could not be loaded."
        empty={<p className="tbd-none">Nobody assigned to this case yet.</p>}
      >
        {members => (
          <Rows label="Theatre nursing team" rows={members}>
            {member => (
              <Row
                key={member._id}
                title={member.name || 'Unknown'}
                detail={[
                  THEATRE_TEAM_ROLES.label(member.role),
                  member.unresolved && 'from the old record, not linked to a staff account',
                  member.overrideReason && `added all the same: ${member.overrideReason}`,
                ]
                  .filter(Boolean)
                  .join(' · ')}
              >
                {member.isLead && <Tag color="info">lead</Tag>}
                {mayAssign && (
                  <Button
                    size="compact-xs"
                    variant="subtle"
                    color="red"
                    aria-label={`Remove ${member.name}`}
                    disabled={remove.busy}
                    onClick={() => void askToRemove(member)}
                  >
                    Remove
                  </Button>
                )}
              </Row>
            )}
          </Rows>
        )}
      </Loaded>
    </PageCard>
  );
}
