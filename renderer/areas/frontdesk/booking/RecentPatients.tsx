import { Button, Text } from '@mantine/core';
import { type Patient, patientOf } from '#areas/patients/services/patient';
import { localCache } from '#core/cache/localCache';
import { patientAge, patientName, patientNumber } from '#ui/people/patientFacts';
import { numbersOfNamesakes } from '../shared/namesakes';

const FRESH_MS = 300_000;

/** Registered here a moment ago: the server may not find them yet. */
function recentPatients(now = Date.now()): Patient[] {
  return localCache
    .getCollection('patients')
    .filter(({ _isLocal, _syncedAt }) => _isLocal || (_syncedAt && now - Date.parse(_syncedAt) < FRESH_MS))
    .slice(-4)
    .reverse()
    .map(patientOf);
}

const personOf = (patient: Patient) => ({
  id: patient._id,
  name: patientName(patient),
  // Without the server nobody has a number yet.
  number: patientNumber(patient) || patientAge(patient),
});

/** People who were just registered are most often those who are booked next. */
export function RecentPatients({ onChoose }: { onChoose: (patient: Patient) => void }) {
  const patients = recentPatients();
  if (patients.length === 0) return null;
  const numberOf = numbersOfNamesakes(patients, personOf);
  return (
    <div className="bk-recent">
      <Text size="xs" c="dimmed">
        Just registered:
      </Text>
      {patients.map(patient => (
        <Button key={patient._id} variant="default" size="compact-xs" onClick={() => onChoose(patient)}>
          {[patientName(patient), numberOf(patient)].filter(Boolean).join(' · ')}
        </Button>
      ))}
    </div>
  );
}
