/*
 * Lists the medicines ordered for a patient on a timeline and tells those still taken at the death
 * from those stopped earlier. The orders and the patient record are loaded separately; the record
 * gives the time of death, and each order's stop is compared with it for both the tag and the line
 * of times.
 */
import { usePatientRecord } from '#areas/patients/services/usePatientRecord';
import { medicineState } from '#areas/pharmacy/services/currentMedicines';
import type { MedicationOrder } from '#areas/pharmacy/services/medicationOrder';
import { medicationOrdersService } from '#areas/pharmacy/services/medicationOrdersService';
import { medicineFactsOf } from '#core/clinical/medicineFacts';
import { asText } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { inWords } from '#core/kit/words';
import { StateTag } from '#ui/badges/StateTag';
import { MedicineLine } from '#ui/clinical/MedicineLine';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { Timeline } from '#ui/page/Timeline';
import { diedText } from '../../services/deathRules';

/** What only ended with the death was taken until then. */
const endedWithDeath = ({ stoppedAt }: MedicationOrder, diedAt: string) =>
  stoppedAt !== '' && diedAt !== '' && Date.parse(stoppedAt) >= Date.parse(diedAt);

/**
 * The death is checked first, since such an order is stopped by now and would otherwise show its
 * own status. Died at 10:00, stopped at 10:00 or 10:05: 'Current at the death'; stopped at 09:59:
 * the order's status. With either time empty or unreadable the comparison fails, and the order's
 * state decides.
 */
function stateOf(order: MedicationOrder, diedAt: string): string {
  if (endedWithDeath(order, diedAt)) return 'Current at the death';
  return medicineState(order) === 'current' ? 'Active' : inWords(order.status);
}

/** The hour of a death may be unknown, and then that of its stop is, too. */
const stopText = (order: MedicationOrder, diedAt: string) =>
  endedWithDeath(order, diedAt)
    ? `stopped ${diedText(order.stoppedAt)}, at the death`
    : `stopped ${formatDateTime(order.stoppedAt, 'short')}`;

/**
 * An order that was never stopped has an empty stoppedAt; the filter drops it, and only the time
 * of ordering is shown.
 */
const timesOf = (order: MedicationOrder, diedAt: string) =>
  [
    `Ordered ${formatDateTime(order.prescribedAt, 'short', 'at an unknown time')}`,
    order.stoppedAt && stopText(order, diedAt),
  ]
    .filter(Boolean)
    .join(' · ');

/** What the person was given before they died, the latest first. */
export function MedicationHistory({ patientId }: { patientId: string }) {
  const orders = useLoaded({
    choice: [patientId],
    when: patientId !== '',
    load: signal => medicationOrdersService.getByPatient(patientId, undefined, signal),
    changes: ['medications', 'orders', 'deaths'],
  });
  const { data: patient } = usePatientRecord(patientId);
  // Arrives apart from the orders, so a tag may change to 'Current at the death' once the patient
  // record is there.
  const diedAt = asText(patient?.deceasedDate);
  return (
    <PageCard title="Medicines" count={orders.data?.length}>
      <Loaded
        from={orders}
        failed="The medicines could not be loaded."
        empty="No medicines were ordered here."
        waiting="There is no patient record to look in."
      >
        {rows => (
          <Timeline
            first={6}
            events={rows.map(order => ({
              id: order._id,
              title: (
                <>
                  <MedicineLine of={medicineFactsOf(order)} /> <StateTag>{stateOf(order, diedAt)}</StateTag>
                </>
              ),
              detail: timesOf(order, diedAt),
            }))}
          />
        )}
      </Loaded>
    </PageCard>
  );
}
