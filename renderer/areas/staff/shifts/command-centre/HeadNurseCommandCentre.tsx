/*
 * Gathers staffing figures through ten loads and hands them to the panels of one page. The wards
 * she leads and the chosen horizon shape those loads: several lists are cut down to her wards
 * after they arrive, and with no wards the whole facility stays in. All ten sit in one array, from
 * which the page derives its joint reload, its busy state and its refusal notice. The refresh
 * button, live updates, the decisions panel and the fill dialog share that reload. The on-call
 * lists load by themselves and learn of a button press through a counter.
 */
import { Button, Text } from '@mantine/core';
import { IconRefresh } from '@tabler/icons-react';
import { type ReactNode, useReducer, useState } from 'react';
import { counted } from '#core/display/counts';
import { addDays } from '#core/kit/dates';
import { isForbidden } from '#core/kit/errors';
import { Tag } from '#ui/badges/Tag';
import { LiveSign } from '#ui/data/LiveSign';
import { Loaded } from '#ui/data/Loaded';
import { useKept } from '#ui/data/useKept';
import { useLive } from '#ui/data/useLive';
import { useLoaded } from '#ui/data/useLoaded';
import { useToday } from '#ui/data/useToday';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { ViewTabs } from '#ui/page/ViewTabs';
import { SteadyList } from '#ui/table/SteadyList';
import {
  ROSTERS,
  rosterService,
  staffingLiveUpdates,
  type UncoveredShift,
} from '../../services/rosterService';
import { dateLabel, dayOf } from '../../shared/my-shifts/shiftRules';
import { HORIZONS, type Horizon } from '../../vocabulary';
import { AccessRefusedNotice } from './AccessRefusedNotice';
import { CommandCentreDecisions } from './CommandCentreDecisions';
import { codeInWords, coveredText, gapsInOrder, joinHppd, untilText } from './commandCentreRules';
import { FillShiftDialog } from './FillShiftDialog';
import { OnCallNow } from './OnCallNow';
import { WardSafety } from './WardSafety';
import { WhoIsHere } from './WhoIsHere';
import './command-centre.css';

export interface LeadWard {
  id: string;
  name: string;
}

/**
 * A tier that is not listed here, such as "soon" or "normal", yields undefined, so its tag gets no
 * colour of its own from this page.
 */
const TIER_COLOURS: Readonly<Record<string, string>> = { critical: 'critical', urgent: 'warning' };
/**
 * Kept outside the component so that every render passes the same array to the loads.
 */
const changes = [ROSTERS];

interface CommandCentreProps {
  /**
   * An empty or absent list does not empty the page: it widens it to the whole facility.
   */
  leadWards?: readonly LeadWard[];
  /** False where nobody could tell which wards are hers. */
  knowsWards?: boolean;
  /** The way to other parts: last, where they have it too. */
  children?: ReactNode;
}

