import { useKept } from '#ui/data/useKept';
import { useToday } from '#ui/data/useToday';
import { type CalendarMode, formatRangeLabel, getAppointmentRange } from './appointmentRange';

export type DisplayMode = 'list' | 'grid' | 'queue';

/** The time that the whole page speaks of: list, figures and boards alike. */
export function useCalendar() {
  // Who stands at the desk is of today: a month begins with what was over weeks ago.
  const [listMode, setMode] = useKept<CalendarMode>('appointments.mode', 'day');
  const [display, setDisplay] = useKept<DisplayMode>('appointments.display', 'list');
  const present = useToday();
  // Empty for today: whoever looks at today goes on doing so after midnight.
  const [chosen, setChosen] = useKept('appointments.day', '');
  const day = chosen || present;
  const setDay = (date: string) => setChosen(date === present ? '' : date);
  const mode: CalendarMode = display === 'list' ? listMode : 'day';
  const range = getAppointmentRange(mode, day);
  return {
    mode,
    setMode,
    display,
    setDisplay,
    day,
    setDay,
    openDay: (date: string) => {
      setDay(date);
      setMode('day');
    },
    range,
    label: formatRangeLabel(mode, range),
  };
}

export type PageCalendar = ReturnType<typeof useCalendar>;
