/*
 * Shows the possible matches for a new patient, each with a button to take that person, and below
 * them the ways to go back or to create a record all the same. It holds no state: each answer goes
 * to a callback of the caller.
 */
import { Alert, Button, Group, Text } from '@mantine/core';
import { IconUsers } from '@tabler/icons-react';
import type { Duplicate } from '../services/patient';
import { CandidateRow } from './CandidateRow';

interface DuplicatePanelProps {
  /**
   * An empty list would still draw the question, so the caller mounts the panel only when there is
   * somebody to show.
   */
  candidates: readonly Duplicate[];
  /**
   * While true, the other buttons are disabled and the create button shows its loader, which in
   * Mantine blocks clicks too.
   */
  busy: boolean;
  onUse: (patient: Duplicate) => void;
  onCreateAnyway: () => void;
  onBack: () => void;
}

/** Asks whether the person is one of these, before a second record is made. */
export function DuplicatePanel({ candidates, busy, onUse, onCreateAnyway, onBack }: DuplicatePanelProps) {
  return (
    <Alert
      // Without it a long line of facts pushes the answers out of the panel.
      styles={{ body: { minWidth: 0 } }}
      color="warning"
      icon={<IconUsers size={18} />}
      title="This patient may already be registered"
      role="alertdialog"
    >
      <Text size="sm" mb="xs">
        Compare the names, dates of birth and numbers. A second record splits the patient’s history.
      </Text>
      <div className="reg-candidates">
        {candidates.map(patient => (
          <CandidateRow key={patient._id} patient={patient} ignoreInactive>
            <Button
              size="xs"
              variant="default"
              style={{ flex: 'none' }}
              disabled={busy}
              onClick={() => onUse(patient)}
            >
              Use this patient
            </Button>
          </CandidateRow>
        ))}
      </div>
      <Group justify="flex-end" mt="sm" gap="xs">
        <Button size="xs" variant="subtle" color="gray" disabled={busy} onClick={onBack}>
          Back to the form
        </Button>
        <Button size="xs" variant="default" loading={busy} onClick={onCreateAnyway}>
          None of these: create a new patient
        </Button>
      </Group>
    </Alert>
  );
}
