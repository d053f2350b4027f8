/*
 * Shows a card with a button that opens the export of a patient summary, whose code is imported
 * separately and which appears inside the card once it is ready.
 */
import { Button, Text } from '@mantine/core';
import { IconFileExport } from '@tabler/icons-react';
import { useState } from 'react';
import { PageCard } from '#ui/page/PageCard';
import { Awaited, screen } from '#ui/shell/screen';

/**
 * The dynamic import keeps the export out of this module's own imports; the named component is
 * picked from the loaded module.
 */
const PatientSummaryExport = screen(() =>
  import('./PatientSummaryExport').then(module => module.PatientSummaryExport),
);

/** The way to a summary of the record for another place. */
export function PatientSummaryCard(patient: { patientId: string; patientName: string }) {
  // Closing removes the export from the tree, so its local state starts afresh next time.
  const [isOpen, setIsOpen] = useState(false);
  return (
    <PageCard
      title="Patient summary"
      tools={
        <Button
          size="xs"
          variant="default"
          leftSection={<IconFileExport size={14} />}
          onClick={() => setIsOpen(true)}
        >
          Issue summary
        </Button>
      }
    >
      <Text size="sm" c="dimmed">
        A signed International Patient Summary for another hospital, for travel or for seasonal work, and the
        summaries that were issued before.
      </Text>
      {isOpen && (
        <Awaited fallback={null}>
          <PatientSummaryExport {...patient} onClose={() => setIsOpen(false)} />
        </Awaited>
      )}
    </PageCard>
  );
}
