import { DatePicker } from '@mantine/dates';
import { parseDay } from '#core/kit/dates';
import { calendarLabels } from '../inputs/calendarLabels';
import './dot-picker.css';

interface DotPickerProps {
  /** "YYYY-MM-DD" */
  day: string;
  onDay: (day: string) => void;
  /** Any day of the month that is seen. */
  month: string;
  onMonth: (firstDay: string) => void;
  /** A colour for each dot under a day: how much there is, and of which kinds. */
  dotsOf: (day: string) => readonly string[];
  /** What a day holds, in words: read out, and shown on pointing at it. */
  labelOf?: (day: string) => string | undefined;
  /** Days on which nobody works are struck through. */
  isClosed?: (day: string) => boolean;
  /** 0 is Sunday. */
  firstWeekday?: 0 | 1;
}

/** A month at a glance beside a `Schedule`: busy days have dots, and a click leads there. */
export function DotPicker(props: DotPickerProps) {
  const { day, onDay, month, onMonth, dotsOf, labelOf, isClosed, firstWeekday = 1 } = props;
  const drawDay = (date: string) => (
    <span className="ui-dot-day" title={labelOf?.(date)} data-closed={isClosed?.(date) || undefined}>
      {parseDay(date)?.getDate()}
      <span>
        {dotsOf(date).map((color, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: dots have nothing but their place
          <i key={at} style={{ background: color }} />
        ))}
      </span>
    </span>
  );
  return (
    <DatePicker
      size="sm"
      value={day}
      date={month}
      onDateChange={onMonth}
      onChange={chosen => chosen && onDay(chosen)}
      renderDay={drawDay}
      getDayAriaLabel={labelOf && (date => labelOf(date) ?? '')}
      ariaLabels={calendarLabels}
      firstDayOfWeek={firstWeekday}
      maxLevel="month"
    />
  );
}
