import { Button, Group, Progress, Text, UnstyledButton } from '@mantine/core';
import { IconClock } from '@tabler/icons-react';
import type { Bed } from '#areas/inpatient/services/bed';
import { clinicalTasksService } from '#areas/tasks/services/clinicalTasksService';
import { counted } from '#core/display/counts';
import { asText } from '#core/kit/answers';
import { formatTime } from '#core/kit/dates';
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
import { bulkOutcome } from './bulkOutcome';

export interface StaffingRights {
  mayAssign: boolean;
  mayStartRounding: boolean;
  mayEnd: boolean;
}

const COLOURS: Record<string, string> = {
  critical: '#e23d3d',
  warning: '#f59e0b',
  stable: '#4599f6',
  available: '#b7ebd1',
  cleaning: '#ef9d0e',
  maintenance: '#e2e8f0',
  reserved: '#7c5cfc',
  blocked: '#991b1b',
};

/** How a bed is, in one word; none where nobody knows the bed. */
export function bedTileState(bed: Bed | undefined): string | undefined {
  if (!bed) return undefined;
  if (bed.status !== 'occupied') return bed.status;
  return bed.patientCondition.toLowerCase() || 'not assessed';
}

interface TileProps {
  bed: CoveredBed;
  record: Bed | undefined;
  onOpen?: (bed: CoveredBed) => void;
}

export function BedCoverageTile({ bed, record, onOpen }: TileProps) {
  const state = bedTileState(record);
  const count = bed.assignments.length;
  return (
    <UnstyledButton
      className="nws-tile"
      data-open={count === 0 || undefined}
      disabled={!onOpen}
      onClick={() => onOpen?.(bed)}
    >
      {state && <i title={state.replace(/_/g, ' ')} style={{ background: COLOURS[state] ?? '#94a3b8' }} />}
      <b>{bed.bedNumber}</b>
      {asText(bed.roomNumber) && `Room ${asText(bed.roomNumber)} · `}
      <span>{count === 0 ? 'Unassigned' : `${count} staff assigned`}</span>
    </UnstyledButton>
  );
}

export type LockedStaff = { id: string; name: string; role: string };

interface LoadCardProps {
  load: StaffLoadSummary;
  shift: Shift;
  rights: StaffingRights;
  /** Gives her beds on a ward. */
  onAssign: (staff: LockedStaff, group: WardCoverageGroup) => void;
  onReassign: (staff: LockedStaff, group: WardCoverageGroup) => void;
  onMessage: (message: { kind: 'info' | 'error'; text: string }) => void;
  reload: () => Promise<void>;
}

