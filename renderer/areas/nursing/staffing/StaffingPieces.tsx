/*
 * Draws the pieces of a staffing screen: a tile for one bed, a card for what one member of staff
 * covers, and a row for somebody on shift. Beds, loads and entries come in as props, and a press
 * on a tile or an assign button goes back to the parent through a callback. Only the load card
 * calls services itself, to start rounding and to end cover. It reports through `onMessage`, and
 * after ending it waits for `reload`, so that the parent's figures follow what was ended.
 */
import { ActionIcon, Button, Group, Progress, Text, UnstyledButton } from '@mantine/core';
import { IconClock } from '@tabler/icons-react';
import type { Bed } from '#areas/inpatient/services/bed';
import { awayLabel, bedToneOf, dangersIn, isHeld } from '#areas/inpatient/shared/bedFacts';
import { bedTone } from '#areas/inpatient/vocabulary';
import { ConditionTag } from '#areas/patients/shared/ConditionTag';
import { clinicalTasksService } from '#areas/tasks/services/clinicalTasksService';
import { counted } from '#core/display/counts';
import { formatOpsTime } from '#core/display/facilityTime';
import { partable } from '#core/display/names';
import { asText } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { Tag } from '#ui/badges/Tag';
import { useAction } from '#ui/data/useAction';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { Row } from '#ui/page/Rows';
import { PersonAvatar } from '#ui/people/PersonAvatar';
import { nurseLoadGauge } from '../services/nurseLoad';
import {
  type CoveredBed,
  nurseWardAssignmentService,
  type WardOnShiftEntry,
} from '../services/nurseWardAssignmentService';
import type { Shift } from '../services/shifts';
import { type StaffLoadSummary, staffName, type WardCoverageGroup } from '../services/staffCover';
import { bedsInWords } from './bedsInWords';
import { bulkOutcome } from './bulkOutcome';

export interface StaffingRights {
  /**
   * Covers two buttons of the load card: "Assign beds" on a ward without beds, and "Reassign" on
   * one that has them.
   */
  mayAssign: boolean;
  mayStartRounding: boolean;
  mayEnd: boolean;
}

interface TileProps {
  bed: CoveredBed;
  /**
   * Without a record the tile shows only the bed's number and its nurse: no tone, no patient and
   * no condition.
   */
  record: Bed | undefined;
  /**
   * Left out, the tile is disabled and cannot be pressed.
   */
  onOpen?: (bed: CoveredBed) => void;
}

/** A bed with who lies there, and who looks after them in this shift. */
export function BedCoverageTile({ bed, record, onOpen }: TileProps) {
  const tone = record && bedToneOf(record);
  // The default stands in for an assignment that carries no staff, so that it still counts as one
  // person.
  const people = bed.assignments.map(({ staff = {} }) => staffName(staff));
  // Undefined when the bed has no assignments; the tile then says "Unassigned". The others are
  // only counted: three people show as the first name and "+2".
  const [first] = people;
  // Undefined means that nobody holds the bed, and the lines below rely on that. A held bed whose
  // patient has no name must therefore still get a text, or it would pass for an empty one.
  const patient = record && isHeld(record) ? record.patientName || 'Unknown Patient' : undefined;
  // Free and being cleaned are quiet; only a patient in danger is red.
  // Also while they are on their way from theatre: their nurse has to know before they are back.
  const isInDanger = tone === 'critical' || (record && isHeld(record) && dangersIn(record).length > 0);
  // A worrying bed shows the condition tag in place of the small state word beside its number,
  // never both.
  const isWorrying = isInDanger || tone === 'warning';
  // An empty bed is named by its tone, a held one by where its patient is.
  const state = record && tone && (patient === undefined ? bedTone.label(tone) : awayLabel(record));
  return (
    <UnstyledButton
      className="nws-tile"
      data-tone={isInDanger ? 'critical' : tone}
      // An empty bed without a nurse is nobody's worry.
      data-alone={(!first && patient !== undefined) || undefined}
      disabled={!onOpen}
      title={[asText(bed.roomNumber) && `Room ${asText(bed.roomNumber)}`, people.join(', ')]
        .filter(Boolean)
        .join(' · ')}
      onClick={() => onOpen?.(bed)}
    >
      <span className="nws-tile-head">
        {bed.bedNumber}
        {!isWorrying && state && <small>{state}</small>}
      </span>
      {patient && <b>{partable(patient)}</b>}
      {record && isWorrying && (
        <ConditionTag of={{ condition: record.patientCondition, criticalFindings: dangersIn(record) }} />
      )}
      <span className="nws-nurse">
        {first ? (
          <>
            <PersonAvatar name={first} size={20} />
            {first}
            {people.length > 1 && ` +${people.length - 1}`}
          </>
        ) : (
          'Unassigned'
        )}
      </span>
    </UnstyledButton>
  );
}

