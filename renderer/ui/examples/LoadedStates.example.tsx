import { SimpleGrid } from '@mantine/core';
import { Loaded } from '#ui/data/Loaded';
import type { LoadedState } from '#ui/data/useLoaded';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PageCard } from '#ui/page/PageCard';
import { type StatTile, StatTiles } from '#ui/page/StatTiles';
import { PatientCell } from '#ui/people/PatientCell';
import { samplePatients } from './samplePatients';

const idle = {
  data: undefined,
  error: null,
  loading: false,
  refreshing: false,
  former: false,
  waiting: false,
  fromCache: false,
  loadedAt: 1_767_085_200_000,
  reload: async () => {},
};
const patients = samplePatients(2);

const states: Record<string, Partial<LoadedState<typeof patients>>> = {
  Loading: { loading: true },
  Failed: { error: new Error('The server answered with an error. Please try again later.') },
  Empty: { data: [] },
  Rows: { data: patients },
  'Another search': { data: patients, refreshing: true, former: true },
  'Failed refresh': { data: patients, error: new Error('No answer') },
  'Without connection': { data: patients, fromCache: true },
};

const tiles: StatTile[] = [
  { label: 'Total Patients', value: 148 },
  { label: 'Critical', value: 3, color: 'critical', detail: '1 new since 08:00', onClick: () => {} },
  { label: 'Loading', value: undefined },
  { label: 'Not loaded', value: null },
];

/** Everything that `Loaded` can show. */
export function LoadedStates() {
  return (
    <div style={{ padding: 20 }}>
      <StatTiles tiles={tiles} />
      <SimpleGrid cols={2}>
        {Object.entries(states).map(([name, state]) => (
          <PageCard key={name} title={name} flush>
            <Loaded
              from={{ ...idle, ...state }}
              failed="The patients could not be loaded."
              empty={
                <EmptyState
                  type="patients"
                  title="No patients yet"
                  size="small"
                  action={{ label: 'Register patient', onClick: () => {} }}
                />
              }
            >
              {rows =>
                rows.map(patient => (
                  <div key={patient.id} style={{ padding: 12 }}>
                    <PatientCell patient={patient} />
                  </div>
                ))
              }
            </Loaded>
          </PageCard>
        ))}
      </SimpleGrid>
    </div>
  );
}
