import { medicineFactsOf } from '#core/clinical/medicineFacts';
import { MedicineLine } from '#ui/clinical/MedicineLine';
import { PageCard } from '#ui/page/PageCard';

const orders = [
  {
    medicationName: 'Paracetamol (500 mg)',
    brandName: 'Panadol',
    form: 'tablet',
    dosage: '1',
    dosageUnit: 'g',
    route: 'oral',
    frequency: 'every_6_hours',
    duration: 5,
  },
  {
    medicationName: 'Amiodarone',
    strength: '200mg',
    form: 'tablet',
    dosage: '200',
    dosageUnit: 'mg',
    route: 'oral',
    frequency: 'three_times_daily',
    duration: 7,
    instructions: 'with food',
  },
  { medicationName: 'Ceftriaxone', strength: '1 g', form: 'powder for injection', route: 'IV' },
];

/** From an order by `medicineFactsOf`, or from facts of one's own. */
export function Medicines() {
  return (
    <PageCard title="Prescription">
      {orders.map(order => (
        <p key={order.medicationName}>
          <MedicineLine of={medicineFactsOf(order)} />
        </p>
      ))}
      <p>
        <MedicineLine inline of={medicineFactsOf(orders[0]!)} />
      </p>
      <p>
        <MedicineLine inline quiet of={medicineFactsOf(orders[1]!)} />
      </p>
    </PageCard>
  );
}
