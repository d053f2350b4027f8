import { PHARMACY_ROUTES as at } from '#areas/pharmacy/services/pharmacyRoutes';
import { refuse } from '#servers/kit/answers';
import { paged } from '#servers/kit/query';
import { type Call, checkRequired, routes } from '#servers/kit/routes';
import { pharmacyOf, stockOfPharmacy, usableQuantity } from '#servers/shared/pharmacyShelves';
import { takeWitness, verifyWitness } from '#servers/shared/witness';

/**
 * An entry of the register, witnessed. What is dispensed to a patient leaves the shelf with its dispensing, once:
 * the entry names the order, and the dispensing looks for it.
 */
function enter(call: Call) {
  const { witnessToken, ...body } = call.body;
  checkRequired(body, ['medicineId', 'quantityDispensed']);
  const product = stockOfPharmacy(call).first('medicineId', body.medicineId);
  if (!product?.isControlledDrug) refuse(422, 'This medicine is not a controlled drug');
  const witness = takeWitness(call);
  const quantity = Number(body.quantityDispensed);
  return call.table('controlled-logs').add({
    movementType: 'supply',
    ...body,
    quantityDispensed: quantity,
    runningBalance: usableQuantity(call, product.drugCode) - quantity,
    witnessId: witness._id,
    witnessName: `${witness.firstName} ${witness.lastName}`,
    witnessedAt: new Date().toISOString(),
    witnessVerified: true,
    enteredById: call.user._id,
    facilityId: pharmacyOf(call),
  });
}

export default routes(ehr => {
  ehr.post(at.witness, verifyWitness);
  ehr.post(at.controlledLogs, enter);
  ehr.get(at.controlledLogs, call => {
    const rows = call.table('controlled-logs').by('facilityId', pharmacyOf(call));
    return paged(rows.reverse(), call.query, { limit: 25 });
  });
});
