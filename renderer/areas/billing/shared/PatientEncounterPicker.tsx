/*
 * Finds a patient for billing, with or without a current encounter. `findPatients` asks for those
 * who are present first and fills up from the general patient search only when that list is short,
 * turning both into the same record type. `PatientOption` then shows which of them has no active
 * encounter.
 */
import { Text } from '@mantine/core';
import { asText } from '#core/kit/answers';
import { searchPatients } from '#ui/inputs/PatientSearch';
import { RecordSearch, type RecordSearchProps } from '#ui/inputs/RecordSearch';
import { PatientCell } from '#ui/people/PatientCell';
import { patientNumber } from '#ui/people/patientFacts';
import { type BillingPatient, billingPatientOf, findBillingPatients } from '../services/facilityPatients';
import './billing-options.css';

type Props = Partial<Omit<RecordSearchProps<BillingPatient>, 'value' | 'onChange'>> &
  Pick<RecordSearchProps<BillingPatient>, 'value' | 'onChange'>;

/**
 * Serves both as the limit of the first search and as the mark at which the second is skipped.
 */
const MOST = 15;

/** Who is here comes first; after them everybody else who is registered, for deposits and quotes before a visit. */
async function findPatients(text: string, signal: AbortSignal): Promise<BillingPatient[]> {
  const present = await findBillingPatients(text, signal, MOST);
  if (present.length >= MOST) return present;
  // The blanks come after the spread, so they replace the record's own ids: its id travels in
  // `patientId` alone, and no encounter is claimed.
  const others = (await searchPatients(text, signal)).map(patient =>
    billingPatientOf({ ...patient, patientId: patient._id ?? patient.id, encounterId: '', id: '', _id: '' }),
  );
  // Somebody present is usually registered too. With 3 present and 10 found, 2 of them the same,
  // the list has 11 entries, and the ones with an encounter are kept.
  const known = new Set(present.map(patient => patient._id));
  return [...present, ...others.filter(patient => !known.has(patient._id))];
}

function PatientOption({ patient }: { patient: BillingPatient }) {
  const { encounterId, encounterType } = patient;
  return (
    <div className="bl-option">
      <PatientCell patient={patient} />
      <Text size="xs" c={encounterId ? 'dimmed' : 'yellow.8'}>
        {encounterId ? `Active ${encounterType || 'encounter'}` : 'No active encounter'}
      </Text>
    </div>
  );
}

/** Chooses a patient together with the visit or stay of now; what it means when there is none, the form decides. */
export function PatientEncounterPicker(props: Props) {
  return (
    <RecordSearch
      what="patients"
      placeholder="Search patient by name or ID…"
      search={findPatients}
      itemKey={patient => patient._id}
      itemName={patient =>
        [patient.patientName, patientNumber(patient)].map(asText).filter(Boolean).join(' · ')
      }
      drawItem={patient => <PatientOption patient={patient} />}
      {...props}
    />
  );
}
