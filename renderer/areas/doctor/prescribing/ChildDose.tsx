import { Button, Group, Text, TextInput } from '@mantine/core';
import { useState } from 'react';
import { patientVitals } from '#areas/patients/services/patientVitals';
import { statusOf } from '#core/http/ApiError';
import { asNumber } from '#core/kit/answers';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { type ChildWeight, doseByWeight, usableWeight } from './childWeight';
import type { PrescriptionDraft } from './prescriptionDraft';

/** Vital signs belong to a visit; a child who has none open is still weighed, for the growth chart. */
async function recordWeight(patientId: string, weight: number): Promise<void> {
  try {
    await patientVitals.recordBodyMetrics(patientId, { weight });
  } catch (error) {
    if (statusOf(error) !== 404) throw error;
    await patientVitals.addGrowth(patientId, { weight });
  }
}

interface ChildDoseProps {
  patientId: string;
  draft: PrescriptionDraft;
  weight: ChildWeight;
}

/** What a child's dose is per kg. Without a weight of these days it asks for one. */
export function ChildDose({ patientId, draft, weight }: ChildDoseProps) {
  const [typed, setTyped] = useState('');
  const kg = asNumber(typed.replace(',', '.'));
  const isPossible = kg !== undefined && kg >= 0.3 && kg <= 200;
  const recording = useAction(
    async () => {
      if (!isPossible) throw new Error('Enter the weight in kg, between 0.3 and 200.');
      await recordWeight(patientId, kg);
      setTyped('');
    },
    { done: () => 'Weight recorded' },
  );
  const isKnown = usableWeight(weight) !== undefined;
  return (
    <div>
      <Text role="status" size="sm" mt={-6} {...(!isKnown && { c: 'yellow.9', fw: 600 })}>
        {doseByWeight(draft, weight)}
      </Text>
      {!isKnown && weight.state !== 'loading' && (
        <Group gap="xs" mt={6} align="flex-end">
          <TextInput
            label="Weight now"
            inputMode="decimal"
            w={120}
            rightSection="kg"
            value={typed}
            onChange={event => setTyped(event.currentTarget.value)}
            onKeyDown={event => {
              if (event.key !== 'Enter') return;
              // Enter belongs to the weight, not to the medicine around it.
              event.preventDefault();
              void recording.run();
            }}
          />
          <Button
            variant="default"
            loading={recording.busy}
            disabled={!typed.trim()}
            onClick={() => recording.run()}
          >
            Record weight
          </Button>
        </Group>
      )}
      <ActionError of={recording} />
    </div>
  );
}
