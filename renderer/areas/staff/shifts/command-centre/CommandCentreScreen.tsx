import { Loaded } from '#ui/data/Loaded';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { ScreenProps } from '#ui/shell/screen';
import { useRosterAbilities } from '../../services/rosterAbilities';
import { rosterService } from '../../services/rosterService';
import { ShiftAttendanceSection } from '../attendance/ShiftAttendanceSection';
import { HeadNurseCommandCentre } from './HeadNurseCommandCentre';

const PARTS = [
  { value: 'overview', label: 'Overview' },
  { value: 'attendance', label: 'Attendance' },
] as const;
type Part = (typeof PARTS)[number]['value'];

/**
 * Narrowed to the wards that she leads; where nobody knows them, to none. Whoever cannot clock in tells her, so the
 * attendance of shifts is a part of it.
 */
export function CommandCentreScreen({ onNavigate }: ScreenProps) {
  const [part, setPart] = useKept<Part>('command centre part', 'overview');
  const { ready, canSeeAttendance } = useRosterAbilities();
  const lead = useLoaded({
    load: signal =>
      rosterService.getMyLeadWards(signal).then(
        ({ wards }) => ({ wards, isKnown: true }),
        () => ({ wards: [], isKnown: false }),
      ),
  });
  const parts = ready && canSeeAttendance && (
    <ViewTabs label="Part of the page" value={part} onChange={setPart} options={PARTS} />
  );
  if (parts && part === 'attendance') {
    return (
      <>
        <PageHeader title="Shift attendance">{parts}</PageHeader>
        <ShiftAttendanceSection onNavigate={onNavigate} />
      </>
    );
  }
  return (
    <Loaded from={lead}>
      {({ wards, isKnown }) => (
        <HeadNurseCommandCentre leadWards={wards} knowsWards={isKnown}>
          {parts}
        </HeadNurseCommandCentre>
      )}
    </Loaded>
  );
}
