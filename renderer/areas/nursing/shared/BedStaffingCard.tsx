/*
 * Shows the staff on one bed and passes every click on to the parent, changing nothing itself. The
 * rows come either from the `assignments` prop or from the card's own request, and one function,
 * `list`, draws both. What the card has read is reported upwards, so that the parent need not ask
 * again.
 */
import { Button, Group } from '@mantine/core';
import { useEffect } from 'react';
import { asText, idOf } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { Row, Rows } from '#ui/page/Rows';
import { PersonAvatar } from '#ui/people/PersonAvatar';
import { type CoverageAssignment, nurseWardAssignmentService } from '../services/nurseWardAssignmentService';
import { formatTimeAgo } from '../services/patientFlags';
import type { ShiftType } from '../services/shifts';
import { staffName } from '../services/staffCover';

export interface BedStaffingCardProps {
  /**
   * Needed when the card reads for itself. Without it nothing is asked for.
   */
  bedId?: string;
  /** Read here when left out. */
  assignments?: readonly CoverageAssignment[];
  shiftDate: string;
  shiftType: ShiftType;
  /**
   * This and `canEnd` count as true when left out, so a screen for readers must pass false for
   * both.
   */
  canAssign?: boolean;
  canEnd?: boolean;
  onAssignClick: () => void;
  onReassignClick: (assignment: CoverageAssignment) => void;
  onEndClick: (assignment: CoverageAssignment) => void;
  /**
   * Called for what this card read, not for rows that were passed in. It should keep its identity
   * between renders, since a new function makes the effect report the same rows again.
   */
  onAssignmentsLoaded?: (assignments: readonly CoverageAssignment[]) => void;
  /** Another value reads anew. */
  refreshToken?: unknown;
}

/** Who covers one bed in a shift. */
export function BedStaffingCard(props: BedStaffingCardProps) {
  // The empty default for `bedId` is what switches the request off.
  const { bedId = '', assignments, shiftDate, shiftType, canAssign = true, canEnd = true } = props;
  const { onAssignClick, onReassignClick, onEndClick, onAssignmentsLoaded } = props;
  // Reads again for another bed, day or shift, for a new `refreshToken`, and when nurse
  // assignments change. Rows from the parent, even an empty list, keep it from reading.
  const cover = useLoaded({
    choice: [bedId, shiftDate, shiftType],
    view: [props.refreshToken],
    when: !assignments && bedId !== '',
    load: signal => nurseWardAssignmentService.getBedCoverage(bedId, { shiftDate, shiftType }, signal),
    changes: ['nurse-ward-assignments'],
  });
  const { data } = cover;
  // In an effect, because a parent may set its own state here, which must not happen while this
  // card renders. An empty list is reported too, as an array is truthy.
  useEffect(() => {
    if (data) onAssignmentsLoaded?.(data);
  }, [data, onAssignmentsLoaded]);
  // Rows from the parent win. Undefined means that nothing has been read yet.
  const known = assignments ?? data;
  // Has its own words for an empty list, which is why `Loaded` below is told that nothing is ever
  // empty.
  const list = (rows: readonly CoverageAssignment[]) =>
    rows.length === 0 ? (
      'Not yet assigned this shift.'
    ) : (
      <Rows label="Staff Assigned" rows={rows}>
        {row => {
          // An assignment without staff is still drawn, under the name 'Unknown', so that it can
          // be ended.
          const staff = row.staff ?? {};
          const since = formatTimeAgo(row.assignedAt);
          // The brackets are left out when no relative time can be given, and the whole text when
          // the time of assignment is missing.
          const at =
            row.assignedAt && `Assigned ${formatDateTime(row.assignedAt)}${since ? ` (${since})` : ''}`;
          // Keyed by assignment first, as one person can stand here through two of them. The id of
          // the person is the fallback.
          return (
            <Row
              key={asText(row.assignmentId) || idOf(staff)}
              icon={<PersonAvatar name={staffName(staff)} size={36} />}
              title={staffName(staff)}
              detail={
                <>
                  <Tag>{staff.role}</Tag> {at}
                </>
              }
            >
              <Group gap="xs" wrap="nowrap">
                {canAssign && (
                  <Button size="xs" variant="default" onClick={() => onReassignClick(row)}>
                    Reassign
                  </Button>
                )}
                {canEnd && (
                  <Button size="xs" variant="default" color="red" onClick={() => onEndClick(row)}>
                    End
                  </Button>
                )}
              </Group>
            </Row>
          );
        }}
      </Rows>
    );
  // The count shows '…' until the rows are known. Zero is a real answer and is shown as 0.
  return (
    <PageCard
      title={`Staff Assigned (${known?.length ?? '…'})`}
      tools={
        canAssign && (
          <Button size="xs" variant="light" onClick={onAssignClick}>
            + Assign Staff
          </Button>
        )
      }
    >
      {assignments ? (
        list(assignments)
      ) : (
        <Loaded from={cover} failed="Who covers this bed could not be loaded." isEmpty={() => false}>
          {list}
        </Loaded>
      )}
    </PageCard>
  );
}
