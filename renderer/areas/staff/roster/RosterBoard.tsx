/*
 * Draws the roster board of one unit: the choice of unit and period, the next step to take, the
 * weeks at a glance, and below them the view that is chosen. Data, abilities and the chosen view
 * come from the board store; the component itself keeps filters, jumps and which dialog is open.
 * rosterNextStep decides which step to offer, and a table maps that step to its action, most of
 * them carried out by useRosterSteps. After a change, the dialogs reload the same loaded states
 * that the board draws from.
 */
import { ActionIcon, Button, Checkbox, Menu, Select, Text, TextInput, UnstyledButton } from '@mantine/core';
import { IconHistory, IconSearch } from '@tabler/icons-react';
import { type ReactNode, type Ref, useCallback, useMemo, useRef, useState } from 'react';
import { serverNow } from '#core/http/serverTime';
import { weekOf } from '#core/kit/periods';
import { Tag } from '#ui/badges/Tag';
import { Loaded, LoadFailed } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { areAllThere, useAllThere } from '#ui/data/useAllThere';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { useToday } from '#ui/data/useToday';
import { Dialog } from '#ui/dialogs/Dialog';
import { NoticeRoom } from '#ui/page/NoticeRoom';
import { ViewTabs } from '#ui/page/ViewTabs';
import { ROSTERS, type RosterPeriod, rosterService } from '../services/rosterService';
import { isBroken, ROSTER_STATUSES } from '../vocabulary';
import { type ExtraShift, ExtraShiftDialog } from './ExtraShiftDialog';
import { FourWeeks } from './FourWeeks';
import { NewRosterPeriodDialog } from './NewRosterPeriodDialog';
import { NoticeBar } from './NoticeBar';
import { OnCallLadderPanel } from './OnCallLadderPanel';
import { RosterGrid, rowId } from './RosterGrid';
import { RosteringSetupPanel } from './RosteringSetupPanel';
import { type MoreEntry, RosterMoreMenu } from './RosterMoreMenu';
import { RosterSlotDialog } from './RosterSlotDialog';
import { RuleViolationsList } from './RuleViolationsList';
import {
  columnsOf,
  cutoffText,
  isTaken,
  lastEnd,
  periodLabel,
  rosterNextStep,
  type StepKey,
  shortPeriodLabel,
} from './rosterRules';
import { UncoveredShiftsList } from './UncoveredShiftsList';
import { UpliftRequestsList } from './UpliftRequestsList';
import { type RosterBoardStore, UNIT_TYPES } from './useRosterBoard';
import { useRosterSteps } from './useRosterSteps';
import './roster-board.css';

const TYPE_LABELS = { ward: 'Ward', theatre: 'Theatre', department: 'Department' };

