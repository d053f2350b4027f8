/*
 * Shows ratio breaches and nursing hours per patient day for the last week from two loads made by
 * the page. Ratio rows are condensed by wardSafety, and the hours arrive already joined over the
 * wards. Each has its own loading and failure text, so one can fail while the other still shows.
 */
import { Text } from '@mantine/core';
import { Loaded } from '#ui/data/Loaded';
import type { LoadedState } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { StatTiles } from '#ui/page/StatTiles';
import type { rosterService } from '../../services/rosterService';
import { hppdText, type joinHppd, wardSafety } from './commandCentreRules';

interface WardSafetyProps {
  ratios: LoadedState<Awaited<ReturnType<typeof rosterService.getRatioCompliance>>>;
  /**
   * The joined value can be undefined, since joinHppd returns that for an empty list of wards; the
   * text is then left out.
   */
  hours: LoadedState<ReturnType<typeof joinHppd>>;
}

/** Whether there were enough nurses for those who lay in the wards. */
export function WardSafety({ ratios, hours }: WardSafetyProps) {
  return (
    <PageCard title="Ward safety" tools={<Text size="sm">Last 7 days</Text>}>
      <Loaded from={ratios} failed="Nurse-to-patient ratios could not be loaded.">
        {rows => {
          // Shifts without a census count in the total but not in the measured ones: three rows
          // with one unmeasurable read "2 of 3".
          const { measured, total, breaches, worstShortfall } = wardSafety(rows);
          // Without this case the tile would show 0 breaches, which looks like a good week
          // although nothing was measured.
          if (measured === 0)
            return <Text size="sm">No shift in this period had a census to measure a ratio against.</Text>;
          return (
            <>
              <StatTiles
                flat
                tiles={[
                  { label: 'ratio breaches', value: breaches, color: breaches > 0 ? 'critical' : undefined },
                  ...(worstShortfall > 0 ? [{ label: 'worst shortfall', value: worstShortfall }] : []),
                ]}
              />
              <Text size="sm" c="gray.7">
                Measured over {measured} of {total} rostered shifts; the rest had no census to measure
                against.
              </Text>
            </>
          );
        }}
      </Loaded>
      {!hours.waiting && (
        <Loaded from={hours} failed="Hours per patient day could not be loaded.">
          {joined =>
            joined && (
              <Text size="sm" mt="sm">
                {hppdText(joined)}
              </Text>
            )
          }
        </Loaded>
      )}
    </PageCard>
  );
}
