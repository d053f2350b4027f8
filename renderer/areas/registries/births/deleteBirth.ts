import type { NicuAdmission } from '#areas/inpatient/services/nicuAdmission';
import { patientService } from '#areas/patients/services/patientService';
import { localCache } from '#core/cache/localCache';
import { nameWithMark } from '#core/display/babies';
import { emitDataChanged } from '#core/events/dataChanged';
import { inOtherWords, statusOf } from '#core/http/ApiError';
import { apiErrorMessage } from '#core/kit/errors';
import type { Birth } from '../services/birth';
import { registryService } from '../services/registryService';
import type { BirthDesk } from './birthDesks';
import { withDeniedRight } from './deniedRight';

/** What goes along with a registration that the front desk deletes; at a doctor's desk only the entry goes. */
const takesChildAlong = (desk: BirthDesk, birth: Birth) =>
  desk === 'frontdesk' && !birth.isStillbirth && birth.childPatientId !== '';

/** What somebody has to know before they delete a registration. */
export function deletionText(desk: BirthDesk, birth: Birth): string {
  // Of twins without names only place and minute tell which one it is.
  const about = [nameWithMark(birth.name, birth.raw), birth.childNumber, birth.registrationNumber]
    .filter(Boolean)
    .join(', ');
  return takesChildAlong(desk, birth)
    ? `Are you sure you want to delete the birth record for ${about}? The child's own patient record goes with it, and everything that was recorded since: vaccines, growth, vital signs. A stay in the newborn unit ends. This action cannot be undone.`
    : `Are you sure you want to delete the birth record for ${about}?${birth.childPatientId && ' The child’s own patient record stays: if there is no such child, the front desk has to remove it.'} This action cannot be undone.`;
}

const REASON = 'Birth record deleted';

/** Deletes a registration; what belongs to it follows only once the server has done that. */
export async function deleteRegistration(
  desk: BirthDesk,
  birth: Birth,
  stays: readonly NicuAdmission[],
): Promise<void> {
  const remove = birth.isStillbirth ? registryService.deleteStillbirth : registryService.deleteBirth;
  await remove(birth._id).catch(error => {
    // Somebody was faster, or an earlier try was: the rest is still to be done.
    if (statusOf(error) !== 404) throw withDeniedRight(error, desk, 'delete');
    const register = birth.isStillbirth ? 'stillbirths' : 'births';
    localCache.deleteItem(register, birth._id);
    emitDataChanged(register);
  });
  if (!takesChildAlong(desk, birth)) return;
  const stay = stays.find(
    each =>
      each.patientId === birth.childPatientId ||
      (each.birthRegistryId !== '' && each.birthRegistryId === birth._id),
  );
  if (stay)
    await registryService.dischargeNicuAdmission(stay, { dischargeSummary: `${REASON}.` }).catch(error => {
      // Without its record nobody could free the cot any more.
      const why = apiErrorMessage(error, 'unknown error');
      throw inOtherWords(
        error,
        `The registration is deleted, but the baby still lies in the newborn unit, so its own record is still there: ${why}`,
      );
    });
  await patientService.delete(birth.childPatientId, REASON).catch(error => {
    const why = apiErrorMessage(error, 'unknown error');
    throw inOtherWords(
      error,
      `The registration is deleted, but the child's own record is still there: ${why}`,
    );
  });
}
