/*
 * Shows the department's staff requests in two cards, one for additions and one for removals. Both
 * read the same loaded list and split it by type, so a reload renews them together, and each card
 * has its own text for failure and for an empty result. Every row builds its second line through
 * the shared Detail component.
 */
import { Stack, Text } from '@mantine/core';
import { STAFF_REQUEST_STATUS } from '#areas/staff/vocabulary';
import { formatDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { Row, Rows } from '#ui/page/Rows';
import { departmentWorkspaceService } from '../../services/departmentWorkspaceService';
import type { StaffRequest } from '../../services/workspace/people';

/**
 * One quiet line, used both for the explanation under a card's title and for its empty state.
 */
const note = (text: string) => (
  <Text size="sm" c="dimmed" px="md" py="sm">
    {text}
  </Text>
);

/**
 * Joins what is there and drops empty, false and undefined parts, so no separator is left
 * dangling: lines('Nurse', undefined) gives 'Nurse', and lines('Nurse', 'Mary') gives 'Nurse ·
 * Mary'.
 */
const lines = (...parts: (string | false | undefined)[]) => parts.filter(Boolean).join(' · ');

/** Whom the department has asked for, and who was removed from it. */
export function StaffRequestsPanel({ departmentId }: { departmentId: string }) {
  const requests = useLoaded({
    choice: [departmentId],
    load: signal => departmentWorkspaceService.listStaffRequests(departmentId, signal),
    changes: ['enrolments'],
  });
  return (
    <Stack gap="md">
      <PageCard title="Add-staff requests" flush>
        {note('Sent to the hospital admin, who assigns or onboards the staff')}
        <Loaded from={requests} failed="The requests could not be loaded.">
          {all => {
            // Anything that is not a removal lands here, a request without a type included.
            // Together with the test for removals below, this puts each request in exactly one
            // card.
            const added = all.filter(({ type }) => type !== 'removal');
            if (added.length === 0) return note('No add-staff requests yet. Use “Add staff” to request one.');
            return (
              <Rows label="Add-staff requests" rows={added} pageSize={10}>
                {request => (
                  <Row
                    key={request._id}
                    title={lines(request.role || 'Staff', request.targetName)}
                    detail={<Detail of={request} word="Requested" />}
                  >
                    <STAFF_REQUEST_STATUS.Badge of={request.status} />
                  </Row>
                )}
              </Rows>
            );
          }}
        </Loaded>
      </PageCard>
      <PageCard title="Removed from this department" flush>
        {note('The hospital admin is notified of each removal')}
        <Loaded from={requests} failed="The removals could not be loaded.">
          {all => {
            // Filtered before the empty check, so a department with add requests but no removals
            // still reads 'No removals.'
            const removed = all.filter(({ type }) => type === 'removal');
            if (removed.length === 0) return note('No removals.');
            return (
              <Rows label="Removed from this department" rows={removed} pageSize={10}>
                {request => (
                  <Row
                    key={request._id}
                    title={request.targetName || 'Staff member'}
                    detail={<Detail of={request} word="" />}
                  >
                    <Tag color="neutral">Removed</Tag>
                  </Row>
                )}
              </Rows>
            );
          }}
        </Loaded>
      </PageCard>
    </Stack>
  );
}

/**
 * Joined in two steps: words with spaces first, then the decision note behind a dot. The empty
 * word of a removal is filtered out, so its line starts with the day and not with a space. As a
 * const it exists only after the module has run to here, which is early enough because the panel
 * uses it when rendering.
 */
const Detail = ({ of: request, word }: { of: StaffRequest; word: string }) => (
  <>
    {lines(
      [word, formatDay(request.createdAt), request.requestedByName && `by ${request.requestedByName}`]
        .filter(Boolean)
        .join(' '),
      request.decisionNote,
    )}
    {request.reason && <div>{request.reason}</div>}
  </>
);
