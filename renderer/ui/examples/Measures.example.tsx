import { Button, Group, Text } from '@mantine/core';
import { useState } from 'react';
import type { MeasureTexts } from '#core/clinical/measureRules';
import { ageDaysOf } from '#core/clinical/vitalLimits';
import { checkPressure, vitalMeasures } from '#core/clinical/vitalMeasures';
import { MeasureFields } from '#ui/clinical/MeasureFields';
import { useMeasures } from '#ui/clinical/useMeasures';
import { ActionError } from '#ui/data/ActionError';
import { PageCard } from '#ui/page/PageCard';

const people = [
  { id: 'a1', name: 'Josephine Wari', bed: 'ICU-4', dateOfBirth: '1974-05-12' },
  { id: 'a2', name: 'Baby of Rose Kila', bed: 'ICU-5', dateOfBirth: '2026-12-20' },
];

// Stands for a service.
const record = (_admissionId: string, _reading: object) => Promise.resolve();

/** Several people at once: one press saves all, and what fails stays to be tried again. */
export function MeasureRound() {
  const measures = useMeasures({
    people,
    fields: person =>
      vitalMeasures(
        ['systolicBP', 'diastolicBP', 'heartRate', 'respiratoryRate', 'spo2', 'temperature'],
        ageDaysOf(person),
      ),
    check: checkPressure(),
    writes: (person, values, recordedAt) => [
      { keys: Object.keys(values), send: () => record(person.id, { ...values, recordedAt }) },
    ],
    done: 'Vital signs saved',
  });
  return (
    <form
      onSubmit={event => {
        event.preventDefault();
        measures.submit();
      }}
    >
      <ActionError of={measures} />
      {people.map(person => (
        <PageCard key={person.id} title={`${person.bed} · ${person.name}`}>
          <MeasureFields {...measures.of(person)} person={person.name} />
        </PageCard>
      ))}
      <Group justify="flex-end" mt="md">
        <Text size="sm">{measures.status}</Text>
        <Button type="submit" loading={measures.busy} disabled={!measures.canSave}>
          Save vitals
        </Button>
      </Group>
    </form>
  );
}

/** What the fields say to usual, rare and impossible values. */
export function MeasuredValues() {
  const [texts, setTexts] = useState<MeasureTexts>({
    systolicBP: '74',
    diastolicBP: '88',
    heartRate: '104',
    respiratoryRate: '16',
    spo2: '982',
  });
  const fields = vitalMeasures([
    'systolicBP',
    'diastolicBP',
    'heartRate',
    'respiratoryRate',
    'spo2',
    'weight',
  ]);
  return (
    <PageCard title="Vital signs">
      <MeasureFields
        fields={fields}
        texts={texts}
        problems={checkPressure()(texts)}
        onChange={(key, text) => setTexts(before => ({ ...before, [key]: text }))}
      />
    </PageCard>
  );
}