export type LockedStaff = { id: string; name: string; role: string; userId?: string };

interface LoadCardProps {
  load: StaffLoadSummary;
  shift: Shift;
  rights: StaffingRights;
  /** Gives her beds on a ward. */
  onAssign: (staff: LockedStaff, group: WardCoverageGroup) => void;
  /**
   * Offered only where the ward has beds and exactly one assignment, so the parent never gets a
   * group of several from here.
   */
  onReassign: (staff: LockedStaff, group: WardCoverageGroup) => void;
  /** What ending somebody's cover of these beds means: "Then nobody looks after 6 patients." */
  warningOf: (bedIds: readonly string[], assignmentIds: readonly string[]) => string | undefined;
  onMessage: (message: { kind: 'info' | 'error'; text: string }) => void;
  /**
   * Awaited after cover was ended, also when only part of it could be. Starting a rounding does
   * not call it.
   */
  reload: () => Promise<void>;
}

/** What one member of staff covers, against what a nurse can do. */
export function NurseLoadCard({
  load,
  shift,
  rights,
  onAssign,
  onReassign,
  warningOf,
  onMessage,
  reload,
}: LoadCardProps) {
  const { staff, totalBeds, assignments } = load;
  const prompt = usePrompt();
  const name = staffName(staff);
  const role = staff.role ?? '';
  // What the assign callbacks get. An empty user id becomes undefined, so that nobody takes it for
  // a real one.
  const locked = { id: staff.id, name, role, userId: asText(staff.userId) || undefined };
  // The ward types of all her groups go in together, because one reference has to serve the whole
  // load. A ratio of null means that there is no reference for the role: the card then leaves out
  // "ref." and never calls the load heavy.
  const gauge = nurseLoadGauge(
    totalBeds,
    assignments.map(group => group.wardType),
    role,
  );

  // The ward name that the action returns is what `done` puts into its message.
  const rounding = useAction(
    async (group: WardCoverageGroup) => {
      // A group can hold several assignments for one ward; the rounding is tied to the first of
      // them.
      const [nurseWardAssignmentId] = group.assignmentIds;
      const body = { nurseWardAssignmentId, nurseId: staff.id, wardId: group.wardId, ...shift };
      await clinicalTasksService.startRounding(body);
      return group.wardName || 'this ward';
    },
    {
      done: ward => `Hourly rounding started for ${ward}.`,
      onFailed: error =>
        onMessage({
          kind: 'error',
          text: `Could not start rounding: ${apiErrorMessage(error, 'unknown error')}`,
        }),
    },
  );
  // Ends every assignment of one ward together: ask, end, report, reload, in that order.
  const ending = useAction(async (group: WardCoverageGroup) => {
    const ward = group.wardName || 'this ward';
    const ids = group.assignmentIds;
    // With three assignments the question names the number, since one press then ends all three.
    const title =
      ids.length > 1
        ? `End ${name}'s ${ids.length} separate coverage assignments for ${ward} this shift?`
        : `End ${name}'s coverage for this shift?`;
    const message = warningOf(
      group.entries.map(({ bedId }) => bedId),
      ids,
    );
    const words = { confirmLabel: 'End cover', cancelLabel: 'Keep cover', danger: true };
    // A refusal stops here, before anything is sent: no message and no reload.
    if (!(await prompt.confirm({ title, message, ...words }))) return;
    // Waits for all of them, whatever fails. With `Promise.all` the first rejection would skip
    // both the message and the reload, although others may have ended. If one of three fails, the
    // message begins with "2 of 3 ended."
    const results = await Promise.allSettled(ids.map(id => nurseWardAssignmentService.end(id)));
    onMessage(bulkOutcome(results, `${name}'s coverage ended for ${ward}.`));
    // Also needed after a partial failure, because the assignments that did end must leave the
    // card.
    await reload();
  });

  // Draws one ward of the card. Without beds it offers "Assign beds"; with beds and a single
  // assignment, "Reassign". Several assignments can only be ended here, and only all at once.
  // Rounding needs beds and the role "Nurse".
  const groupOf = (group: WardCoverageGroup) => {
    const { assignmentIds, entries, wardName } = group;
    // `running` holds the arguments of the call under way. While it runs, the rounding buttons of
    // all wards are disabled, but only the one of this ward is named "Starting…".
    const isStarting = rounding.running?.[0].wardId === group.wardId;
    return (
      <div key={group.wardId} className="nws-group">
        <div>
          <b>{wardName || 'Ward'}</b>
          {' · '}
          {entries.length === 0 ? 'on the ward, no beds yet' : counted(entries.length, 'bed')}
          {assignmentIds.length > 1 && ` (${assignmentIds.length} separate assignments)`}
          <small>
            {[group.fromRoster && 'Rostered', bedsInWords(entries.map(bed => bed.bedNumber))]
              .filter(Boolean)
              .join(' · ')}
          </small>
        </div>
        <Group gap={4} wrap="nowrap">
          {entries.length === 0 && rights.mayAssign && (
            <Button size="compact-xs" onClick={() => onAssign(locked, group)}>
              Assign beds
            </Button>
          )}
          {entries.length > 0 && assignmentIds.length === 1 && rights.mayAssign && (
            <Button size="compact-xs" variant="default" onClick={() => onReassign(locked, group)}>
              Reassign
            </Button>
          )}
          {assignmentIds.length > 0 && rights.mayEnd && (
            <Button
              size="compact-xs"
              variant="default"
              disabled={ending.busy}
              onClick={() => ending.run(group)}
            >
              {assignmentIds.length > 1 ? 'End All' : 'End'}
            </Button>
          )}
          {entries.length > 0 && role === 'Nurse' && rights.mayStartRounding && (
            <ActionIcon
              size="sm"
              variant="default"
              aria-label={isStarting ? 'Starting…' : 'Start Hourly Rounding'}
              title="Start Hourly Rounding"
              disabled={rounding.busy}
              onClick={() => rounding.run(group)}
            >
              <IconClock size={14} />
            </ActionIcon>
          )}
        </Group>
      </div>
    );
  };
  // Most carry more than the reference: only twice as much is told.
  const isHeavy = gauge.ratio !== null && totalBeds > 2 * gauge.ratio;
  // The limit itself is not heavy yet: with a reference of 1:5, 10 beds stay grey and 11 are
  // marked.
  return (
    <div className="nws-load">
      <Group gap="sm" wrap="nowrap">
        <PersonAvatar name={name} size={32} />
        <div style={{ flex: 1 }}>
          <b>{name}</b>
          <Text size="xs" c="dimmed">
            {role && `${role} · `}
            {`${counted(totalBeds, 'bed')} across ${counted(assignments.length, 'ward')}`}
            {gauge.ratio !== null && ` (ref. 1:${gauge.ratio})`}
            {isHeavy && (
              <Text span inherit c="red.8">
                {'\u00a0· more than twice that'}
              </Text>
            )}
          </Text>
        </div>
        <Progress
          w={72}
          value={gauge.pct}
          color={isHeavy ? 'critical' : 'gray'}
          aria-label={`Load of ${name}`}
          title={
            gauge.ratio === null
              ? 'No staffing-ratio benchmark for this role'
              : `Reference: 1 nurse per ${gauge.ratio} beds (California Title 22 §70217 guideline; uses the most demanding ward type this staff member covers)`
          }
        />
      </Group>
      {assignments.map(groupOf)}
    </div>
  );
}

