/*
 * Shows what a change would do before it is applied. The text field holds a tier, the tier goes as
 * one object to ChangePreview, and the same shape reaches the check, whose list of effects comes
 * back to the child function as table rows. An empty tier makes the preview not ready.
 */
import { Stack, TextInput } from '@mantine/core';
import { useState } from 'react';
import { ChangePreview } from '#ui/dialogs/ChangePreview';
import { PageCard } from '#ui/page/PageCard';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';

interface Effect {
  id: string;
  facility: string;
  loses: string;
}

const columns: Column<Effect>[] = [
  { id: 'facility', title: 'Facility', value: row => row.facility },
  { id: 'loses', title: 'Loses', value: row => row.loses },
];

/**
 * Answers by the tier alone: '3' gives an empty list and so the table's empty text, while another
 * tier, such as the initial '2', gives the same two facilities.
 */
const previewLevel = async ({ tier }: { tier: string }): Promise<Effect[]> =>
  tier === '3'
    ? []
    : [
        { id: 'f1', facility: 'Lae Health Centre', loses: 'Theatre' },
        { id: 'f2', facility: 'Wau Clinic', loses: 'Blood bank' },
      ];

/** What a change would do comes before the button that does it. */
export function ChangePreviewExample() {
  // Kept as an object because it is passed on whole as the check's argument.
  const [level, setLevel] = useState({ tier: '2' });
  return (
    <Stack p="lg" maw={640}>
      <PageCard title="Level 4, District hospital">
        <TextInput
          label="Tier"
          w={120}
          mb="md"
          value={level.tier}
          onChange={event => setLevel({ tier: event.currentTarget.value })}
        />
        <ChangePreview
          of={level}
          auto
          ready={level.tier !== ''}
          check={previewLevel}
          apply={async () => {}}
          submit="Move the level"
          done="Level moved"
        >
          {effects => (
            <DataTable
              label="Facilities that change"
              rows={effects}
              columns={columns}
              empty="No facility is on this level, so nothing changes for anybody."
            />
          )}
        </ChangePreview>
      </PageCard>
    </Stack>
  );
}
