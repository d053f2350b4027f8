/*
 * Shows whom to call about a patient and how to reach the patient, from the patient record, with
 * the next of kin in a card below. The record is loaded here, while the next-of-kin card is given
 * only the patient's id. Empty pieces are left out before joining, so a half-filled record still
 * reads properly.
 */
import { Loaded } from '#ui/data/Loaded';
import { FactList } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import type { Patient } from '../../services/patient';
import { usePatientRecord } from '../../services/usePatientRecord';
import { NextOfKinCard } from '../../shared/record/NextOfKinCard';

/**
 * A country code alone gives no phone: without a number the result is empty and the list shows a
 * dash.
 */
const phoneOf = ({ phoneCountryCode, phoneNumber }: Patient) =>
  phoneNumber && [phoneCountryCode, phoneNumber].filter(Boolean).join(' ');

/**
 * "Anna" and "sister" become "Anna (sister)"; a name alone stands without brackets. With neither,
 * the text is empty and the list says "None recorded".
 */
const emergencyContactOf = ({ emergencyContactName, emergencyContactRelationship }: Patient) =>
  [emergencyContactName, emergencyContactRelationship && `(${emergencyContactRelationship})`]
    .filter(Boolean)
    .join(' ');

/** Whom a ward calls when somebody gets worse, and how to reach a patient who has gone home. */
export function FamilyTab({ patientId }: { patientId: string }) {
  const record = usePatientRecord(patientId);
  return (
    <>
      <PageCard title="Contact">
        <Loaded from={record} failed="The patient's contact could not be loaded.">
          {patient => (
            <FactList
              facts={[
                ['Emergency contact', emergencyContactOf(patient) || 'None recorded'],
                ['Contact’s phone', patient.emergencyContactPhone || '—'],
                ['Patient’s phone', phoneOf(patient) || '—'],
                ['Other phone', patient.alternatePhone],
                ['Address', [patient.address, patient.village].filter(Boolean).join(', ')],
                ['Known of them', patient.isUnknownPatient && patient.unknownPatientNotes, true],
              ]}
            />
          )}
        </Loaded>
      </PageCard>
      <NextOfKinCard patientId={patientId} />
    </>
  );
}
