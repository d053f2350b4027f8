/*
 * Shows a value that was worked out elsewhere, with its unit and band, and below it the scale of
 * all bands with the present one marked. Nothing is calculated here: value and band come from the
 * caller, and the field supplies the label, unit and bands. The band is matched by its label, and
 * that match sets both the colours and the mark on the scale.
 */
import type { CSSProperties } from 'react';
import { readableUnits } from '#core/display/measures';
import { isEmptyValue } from '#core/kit/answers';
import { NOT_WORKED_OUT } from '../../services/answerText';
import type { FormField } from '../../services/formDefinition';

interface ComputedValueProps {
  field: FormField;
  id?: string;
  value: unknown;
  band?: string | null;
  /** In place of a value that there is not. */
  missing?: string;
}

/**
 * A band from 3 to 3 reads "3", one from 0 to 4 reads "0 to 4".
 */
const rangeText = (min: number, max: number) => (min === max ? `${min}` : `${min} to ${max}`);

/** What is worked out from other answers: announced when it changes, with its place in the whole scale. */
export function ComputedValue({ field, id, value, band, missing = NOT_WORKED_OUT }: ComputedValueProps) {
  const { label, unit, helpText, scoreBands = [] } = field;
  // Left to isEmptyValue and not to truthiness, since a score of 0 is a result too.
  const isKnown = !isEmptyValue(value);
  const present = band ? scoreBands.find(each => each.label === band) : undefined;
  // A matching band without a tone of its own is drawn as info; with no match the tone is neutral.
  const tone = present?.tone ?? (present ? 'info' : 'neutral');
  const style = {
    '--cf-tint': `var(--mantine-color-${tone}-0)`,
    '--cf-text': `var(--mantine-color-${tone}-8)`,
  } as CSSProperties;
  // Each band is as wide as the whole points it covers, both ends included: 0 to 4 gets 5 shares,
  // 5 to 6 gets 2, and none gets less than 1.
  return (
    <div className="cf-score" id={id} style={style} data-known={isKnown || undefined}>
      <div>
        <div className="cf-score-label">{label}</div>
        <output aria-label={label} aria-live="polite">
          {isKnown ? <strong>{String(value)}</strong> : <em>{missing}</em>}
          {isKnown && unit && <span>{readableUnits(unit)}</span>}
          {band && <b>{band}</b>}
        </output>
        {helpText && <p className="cf-help">{helpText}</p>}
      </div>
      {scoreBands.length > 0 && (
        <ul aria-label="Bands">
          {scoreBands.map(each => (
            <li
              key={`${each.min} ${each.label}`}
              style={{ flex: Math.max(1, each.max - each.min + 1) }}
              aria-current={each === present || undefined}
            >
              {each.label} {rangeText(each.min, each.max)}
            </li>
          ))}
        </ul>
      )}
    </div>
  );
}