/** One page for a head nurse: what is uncovered, who is here, and what waits for her. */
export function HeadNurseCommandCentre(props: CommandCentreProps) {
  const { leadWards = [], knowsWards = true, children } = props;
  // The horizon stays text because the tabs and the sentences use it so; withinDays below is the
  // number for requests and date sums.
  const [horizon, setHorizon] = useKept<Horizon>('command centre days', '7');
  // Holds the row as it was when "Fill" was pressed, so the dialog stays open even if a reload
  // drops that gap from the list. Undefined means no dialog.
  const [filling, setFilling] = useState<UncoveredShift>();
  const day = useToday();
  const withinDays = Number(horizon);
  // With today 2026-03-10 and a horizon of 7 this runs from 2026-03-10 to 2026-03-17. The sentence
  // about cover further down uses one day less, 2026-03-16, as the seventh day counted from today.
  const ahead = { from: day, to: addDays(day, withinDays) };
  // The look back is fixed at seven days and does not follow the horizon tabs; the panels say
  // "last 7 days" in their own text, so change them together.
  const back = { from: addDays(day, -7), to: day };
  // Wards with an empty id are dropped, since they could match no row. If none is left, the page
  // behaves as if she led no ward.
  const wardIds = leadWards.map(({ id }) => id).filter(Boolean);
  // Without any ward id every row passes, which is what makes the page show the whole facility
  // instead of nothing.
  const isLed = ({ unitId }: { unitId: string }) => wardIds.length === 0 || wardIds.includes(unitId);

  const gaps = useLoaded({
    choice: [wardIds],
    view: [horizon],
    // The request knows just the horizon, so rows of other wards are taken out here, before
    // sorting by tier and then by time.
    load: async signal =>
      gapsInOrder((await rosterService.getUncovered({ withinDays }, signal)).filter(isLed)),
    changes,
  });
  // These totals are not narrowed to her wards, which is why the card puts "Whole facility:"
  // before them when she has some.
  const coverage = useLoaded({
    view: [ahead.from, ahead.to],
    load: signal => rosterService.getCoverageSummary(ahead, signal),
    changes,
  });
  // Finds the last day with a shift for each ward she leads. An empty list of gaps proves nothing
  // for a ward without a roster, so the sentence about cover needs these days. It is not loaded
  // when there is no ward to ask for.
  const planned = useLoaded({
    choice: [wardIds],
    view: [ahead.from, ahead.to],
    when: wardIds.length > 0,
    load: signal =>
      Promise.all(
        leadWards.map(async ({ id, name }) => {
          const places = await rosterService.getSlots({ unitId: id, ...ahead }, signal);
          // Cancelled shifts do not count as a roster: a ward with nothing else ends up with no
          // days at all.
          const days = places.filter(({ status }) => status !== 'cancelled').map(place => dayOf(place));
          // Days sort as text, so the latest comes last: 2026-03-12 and 2026-03-10 give
          // 2026-03-12. An empty list gives undefined, which coveredText words as having no
          // published roster.
          return { name, until: days.sort().at(-1) };
        }),
      ),
    changes,
  });
  const attendance = useLoaded({
    view: [day],
    load: signal => rosterService.getAttendanceVariance(back, signal),
    changes,
  });
  // Swaps, like the expiring competencies below, are passed on as the service returns them,
  // without the ward filter.
  const swaps = useLoaded({ load: rosterService.getSwapsPendingApproval, changes });
  const exceptions = useLoaded({
    choice: [wardIds],
    load: async signal =>
      (await rosterService.getStaffingExceptions({ status: 'open' }, signal)).filter(isLed),
    changes,
  });
  const competencies = useLoaded({ load: rosterService.getExpiringCompetencies, changes });
  const uplifts = useLoaded({
    choice: [wardIds],
    load: async signal =>
      (await rosterService.getUpliftRequests({ status: 'pending' }, signal)).filter(isLed),
    changes,
  });
  const ratios = useLoaded({
    choice: [wardIds],
    view: [day],
    load: async signal => (await rosterService.getRatioCompliance(back, signal)).filter(isLed),
    changes,
  });
  const hours = useLoaded({
    choice: [wardIds],
    view: [day],
    when: wardIds.length > 0,
    // One request goes out for each ward, and joinHppd divides summed hours by summed patient
    // days, because the rates of wards of different size cannot simply be averaged.
    load: async signal =>
      joinHppd(await Promise.all(wardIds.map(unitId => rosterService.getHppd({ ...back, unitId }, signal)))),
    changes,
  });

  // A new load belongs in this list too; left out, it would be missed by the refresh, the busy
  // button and the refusal notice.
  const all = [gaps, coverage, planned, attendance, swaps, exceptions, competencies, uplifts, ratios, hours];
  // The number itself means nothing. Each step changes what OnCallNow receives, and that change is
  // what tells its lists to load again.
  const [refreshes, count] = useReducer((times: number) => times + 1, 0);
  // Settles once every part has reloaded, so rows and dialogs that receive it can wait for fresh
  // data after an action.
  const reload = async () => {
    await Promise.all(all.map(part => part.reload()));
  };
  const live = useLive(staffingLiveUpdates, { refresh: reload });
  const isBusy = all.some(part => part.loading || part.refreshing);
  // Several parts may be refused at once; the first one found stands for them all, so the page
  // shows a single notice.
  const refused = all.find(part => isForbidden(part.error))?.error;
  const summary = coverage.data;
  // Until the wards' last days are known, the text claims no more than that published shifts are
  // covered.
  const ownCover = planned.data
    ? coveredText(horizon, addDays(day, withinDays - 1), planned.data)
    : 'No published shift is uncovered.';
  // No shifts at all also means no gaps, so a total of zero is worded as a missing roster and not
  // as full cover.
  const wholeCover =
    summary?.shifts === 0
      ? `No published roster has shifts in the next ${horizon} days.`
      : `Every shift in the next ${horizon} days is covered.`;

  return (
    <>
      <PageHeader
        title="Command Centre"
        detail={`${leadWards.length === 1 ? `${leadWards[0]!.name} — who` : 'Who'} is on, what is uncovered, and what needs your decision.`}
      >
        <LiveSign of={live} />
        <ViewTabs label="How far ahead" value={horizon} onChange={setHorizon} options={HORIZONS} />
        <Button
          variant="default"
          leftSection={<IconRefresh size={16} />}
          // As wide for both words: the tabs beside it stay where they are.
          miw={144}
          disabled={isBusy}
          onClick={() => {
            // Both calls are needed: reload covers the ten loads of this page, while the counter
            // reaches the on-call lists, which are not among them.
            count();
            void reload();
          }}
        >
          {isBusy ? 'Refreshing…' : 'Refresh'}
        </Button>
        {children}
      </PageHeader>
      {refused ? (
        <AccessRefusedNotice error={refused} what="part of the roster" onRetry={() => void reload()} />
      ) : null}
      {wardIds.length === 0 && (
        <Text size="sm" c="gray.7" mb="md">
          {knowsWards
            ? 'You are not named charge nurse for any ward, so this shows the whole facility. Ask an administrator to name you charge nurse to narrow it.'
            : 'Which wards you lead could not be loaded, so this shows the whole facility.'}
        </Text>
      )}
      <div className="cc-page">
        <div>
          <PageCard
            title="Coverage now"
            flush
            tools={
              summary?.shifts !== undefined && (
                <Text size="sm" c="gray.7">
                  {wardIds.length > 0 && 'Whole facility: '}
                  {summary.filled}/{summary.shifts} shifts filled · {summary.fillRate}%
                </Text>
              )
            }
          >
            <Loaded
              from={gaps}
              also={[uplifts]}
              failed="What is uncovered could not be loaded."
              empty={
                <Text p="md" size="sm">
                  {wardIds.length > 0 ? ownCover : wholeCover}
                  {(summary?.shiftsShortOnSeniors ?? 0) > 0 &&
                    ` ${summary?.shiftsShortOnSeniors} are short on senior cover, though.`}
                </Text>
              }
            >
              {rows => (
                <SteadyList className="ui-cards" aria-label="Uncovered shifts">
                  {rows.map(gap => (
                    <li key={gap.slotId} className="cc-gap">
                      <span>
                        <b>{dateLabel(gap.shiftDate)}</b> {gap.shiftLabel || gap.shiftCode} ·{' '}
                        {gap.roleRequired}
                        {gap.reason && <small>{codeInWords(gap.reason)}</small>}
                      </span>
                      {untilText(gap.hoursUntilShift) && (
                        <Tag color={TIER_COLOURS[gap.slaTier]}>{untilText(gap.hoursUntilShift)}</Tag>
                      )}
                      <Button
                        size="xs"
                        aria-label={`Fill ${dateLabel(gap.shiftDate)} ${gap.shiftLabel || gap.shiftCode}`}
                        onClick={() => setFilling(gap)}
                      >
                        Fill
                      </Button>
                    </li>
                  ))}
                </SteadyList>
              )}
            </Loaded>
            {uplifts.data && uplifts.data.length > 0 && (
              <Text size="sm" px="md" py="sm">
                {counted(uplifts.data.length, 'request')} for extra staff awaiting an Admin decision.
              </Text>
            )}
          </PageCard>
          <CommandCentreDecisions
            swaps={swaps}
            exceptions={exceptions}
            competencies={competencies}
            reload={reload}
          />
        </div>
        <div>
          <WhoIsHere attendance={attendance}>
            <OnCallNow refreshes={refreshes} />
          </WhoIsHere>
          <WardSafety ratios={ratios} hours={hours} />
        </div>
      </div>
      {filling && (
        <FillShiftDialog
          key={filling.slotId}
          gap={filling}
          reload={reload}
          onClose={() => setFilling(undefined)}
        />
      )}
    </>
  );
}
