/*
 * Lists, creates, changes and deletes a doctor's stored prescriptions through the API client.
 * Listing and creating name the current facility, while changing and deleting address one entry by
 * its id alone.
 */
import { apiClient } from '#core/http/apiClient';
import { expectList, type Fields, idOf } from '#core/kit/answers';
import { path, queryOf } from '#core/kit/paths';
import { getFacilityId } from '#core/session/facilityContext';
import { getCurrentUser } from '#core/session/sessionStore';

/** A prescription that a doctor writes again and again. */
export interface MedicationFavorite extends Fields {
  _id?: string;
  id?: string;
  /** What the doctor calls it. */
  name?: string;
  medicationName?: string;
  medicineId?: string;
  genericName?: string;
  dosage?: string;
  dosageUnit?: string;
  frequency?: string;
  route?: string;
  /** In days. */
  duration?: number;
  instructions?: string;
}

const ADDRESS = '/doctors/medication-favorites';
const collection = 'medication-favorites';

/**
 * Facility and doctor are asked for at each call and not kept here, so a later call goes by
 * whoever is signed in then.
 */
export const listMedicationFavorites = async (signal?: AbortSignal): Promise<MedicationFavorite[]> =>
  expectList<MedicationFavorite>(
    await apiClient.get(
      ADDRESS,
      { facilityId: getFacilityId(), doctorId: idOf(getCurrentUser()) },
      { _noMerge: true, signal },
    ),
    'favorites',
  );
export const createMedicationFavorite = (favorite: MedicationFavorite): Promise<unknown> =>
  apiClient.post(ADDRESS + queryOf({ facilityId: getFacilityId() }), favorite, { collection });
/**
 * The id is given twice: in the path for the server, and as itemId beside the collection for the
 * client.
 */
export const updateMedicationFavorite = (id: string, favorite: MedicationFavorite): Promise<unknown> =>
  apiClient.patch(path`/doctors/medication-favorites/${id}`, favorite, { collection, itemId: id });
export const deleteMedicationFavorite = (id: string): Promise<unknown> =>
  apiClient.delete(path`/doctors/medication-favorites/${id}`, { collection, itemId: id });
