import { serverNow } from '#core/http/serverTime';
import { asTyped, hospitalNow, localMoment, parseMoment, toIsoDay } from '#core/kit/dates';
import { CalendarButton } from './CalendarButton';
import { shownDate } from './dateInputRules';
import { type TypedFieldProps, TypedInput } from './TypedInput';
import { askAboutMoment, type MomentLimits, momentRules } from './timeInputRules';
import { type FieldClock, useClockNote } from './useClockNote';

interface DateTimeInputProps extends Pick<MomentLimits, 'min' | 'max'>, TypedFieldProps {
  /** "hospital" for what is stored and shown as it was typed. */
  clock?: FieldClock;
}

const dayOf = (value: MomentLimits['min']) => {
  const moment = parseMoment(value);
  return moment && toIsoDay(moment);
};

/**
 * A day and a time, typed in one go: "050420260905" is 5 Apr 2026, 09:05. Its value is local,
 * "YYYY-MM-DDTHH:MM". Without a `max` the latest one is now; `max=""` allows the future.
 */
export function DateTimeInput(props: DateTimeInputProps) {
  const { max, min, name = 'moment', placeholder, clock = 'computer', ...field } = props;
  const isHospitals = clock === 'hospital';
  const now = isHospitals ? hospitalNow : serverNow;
  const value = isHospitals ? localMoment(asTyped(field.value)) || field.value : field.value;
  const held = localMoment(value);
  const noted = useClockNote(clock, field);
  return (
    <TypedInput
      {...noted}
      value={value}
      name={name}
      placeholder={placeholder ?? 'DD / MM / YYYY, HH:MM'}
      maxLength={24}
      rules={momentRules({ max, min, now })}
      asks={askAboutMoment}
      picker={(choose, begin) => (
        <CalendarButton
          name={name}
          value={held.slice(0, 10)}
          min={dayOf(min)}
          max={dayOf(max === undefined ? now() : max)}
          disabled={field.disabled || field.readOnly}
          // Midnight would be a guess: the time is still to be typed.
          onChoose={day => (held && day ? choose(`${day}T${held.slice(11)}`) : begin(shownDate(day)))}
        />
      )}
    />
  );
}
