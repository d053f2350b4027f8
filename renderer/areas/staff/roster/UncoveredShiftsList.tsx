/*
 * Lists shifts that nobody covers, for the current unit or for all units, and hands a clicked one
 * to the parent. The rows of every unit arrive at once, so switching scope filters them locally
 * without a new request. Permitted users can also start a no-show check, which asks for
 * confirmation, reloads the rows and leaves a notice with the outcome.
 */
import { Button, UnstyledButton } from '@mantine/core';
import { useState } from 'react';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import type { LoadedState } from '#ui/data/useLoaded';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { PageCard } from '#ui/page/PageCard';
import { ViewTabs } from '#ui/page/ViewTabs';
import { SteadyList } from '#ui/table/SteadyList';
import { rosterService, type UncoveredShift } from '../services/rosterService';
import { NoticeBar } from './NoticeBar';
import { type Notice, weekdayAndDay } from './rosterRules';
import {
  needsAttention,
  noShowResult,
  reasonLabel,
  type Scope,
  startsIn,
  uncoveredHeading,
} from './uncoveredRules';
import './attention.css';

interface UncoveredShiftsListProps {
  /** Of every unit. */
  rows: LoadedState<UncoveredShift[]>;
  /**
   * The unit in view: it selects the rows of the 'unit' scope and decides whether a row's tooltip
   * names another unit.
   */
  unitId: string;
  unitNames: ReadonlyMap<string, string>;
  canRunCheck: boolean;
  onOpen: (row: UncoveredShift) => void;
}

/**
 * How many rows appear before the user asks for the rest. With 40 in scope, 25 are shown and the
 * button offers 15 more.
 */
const AT_FIRST = 25;
/**
 * Tiers not named here look up as undefined, which leaves the tag without a colour of its own.
 */
const TIER_COLORS: Readonly<Record<string, string>> = { critical: 'critical', urgent: 'urgent' };

/** The shifts that nobody covers, soonest first. */
export function UncoveredShiftsList(props: UncoveredShiftsListProps) {
  const { rows, unitId, unitNames, canRunCheck, onOpen } = props;
  const [scope, setScope] = useState<Scope>('unit');
  const [showsAll, setShowsAll] = useState(false);
  // Outcome of the last check, kept until it is dismissed or another check begins.
  const [result, setResult] = useState<Notice>();
  const prompt = usePrompt();

  // The rows are not sorted here, so the cut below keeps the first ones in the order in which they
  // arrived.
  const all = rows.data ?? [];
  const own = all.filter(row => row.unitId === unitId);
  // Heading, empty state and urgency are all taken from this full list, not from the shortened
  // one. A pressing shift hidden behind the "more" button therefore still marks the list as
  // urgent.
  const inScope = scope === 'unit' ? own : all;
  const shown = showsAll ? inScope : inScope.slice(0, AT_FIRST);

  const check = useAction(
    async () => {
      // Cleared before the question is asked, so that an earlier count is not mistaken for the
      // result of this run.
      setResult(undefined);
      const isMeant = await prompt.confirm({
        title: 'Check for no-shows now?',
        message:
          'Every shift that has begun and that nobody clocked in for is taken from whoever has it and offered to others. Is somebody at work without having clocked in? Record their times first.',
        confirmLabel: 'Check and free them',
        danger: true,
      });
      // Undefined tells onDone that the user declined, so no notice appears.
      return isMeant ? rosterService.detectNoShows() : undefined;
    },
    {
      reload: rows,
      done: false,
      failed: 'Could not run the check.',
      // The notice takes the place of the usual done message because it has to carry the count.
      // The test is on the result object and not on the number, so a check that flags 0 shifts is
      // still reported.
      onDone: found => found && setResult({ kind: 'info', text: noShowResult(found.flagged) }),
    },
  );

  // Tab counts stay undefined until the rows load, so they do not claim zero too early. The
  // emptiness test ignores the loaded data it is offered and looks at the chosen scope, since one
  // unit may have nothing while others do.
  return (
    <PageCard flush title={rows.data ? uncoveredHeading(inScope, scope) : 'Uncovered shifts'}>
      <div className="ra-tools">
        <ViewTabs
          label="Which shifts"
          value={scope}
          onChange={setScope}
          options={[
            { value: 'unit', label: 'This unit', count: rows.data && own.length },
            { value: 'all', label: 'All units', count: rows.data && all.length },
          ]}
        />
        {canRunCheck && (
          <span>
            <small>Runs automatically every 10 minutes at sites that use clock-in.</small>
            <Button variant="default" size="xs" loading={check.busy} onClick={() => check.run()}>
              Check for no-shows now
            </Button>
          </span>
        )}
      </div>
      <ActionError of={check} mx="md" />
      {result && <NoticeBar of={result} onClose={() => setResult(undefined)} />}
      <Loaded
        from={rows}
        failed="The uncovered shifts could not be loaded."
        isEmpty={() => inScope.length === 0}
        empty={scope === 'unit' ? 'Nothing uncovered on this unit.' : 'Nothing uncovered on any unit.'}
      >
        {() => (
          <div className="ra-list" data-urgent={inScope.some(needsAttention) || undefined}>
            <SteadyList aria-label="Uncovered shifts">
              {shown.map(row => {
                // May be missing from the map; the tooltip then says "its unit" and the row leaves
                // the name out.
                const unit = unitNames.get(row.unitId);
                const where =
                  row.unitId === unitId ? 'Open this shift' : `Open this shift on ${unit ?? 'its unit'}`;
                return (
                  <li key={row.slotId}>
                    <UnstyledButton title={where} onClick={() => onOpen(row)}>
                      <b>
                        {weekdayAndDay(row.shiftDate)} · {row.shiftCode}
                      </b>
                      <span>
                        {row.roleRequired}
                        {scope === 'all' && unit && ` · ${unit}`}
                      </span>
                      <span>{reasonLabel(row)}</span>
                      <Tag color={TIER_COLORS[row.slaTier]}>{startsIn(row.hoursUntilShift)}</Tag>
                    </UnstyledButton>
                  </li>
                );
              })}
            </SteadyList>
            {shown.length < inScope.length && (
              <Button variant="subtle" size="xs" onClick={() => setShowsAll(true)}>
                Show {inScope.length - shown.length} more
              </Button>
            )}
          </div>
        )}
      </Loaded>
    </PageCard>
  );
}
