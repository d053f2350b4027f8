import { serverNow } from '#core/http/serverTime';
import { localMoment, parseMoment, toIsoDay } from '#core/kit/dates';
import { CalendarButton } from './CalendarButton';
import { shownDate } from './dateInputRules';
import { type TypedFieldProps, TypedInput } from './TypedInput';
import { askAboutMoment, type MomentLimits, momentRules } from './timeInputRules';

interface DateTimeInputProps extends MomentLimits, TypedFieldProps {}

const dayOf = (value: MomentLimits['min']) => {
  const moment = parseMoment(value);
  return moment && toIsoDay(moment);
};

/**
 * A day and a time, typed in one go: "050420260905" is 5 Apr 2026, 09:05. Its value is local,
 * "YYYY-MM-DDTHH:MM". Without a `max` the latest one is now; `max=""` allows the future.
 */
export function DateTimeInput({ max, min, name = 'moment', placeholder, ...field }: DateTimeInputProps) {
  const held = localMoment(field.value);
  return (
    <TypedInput
      {...field}
      name={name}
      placeholder={placeholder ?? 'DD / MM / YYYY, HH:MM'}
      maxLength={24}
      rules={momentRules({ max, min })}
      asks={askAboutMoment}
      picker={(choose, begin) => (
        <CalendarButton
          name={name}
          value={held.slice(0, 10)}
          min={dayOf(min)}
          max={dayOf(max === undefined ? serverNow() : max)}
          disabled={field.disabled || field.readOnly}
          // Midnight would be a guess: the time is still to be typed.
          onChoose={day => (held && day ? choose(`${day}T${held.slice(11)}`) : begin(shownDate(day)))}
        />
      )}
    />
  );
}
