/*
 * Finds what a person who has died still occupies and closes it. `stillHeld` looks up each kind of
 * holding by patient, `endHeld` closes what was found, and `completeDeceasedCleanup` runs these
 * pairs one after another and then announces the change once. The steps share no state beyond the
 * patient's identifier, so each can also be called by itself.
 */
import { emergencyService } from '#areas/emergency/services/emergencyService';
import type { EmergencyVisit } from '#areas/emergency/services/emergencyVisit';
import { bedManagementService } from '#areas/inpatient/services/bedManagementService';
import type { BedAllocation } from '#areas/inpatient/services/bedRecords';
import { inpatientAdmissionsService, type Stay } from '#areas/inpatient/services/inpatientAdmissionsService';
import type { NicuAdmission } from '#areas/inpatient/services/nicuAdmission';
import { emitDataChanged } from '#core/events/dataChanged';
import { asText } from '#core/kit/answers';
import type { DeceasedListRow } from './death';
import { deathCalls } from './deathCalls';
import { SHOW_WHO_IS_HERE } from './deathCleanup';
import { nicuCalls } from './nicuCalls';

export interface DeathDetails {
  causeOfDeath: string;
  dateOfDeath: string;
  placeOfDeath: string;
  certifiedBy: string;
  notes?: string;
}

/**
 * An empty place becomes "Facility", so the field is never blank; `notes` is left unset.
 */
export const detailsOf = (death: DeceasedListRow): DeathDetails => ({
  causeOfDeath: death.causeText,
  dateOfDeath: death.diedAt,
  placeOfDeath: death.place || 'Facility',
  certifiedBy: asText(death.certifiedBy),
});

const MANY = 200;
const OVER = ['released', 'discharged', 'deceased'];

/** What a person who has died may still hold in the hospital. Each is asked for by itself: one may fail. */
export const stillHeld = {
  stay: (patientId: string, signal?: AbortSignal): Promise<Stay | undefined> =>
    inpatientAdmissionsService.getPresentStay(patientId, signal),
  beds: async (patientId: string, signal?: AbortSignal): Promise<BedAllocation[]> => {
    const query = { patientId, status: 'active', _noMerge: true };
    const found = await bedManagementService.getAllocations(query, signal);
    // Checked again here whatever the query asked for, since each allocation that passes is
    // released: one of another patient, or one already "Released" in any casing, must not get
    // through.
    return found.filter(
      each => each.patientId === patientId && !OVER.includes(asText(each.status).toLowerCase()),
    );
  },
  newbornUnit: async (patientId: string, signal?: AbortSignal): Promise<NicuAdmission | undefined> => {
    // The unit is asked for its active stays, up to `MANY` in one page, and the patient is picked
    // out here.
    const { rows } = await nicuCalls.listNicuAdmissions({ filter: 'active', limit: MANY }, signal);
    return rows.find(stay => stay.patientId === patientId && !OVER.includes(stay.status.toLowerCase()));
  },
  emergencyVisit: (patientId: string, signal?: AbortSignal): Promise<EmergencyVisit | undefined> =>
    emergencyService.getOpenVisit(patientId, signal),
};

/** Ends each of them, as the death that it is: whoever died has not gone home. */
export const endHeld = {
  stay: (patientId: string): Promise<unknown> =>
    inpatientAdmissionsService.dischargeByPatient(patientId, {
      dischargeSummary: 'Patient deceased.',
      dischargeOutcome: 'died',
    }),
  bed: (allocation: BedAllocation): Promise<unknown> => bedManagementService.releaseAllocation(allocation.id),
  newbornUnit: async (stay: NicuAdmission, patientId: string, details: DeathDetails): Promise<unknown> => {
    try {
      // `details` carries no patient, so the identifier goes along separately: the local beds are
      // freed by it.
      return await deathCalls.markNicuDeceased(stay._id, { ...details }, patientId);
    } catch {
      // Where the death cannot be marked, an ordinary discharge still ends the stay. If that fails
      // too, the caller gets the error.
      return nicuCalls.dischargeNicuAdmission(stay, { dischargeSummary: 'Neonate deceased.' });
    }
  },
  emergencyVisit: (visit: EmergencyVisit): Promise<unknown> =>
    emergencyService.discharge(visit._id, { outcome: 'Deceased' }),
};

/**
 * Ends all that somebody who has died still holds. What fails keeps nothing else back: the record of the death shows it,
 * and there it can be done.
 */
export async function completeDeceasedCleanup(patientId: string, details: DeathDetails): Promise<void> {
  if (!patientId) return;
  // `find` is already running when it comes in; awaiting it inside the `try` catches a failed
  // lookup as well as a failed ending. Nothing found means nothing to end.
  const attempt = async <Held>(find: Promise<Held>, end: (held: NonNullable<Held>) => Promise<unknown>) => {
    try {
      const held = await find;
      if (held) await end(held);
    } catch {
      // It stays open, and says so.
    }
  };
  // Each lookup starts only after the step before it has finished, so the beds, read last, reflect
  // whatever the earlier endings have changed.
  await attempt(stillHeld.newbornUnit(patientId), stay => endHeld.newbornUnit(stay, patientId, details));
  await attempt(stillHeld.stay(patientId), () => endHeld.stay(patientId));
  await attempt(stillHeld.emergencyVisit(patientId), endHeld.emergencyVisit);
  await attempt(stillHeld.beds(patientId), async beds => {
    // Caught per bed: if the first of two fails, the second is still released.
    for (const bed of beds) await endHeld.bed(bed).catch(() => {});
  });
  emitDataChanged(SHOW_WHO_IS_HERE);
}
