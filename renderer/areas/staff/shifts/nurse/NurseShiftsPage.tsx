/*
 * Builds the nurse's shift page, with her own shifts, the ward roster and her leave as three parts
 * of which one is shown at a time. The shifts are loaded once and shared by the lists, the
 * calendar, the clock and the sick dialog, so one reload brings them all up to date. A click in
 * the calendar sets the focused id, which the lists mark and the page scrolls to. The header also
 * tells of a sick report made today, which is remembered on the device.
 */
import { Button, Select } from '@mantine/core';
import { IconMoodSick } from '@tabler/icons-react';
import { useEffect, useRef, useState } from 'react';
import { nurseWardAssignmentService } from '#areas/nursing/services/nurseWardAssignmentService';
import { keptItem } from '#core/cache/keptItem';
import { asText, idOf } from '#core/kit/answers';
import { formatTime, isToday, timeNow } from '#core/kit/dates';
import { ActionErrors } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { NoticeRoom } from '#ui/page/NoticeRoom';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { ScreenProps } from '#ui/shell/screen';
import { rosterService } from '../../services/rosterService';
import { NextShift, NextShiftToCome } from '../../shared/my-shifts/NextShift';
import { OnCallDays } from '../../shared/my-shifts/OnCallDays';
import { OpenShifts, type TakingWords } from '../../shared/my-shifts/OpenShifts';
import { SwapAnswers, SwapHistory } from '../../shared/my-shifts/SwapAnswers';
import { type HandoverQuestion, useClock } from '../../shared/my-shifts/useClock';
import { type MyShifts, useMyShifts } from '../../shared/my-shifts/useMyShifts';
import { ComingShifts } from './ComingShifts';
import { MyLeavePanel } from './MyLeavePanel';
import { NurseShiftCalendar } from './NurseShiftCalendar';
import { SickDialog } from './SickDialog';
import { shiftsToCallOff } from './sickRules';
import { WardRosterPanel } from './WardRosterPanel';
import { wardsOf } from './wardRosterRules';

/**
 * The literal values give the Part type below, so a new tab needs an entry here and a branch in
 * the page that draws it.
 */
const PARTS = [
  { value: 'shifts', label: 'My shifts' },
  { value: 'ward', label: 'Ward roster' },
  { value: 'leave', label: 'My leave' },
] as const;
type Part = (typeof PARTS)[number]['value'];

/** She records a handover on her dashboard, so that comes first. */
const HANDOVER_FIRST: HandoverQuestion = {
  title: 'Clock out without a handover?',
  message:
    'A shift-change handover is required before clocking out of a ward shift. Record the handover first, or give a reason to clock out without one — the reason is kept on the record.',
  label: 'Why are you clocking out without a handover?',
};

const TAKING: TakingWords = {
  message: 'First to accept takes it, so it may already be gone. Once it is yours it appears in your roster.',
  label: 'Take this shift',
  done: 'That shift is yours — it now shows in your roster.',
};

/** Before the time of a report that only this device knew when it was made. */
const UNSENT = 'unsent ';
/**
 * Each nurse has an item of her own, so on a shared device one does not see the report of another.
 * It holds an ISO time, with the mark above in front if the report was not sent.
 */
const calledInSick = (nurseId: string) => keptItem(`velto_called_in_sick_${nurseId}`, asText);