/** Which unit, which weeks, and what can be done with them now and then. */
function Choice({ board, more }: { board: RosterBoardStore; more: readonly MoreEntry[] }) {
  // The tabs pass a kind without an id, which leaves the choice of the unit to the store. The
  // select passes kind and id together and ignores an empty answer.
  const { unit, units, periods, period } = board;
  // A closed period goes to the "Earlier periods" menu unless it is the chosen one. That one stays
  // among the tabs, so that what is on screen can be seen as selected.
  const isFormer = (each: RosterPeriod) => each.status === 'closed' && each._id !== period?._id;
  const shown = periods.data?.filter(each => !isFormer(each)) ?? [];
  // Turned round, so a list that arrives oldest first has its latest period at the top of the
  // menu.
  const former = periods.data?.filter(isFormer).toReversed() ?? [];
  return (
    <header className="rb-choice">
      <ViewTabs
        label="Kind of unit"
        value={unit.type}
        onChange={type => board.chooseUnit(type)}
        options={UNIT_TYPES.map(value => ({ value, label: TYPE_LABELS[value] }))}
      />
      <Select
        aria-label={TYPE_LABELS[unit.type]}
        placeholder={`Choose a ${unit.type}`}
        w={170}
        allowDeselect={false}
        searchable
        data={units[unit.type].map(({ id, name }) => ({ value: id, label: name }))}
        value={unit.id || null}
        onChange={id => id && board.chooseUnit(unit.type, id)}
      />
      <div className="rb-periods" role="tablist" aria-label="Roster period">
        {shown.map(each => (
          <UnstyledButton
            key={each._id}
            role="tab"
            aria-selected={each._id === period?._id}
            title={periodLabel(each)}
            onClick={() => board.choosePeriod(each)}
          >
            {shortPeriodLabel(each)} <ROSTER_STATUSES.Badge of={each.status} />
          </UnstyledButton>
        ))}
      </div>
      {former.length > 0 && (
        <Menu position="bottom-end">
          <Menu.Target>
            <ActionIcon variant="default" size={36} aria-label="Earlier periods" title="Earlier periods">
              <IconHistory size={18} />
            </ActionIcon>
          </Menu.Target>
          <Menu.Dropdown>
            {former.map(each => (
              <Menu.Item key={each._id} onClick={() => board.choosePeriod(each)}>
                {periodLabel(each)}
              </Menu.Item>
            ))}
          </Menu.Dropdown>
        </Menu>
      )}
      {/* "Live" is a roster that people see: of the connection only its loss is told. */}
      {['error', 'disconnected'].includes(board.live.status) && (
        <Tag dot color="warning" title="No live connection to the server">
          Changes show late
        </Tag>
      )}
      <RosterMoreMenu entries={more} />
    </header>
  );
}

interface ToolsProps {
  /**
   * The states behind what is drawn above the tools; as these arrive, the tools can still be
   * pushed down.
   */
  plan: readonly LoadedState<unknown>[];
  ref: Ref<HTMLDivElement>;
  children: ReactNode;
}

/** Another unit has more shifts above: until they are there, or a moment later, what would move can't be pressed. */
function Tools({ plan, ref, children }: ToolsProps) {
  // inert leaves the row visible but takes pointer and keyboard from everything inside it, so no
  // control needs a disabled flag of its own.
  const isInPlace = useAllThere(...plan);
  return (
    <div ref={ref} className="rb-tools" inert={!isInPlace}>
      {children}
    </div>
  );
}

