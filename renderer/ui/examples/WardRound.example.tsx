/*
 * Lists the beds of a chosen ward and lets a bed be marked as free. The ward in state drives the
 * loading, `Loaded` hands the rows to the table, and the release action is given the loaded list
 * to reload. The row actions and the button below share that one action, so they also share its
 * busy state and its error display. The lower button sends Bed 1, whose release fails, to show the
 * error.
 */
import { Button, Select } from '@mantine/core';
import { useState } from 'react';
import { vocabulary } from '#ui/badges/vocabulary';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { badgeColumn } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';

interface Bed {
  id: string;
  name: string;
  state: string;
}

/**
 * The keys are the state codes the beds carry; the State column uses this vocabulary for its
 * badges.
 */
const bedState = vocabulary({ F: ['Free'], O: ['Occupied', 'red'], C: ['Being cleaned', 'yellow'] });

const columns: Column<Bed>[] = [
  { id: 'name', title: 'Bed', value: bed => bed.name },
  badgeColumn('state', 'State', bed => bed.state, bedState),
];

// In a screen these two are imported from the subsystem's `services` folder.
const beds: Bed[] = [
  { id: 'b1', name: 'Bed 1', state: 'O' },
  { id: 'b2', name: 'Bed 2', state: 'C' },
  { id: 'b3', name: 'Bed 3', state: 'F' },
];
/**
 * Ward 1 gets a new array around the same bed objects; Ward 2 gets an empty one, which brings up
 * the empty text.
 */
const listBeds = async (ward: string, _signal: AbortSignal) => (ward === 'Ward 1' ? [...beds] : []);
/**
 * Being async, it turns the throw into a rejected promise. For the other beds it resolves without
 * changing them, so a reload lists the same states.
 */
const releaseBed = async (id: string) => {
  if (id === 'b1') throw new Error('Bed 1 is occupied by Grace Tamba.');
};

/** Loads, acts and reloads: the heart of most screens. */
export function WardRound() {
  const [ward, setWard] = useState<string | null>('Ward 1');
  const loaded = useLoaded({
    choice: [ward],
    when: ward !== null,
    // `when` is false for a null ward; the fallback is there because `listBeds` takes a string.
    load: signal => listBeds(ward ?? '', signal),
    changes: ['beds'],
  });
  const release = useAction((bed: Bed) => releaseBed(bed.id), { reload: loaded });
  return (
    <div style={{ padding: 20 }}>
      <PageHeader title="Beds">
        <Select aria-label="Ward" data={['Ward 1', 'Ward 2']} value={ward} onChange={setWard} />
      </PageHeader>
      <ActionError of={release} />
      <PageCard flush>
        <Loaded
          from={loaded}
          failed="The beds could not be loaded."
          empty="This ward has no beds yet"
          waiting="Choose a ward"
        >
          {rows => (
            <DataTable
              label="Beds"
              rows={rows}
              columns={columns}
              actions={bed => [
                {
                  label: 'Mark as free',
                  // A bed that is already free cannot be released again, and the shared busy flag
                  // disables this in each row while one release runs.
                  onClick: () => release.run(bed),
                  disabled: bed.state === 'F' || release.busy,
                },
              ]}
            />
          )}
        </Loaded>
      </PageCard>
      <Button mt="md" variant="default" loading={release.busy} onClick={() => release.run(beds[0]!)}>
        Release bed 1
      </Button>
    </div>
  );
}
