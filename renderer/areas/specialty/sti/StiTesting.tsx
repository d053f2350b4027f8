/*
 * Offers HIV counselling and testing from within a visit. The overlay gets the id of this visit to
 * tie the session to it, and a change there reloads the client's data, from which `visit.hct` and
 * the line beside the button follow.
 */
import { Button, Group, Text } from '@mantine/core';
import { useState } from 'react';
import { HctOverlay } from '#areas/registries/shared/HctOverlay';
import type { StiVisitProps } from './stiContext';

/** HIV counselling and testing is offered at every visit; a session counts in the month of its own visit. */
export function StiTesting({ client, episode, visit }: StiVisitProps) {
  const [isOpen, setIsOpen] = useState(false);
  // Only these two codes are translated; with another one, such as `TG`, the overlay gets
  // undefined.
  const gender = { M: 'male', F: 'female' }[episode.sexRecorded];
  return (
    <Group gap="sm" mb="md">
      <Button variant="light" disabled={!client.canEdit || visit.voided} onClick={() => setIsOpen(true)}>
        HIV counselling & testing…
      </Button>
      <Text size="sm" c="dimmed">
        {visit.hct.length > 0 ? 'There is a session of this visit.' : 'Offer a test to every client.'}
      </Text>
      {isOpen && (
        <HctOverlay
          client={{ id: client.record.patientId, name: client.name, gender }}
          departmentId={client.departmentId}
          stiVisitId={visit._id}
          onClose={() => setIsOpen(false)}
          onChanged={() => void client.writes.reload()}
        />
      )}
    </Group>
  );
}
