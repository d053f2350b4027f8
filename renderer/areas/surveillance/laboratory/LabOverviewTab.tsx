/*
 * Shows the tests of one day in two cards, each with a request of its own. Both requests hang on
 * the same list of choices, so a new country, region, district or day loads both again, while a
 * failure of one leaves the other card standing. The answers go through the readers of labRules
 * before anything is drawn.
 */
import { SimpleGrid, Text } from '@mantine/core';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { HBarChart } from '../shared/HBarChart';
import { useGeoScope } from '../shared/useGeoScope';
import { LabStatusBar } from './charts';
import { type LabQuery, labActivityRows, testStatistics } from './labRules';

/**
 * The bars are cut here after sorting: with 20 laboratories the chart draws 15 and the note below
 * names both numbers.
 */
const SHOWN = 15;

/** The tests of a day, by how far they are and by laboratory. */
export function LabOverviewTab(query: LabQuery) {
  const { countryCode } = useGeoScope();
  // The country is no part of the query, so it is added here; without it a change of country would
  // keep the old figures.
  const choice = [countryCode, ...Object.values(query)];
  const statistics = useLoaded({
    choice,
    // The bar takes "Open" as requested less completed, held at zero: 10 requested and 12
    // completed give 0, not -2.
    load: async signal => testStatistics(await surveillanceApiClient.getLabTestStatistics(query, { signal })),
  });
  const facilities = useLoaded({
    choice,
    // A laboratory without a number of tests is dropped, one with 0 stays. The order must be set
    // before the cut to SHOWN, or the bars would not be those with the most tests.
    load: async signal =>
      labActivityRows(await surveillanceApiClient.getLabActivity(query, { signal }))
        .flatMap(({ facilityName, totalTests }) =>
          totalTests === undefined ? [] : { label: facilityName || '—', value: totalTests },
        )
        .sort((a, b) => b.value - a.value),
  });
  return (
    <SimpleGrid cols={2} spacing="md" style={{ alignItems: 'start' }}>
      <PageCard title="Tests by status">
        <Loaded
          from={statistics}
          failed="The tests could not be loaded."
          isEmpty={({ totalRequests }) => totalRequests === undefined}
          empty="No tests are reported for this day"
        >
          {({ totalRequests = 0, completed, urgent }) => (
            <>
              {completed !== undefined && (
                <LabStatusBar
                  segments={[
                    { label: 'Completed', value: completed, color: '#10B981' },
                    { label: 'Open', value: Math.max(0, totalRequests - completed), color: '#F59E0B' },
                  ]}
                />
              )}
              <Text size="sm" c="gray.7" mt="sm">
                {totalRequests.toLocaleString()} tests were requested
                {urgent !== undefined && `, ${urgent.toLocaleString()} of them urgently`}.
              </Text>
            </>
          )}
        </Loaded>
      </PageCard>
      <PageCard title="Tests by facility">
        <Loaded
          from={facilities}
          failed="The laboratories could not be loaded."
          empty="No activity data found."
        >
          {items => (
            <>
              <HBarChart items={items.slice(0, SHOWN)} />
              {items.length > SHOWN && (
                <Text size="xs" c="gray.7" mt="sm">
                  The {SHOWN} with the most tests of {items.length}; all of them stand in Activity.
                </Text>
              )}
            </>
          )}
        </Loaded>
      </PageCard>
    </SimpleGrid>
  );
}
