/*
 * Lists earlier assessments beside a form, each with total, time, band and author, and above them
 * the one being filled in, if there is one. One score field of the definition supplies the bands
 * for the colours and the code under which the present total is looked up. That total is compared
 * with an earlier one only if both belong to the same version of the form. The caller supplies the
 * entries in order and handles the opening of one.
 */
import { UnstyledButton } from '@mantine/core';
import { formatTime, hospitalDay, onHospitalClock, toIsoDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { entryTime } from '../../services/answerText';
import type { ClinicalFormDefinition, ScoreBand } from '../../services/formDefinition';
import type { FormulaValue } from '../../services/formula';
import type { EarlierEntries, EarlierEntry } from '../formTypes';

interface EarlierListProps {
  earlier: EarlierEntries;
  definition: ClinicalFormDefinition;
  /** What is filled in now; without it, the entry that is looked at stands in the list itself. */
  now?: {
    computed: Readonly<Record<string, FormulaValue>>;
    bands: Readonly<Record<string, string | null>>;
  };
}

/**
 * An entry of the hospital's present day gets the time alone, "at 08:15"; any other, or one whose
 * time cannot be read, goes through entryTime after "on".
 */
function when(at: string): string {
  const there = onHospitalClock(at);
  return there && toIsoDay(there) === hospitalDay() ? `at ${formatTime(there)}` : `on ${entryTime(at)}`;
}

/** "4 lower than at 08:15": what matters of a score is how it moves. */
function changeText(total: number, last: EarlierEntry | undefined): string {
  // Without an earlier total or its time there is nothing to compare with, and the line is left
  // out. A total of 0 does count.
  if (typeof last?.total !== 'number' || !last.at) return '';
  // With 7 now and 11 before, the change is -4 and reads "4 lower than at 08:15"; the sign goes
  // into the word and not the number.
  const change = total - last.total;
  if (change === 0) return `The same as ${when(last.at)}`;
  return `${Math.abs(change)} ${change < 0 ? 'lower' : 'higher'} than ${when(last.at)}`;
}

/** The newest total on the same scale: points may have changed with the form's version. */
export const lastComparable = (entries: readonly EarlierEntry[], now: number): EarlierEntry | undefined =>
  entries.find(({ isOld, total, version = now }) => !isOld && typeof total === 'number' && version === now);

const toneOf = (bands: readonly ScoreBand[], band?: string | null) =>
  bands.find(({ label }) => label === band)?.tone ?? 'neutral';

/** Earlier assessments beside the one that is made now. */
export function EarlierList({ earlier, definition, now }: EarlierListProps) {
  const { title = 'Earlier assessments', entries, present, onOpen, children } = earlier;
  const scores = definition.fields.filter(({ type }) => type === 'score');
  // The score that the caller names, or else the form's first. A form without a score leaves this
  // undefined, and the bands, total and comparison then stay empty.
  const score = scores.find(({ code }) => code === earlier.score) ?? scores[0];
  const bands = score?.scoreBands ?? [];
  const total = score && now?.computed[score.code];
  const band = score && now?.bands[score.code];
  // Takes the first entry that fits, so the entries must come newest first. Entries marked old or
  // without a total are passed over, and one without a version counts as the present version.
  const last = lastComparable(entries, definition.version);
  // A total that cannot be worked out yet is no number, and then no change is claimed.
  const change = typeof total === 'number' ? changeText(total, last) : '';

  // Shared by entries that can be opened and those that cannot, so both look alike. The empty span
  // stands in for a missing band and keeps the number of parts the same.
  const draw = (entry: EarlierEntry) => (
    <>
      <strong>{entry.total ?? ''}</strong>
      <span>{entryTime(entry.at) || 'Time not recorded'}</span>
      {entry.band ? <Tag color={toneOf(bands, entry.band)}>{entry.band}</Tag> : <span />}
      <small>
        {[entry.by, entry.state].filter(Boolean).join(' · ')} <SyncPendingBadge item={entry} />
      </small>
    </>
  );
  // An entry becomes a button only if there is a handler and it is not the one being looked at;
  // that one is marked as current instead.
  return (
    <aside className="cf-earlier" aria-label={title}>
      <h3>{title}</h3>
      <ol>
        {now && (
          <li>
            <div className="cf-entry" data-now>
              <strong>{typeof total === 'number' ? total : ''}</strong>
              <b>Now</b>
              {band ? <Tag color={toneOf(bands, band)}>{band}</Tag> : <span />}
              {change && <small>{change}</small>}
            </div>
          </li>
        )}
        {entries.map(entry => (
          <li key={entry.id}>
            {onOpen && entry.id !== present ? (
              <UnstyledButton
                className="cf-entry"
                data-old={entry.isOld || undefined}
                onClick={() => onOpen(entry.id)}
              >
                {draw(entry)}
              </UnstyledButton>
            ) : (
              <div
                className="cf-entry"
                data-old={entry.isOld || undefined}
                data-now={entry.id === present || undefined}
                aria-current={entry.id === present || undefined}
              >
                {draw(entry)}
              </div>
            )}
          </li>
        ))}
      </ol>
      {children}
    </aside>
  );
}
