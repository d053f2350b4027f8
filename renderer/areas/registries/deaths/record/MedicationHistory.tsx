import { medicineState } from '#areas/pharmacy/services/currentMedicines';
import type { MedicationOrder } from '#areas/pharmacy/services/medicationOrder';
import { medicationOrdersService } from '#areas/pharmacy/services/medicationOrdersService';
import { medicineFactsOf } from '#core/clinical/medicineFacts';
import { inWords } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { MedicineLine } from '#ui/clinical/MedicineLine';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { Timeline } from '#ui/page/Timeline';

const stateOf = (order: MedicationOrder) =>
  medicineState(order) === 'current' ? 'Active' : inWords(order.status);

/** What the person was given before they died, the latest first. */
export function MedicationHistory({ patientId }: { patientId: string }) {
  const orders = useLoaded({
    choice: [patientId],
    when: patientId !== '',
    load: signal => medicationOrdersService.getByPatient(patientId, undefined, signal),
    changes: ['medications', 'orders'],
  });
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
                  <MedicineLine of={medicineFactsOf(order)} />{' '}
                  <Tag color={stateOf(order) === 'Active' ? 'good' : 'neutral'}>{stateOf(order)}</Tag>
                </>
              ),
              at: order.prescribedAt,
            }))}
          />
        )}
      </Loaded>
    </PageCard>
  );
}
