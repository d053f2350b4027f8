import type { PrescribingWarning } from '#areas/pharmacy/services/medicationOrdersService';
import { askServer } from '#areas/pharmacy/services/medicineChecks';
import { isCytotoxic } from '#core/clinical/resultDangers';
import { useLoaded } from '#ui/data/useLoaded';
import type { MarDoseRow } from '../services/medicationAdministrationRules';

/** What critical results say of it stands beside the dose already. */
const isNews = ({ kind, severity }: PrescribingWarning) =>
  kind === 'pregnancy' || (kind === 'result' && severity !== 'critical');

/**
 * What speaks against chemotherapy before it is hung: blood counts that are only low make a cycle wait, and may have come
 * since it was ordered. Empty for any other medicine.
 */
export function useBeforeChemotherapy({ patientId, medicationName, facts }: MarDoseRow) {
  const drug = facts.name || medicationName;
  const asked = useLoaded({
    choice: [patientId, drug],
    when: isCytotoxic(drug),
    load: signal => askServer(patientId, { drug }, [], signal),
  });
  const found = (asked.data ?? []).filter(isNews).map(({ message, advice }) => `${message} ${advice}`);
  return {
    isAsking: asked.loading && !asked.data,
    text: asked.error && !asked.data ? 'The blood counts could not be looked up.' : found.join(' '),
  };
}
