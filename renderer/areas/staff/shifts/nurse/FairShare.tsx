/*
 * Compares the nurse's own nights, weekends and shifts of the last 84 days with an average, on one
 * line of text. It draws nothing while loading, after a failed load or without any figure.
 */
import { Text } from '@mantine/core';
import { counted } from '#core/display/counts';
import { addDays } from '#core/kit/dates';
import { useLoaded } from '#ui/data/useLoaded';
import { useToday } from '#ui/data/useToday';
import { rosterService } from '../../services/rosterService';

const WEEKS = 12;

/**
 * Gives false without an own figure, which the filter below drops. An average of 4.26 is added as
 * "(others 4.3)", and a missing one leaves only the own count.
 */
const compared = (mine: number | undefined, average: number | undefined, one: string) =>
  mine !== undefined &&
  `${counted(mine, one)}${average === undefined ? '' : ` (others ${average.toLocaleString('en', { maximumFractionDigits: 1 })})`}`;

/** How nights and weekends were shared lately: a quiet line, and none where nobody knows. */
export function FairShare() {
  const to = useToday();
  const from = addDays(to, -7 * WEEKS);
  const share = useLoaded({
    view: [from, to],
    load: signal => rosterService.getMyFairnessShare({ from, to }, signal),
  });
  if (!share.data) return null;
  const { mine, average } = share.data;
  const parts = [
    compared(mine.nights, average.nights, 'night'),
    compared(mine.weekends, average.weekends, 'weekend'),
    compared(mine.shifts, average.shifts, 'shift'),
  ].filter(Boolean);
  if (parts.length === 0) return null;
  return (
    <Text size="sm" c="gray.7" mt="sm">
      Your last {WEEKS} weeks: {parts.join(' · ')}
    </Text>
  );
}
