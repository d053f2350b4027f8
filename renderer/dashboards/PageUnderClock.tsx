import type { ReactNode } from 'react';
import { useOtherClock } from '#areas/staff/services/useOtherClock';
import { bannerText, clockBar, PageUnderBar } from '#ui/shell/OfflineBar';

interface PageUnderClockProps {
  /** Of `useConnectionBanner`. */
  connection: Parameters<typeof bannerText>[0];
  /** Is not drawn anew with each minute of the clock. */
  children: ReactNode;
}

/**
 * A page below the bar that tells of its connection, or of a computer set to another time zone: charts would name other hours
 * than the hospital's rosters and theatres.
 */
export function PageUnderClock({ connection, children }: PageUnderClockProps) {
  const clock = useOtherClock();
  return <PageUnderBar bar={bannerText(connection) ?? clockBar(clock)}>{children}</PageUnderBar>;
}
