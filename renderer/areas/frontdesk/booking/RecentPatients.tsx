import { Button, Text } from '@mantine/core';
import type { PatientRecord } from '#areas/patients/services/patientRecord';
import { localCache } from '#core/cache/localCache';
import { idOf } from '#core/kit/answers';
import { patientAge, patientName, patientNumber } from '#ui/people/patientFacts';
import { numbersOfNamesakes } from '../shared/namesakes';

const FRESH_MS = 300_000;

/** Registered here a moment ago: the server may not find them yet. */
function recentPatients(now = Date.now()): PatientRecord[] {
  return localCache
    .getCollection('patients')
    .filter(({ _isLocal, _syncedAt }) => _isLocal || (_syncedAt && now - Date.parse(_syncedAt) < FRESH_MS))
    .slice(-4)
    .reverse();
}

const personOf = (patient: PatientRecord) => ({
  id: idOf(patient),
  name: patientName(patient),
  // Without the server nobody has a number yet.
  number: patientNumber(patient) || patientAge(patient),
});

/** People who were just registered are most often those who are booked next. */
export function RecentPatients({ onChoose }: { onChoose: (patient: PatientRecord) => void }) {
  const patients = recentPatients();
  if (patients.length === 0) return null;
  const numberOf = numbersOfNamesakes(patients, personOf);
  return (
    <div className="bk-recent">
      <Text size="xs" c="dimmed">
        Just registered:
      </Text>
      {patients.map(patient => (
        <Button key={idOf(patient)} variant="default" size="compact-xs" onClick={() => onChoose(patient)}>
          {[patientName(patient), numberOf(patient)].filter(Boolean).join(' · ')}
        </Button>
      ))}
    </div>
  );
}
