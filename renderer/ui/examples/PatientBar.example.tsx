import { Button } from '@mantine/core';
import { useState } from 'react';
import { type AllergyState, allergyState } from '#core/clinical/allergyState';
import { PageCard } from '#ui/page/PageCard';
import { PatientBar, PatientLine, PatientTitle } from '#ui/people/PatientBar';
import { Dialog } from '../dialogs/Dialog';

const mary = {
  name: 'Theresa Margaret Kerenga-Toua',
  dateOfBirth: '1974-02-14',
  gender: 'female',
  mrn: '004731',
  warnings: [
    { kind: 'result', text: 'Platelets 14 ×10⁹/L', isUrgent: true },
    { kind: 'pregnancy', text: 'Pregnant, 36 weeks' },
  ],
};
const named = allergyState({
  entries: [
    { allergen: 'codeine', reaction: 'nausea', type: 'intolerance' },
    { allergen: 'penicillin', reaction: 'anaphylaxis', severity: 'severe' },
  ],
});

const others: [patient: object, allergies: AllergyState][] = [
  [
    { name: 'Josephine Wari', dateOfBirth: '1952-05-12', gender: 'F', mrn: 'MRN000187' },
    allergyState({
      entries: [
        { name: 'No known allergies', recordedByName: 'Ruth Morea', recordedDate: '2026-03-01T08:00:00Z' },
      ],
    }),
  ],
  [{ name: 'Unknown male', age: 45, isEstimatedAge: true, gender: 'male' }, allergyState({ entries: [] })],
  [
    { name: 'Peter Kaupa', dateOfBirth: '1965-08-03', deceasedDate: '2026-11-02', mrn: 'MRN000022' },
    allergyState({ entries: null }),
  ],
];

/** At the top of every page about one patient. */
export function PatientPage() {
  return (
    <div style={{ padding: 20 }}>
      <PatientBar
        patient={mary}
        allergies={named}
        onBack={() => {}}
        actions={
          <>
            <Button variant="default">Save, keep open</Button>
            <Button>Save and end visit</Button>
          </>
        }
      />
      {others.map(([patient, allergies]) => (
        <PageCard key={JSON.stringify(patient)} flush>
          <div style={{ padding: '20px 20px 4px' }}>
            <PatientBar patient={patient} allergies={allergies} onRetry={() => {}} />
          </div>
        </PageCard>
      ))}
      <PageCard title="In a list">
        {others.map(([patient, allergies]) => (
          <p key={JSON.stringify(patient)}>
            <PatientLine patient={patient} allergies={allergies} />
          </p>
        ))}
      </PageCard>
    </div>
  );
}

/** In a dialog, the head of which stays in sight. */
export function PatientDialog() {
  const [isOpen, setIsOpen] = useState(true);
  if (!isOpen) return <Button onClick={() => setIsOpen(true)}>Head injury assessment</Button>;
  return (
    <Dialog
      title={<PatientTitle title="Head injury assessment" patient={mary} allergies={named} />}
      size={800}
      onClose={() => setIsOpen(false)}
    >
      <p>The fields of the assessment.</p>
    </Dialog>
  );
}
