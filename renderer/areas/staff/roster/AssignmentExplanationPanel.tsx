/*
 * Explains in a fold-out panel how a shift came to its person, or why it is open. The panel hands
 * the explanation to sourceOf, which picks a tag, a summary and a body by `assignedBy`. For the
 * optimiser the body is a component of its own, with bars for the criteria, warnings, runners-up
 * and weights. Where sourceOf finds nothing to tell, no panel is drawn.
 */
import { UnstyledButton } from '@mantine/core';
import { type ReactNode, useState } from 'react';
import { Tag } from '#ui/badges/Tag';
import type { AssignmentExplanation } from '../services/rosterService';
import { isBroken, OPEN_REASON_LABELS, SCORE_COMPONENT_HINTS, SCORE_COMPONENT_LABELS } from '../vocabulary';
import './explanation.css';

interface ExplanationProps {
  explanation?: AssignmentExplanation;
  /** The name of whoever has this staff record. */
  nameFor?: (staffId: string) => string;
}

/**
 * One decimal with its sign: 2 is "+2.0" and -1.5 is "-1.5", whose minus comes from toFixed.
 * Exactly 0 is a dash, as that criterion pulled neither way.
 */
const signed = (value: number) => (value === 0 ? '—' : `${value > 0 ? '+' : ''}${value.toFixed(1)}`);

/** How each criterion pulled: to the right for this person, to the left against them. */
export function ScoreComponentBars({ components }: { components: Readonly<Record<string, number>> }) {
  const rows = Object.entries(components);
  // The strongest pull sets the scale, but never below 1, so that small values stay small bars and
  // nothing is divided by 0.
  const scale = Math.max(1, ...rows.map(([, value]) => Math.abs(value)));
  return rows.length === 0 ? null : (
    <dl className="re-bars">
      {rows.map(([key, value]) => {
        // A bar starts in the middle and has half of the track at most. With 3 and -1.5 the scale
        // is 3: the first fills 50% to the right, the second 25% to the left.
        const width = `${(Math.abs(value) / scale) * 50}%`;
        return (
          <div key={key} title={SCORE_COMPONENT_HINTS[key]}>
            <dt>{SCORE_COMPONENT_LABELS[key] ?? key}</dt>
            <dd>
              <span className="re-track" aria-hidden>
                {value !== 0 && (
                  <i
                    data-pulls={value > 0 ? 'for' : 'against'}
                    style={value > 0 ? { left: '50%', width } : { right: '50%', width }}
                  />
                )}
              </span>
              {signed(value)}
            </dd>
          </div>
        );
      })}
    </dl>
  );
}

/** Why the automatic fill chose this person, and who else came close. */
export function OptimiserExplanationBody({
  explanation,
  nameFor,
}: Required<Pick<ExplanationProps, 'explanation'>> & ExplanationProps) {
  const [isOpen, setOpen] = useState(false);
  const { consideredCount, runnersUp, components, warnings, weights } = explanation;
  // Only the first runner-up is looked at, and only a gap of exactly 0 is a tie. Without
  // runners-up this is false.
  const isTie = runnersUp[0]?.behindBy === 0;
  // Without a name the first eight characters of the id stand in, so that a row is never blank.
  const name = (id: string) => nameFor?.(id) ?? `${id.slice(0, 8)}…`;
  return (
    <>
      <p>
        Chosen from {consideredCount ?? '—'} available {consideredCount === 1 ? 'person' : 'people'}
        {isTie ? ', on an even score — the tie was broken arbitrarily.' : '.'}
      </p>
      <ScoreComponentBars components={components} />
      {warnings.map(message => (
        <p key={message}>
          <Tag color="warning">Flagged</Tag> {message}
        </p>
      ))}
      {runnersUp.length > 0 && (
        <UnstyledButton className="re-more" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
          {isOpen ? 'Hide' : 'Who else was close?'}
        </UnstyledButton>
      )}
      {isOpen && (
        <ul>
          {runnersUp.map(({ nurseId, behindBy }) => (
            <li key={nurseId}>
              {name(nurseId)} <small>{behindBy === 0 ? 'level' : `${behindBy.toFixed(1)} behind`}</small>
            </li>
          ))}
        </ul>
      )}
      {Object.keys(weights).length > 0 && (
        <small>
          Weighted{' '}
          {Object.entries(weights)
            .map(([key, value]) => `${SCORE_COMPONENT_LABELS[key] ?? key} ${value}`)
            .join(' · ')}
        </small>
      )}
    </>
  );
}

