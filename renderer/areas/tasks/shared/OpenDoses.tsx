/*
 * Loads the medicine orders of one patient, sorts their doses by the rules of the medicine round
 * as of the server's clock, and names those still to give in an alert. It only informs: nothing
 * here records a dose or holds back a step.
 */
import { Alert } from '@mantine/core';
import { arrangeDoses } from '#areas/nursing/services/medicationAdministrationRules';
import {
  ADMINISTRATIONS,
  getNotedDoses,
  loadPatientMedicines,
} from '#areas/nursing/services/medicationAdministrations';
import { serverNow } from '#core/http/serverTime';
import { useLoaded } from '#ui/data/useLoaded';

/** The doses that nobody has recorded yet, before somebody says that the medicines were given. */
export function OpenDoses({ patientId }: { patientId: string }) {
  const open = useLoaded({
    choice: [patientId],
    changes: [ADMINISTRATIONS],
    load: async signal => {
      const { orders, sources } = await loadPatientMedicines(patientId, signal);
      const now = serverNow().getTime();
      return arrangeDoses(orders, { ...sources, noted: getNotedDoses() }, patientId, now).toGive;
    },
  });
  const doses = open.data ?? [];
  // While the first load runs there is neither data nor an error, so nothing shows. A failed load
  // passes this line on purpose: staying silent would look as if no dose were open.
  if (!open.error && doses.length === 0) return null;
  return (
    <Alert color="warning" role="status" mb="sm" p="xs">
      {open.data
        ? `Not recorded yet: ${doses.map(({ row }) => row.facts.name).join(', ')}. Record them in the medicine round first.`
        : 'Whether doses are still open could not be looked up.'}
    </Alert>
  );
}
