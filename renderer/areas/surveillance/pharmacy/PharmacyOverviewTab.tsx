import { SimpleGrid, Text } from '@mantine/core';
import { readAllPages } from '#core/kit/allPages';
import type { Fields } from '#core/kit/answers';
import { Loaded } from '#ui/data/Loaded';
import { useAllMixed } from '#ui/data/useAllThere';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import type { Column } from '#ui/table/tableRules';
import { type SurveillanceStockItem, surveillanceStockItemOf } from '../services/pharmacyStock';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { HBarChart } from '../shared/HBarChart';
import { PagedTable } from '../shared/PagedTable';
import { useGeoScope } from '../shared/useGeoScope';
import { usePaged } from '../shared/usePaged';
import { ExpiryWindowBar } from './charts';
import { expiryAlerts, stockByClass, stockName } from './stockRules';

const columns: Column<SurveillanceStockItem>[] = [
  { id: 'drug', title: 'DRUG', value: stockName, whole: true },
  { id: 'generic', title: 'GENERIC NAME', value: ({ genericName }) => genericName || '—', whole: true },
  { id: 'strength', title: 'STRENGTH', value: ({ strength }) => strength || '—' },
  { id: 'facility', title: 'FACILITY', value: ({ facilityName }) => facilityName || '—' },
];

/** What expires, what there is by class, and what is gone. */
export function PharmacyOverviewTab({ facilityId }: { facilityId: string }) {
  const { countryCode } = useGeoScope();
  const choice = [countryCode, facilityId];
  const expiry = useLoaded({
    choice,
    load: async signal =>
      expiryAlerts(
        await surveillanceApiClient.getPharmacyExpiryAlerts({ facilityId, daysAhead: 90 }, { signal }),
      ),
  });
  const classes = useLoaded({
    choice,
    load: async signal => {
      const { rows, complete, total } = await readAllPages<Fields>(
        (page, limit) => surveillanceApiClient.getPharmacyInventory({ facilityId, page, limit }, { signal }),
        { limit: 500, maxPages: 20 },
      );
      return { items: stockByClass(rows.map(surveillanceStockItemOf)), read: rows.length, complete, total };
    },
  });
  const gone = usePaged({
    choice,
    ask: (page, signal) =>
      surveillanceApiClient.getPharmacyInventory(
        { facilityId, status: 'out_of_stock', page, limit: 25 },
        { signal },
      ),
    read: surveillanceStockItemOf.page,
  });
  // The charts above take as much room as there are classes.
  const isInPlace = useAllMixed(expiry, classes);
  return (
    <>
      <SimpleGrid cols={2} spacing="md" mb="md">
        <PageCard title="Batches by expiry">
          <Loaded from={expiry} failed="The expiry dates could not be loaded.">
            {({ windows }) => <ExpiryWindowBar data={windows} />}
          </Loaded>
        </PageCard>
        <PageCard title="Medicines in stock by class">
          <Loaded
            from={classes}
            failed="The stock could not be loaded."
            isEmpty={({ items }) => items.length === 0}
            empty="No medicines are listed"
          >
            {({ items, read, complete, total }) => (
              <>
                <HBarChart items={items.slice(0, 12)} />
                {(items.length > 12 || !complete) && (
                  <Text size="xs" c="gray.7" mt="sm">
                    {items.length > 12 && `${items.length - 12} smaller classes are left out. `}
                    {!complete &&
                      `Counted in the first ${read.toLocaleString()}${total ? ` of ${total.toLocaleString()}` : ''} entries.`}
                  </Text>
                )}
              </>
            )}
          </Loaded>
        </PageCard>
      </SimpleGrid>
      {isInPlace && (
        <PageCard flush title="Out of stock" count={gone.loaded.data?.total}>
          <PagedTable
            of={gone}
            label="Out of stock"
            failed="What is out of stock could not be loaded."
            columns={columns}
            empty="Nothing is out of stock"
          />
        </PageCard>
      )}
    </>
  );
}
