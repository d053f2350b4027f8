/*
 * Shows one page in up to three parts, switched by tabs: the overview of the wards somebody leads,
 * shift attendance, and leave requests. The abilities of the user decide which tabs are offered,
 * and the part that was kept or asked for counts only if it is among them. The wards are requested
 * whichever part is open, since the load sits above the choice of part.
 */
import { Loaded } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { ScreenProps } from '#ui/shell/screen';
import { LeaveRequestsPanel } from '../../roster/LeaveRequestsPanel';
import { useRosterAbilities } from '../../services/rosterAbilities';
import { rosterService } from '../../services/rosterService';
import { ShiftAttendanceSection } from '../attendance/ShiftAttendanceSection';
import { HeadNurseCommandCentre } from './HeadNurseCommandCentre';

type Part = 'overview' | 'attendance' | 'leave';

/**
 * Narrowed to the wards that she leads; where nobody knows them, to none. Whoever cannot clock in tells her, so the
 * attendance of shifts is a part of it.
 */
export function CommandCentreScreen({ onNavigate, asked }: ScreenProps & { asked?: Part }) {
  const [part, setPart] = useKept<Part>('command centre part', 'overview', asked);
  const { ready, canSeeAttendance, canAssign } = useRosterAbilities();
  // A rejected request becomes an ordinary answer here, so Loaded still renders the overview
  // instead of an error. isKnown tells "leads no ward" apart from "could not be found out"; both
  // have an empty list of wards.
  const lead = useLoaded({
    load: signal =>
      rosterService.getMyLeadWards(signal).then(
        ({ wards }) => ({ wards, isKnown: true }),
        () => ({ wards: [], isKnown: false }),
      ),
  });
  // Until the abilities are ready the overview is the only entry, and with one entry no tabs are
  // drawn.
  const offered: { value: Part; label: string }[] = [
    { value: 'overview', label: 'Overview' },
    ...(ready && canSeeAttendance ? [{ value: 'attendance', label: 'Attendance' } as const] : []),
    ...(ready && canAssign ? [{ value: 'leave', label: 'Leave' } as const] : []),
  ];
  // Falls back without changing the kept part. With "leave" kept, the overview branch is used
  // while the abilities load, and leave appears as soon as canAssign is known to be true.
  const shown = offered.some(({ value }) => value === part) ? part : 'overview';
  const parts = offered.length > 1 && (
    <ViewTabs label="Part of the page" value={shown} onChange={setPart} options={offered} />
  );
  // Leave and attendance return before Loaded is reached, so neither waits for the request for the
  // wards.
  if (shown === 'leave') {
    return (
      <>
        <PageHeader title="Leave">{parts}</PageHeader>
        <LeaveRequestsPanel />
      </>
    );
  }
  if (shown === 'attendance') {
    return (
      <>
        <PageHeader title="Shift attendance">{parts}</PageHeader>
        <ShiftAttendanceSection onNavigate={onNavigate} />
      </>
    );
  }
  return (
    <Loaded
      from={lead}
      // Whoever may see no other part has no tabs, and the title's buttons stand elsewhere.
      also={[{ loading: !ready }]}
      skeleton={
        <>
          <PageHeader title="Command Centre" detail={undefined} />
          <SkeletonRows />
        </>
      }
    >
      {({ wards, isKnown }) => (
        <HeadNurseCommandCentre leadWards={wards} knowsWards={isKnown}>
          {parts}
        </HeadNurseCommandCentre>
      )}
    </Loaded>
  );
}