interface OnShiftRowProps {
  entry: WardOnShiftEntry;
  /** The hospital's time zone. */
  zone?: string;
  mayAssign: boolean;
  onAssign: (staff: LockedStaff) => void;
}

export function OnShiftRow({ entry, zone, mayAssign, onAssign }: OnShiftRowProps) {
  // `bedCount`, not the length of `beds`, decides between "No beds yet" and the list, and also how
  // the button is worded.
  const { staff = {}, source, shiftLabel, shiftStart, shiftEnd, bedCount = 0, beds = [] } = entry;
  const name = staff.name || 'Unknown';
  // Any source but "roster" counts as added here. Without a shift label, "Rostered" stands alone.
  const from = source === 'roster' ? ['Rostered', shiftLabel].filter(Boolean).join(' · ') : 'Added here';
  // Needs both ends; if one is missing, no hours are shown rather than half a range.
  const hours =
    shiftStart && shiftEnd && `${formatOpsTime(shiftStart, zone)}–${formatOpsTime(shiftEnd, zone)}`;
  return (
    <Row
      icon={<PersonAvatar name={name} size={30} />}
      title={name}
      detail={
        <>
          <Tag>{staff.role}</Tag> {entry.isChargeNurse && <Tag color="info">Charge</Tag>}{' '}
          {[from, hours].filter(Boolean).join(' · ')}
          <br />
          {bedCount === 0 ? 'No beds yet' : beds.map(bed => bed.bedNumber).join(', ')}
        </>
      }
    >
      {mayAssign && (
        <Button
          size="xs"
          variant={bedCount === 0 ? 'filled' : 'default'}
          onClick={() =>
            onAssign({ id: staff.id ?? '', name, role: staff.role ?? 'Nurse', userId: staff.userId })
          }
        >
          {bedCount === 0 ? 'Assign beds' : 'Add beds'}
        </Button>
      )}
    </Row>
  );
}
