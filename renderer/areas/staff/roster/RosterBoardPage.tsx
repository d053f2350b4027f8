/*
 * Puts the roster board on the admin dashboard once the user's rights are known. The page reads
 * the rights and hands them down, and Board turns them into two sets of data: the board itself and
 * the swaps waiting for approval. Nothing is shown from either until the swaps have come in, so
 * that the panel above and the board below appear together. Someone without the right to view gets
 * an explanation instead of a board.
 */
import { Button, Stack } from '@mantine/core';
import { IconArrowLeft } from '@tabler/icons-react';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { areAllThere, useAllThere } from '#ui/data/useAllThere';
import { EmptyState } from '#ui/feedback/EmptyState';
import { NoticeRoom } from '#ui/page/NoticeRoom';
import { PageHeader } from '#ui/page/PageHeader';
import { AdminDashboardShell } from '#ui/shell/AdminDashboardShell';
import type { ScreenProps } from '#ui/shell/screen';
import { type RosterAbilities, useRosterAbilities } from '../services/rosterAbilities';
import { RosterBoard } from './RosterBoard';
import { SwapsToApprove, useSwapsToApprove } from './SwapApprovalPanel';
import { type RosterBoardOptions, useRosterBoard } from './useRosterBoard';

/**
 * Its own component because its hooks start with the rights they are given. It is mounted only
 * after those rights are ready, so useRosterBoard never begins with provisional ones.
 */
function Board({ options, abilities }: { options?: RosterBoardOptions | null; abilities: RosterAbilities }) {
  const board = useRosterBoard(options, abilities);
  // The same right decides here and again in the markup below, where the panel is left out for
  // anybody who may not assign.
  const toApprove = useSwapsToApprove(abilities.canAssign);
  // The swaps above would push it away under the pointer.
  const isThere = useAllThere(toApprove.swaps, toApprove.checks.from);
  // The board waits for the swaps even though it has its own data, because their panel stands
  // above it in the same stack.
  return (
    <Stack gap="md">
      {isThere && abilities.canAssign && (
        <NoticeRoom name="swaps to approve" awaited={!areAllThere(toApprove.swaps, toApprove.checks.from)}>
          <SwapsToApprove of={toApprove} />
        </NoticeRoom>
      )}
      {isThere ? <RosterBoard board={board} /> : <SkeletonRows />}
    </Stack>
  );
}

interface RosterBoardPageProps extends ScreenProps {
  /**
   * Passed on untouched to useRosterBoard; the page itself reads nothing from it.
   */
  options?: RosterBoardOptions | null;
  /** Head nurses plan too, on a dashboard without Staff Management. */
  hasStaffPage: boolean;
}

/** Where shifts are planned, filled and published. */
export function RosterBoardPage(props: RosterBoardPageProps) {
  const { user, onNavigate, onLogout, options, hasStaffPage } = props;
  const abilities = useRosterAbilities();
  return (
    <AdminDashboardShell
      user={user}
      activePage="staff"
      breadcrumbItems={hasStaffPage ? ['Staff Management', 'Roster Board'] : ['Roster Board']}
      backPage="staff"
      onNavigate={onNavigate}
      onLogout={onLogout}
    >
      <PageHeader
        title="Roster Board"
        detail="Plan shifts for each ward, theatre or department, then publish. Staff see their published shifts in their own schedule: doctors in Calendar, everybody else under My Shifts."
      >
        {hasStaffPage && (
          <Button
            variant="default"
            leftSection={<IconArrowLeft size={16} />}
            onClick={() => onNavigate('staff')}
          >
            Back to Staff Management
          </Button>
        )}
      </PageHeader>
      {/* Everything is offered while the rights load: nothing of the board may stand before. */}
      {abilities.ready && abilities.canView && <Board options={options} abilities={abilities} />}
      {abilities.ready && !abilities.canView && (
        <EmptyState
          title="Rosters are not available to you"
          description="Ask an administrator for roster access."
        />
      )}
    </AdminDashboardShell>
  );
}
