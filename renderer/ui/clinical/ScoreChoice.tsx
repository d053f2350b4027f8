/*
 * Draws one assessment question as a group of radio buttons, and a total beside the scale of bands
 * it falls in. Neither part keeps answers or adds up points: the parent holds the chosen value and
 * passes in the finished total.
 */
import type { CSSProperties } from 'react';
import { useId } from 'react';
import { counted } from '#core/display/counts';
import { bandOf, type ScoreBand, type ScoreOption } from './scores';
import './scores.css';

interface ScoreChoiceProps {
  label: string;
  options: readonly ScoreOption[];
  /**
   * Null leaves every answer unchecked; after a change the parent must pass the new value back for
   * it to show.
   */
  value: string | null;
  onChange: (value: string) => void;
  required?: boolean;
  error?: string;
  disabled?: boolean;
}

/** One question of an assessment: an answer a row, each with its points, chosen by one press or the arrows. */
export function ScoreChoice({
  label,
  options,
  value,
  onChange,
  required,
  error,
  disabled,
}: ScoreChoiceProps) {
  // The shared name makes these radios one group for the arrow keys. Being unique to this
  // instance, it keeps two questions with the same options from unchecking each other.
  const id = useId();
  return (
    <fieldset className="sc-question" disabled={disabled} data-error={error ? true : undefined}>
      <legend>
        {label} {required && <i aria-hidden="true">*</i>}
      </legend>
      {options.map(option => (
        <label key={option.value} className="sc-option">
          <input
            type="radio"
            name={id}
            required={required}
            checked={value === option.value}
            onChange={() => onChange(option.value)}
          />
          <span>{option.label}</span>
          {option.points !== undefined && <small>{option.points}</small>}
        </label>
      ))}
      {error && <p role="alert">{error}</p>}
    </fieldset>
  );
}

interface ScoreTotalProps {
  label: string;
  /** From `scoreOf`: nothing before everything is answered. */
  total: number | undefined;
  /**
   * Shown in place of the score while `total` is undefined; a total of 0 counts as a score.
   */
  left: number;
  /**
   * Both ends belong to a band, so its width is to - from + 1: 3 to 4 takes two shares. Labels
   * serve as keys and must differ.
   */
  bands: readonly ScoreBand[];
}

/** The total, what it means, and where in the whole scale it lies. */
export function ScoreTotal({ label, total, left, bands }: ScoreTotalProps) {
  // Compared by identity with the entries below to mark the current one. Without a band the
  // colours fall back to gray.
  const band = bandOf(bands, total);
  const style = { '--sc-color': `var(--mantine-color-${band?.color ?? 'gray'}-8)` } as CSSProperties;
  const tint = { background: `var(--mantine-color-${band?.color ?? 'gray'}-0)` };
  return (
    <div className="sc-total" style={{ ...style, ...tint }}>
      <div aria-live="polite">
        <span>{label}</span>
        {total === undefined ? (
          <p>{counted(left, 'answer is missing', 'answers are missing')}</p>
        ) : (
          <p>
            <strong>{total}</strong> {band?.label}
          </p>
        )}
      </div>
      <ul aria-label="Bands">
        {bands.map(each => (
          <li
            key={each.label}
            style={{ flexGrow: each.to - each.from + 1 }}
            aria-current={each === band || undefined}
          >
            {each.label} {each.from === each.to ? each.from : `${each.from} to ${each.to}`}
          </li>
        ))}
      </ul>
    </div>
  );
}
