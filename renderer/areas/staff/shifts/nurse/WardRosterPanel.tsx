/*
 * Shows who works on one ward over a chosen number of days, together with its uncovered shifts and
 * pending requests for extra staff. Four loads feed it: slots fill the day list, gaps and requests
 * form the notices above it, and shift definitions allow the request dialog to open. The notices
 * wait until gaps and requests are both there. The chosen horizon drives the slots and the gaps,
 * while the roster clock decides on which day the slots begin. A request made in the dialog
 * reloads the pending ones.
 */
import { Alert, Button, Text } from '@mantine/core';
import { useState } from 'react';
import { counted } from '#core/display/counts';
import { addDays, parseMoment } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { InTurn } from '#ui/data/InTurn';
import { Loaded, LoadFailed } from '#ui/data/Loaded';
import { areAllThere } from '#ui/data/useAllThere';
import { useKept } from '#ui/data/useKept';
import { useLoaded } from '#ui/data/useLoaded';
import { useMinute } from '#ui/data/useMinute';
import { useToday } from '#ui/data/useToday';
import { NoticeRoom } from '#ui/page/NoticeRoom';
import { PageCard } from '#ui/page/PageCard';
import { Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import { onCallDay } from '../../services/onCallDay';
import { ROSTERS, rosterService } from '../../services/rosterService';
import { useRosterClock } from '../../services/useRosterClock';
import { dateLabel, dayOf } from '../../shared/my-shifts/shiftRules';
import { HORIZONS, type Horizon, UNCOVERED_REASONS } from '../../vocabulary';
import { ExtraNurseRequestDialog } from './ExtraNurseRequestDialog';
import { byDayAndShift } from './wardRosterRules';
import './nurse-shifts.css';

/**
 * The rest is given as a number: of 7 gaps 5 are listed, followed by "…and 2 more".
 */
const SHOWN_GAPS = 5;
/**
 * Both the limit of the slot request and the mark for a list that may be cut off. Exactly 500 rows
 * also bring up the advice to choose fewer days, since nothing here tells a full list from a cut
 * one.
 */
const MOST = 500;

interface WardRosterPanelProps {
  unitId: string;
  unitName?: string;
  /** The signed-in nurse, under every name that rosters may have for her. */
  ownIds: readonly string[];
}

/** Who works on a ward in the next days, and what still needs somebody. */
export function WardRosterPanel({ unitId, unitName, ownIds }: WardRosterPanelProps) {
  // Kept as a string because the tabs compare it with their options; it becomes a number further
  // down for the requests.
  const [horizon, setHorizon] = useKept<Horizon>('ward roster days', '3');
  const [isAsking, setAsking] = useState(false);
  // Three readings of time are in use: today and now decide which loaded rows are shown, while the
  // roster clock sets the first day asked for and is passed on to the request dialog.
  const today = useToday();
  const now = useMinute();
  const clock = useRosterClock();
  // At two in the morning last evening's night is who is on.
  const from = onCallDay(clock.now, clock.morning);
  // With "3" the slots are asked for up to three days after today, and the gaps for the same three
  // days.
  const withinDays = Number(horizon);
  // Shared by the four loads, so that a change to rosters concerns all of them alike.
  const changes = [ROSTERS];
  // The ward is the choice; first day, today and horizon are the view. Between them they name the
  // varying values that load reads, so a new one used in load has to be added here too.
  const slots = useLoaded({
    choice: [unitId],
    view: [from, today, horizon],
    load: signal =>
      rosterService.getSlots({ unitId, from, to: addDays(today, withinDays), limit: MOST }, signal),
    changes,
  });
  // The request carries a horizon but no ward, so gaps of other wards are filtered out here.
  // Without the filter the count in the alert would include them.
  const gaps = useLoaded({
    choice: [unitId],
    view: [horizon],
    // The filter runs inside load, so the data, its count and its list speak of this ward alone.
    load: async signal =>
      (await rosterService.getUncovered({ withinDays }, signal)).filter(gap => gap.unitId === unitId),
    changes,
  });
  // Its reload is handed to the request dialog, so that the notice can count a request just made.
  const uplifts = useLoaded({
    choice: [unitId],
    load: signal => rosterService.getUpliftRequests({ unitId, status: 'pending' }, signal),
    changes,
  });
  // Does not depend on the ward. The button for an extra nurse stays disabled until at least one
  // definition is there, because the dialog needs them.
  const definitions = useLoaded({ load: rosterService.getShiftDefinitions, changes });

  const areNeedsKnown = areAllThere(gaps, uplifts);
  // The error stands in for the gaps when there are none to show; after a failed reload the gaps
  // loaded earlier stay in view.
  const needs = (
    <>
      {gaps.error && !gaps.data ? (
        <LoadFailed
          error={gaps.error}
          what="Whether shifts are uncovered could not be loaded."
          onRetry={gaps.reload}
          busy={gaps.loading}
        />
      ) : null}
      {gaps.data && gaps.data.length > 0 && (
        <Alert
          color="orange"
          m="md"
          title={`${counted(gaps.data.length, 'shift')} on this ward still uncovered`}
        >
          <ul className="mys-list">
            {gaps.data.slice(0, SHOWN_GAPS).map(gap => (
              <li key={gap.slotId}>
                {dateLabel(gap.shiftDate)} · {gap.shiftLabel || gap.shiftCode} · {gap.roleRequired}
                {gap.reason && ` — ${UNCOVERED_REASONS.label(gap.reason)}`}
              </li>
            ))}
            {gaps.data.length > SHOWN_GAPS && <li>…and {gaps.data.length - SHOWN_GAPS} more</li>}
          </ul>
        </Alert>
      )}
      {uplifts.data && uplifts.data.length > 0 && (
        <Text size="sm" px="md" py="xs">
          {counted(uplifts.data.length, 'extra-staff request')} awaiting an Admin decision.
        </Text>
      )}
    </>
  );
  // The list keeps whole days from today on, shifts already over included. Of earlier days it
  // keeps what has not ended: at 02:00 last evening's shift from 22:00 to 06:00 is still there,
  // and from 06:00 it is gone.
  return (
    <PageCard
      title={`Ward roster${unitName ? ` · ${unitName}` : ''}`}
      flush
      tools={
        <Button
          size="xs"
          disabled={!definitions.data?.length}
          title={definitions.error && !definitions.data ? 'The shift times could not be loaded' : undefined}
          onClick={() => setAsking(true)}
        >
          Ask for an extra nurse
        </Button>
      }
    >
      <Toolbar
        right={<ViewTabs label="How far ahead" value={horizon} onChange={setHorizon} options={HORIZONS} />}
      >
        <Text size="sm" c="gray.7">
          Who is on, and what still needs covering.
        </Text>
      </Toolbar>
      <NoticeRoom name="what a ward needs" awaited={!areNeedsKnown}>
        <InTurn ready={areNeedsKnown}>{() => needs}</InTurn>
      </NoticeRoom>
      <Loaded
        from={slots}
        failed="The ward roster could not be loaded."
        empty={`No published roster for this ward in the next ${horizon} days.`}
      >
        {rows =>
          byDayAndShift(rows.filter(slot => dayOf(slot) >= today || parseMoment(slot.shiftEnd)! > now)).map(
            ({ day, shifts }) => (
              <section key={day} className="nr-day" aria-label={dateLabel(day)}>
                <h4>
                  {dateLabel(day)} {day === today && <Tag color="info">today</Tag>}
                </h4>
                {shifts.map(({ name, times, people, open }) => (
                  <div key={name} className="nr-team">
                    <b title={times}>{name}</b>
                    {people.length === 0 && <Text size="sm">nobody yet</Text>}
                    {people.map(slot => {
                      // Rosters may hold the nurse under more than one id, so a match with one of
                      // them marks the place as hers.
                      const isOwn = ownIds.includes(slot.assignedNurseId);
                      return (
                        <Tag key={slot._id} color={isOwn ? 'info' : undefined} title={slot.roleRequired}>
                          {slot.assignedStaffName || 'Assigned'}
                          {isOwn && ' (you)'}
                        </Tag>
                      );
                    })}
                    {open > 0 && <Tag color="urgent">{open} open</Tag>}
                  </div>
                ))}
              </section>
            ),
          )
        }
      </Loaded>
      {slots.data && slots.data.length >= MOST && (
        <Text size="sm" p="md">
          The roster is longer than this. Choose fewer days to see each of them whole.
        </Text>
      )}
      {isAsking && definitions.data && (
        <ExtraNurseRequestDialog
          unitId={unitId}
          shiftDefs={definitions.data}
          now={clock.now}
          reload={uplifts.reload}
          onClose={() => setAsking(false)}
        />
      )}
    </PageCard>
  );
}