/** The roster of one unit: what to do next, its weeks in one look, and the views of it. */
export function RosterBoard({ board }: { board: RosterBoardStore }) {
  const { abilities, unit, period, periods, slots, issues, view, definitions, requirements } = board;
  // Brings the actions together with the notice and the dialog that belong to them. Both have to
  // be drawn below, or an action would have nowhere to ask or answer.
  const steps = useRosterSteps(board);
  const today = useToday();
  const [isNewPeriod, setNewPeriod] = useState(false);
  // undefined means closed. An empty object opens the dialog with nothing filled in, as from the
  // menu; the grid passes date, shift and role.
  const [extra, setExtra] = useState<ExtraShift>();
  const [showCancelled, setShowCancelled] = useState(false);
  const [onlyUnfilled, setOnlyUnfilled] = useState(false);
  const [search, setSearch] = useState('');
  // The day last jumped to from the weeks overview; '' until somebody has done so.
  const [wentTo, setWentTo] = useState('');
  // Set by the button above the grid or by a jump to an earlier day. It matters only for a running
  // roster, as others show all their weeks anyway.
  const [showsPast, setShowsPast] = useState(false);
  const views = useRef<HTMLDivElement>(null);
  // What to do next, and the weeks, stand above the views.
  const plan = [periods, slots, definitions, requirements];
  // The same states decide about the skeleton here and about inert in Tools, so both follow one
  // list.
  const isPlanThere = useAllThere(...plan);

  // Loaded only for those who may decide on them. For others the data stays undefined and adds 0
  // to the count on the "Needs attention" tab.
  const uplifts = useLoaded({
    load: signal => rosterService.getUpliftRequests({ status: 'pending' }, signal),
    changes: [ROSTERS],
    when: abilities.canDecideUplifts,
  });
  const shifts = definitions.data ?? [];
  // Works from the loaded data and not from shifts: while nothing is loaded, `?? []` makes a new
  // array on each render, and as a dependency that would have the columns worked out again each
  // time.
  const columns = useMemo(
    () => columnsOf(definitions.data ?? [], slots.data ?? [], requirements.data ?? []),
    [definitions.data, slots.data, requirements.data],
  );
  const open = board.openCount;
  // Counts shifts, not violations: a shift that breaks three rules adds 1, and one that was
  // overridden adds none.
  const broken = [...issues.values()].filter(
    row => !row.wasOverridden && row.violations.some(isBroken),
  ).length;
  // The uncovered list can hold shifts of other units too, so only this unit's are counted for the
  // tab. The 0 used before loading is not shown there, because the count also waits for the data
  // itself.
  const ownGaps = board.uncovered.data?.filter(({ unitId }) => unitId === unit.id).length ?? 0;

  // Until this holds, the next step is not drawn. Otherwise definitions that are merely on their
  // way would look like a unit that was not set up. Slots are waited for only when there is a
  // period that could have some.
  const isKnown = Boolean(definitions.data && requirements.data && periods.data && (!period || slots.data));
  // A unit counts as configured only with at least one shift and one staffing need. slotCount
  // stays undefined while the slots are missing, which keeps "not known" apart from 0.
  const next = rosterNextStep({
    configured: shifts.length > 0 && (requirements.data?.length ?? 0) > 0,
    hasPeriod: period !== undefined,
    periodStatus: period?.status,
    slotCount: slots.data?.length,
    openCount: open,
    canGenerate: abilities.canGenerate,
    canPublish: abilities.canPublish,
    canCreatePeriod: abilities.canCreatePeriod,
  });
  // The buttons of the next step look up their action here by key. The Record type demands an
  // entry for each StepKey, so a new step does not compile until it can be carried out.
  const act: Readonly<Record<StepKey, () => void>> = {
    setup: () => board.setView('setup'),
    newPeriod: () => setNewPeriod(true),
    generate: () => void steps.generate.run(),
    publish: () => void steps.publish.run(),
    // Switches to the roster before scrolling and waits for a frame, so that the new view can be
    // drawn by then.
    showGaps: () => {
      board.setView('roster');
      setOnlyUnfilled(true);
      // On a small screen the shifts lie below its edge.
      requestAnimationFrame(() => views.current?.scrollIntoView({ block: 'start' }));
    },
  };

  // '' stands for no period, which matches none of the statuses tested below.
  const status = period?.status ?? '';
  // A roster in review is still unpublished, so it is treated like a draft here: shifts can be
  // generated, and the text above the weeks starts with its state.
  const isDraft = ['draft', 'review'].includes(status);
  // Needs both the person's right and a roster that can still be changed; either alone is not
  // enough.
  const mayChange = abilities.canChangeStatus && board.isChangeable;
  // An entry whose condition fails leaves false or undefined in the array, and the filter at the
  // end keeps only the objects. The order here is the order handed to the menu. Somebody who may
  // change the status sees "Ready for review" and "Close period" on a draft, but "Back to draft"
  // and "Close period" on a published roster.
  const more = [
    abilities.canCreatePeriod && {
      key: 'newPeriod',
      label: 'New period',
      hint: 'The next weeks of this unit.',
      onClick: () => setNewPeriod(true),
    },
    abilities.canGenerate &&
      isDraft && {
        key: 'generate',
        label: slots.data?.length ? 'Generate again' : 'Generate shifts',
        hint: 'Adds what the staffing needs ask for; who is on a shift stays.',
        onClick: act.generate,
      },
    abilities.canAddSlot &&
      board.isChangeable && {
        key: 'extra',
        label: 'Extra shift',
        hint: 'One more than the unit usually needs.',
        onClick: () => setExtra({}),
      },
    mayChange &&
      status === 'draft' && {
        key: 'review',
        label: 'Ready for review',
        hint: 'An administrator can look at it and publish it.',
        onClick: steps.toReview,
      },
    mayChange &&
      status !== 'draft' && {
        key: 'draft',
        label: 'Back to draft',
        hint:
          status === 'published'
            ? 'Coming shifts leave the ward’s cover until it is published again.'
            : 'To be worked on again.',
        onClick: steps.toDraft,
      },
    mayChange && {
      key: 'close',
      label: 'Close period',
      hint: 'Once its weeks are over. Nothing can be changed then.',
      onClick: steps.toClosed,
    },
    period && {
      key: 'cancelled',
      label: showCancelled ? 'Hide cancelled' : 'Show cancelled',
      hint: 'Shifts that were no longer needed.',
      onClick: () => setShowCancelled(!showCancelled),
    },
  ].filter(entry => typeof entry === 'object');

  // Brings a day picked in the weeks overview into sight. The filter for unfilled shifts is lifted
  // first, since a day that is fully staffed might otherwise have no row to scroll to. If the row
  // is still not found, nothing scrolls and no error arises.
  const goTo = (day: string) => {
    setWentTo(day);
    setOnlyUnfilled(false);
    // Earlier weeks are opened only when the day lies in them: if this week starts on the 12th, a
    // jump to the 9th shows them and a jump to the 13th does not.
    if (day < weekOf(today).start) setShowsPast(true);
    board.setView('roster');
    // The row may have to be drawn first.
    requestAnimationFrame(() => document.getElementById(rowId(day))?.scrollIntoView({ block: 'center' }));
  };
  const { openSlot } = board;
  // Finds the role to suggest for an extra shift. A Map keeps the last value set for a key, so the
  // list is reversed to let the first need win: with needs for "nurse" and then "senior" on one
  // shift, "nurse" is set last and stays.
  const firstNeeds = useMemo(
    () =>
      new Map(
        (requirements.data ?? []).toReversed().map(need => [need.shiftDefinitionId, need.roleRequired]),
      ),
    [requirements.data],
  );
  // Keeps its identity until the needs change, so typing in the search field does not hand the
  // grid a new function each time. A shift without a staffing need leaves the role undefined.
  const add = useCallback(
    (date: string, shiftDefinitionId: string) =>
      setExtra({ date, shiftDefinitionId, role: firstNeeds.get(shiftDefinitionId) }),
    [firstNeeds],
  );

  // Stands below the hooks so that their order is the same with and without a unit. A list that
  // failed with nothing loaded offers a retry. Otherwise the choice stays, so another kind of unit
  // can be picked, and "no … yet" is said only once the list has arrived.
  if (!unit.id)
    return board.unitList.error && !board.unitList.data ? (
      <LoadFailed
        error={board.unitList.error}
        what={`The ${unit.type}s could not be loaded.`}
        onRetry={board.unitList.reload}
        busy={board.unitList.refreshing}
      />
    ) : (
      <section className="rb-board">
        <Choice board={board} more={[]} />
        {board.unitList.data && <Text p="md">This facility has no {unit.type} yet.</Text>}
      </section>
    );

  // A running roster opens with this week; one that is over, or to come, with its first.
  const isRunning = period && period.startDate < weekOf(today).start && period.endDate >= today;
  // In the week that starts on 12 May, a period from 28 April to 25 May is running and hides its
  // first two weeks until they are asked for. One that starts on 12 May has nothing earlier to
  // hide and is shown whole.
  const seesPast = showsPast || !isRunning;
  const { slot } = board;
  // Uses the server's time, so a wrong clock on the device does not lock or unlock a shift.
  // Without a slot or an end, Date.parse gives NaN, and a comparison with NaN is false, so the
  // shift counts as not over.
  const isOver = board.isLive && Date.parse(slot?.shiftEnd ?? '') < serverNow().getTime();
  // Shared by editing and cancelling, which each add a rule below: editing stops once the shift is
  // history, cancelling as soon as it is over.
  const isSlotChangeable = slot !== undefined && board.isChangeable && slot.status !== 'cancelled';
  // What has been worked is history. Whoever stepped in for nobody can still be entered.
  const isHistory = isOver && slot?.assignedNurseId !== '';
  // Changing or adding a shift can alter the slots, the broken rules and the gaps alike, so both
  // shift dialogs reload them together.
  const reload = [slots, board.violations, board.uncovered];
  // The day jumped to comes first, then today if the period contains it, first and last day
  // included. Otherwise it is '', and the weeks overview falls back to the first day of the
  // period.
  const day = wentTo || (period && today >= period.startDate && today <= period.endDate ? today : '');
  return (
    <section className="rb-board" aria-label={`Roster of ${unit.name}`}>
      <Choice board={board} more={more} />
      {steps.notice && <NoticeBar of={steps.notice} onClose={() => steps.say(undefined)} />}
      <NoticeRoom name="plan" awaited={!areAllThere(...plan)}>
        {periods.error && !periods.data ? (
          <LoadFailed
            error={periods.error}
            what="The rosters of this unit could not be loaded."
            onRetry={periods.reload}
            busy={periods.refreshing}
          />
        ) : (
          isKnown && (
            <div className="rb-next" data-status={status || undefined}>
              <p>
                {isDraft && (
                  <b>
                    {status === 'review' ? 'Ready for review' : 'Draft'},{' '}
                    {period?.statusReason
                      ? `taken back: “${period.statusReason}”. `
                      : 'nobody has been told. '}
                  </b>
                )}
                {next.text}
                {period && ` ${cutoffText(period, serverNow())}`}
              </p>
              {next.secondary && (
                <Button variant="default" loading={steps.busy} onClick={act[next.secondary.key]}>
                  {next.secondary.label}
                </Button>
              )}
              {next.primary && (
                <Button loading={steps.busy} onClick={act[next.primary.key]}>
                  {next.primary.label}
                </Button>
              )}
            </div>
          )
        )}
        {period && slots.data && slots.data.length > 0 && (
          <FourWeeks
            period={period}
            columns={columns}
            slots={slots.data}
            issues={issues}
            day={day || period.startDate}
            onDay={goTo}
          />
        )}
      </NoticeRoom>
      {!isPlanThere && <SkeletonRows />}
      {isPlanThere && (
        <Tools key={unit.id} ref={views} plan={plan}>
          <ViewTabs
            label="View"
            value={view}
            onChange={board.setView}
            options={[
              { value: 'roster', label: 'Roster' },
              {
                value: 'attention',
                label: 'Needs attention',
                count: board.uncovered.data && ownGaps + broken + (uplifts.data?.length ?? 0),
                color: 'critical',
              },
              { value: 'onCall', label: 'On call' },
              { value: 'setup', label: 'Setup' },
            ]}
          />
          {view === 'roster' && (
            <>
              <p className="rb-legend">
                <span data-state="gap">−1</span> unfilled <span data-state="open">!</span>{' '}
                {board.violations.error && !board.violations.data
                  ? 'rules could not be checked'
                  : 'breaks a rule'}
              </p>
              <Checkbox
                label="Only dates with unfilled shifts"
                checked={onlyUnfilled}
                onChange={event => setOnlyUnfilled(event.currentTarget.checked)}
              />
              <TextInput
                aria-label="Find somebody on this roster"
                placeholder="Find somebody"
                leftSection={<IconSearch size={16} />}
                w={170}
                value={search}
                onChange={event => setSearch(event.currentTarget.value)}
              />
            </>
          )}
        </Tools>
      )}
      {view === 'roster' && period && (
        <Loaded from={slots} failed="The shifts of this roster could not be loaded." isEmpty={() => false}>
          {all =>
            onlyUnfilled && open === 0 ? (
              <Text p="md">Every shift is filled.</Text>
            ) : (
              <>
                {!seesPast && (
                  <div className="rb-earlier">
                    <Button size="compact-xs" variant="subtle" onClick={() => setShowsPast(true)}>
                      Show the weeks before
                    </Button>
                  </div>
                )}
                <RosterGrid
                  period={period}
                  showsPast={seesPast}
                  columns={columns}
                  slots={all}
                  issues={issues}
                  search={search.trim()}
                  onlyUnfilled={onlyUnfilled}
                  showCancelled={showCancelled}
                  canAdd={abilities.canAddSlot && board.isChangeable}
                  onOpen={openSlot}
                  onAdd={add}
                />
              </>
            )
          }
        </Loaded>
      )}
      {view === 'attention' && (
        <div className="rb-view">
          {abilities.canDecideUplifts && <UpliftRequestsList requests={uplifts} />}
          <UncoveredShiftsList
            rows={board.uncovered}
            unitId={unit.id}
            unitNames={board.unitNames}
            canRunCheck={abilities.canRunNoShowCheck}
            onOpen={board.openRosterSlot}
          />
          {abilities.canReadViolations && period && (
            <RuleViolationsList
              rows={board.violations}
              periodStatus={status}
              onOpen={slotId => {
                // The shift's dialog is drawn whatever view is chosen. Changing the view puts the
                // roster behind it, so that closing the dialog leaves the reader at the grid and
                // not in the list.
                board.setView('roster');
                openSlot(slotId);
              }}
            />
          )}
        </div>
      )}
      {view === 'onCall' && (
        <div className="rb-view">
          <OnCallLadderPanel
            unitId={unit.id}
            unitType={unit.type}
            canManage={abilities.canManageOnCall}
            unitNames={board.unitNames}
          />
        </div>
      )}
      {view === 'setup' && <RosteringSetupPanel board={board} />}

      {slot && period && (
        <RosterSlotDialog
          key={slot._id}
          slot={slot}
          issue={issues.get(slot._id)}
          unitName={unit.name}
          isLive={board.isLive}
          isOver={isOver}
          editable={abilities.canAssign && isSlotChangeable && !isHistory}
          canCancel={abilities.canCancelSlot && isSlotChangeable && !isOver}
          reload={reload}
          onClose={board.close}
        />
      )}
      {board.isSlotGone && (
        <Dialog title="This shift is no longer on the roster" size={420} onClose={board.close}>
          <Text size="sm" mb="md">
            Somebody has changed the roster meanwhile.
          </Text>
        </Dialog>
      )}
      {extra && period && (
        <ExtraShiftDialog
          period={period}
          shiftDefs={shifts}
          initial={extra}
          reload={reload}
          onClose={() => setExtra(undefined)}
        />
      )}
      {isNewPeriod && (
        <NewRosterPeriodDialog
          unitName={unit.name}
          unitType={unit.type}
          lastEnd={lastEnd(periods.data ?? [])}
          onClose={() => setNewPeriod(false)}
          onCreate={async dates => {
            // Only creating and choosing the period lie inside the try. The reload after it stands
            // outside, so its failure is not examined as if the period were taken.
            try {
              const made = await rosterService.createPeriod({
                ...dates,
                unitId: unit.id,
                unitType: unit.type,
              });
              // Chosen by id, because the new period is not in the loaded list until the reload
              // below. If the answer carries no id, the present choice stays.
              if (made._id) board.choosePeriod(made._id);
              steps.say({ kind: 'info', text: 'Period created. Next, generate its shifts.' });
            } catch (error) {
              // Perhaps a colleague has made the very one.
              if (isTaken(error)) void periods.reload();
              // Thrown on, so that NewRosterPeriodDialog learns of the failure. If it were
              // swallowed, the code would go on to the reload below and end as though the period
              // had been created.
              throw error;
            }
            // Brings the new period into the tabs, and into lastEnd for the next time the dialog
            // is opened.
            await periods.reload();
          }}
        />
      )}
      {steps.dialog}
    </section>
  );
}
