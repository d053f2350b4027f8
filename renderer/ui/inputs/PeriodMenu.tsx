/*
 * Draws what an opened period menu offers: the named presets and, if asked for, a month calendar
 * and a pair of day fields. Every choice ends as one period code handed to `choose`, taken from
 * the preset itself or built by `monthCode` or `customCode`. Typed days are held by the caller
 * through `days` and `setDays`, and count as a choice only once the button is pressed.
 */
import { Button, Text, UnstyledButton } from '@mantine/core';
import { MonthPicker } from '@mantine/dates';
import { today } from '#core/kit/dates';
import { chosenMonth, customCode, type DayRange, monthCode, type PeriodPreset } from '#core/kit/periods';
import { calendarLabels } from './calendarLabels';
import { DateInput } from './DateInput';

interface PeriodMenuProps {
  value: string;
  presets: readonly PeriodPreset[];
  months: boolean;
  range: boolean;
  days: DayRange;
  setDays: (days: DayRange) => void;
  choose: (period: string) => void;
}

/** What a `PeriodPicker` offers once it is opened. */
export function PeriodMenu({ value, presets, months, range, days, setDays, choose }: PeriodMenuProps) {
  // Without a chosen month the calendar marks nothing and opens at today's. It is then given
  // `null`, since undefined would let the picker keep a value of its own.
  const month = chosenMonth(value)?.start;
  return (
    <>
      <div className="ui-period-named">
        {presets.map(each => (
          <UnstyledButton
            key={each.value}
            aria-pressed={each.value === value}
            onClick={() => choose(each.value)}
          >
            {each.label}
          </UnstyledButton>
        ))}
      </div>
      {(months || range) && (
        <div>
          {months && (
            <MonthPicker
              ariaLabels={calendarLabels}
              value={month ?? null}
              defaultDate={month ?? today()}
              maxDate={today()}
              onChange={day => day && choose(monthCode(day))}
            />
          )}
          {range && <OwnDays days={days} setDays={setDays} choose={choose} />}
        </div>
      )}
    </>
  );
}

function OwnDays({ days, setDays, choose }: Pick<PeriodMenuProps, 'days' | 'setDays' | 'choose'>) {
  // Each field passes the other's day along, because `setDays` replaces both. A start alone can be
  // applied and reads "Apply date"; an end alone leaves the button disabled.
  const { start, end } = days;
  return (
    <>
      <Text size="xs" c="dimmed" mt="sm" mb={4}>
        Custom date / range
      </Text>
      <div className="ui-period-range">
        <DateInput
          aria-label="From"
          value={start}
          onChange={event => setDays({ start: event.target.value, end })}
        />
        <DateInput
          aria-label="To (optional)"
          placeholder="To (optional)"
          value={end}
          onChange={event => setDays({ start, end: event.target.value })}
        />
        <Button variant="default" disabled={!start} onClick={() => choose(customCode(start, end))}>
          {start && !end ? 'Apply date' : 'Apply range'}
        </Button>
      </div>
    </>
  );
}