/** What one member of staff covers, against what a nurse can do. */
export function NurseLoadCard({
  load,
  shift,
  rights,
  onAssign,
  onReassign,
  onMessage,
  reload,
}: LoadCardProps) {
  const { staff, totalBeds, assignments } = load;
  const prompt = usePrompt();
  const name = staffName(staff);
  const role = staff.role ?? '';
  const locked = { id: staff.id, name, role };
  const gauge = nurseLoadGauge(
    totalBeds,
    assignments.map(group => group.wardType),
    role,
  );

  const rounding = useAction(
    async (group: WardCoverageGroup) => {
      const [nurseWardAssignmentId] = group.assignmentIds;
      const body = { nurseWardAssignmentId, nurseId: staff.id, wardId: group.wardId, ...shift };
      await clinicalTasksService.startRounding(body);
      onMessage({ kind: 'info', text: `Hourly rounding started for ${group.wardName || 'this ward'}.` });
    },
    {
      onFailed: error =>
        onMessage({
          kind: 'error',
          text: `Could not start rounding: ${apiErrorMessage(error, 'unknown error')}`,
        }),
    },
  );
  const ending = useAction(async (group: WardCoverageGroup) => {
    const ward = group.wardName || 'this ward';
    const ids = group.assignmentIds;
    const title =
      ids.length > 1
        ? `End ${name}'s ${ids.length} separate coverage assignments for ${ward} this shift?`
        : `End ${name}'s coverage for this shift?`;
    if (
      !(await prompt.confirm({ title, confirmLabel: 'End cover', cancelLabel: 'Keep cover', danger: true }))
    )
      return;
    const results = await Promise.allSettled(ids.map(id => nurseWardAssignmentService.end(id)));
    onMessage(bulkOutcome(results, `${name}'s coverage ended for ${ward}.`));
    await reload();
  });

  const groupOf = (group: WardCoverageGroup) => {
    const { assignmentIds, entries, wardName } = group;
    const isStarting = rounding.running?.[0].wardId === group.wardId;
    return (
      <div key={group.wardId} className="nws-group">
        <Group gap={6}>
          <b>{wardName || 'Ward'}</b>·
          {entries.length === 0 ? 'on the ward, no beds yet' : counted(entries.length, 'bed')}
          {group.fromRoster && <Tag color="info">Rostered</Tag>}
          {assignmentIds.length > 1 && ` (${assignmentIds.length} separate assignments)`}
        </Group>
        <Text size="xs" c="dimmed">
          {entries.map(bed => bed.bedNumber).join(', ')}
        </Text>
        <Group gap="xs" mt={4}>
          {entries.length === 0 && rights.mayAssign && (
            <Button size="compact-xs" onClick={() => onAssign(locked, group)}>
              Assign beds
            </Button>
          )}
          {entries.length > 0 && role === 'Nurse' && rights.mayStartRounding && (
            <Button
              size="compact-xs"
              variant="default"
              leftSection={<IconClock size={14} />}
              disabled={isStarting}
              onClick={() => rounding.run(group)}
            >
              {isStarting ? 'Starting…' : 'Start Hourly Rounding'}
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
              color="red"
              disabled={ending.busy}
              onClick={() => ending.run(group)}
            >
              {assignmentIds.length > 1 ? 'End All' : 'End'}
            </Button>
          )}
        </Group>
      </div>
    );
  };
  return (
    <div className="nws-load">
      <Group gap="sm" wrap="nowrap">
        <PersonAvatar name={name} size={36} />
        <div style={{ flex: 1 }}>
          <b>{name}</b> <Tag>{role}</Tag>
          <Text size="xs" c="dimmed">
            {`${counted(totalBeds, 'bed')} across ${counted(assignments.length, 'ward')}`}
            {gauge.ratio !== null && ` (ref. 1:${gauge.ratio})`}
          </Text>
        </div>
      </Group>
      <Progress
        mt={6}
        value={gauge.pct}
        color={gauge.tone === 'neutral' ? 'gray' : gauge.tone}
        aria-label={`Load of ${name}`}
        title={
          gauge.ratio === null
            ? 'No staffing-ratio benchmark for this role'
            : `Reference: 1 nurse per ${gauge.ratio} beds (California Title 22 §70217 guideline; uses the most demanding ward type this staff member covers)`
        }
      />
      {assignments.map(groupOf)}
    </div>
  );
}

interface OnShiftRowProps {
  entry: WardOnShiftEntry;
  mayAssign: boolean;
  onAssign: (staff: LockedStaff) => void;
}

export function OnShiftRow({ entry, mayAssign, onAssign }: OnShiftRowProps) {
  const { staff = {}, source, shiftLabel, shiftStart, shiftEnd, bedCount = 0, beds = [] } = entry;
  const name = staff.name || 'Unknown';
  const from = source === 'roster' ? ['Rostered', shiftLabel].filter(Boolean).join(' · ') : 'Added here';
  const hours = shiftStart && shiftEnd && `${formatTime(shiftStart)}–${formatTime(shiftEnd)}`;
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
          onClick={() => onAssign({ id: staff.id ?? '', name, role: staff.role ?? 'Nurse' })}
        >
          {bedCount === 0 ? 'Assign beds' : 'Add beds'}
        </Button>
      )}
    </Row>
  );
}
