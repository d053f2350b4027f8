import { PHARMACY_ROUTES as at } from '#areas/pharmacy/services/pharmacyRoutes';
import { type Call, checkRequired, routes } from '#servers/kit/routes';
import type { Patient } from '#servers/sample/patients';
import { PHARMACY_STAFF, tellDoctors } from '#servers/shared/pharmacyShelves';

interface Recall {
  drugCode: string;
  medicineName: string;
  batchNumbers: string[];
  reason: string;
  status: string;
}

const recallsOf = (call: Call) => call.table<Recall>('stock-recalls');
const plain = (value: unknown) => String(value).trim().toLowerCase();

/** It holds in every pharmacy from now on. */
function raise(call: Call) {
  checkRequired(call.body, ['drugCode', 'batchNumbers', 'reason']);
  const { drugCode, medicineName, batchNumbers, reason } = call.body;
  const recall = recallsOf(call).add({
    ...{ drugCode, medicineName, batchNumbers, reason, status: 'open', raisedAt: new Date().toISOString() },
    raisedByName: `${call.user.firstName} ${call.user.lastName}`,
  });
  tellDoctors(call, recall.drugCode);
  return recall;
}

/** Everybody who got something of it, with the batch that they got. */
function exposure(call: Call<'id'>) {
  const recall = recallsOf(call).need(call.params.id);
  const batches = recall.batchNumbers.map(plain);
  const isAffected = (batch: unknown) => batches.length === 0 || batches.includes(plain(batch));
  const exposedPatients = call
    .table('dispensings')
    .by('drugCode', recall.drugCode)
    .flatMap(row =>
      ((row.batchAllocations ?? []) as { batchNumber: string; quantity: number }[])
        .filter(({ batchNumber }) => isAffected(batchNumber))
        .map(({ batchNumber, quantity }) => ({
          patientName: row.patientName,
          patientId: call.table<Patient>('patients').get(row.patientId)?.mrn ?? row.patientId,
          batchNumber,
          quantityDispensed: quantity,
          dispensedAt: row.dispensedAt,
          orderId: row.orderNumber ?? row.orderId,
        })),
    )
    .sort((a, b) => String(b.dispensedAt).localeCompare(String(a.dispensedAt)));
  return { exposedPatients };
}

export default routes(ehr => {
  ehr.post(at.recalls, raise, PHARMACY_STAFF);
  ehr.get(at.recallExposure, exposure);
});
