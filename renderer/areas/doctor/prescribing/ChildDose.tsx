import { Button, Group, Text } from '@mantine/core';
import { useState } from 'react';
import { patientVitals } from '#areas/patients/services/patientVitals';
import { askAboutGrowth, type GrowingPerson } from '#core/clinical/growth';
import { statusOf } from '#core/http/ApiError';
import { typedNumber } from '#core/kit/typedNumber';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { NumberText } from '#ui/inputs/NumberText';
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
  person: GrowingPerson;
  /** The highest usual dose, as it is reckoned. */
  limit?: string;
}

/** What a child's dose is per kg. Without a weight of these days it asks for one. */
export function ChildDose({ patientId, draft, weight, person, limit }: ChildDoseProps) {
  const [typed, setTyped] = useState('');
  const kg = typedNumber(typed);
  const isPossible = kg !== undefined && kg >= 0.3 && kg <= 200;
  const recording = useAction(
    async () => {
      if (!isPossible) throw new Error('Enter the weight in kg, between 0.3 and 200.');
      await recordWeight(patientId, kg);
      setTyped('');
    },
    { done: () => 'Weight recorded' },
  );
  // A saved weight that can hardly be is taken anew here; one of this screen is mended where it was typed.
  const isKnown = usableWeight(weight) !== undefined && (!weight.question || weight.isUnsaved === true);
  const question = isPossible ? askAboutGrowth('weight', kg, person, weight.last) : '';
  return (
    <div>
      <Text role="status" size="sm" mt={-6} {...(!isKnown && { c: 'yellow.9', fw: 600 })}>
        {doseByWeight(draft, weight)}
        {limit && ` · usually ${limit} at most`}
      </Text>
      {!isKnown && weight.state !== 'loading' && (
        <Group gap="xs" mt={6} align="flex-end">
          <NumberText
            label="Weight now"
            w={120}
            unit="kg"
            value={typed}
            onChange={setTyped}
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
            {question ? 'Record it anyway' : 'Record weight'}
          </Button>
        </Group>
      )}
      {question && (
        <Text role="alert" size="sm" c="yellow.9" fw={600}>
          {question}
        </Text>
      )}
      <ActionError of={recording} />
    </div>
  );
}
