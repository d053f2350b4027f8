/*
 * Renders the card that lists roster slots whose assigned person conflicts with the staffing
 * rules. The loaded rows are split on each render into three groups: still broken, worth a look,
 * and accepted by override. The first group drives the heading's count and the urgent styling. A
 * click on a row hands its slot id to the parent, which decides what opens, and the button in the
 * card's tools reloads the same rows. Nothing is kept in local state.
 */
import { Button, UnstyledButton } from '@mantine/core';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import type { LoadedState } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { SteadyList } from '#ui/table/SteadyList';
import type { SlotViolationRow } from '../services/rosterService';
import { isBroken, RULE_CODES, VIOLATION_SEVERITIES } from '../vocabulary';
import { countOf, weekdayAndDay } from './rosterRules';
import './attention.css';

interface RuleViolationsListProps {
  rows: LoadedState<SlotViolationRow[]>;
  /**
   * Compared with 'published' alone; any other status counts as not live.
   */
  periodStatus: string;
  onOpen: (slotId: string) => void;
}

/**
 * One slot as a single large button, used by all three groups. React would write a false data
 * attribute out as the text "false", which a bare attribute selector still matches, so undefined
 * is passed to leave it off.
 */
const Row = ({ row, onOpen }: { row: SlotViolationRow; onOpen: (slotId: string) => void }) => (
  <li>
    <UnstyledButton
      title="Open this shift to change who works it"
      data-accepted={row.wasOverridden || undefined}
      onClick={() => onOpen(row.slotId)}
    >
      <b>
        {weekdayAndDay(row.shiftDate)} · {row.shiftCode}
      </b>
      <span>
        {row.assignedStaffName || 'Unnamed staff'}
        <small>{row.roleRequired}</small>
      </span>
      <span>
        {row.violations.length === 0 && 'No longer breaking a rule'}
        {row.violations.map(({ code, severity, message }) => (
          <Tag key={code} color={VIOLATION_SEVERITIES.color(severity)} title={message}>
            {RULE_CODES.label(code)}
          </Tag>
        ))}
        {row.wasOverridden && <small>{row.overrideReason || 'Accepted, no reason recorded'}</small>}
      </span>
    </UnstyledButton>
  </li>
);

/** Shifts whose person breaks a rule by now, and those that somebody accepted with a reason. */
export function RuleViolationsList({ rows, periodStatus, onOpen }: RuleViolationsListProps) {
  // Until data arrives the lists fall back to empty, so the counts below can be taken without a
  // check.
  const waiting = rows.data?.filter(row => !row.wasOverridden) ?? [];
  const open = waiting.filter(row => row.violations.some(isBroken));
  // What is left over: rows with no violations now, or with none that isBroken accepts. The
  // includes test compares by identity, which holds because both lists carry the same row objects.
  const notes = waiting.filter(row => !open.includes(row));
  const accepted = rows.data?.filter(row => row.wasOverridden) ?? [];
  // Accepted rows do not make a published roster urgent; at least one open row is needed.
  const isLive = periodStatus === 'published' && open.length > 0;
  // Parts that do not apply become false and are filtered out before joining. With one accepted
  // row on a draft, the heading has two parts and no word about being live.
  const heading = [
    `${countOf(open.length)} breaking a rostering rule`,
    accepted.length > 0 && `${accepted.length} accepted with a reason`,
    isLive && 'this roster is live',
  ];
  return (
    <PageCard
      flush
      title={rows.data ? heading.filter(Boolean).join(' · ') : 'Shifts breaking a rostering rule'}
      tools={
        <Button variant="default" size="xs" loading={rows.refreshing} onClick={rows.reload}>
          Check again
        </Button>
      }
    >
      <Loaded
        from={rows}
        failed="The rules could not be checked."
        empty="Nobody’s shift breaks a rule."
        isEmpty={data => data.length === 0}
      >
        {() => (
          <div className="ra-list" data-urgent={isLive || undefined}>
            <p>Open a shift to give it to someone else.</p>
            <SteadyList aria-label="Shifts breaking a rule">
              {open.map(row => (
                <Row key={row.slotId} row={row} onOpen={onOpen} />
              ))}
            </SteadyList>
            {notes.length > 0 && (
              <>
                <p>Worth a look, though no rule is broken.</p>
                <SteadyList aria-label="Worth a look">
                  {notes.map(row => (
                    <Row key={row.slotId} row={row} onOpen={onOpen} />
                  ))}
                </SteadyList>
              </>
            )}
            {accepted.length > 0 && (
              <>
                <p>Accepted with a reason: kept here so the decision can be looked at again.</p>
                <SteadyList aria-label="Accepted with a reason">
                  {accepted.map(row => (
                    <Row key={row.slotId} row={row} onOpen={onOpen} />
                  ))}
                </SteadyList>
              </>
            )}
            <p>Checked against the rules as they are now, not as they were when the shift was given out.</p>
          </div>
        )}
      </Loaded>
    </PageCard>
  );
}