/** A nurse's own shifts, the roster of her ward, and her leave. */
export function NurseShiftsPage({ user, onNavigate, asked }: ScreenProps & { asked?: Part }) {
  const [part, setPart] = useKept<Part>('my shifts part', 'shifts', asked);
  // The id of a shift, an offer or a request; the lists compare it with their own rows.
  const [focused, setFocused] = useState<string>();
  const lists = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // Runs after the render, when the list has already marked the row and opened itself if the row
    // was further down. Where no row is marked, nothing happens. "nearest" leaves the page still
    // if the row is already in sight.
    if (focused) lists.current?.querySelector('[data-marked]')?.scrollIntoView({ block: 'nearest' });
  }, [focused]);
  const [isSick, setSick] = useState(false);
  const nurseId = idOf(user);
  // Read from the device only on the first render; after that, rememberSick keeps the state and
  // the stored item in step.
  const [sickAt, setSickAt] = useState(() => calledInSick(nurseId).read());
  const mine = useMyShifts(user);
  const beds = useLoaded({
    load: signal => nurseWardAssignmentService.getMyShift(nurseId, undefined, undefined, signal),
    changes: ['nurse-ward-assignments'],
  });
  const { reload } = mine;
  // This one clock serves the next shift and the list of coming ones, so their buttons are
  // disabled together while it is busy. Its errors and its dialog are drawn by the page, outside
  // the parts, and so work from every tab.
  const clock = useClock({ shifts: mine.roster.data ?? [], reload, question: HANDOVER_FIRST });

  // Writes the time for later visits and sets the state for the header now. With `waits` the text
  // becomes "unsent " and the time, otherwise the time alone.
  const rememberSick = (waits: boolean) => {
    const at = `${waits ? UNSENT : ''}${timeNow().toISOString()}`;
    calledInSick(nurseId).write(at);
    setSickAt(at);
  };

  // Taking the mark away changes only a text that has one, so comparing the two below tells an
  // unsent report from a sent one.
  const reported = sickAt.replace(UNSENT, '');
  // A report of an earlier day gives undefined, which empties the header and the dialog's
  // `before`. The stored item therefore never has to be cleared.
  const sickToday = isToday(reported) ? formatTime(reported) : undefined;
  // As long as her shift is hers, the server has not heard of it.
  const isUnsent = sickAt !== reported && shiftsToCallOff(mine.upcoming, mine.now).length > 0;
  // The warning gives way to the plain sentence once no shift is left to call off, even though the
  // stored text keeps its mark. The text is used only when sickToday is set.
  const sickText = isUnsent
    ? `Your sick report of ${sickToday} waits on this device. Nobody has been told: call the charge nurse.`
    : `You called in sick today at ${sickToday}.`;

  // Without a report the detail is a zero-width space, so it is never an empty text. The sick
  // button waits for the roster and the beds, since its dialog is given both.
  return (
    <>
      <PageHeader title="My Shifts" detail={sickToday ? sickText : '\u200b'}>
        <ViewTabs label="Part of the page" value={part} onChange={setPart} options={PARTS} />
        <Button
          variant="default"
          leftSection={<IconMoodSick size={18} />}
          disabled={mine.roster.loading || beds.loading}
          onClick={() => setSick(true)}
        >
          Call in sick today
        </Button>
      </PageHeader>
      <ActionErrors of={[clock]} />
      {mine.next ? (
        <NextShift shift={mine.next} now={mine.now} clock={clock} />
      ) : (
        mine.roster.loading && <NextShiftToCome />
      )}
      {part === 'shifts' && (
        <div className="mys-page">
          <div ref={lists} className="mys-aside">
            {mine.isThere ? (
              <>
                <NoticeRoom name="Waiting for you" awaited={mine.swaps.loading}>
                  <SwapAnswers mine={mine} focused={focused} />
                </NoticeRoom>
                <OnCallDays />
                <OpenShifts offers={mine.offers} reload={reload} focused={focused} words={TAKING} />
                <ComingShifts mine={mine} clock={clock} focused={focused} />
                <SwapHistory mine={mine} />
              </>
            ) : (
              <SkeletonRows rows={4} />
            )}
          </div>
          <div className="mys-main">
            <NurseShiftCalendar
              nurseId={nurseId}
              mine={mine}
              onFind={setFocused}
              onOpenPatient={({ patientId, patientName }) =>
                onNavigate('patientDetails', { _id: patientId, patientName })
              }
            />
          </div>
        </div>
      )}
      {part === 'ward' && <WardRoster mine={mine} />}
      {part === 'leave' && <MyLeavePanel user={user} onChanged={reload} />}
      {clock.dialog}
      {isSick && (
        <SickDialog
          mine={mine}
          beds={beds.data?.failed ? undefined : beds.data?.uniqueBedCount}
          before={sickToday}
          onDone={rememberSick}
          onLeave={() => {
            // The dialog is drawn whatever the part, so without this it would stay open over the
            // leave panel.
            setSick(false);
            setPart('leave');
          }}
          onClose={() => setSick(false)}
        />
      )}
    </>
  );
}

/** Of the ward where she works next; who leads wards can look at each of them. */
function WardRoster({ mine }: { mine: MyShifts }) {
  // The method is handed over without its object, so it has to work without `this`.
  const lead = useLoaded({ load: rosterService.getMyLeadWards });
  const [chosen, choose] = useKept('ward roster', '');
  // Until the led wards have arrived, or if they fail, only the wards of her coming shifts are
  // offered.
  const wards = wardsOf(mine.upcoming, lead.data?.wards ?? []);
  // The kept ward may no longer be among hers: with "b" kept and only "a" and "c" left, "a" is
  // shown, while the kept choice stays as it was. An empty list gives undefined, which is handled
  // next.
  const ward = wards.find(({ id }) => id === chosen) ?? wards[0];
  // A failed roster shows its error here. While the led wards are still loading, the text says so
  // instead of claiming too early that there is no ward.
  if (!ward) {
    return (
      <PageCard>
        <Loaded from={mine.roster} failed="Which ward you work on could not be loaded.">
          {() =>
            lead.loading
              ? 'Looking for your ward…'
              : 'You are not rostered on a ward in the next six weeks, so there is no ward roster to show.'
          }
        </Loaded>
      </PageCard>
    );
  }
  // The choice appears only with more than one ward. The key mounts the panel anew for each ward,
  // so nothing it holds for one is carried over to the next.
  return (
    <>
      {wards.length > 1 && (
        <Select
          aria-label="Ward"
          w={280}
          mb="md"
          allowDeselect={false}
          data={wards.map(({ id, name }) => ({ value: id, label: name }))}
          value={ward.id}
          onChange={next => next && choose(next)}
        />
      )}
      <WardRosterPanel key={ward.id} unitId={ward.id} unitName={ward.name} ownIds={mine.ownIds} />
    </>
  );
}
