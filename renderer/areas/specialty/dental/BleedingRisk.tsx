/*
 * Warns before an extraction when the patient's medicines include a blood thinner or their
 * warnings point to a clotting disorder. The two sources load independently, and either one is
 * enough for the alert.
 */
import { Alert } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { usePatientRecord } from '#areas/patients/services/usePatientRecord';
import { medicationOrdersService } from '#areas/pharmacy/services/medicationOrdersService';
import { LoadFailed } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { clottingIn, thinnersIn } from './bleedingRules';

/** Above a plan with an extraction: whoever draws a tooth seldom has the medicines before them. */
export function BleedingRisk({ patientId }: { patientId: string }) {
  const medicines = useLoaded({
    choice: [patientId],
    load: signal => medicationOrdersService.getByPatient(patientId, undefined, signal),
    changes: ['medications'],
  });
  const patient = usePatientRecord(patientId);
  // Until the medicines arrive the list is empty, so the absence of an alert doesn't yet mean that
  // no thinner is taken.
  const taken = thinnersIn(medicines.data ?? []);
  const found = clottingIn(patient.data?.warnings);
  // The failure notice shows only while there are no medicines at all; after a failed reload, the
  // earlier ones still feed the alert.
  return (
    <>
      {medicines.error && !medicines.data && (
        <LoadFailed
          error={medicines.error}
          what="Whether they take a blood thinner could not be loaded."
          onRetry={() => void medicines.reload()}
          busy={medicines.loading}
        />
      )}
      {taken.length + found.length > 0 && (
        <Alert role="alert" color="red" icon={<IconAlertTriangle size={18} />} m="md">
          {found.length > 0 && (
            <div>
              <b>{found.join(', ')}</b>: may not stop bleeding. Draw no tooth before it is treated.
            </div>
          )}
          {taken.length > 0 &&
            `Takes ${taken.join(', ')}: bleeds longer. Ask whoever prescribes it before a tooth is drawn.`}
        </Alert>
      )}
    </>
  );
}
