/*
 * Shows last week's attendance as three figures and a sentence, with whatever the page passes as
 * children below it. The page makes the load and passes its state in, and the same state is handed
 * to the wrapper around the children.
 */
import { Text } from '@mantine/core';
import type { ReactNode } from 'react';
import { Below } from '#ui/data/Below';
import { Loaded } from '#ui/data/Loaded';
import type { LoadedState } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { StatTiles } from '#ui/page/StatTiles';
import type { rosterService } from '../../services/rosterService';

/**
 * Taken from the service's return type, so a change to that answer shows up here when types are
 * checked.
 */
type Variance = Awaited<ReturnType<typeof rosterService.getAttendanceVariance>>;

interface WhoIsHereProps {
  attendance: LoadedState<Variance>;
  children: ReactNode;
}

/** How attendance was lately, and whom one can call in. */
export function WhoIsHere({ attendance, children }: WhoIsHereProps) {
  // A count of zero or a missing one is treated as no data. The percentage appears if no shift
  // lacks a clock-in record and a rate was sent; with 3 of 40 lacking one, the sentence gives
  // those numbers instead.
  return (
    <PageCard title="Who's here" flush tools={<Text size="sm">Attendance, last 7 days</Text>}>
      <Loaded
        from={attendance}
        failed="Attendance could not be loaded."
        empty="No attendance data for this period."
        isEmpty={({ shifts }) => !shifts}
      >
        {({ shifts = 0, noShows = 0, lateArrivals = 0, noRecord = 0, attendanceRate }) => (
          <div className="cc-figures">
            <StatTiles
              flat
              tiles={[
                { label: 'no-shows', value: noShows, color: noShows > 0 ? 'critical' : undefined },
                { label: 'late', value: lateArrivals, color: lateArrivals > 0 ? 'warning' : undefined },
                { label: 'shifts', value: shifts },
              ]}
            />
            <Text size="sm" c="gray.7">
              {noRecord === 0 && attendanceRate !== undefined
                ? `Attendance ${attendanceRate}%.`
                : `${noRecord} of ${shifts} shifts have no clock-in record, so an attendance rate would not mean anything yet.`}
            </Text>
          </div>
        )}
      </Loaded>
      <Below of={[attendance]}>{children}</Below>
    </PageCard>
  );
}
