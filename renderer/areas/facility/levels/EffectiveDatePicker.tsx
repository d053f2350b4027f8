import { Button } from '@mantine/core';
import { tomorrowDateString, toStartOfDayIso } from '#core/access/policyServices';
import { parseMoment } from '#core/kit/dates';
import { DateInput } from '#ui/inputs/DateInput';
import { clockText } from './levelRules';

interface EffectiveDatePickerProps {
  /** "YYYY-MM-DD", or empty for now. */
  value: string;
  onChange: (day: string) => void;
}

/** From when a change holds. */
export function EffectiveDatePicker({ value, onChange }: EffectiveDatePickerProps) {
  const begins = value ? parseMoment(toStartOfDayIso(value)) : undefined;
  return (
    <div className="la-effective">
      <b>Takes effect</b>
      <DateInput
        aria-label="Effective date"
        min={tomorrowDateString()}
        max=""
        w={150}
        value={value}
        onChange={event => onChange(event.target.value)}
      />
      {begins ? (
        <>
          {/* A facility in another zone reads another hour, and often another day. */}
          <small>at 00:00, {clockText(begins)}</small>
          <Button size="compact-sm" variant="default" onClick={() => onChange('')}>
            Now instead
          </Button>
        </>
      ) : (
        <small>now (leave empty), or choose a future date</small>
      )}
    </div>
  );
}