/**
 * What the panel needs to draw any kind of explanation. Without a summary only the tag is seen
 * while it is closed.
 */
interface Source {
  tag: string;
  color: string;
  summary?: string;
  body: ReactNode;
}

/**
 * Each known `assignedBy` returns on its own; whatever gets past them is treated as an open shift,
 * which needs both a reason and a detail.
 */
function sourceOf(
  explanation: AssignmentExplanation,
  nameFor: ExplanationProps['nameFor'],
): Source | undefined {
  const { assignedBy, templateName, cycleWeek, anchorDate, score, violations, reason, detail } = explanation;
  if (assignedBy === 'template') {
    // Weeks count from 0 here and from 1 for the reader: 0 is "week 1 of the cycle". It is
    // compared with undefined because a plain truth check would lose that first week.
    const week = cycleWeek === undefined ? '' : ` — week ${cycleWeek + 1} of the cycle`;
    return {
      tag: 'Repeating pattern',
      color: 'neutral',
      summary: templateName || 'a line',
      body: (
        <>
          <p>
            This shift comes from {templateName || 'a line'}
            {week}
            {anchorDate && `, anchored to ${anchorDate}`}.
          </p>
          <p>
            Patterns are applied before anything is generated, so this was decided by the line rather than by
            the optimiser.
          </p>
        </>
      ),
    };
  }
  // The score is compared with undefined too, so that a score of 0 is still shown.
  if (assignedBy === 'optimiser')
    return {
      tag: 'Generated',
      color: 'info',
      summary: `Why this person${score === undefined ? '' : ` · score ${score}`}`,
      body: <OptimiserExplanationBody explanation={explanation} nameFor={nameFor} />,
    };
  if (assignedBy === 'manual') {
    // Only violations that isBroken accepts are listed and counted as overridden; the others are
    // not mentioned here. With none, the summary stays away.
    const overruled = violations.filter(isBroken);
    return {
      tag: 'Assigned by hand',
      color: 'neutral',
      summary: overruled.length > 0 ? `${overruled.length} rule(s) overridden` : undefined,
      body: (
        <>
          <p>Someone chose this person directly.</p>
          {overruled.map(({ message }) => (
            <p key={message}>
              <Tag color="warning">Overridden</Tag> {message}
            </p>
          ))}
        </>
      ),
    };
  }
  if (assignedBy === 'float_pool')
    return {
      tag: 'Float pool',
      color: 'neutral',
      body: <p>{detail || 'Moved here from another unit for this shift.'}</p>,
    };
  // Half an explanation is not shown: without a reason or a detail the panel stays away
  // altogether.
  if (!reason || !detail) return undefined;
  // A reason that the vocabulary doesn't know still gets a tag, and its detail tells the rest.
  const tag = OPEN_REASON_LABELS.has(reason) ? OPEN_REASON_LABELS.label(reason) : 'Unfilled';
  return { tag, color: 'critical', summary: 'Why', body: <p>{detail}</p> };
}

/** Who or what put this person on a shift, or why nobody is there. */
export function AssignmentExplanationPanel({ explanation, nameFor }: ExplanationProps) {
  // No explanation and one that says nothing end the same way: `source` is undefined and null is
  // drawn.
  const source = explanation && sourceOf(explanation, nameFor);
  return source ? (
    <details className="re-panel">
      <summary>
        <Tag color={source.color}>{source.tag}</Tag> {source.summary}
      </summary>
      {source.body}
    </details>
  ) : null;
}
