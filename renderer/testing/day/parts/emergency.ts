/*
 * Moves patients between emergency, wards, intensive care and the newborn unit, and checks that
 * the units' lists agree with the stored encounters. Emergency visits and ward stays are both
 * encounters, told apart by their type. Acts choose patient, ward or bed from the services'
 * current answers and give up quietly when something is missing. Most of them wait before they
 * press, so a bed or stay may be taken or ended by then. The promises read the encounters directly
 * and hold them against what the services list.
 */
import { emergencyService } from '#areas/emergency/services/emergencyService';
import { bedManagementService } from '#areas/inpatient/services/bedManagementService';
import { icuAdmissionsService } from '#areas/inpatient/services/icuAdmissionsService';
import { inpatientAdmissionsService } from '#areas/inpatient/services/inpatientAdmissionsService';
import { hasBed } from '#areas/inpatient/services/stay';
import { findWhereabouts } from '#areas/inpatient/services/whereabouts';
import { dischargePatient } from '#areas/inpatient/shared/dischargePatient';
import { patientService } from '#areas/patients/services/patientService';
import { registryService } from '#areas/registries/services/registryService';
import { asText, idOf } from '#core/kit/answers';
import type { DayPart } from '../dayPart';

/**
 * Ward and bed are optional because a stay can exist before a bed is given.
 */
interface Visit {
  _id: string;
  patientId: string;
  type: string;
  status: string;
  wardId?: string;
  bedId?: string;
}

/**
 * Ended encounters drop out here, so the promises judge the present state and not the history of
 * the day.
 */
const open = (visits: readonly Visit[], type: string) =>
  visits.filter(visit => visit.type === type && visit.status === 'active');

/**
 * Shared by the acts and the promise about the board, so both mean the same by being on it: a
 * visit without an end.
 */
const boardOf = async () =>
  (await emergencyService.getAllV2({ limit: 100 })).filter(({ endedAt }) => !endedAt);

export default {
  acts: {
    'registers an emergency': {
      by: 'frontdesk',
      often: 2,
      // Whether the patient lies in a ward is checked before the wait, so they may be admitted
      // meanwhile. Nothing here checks for an open emergency visit; a second registration is
      // tried, and the promise about the board reports it if it leads to a second active visit.
      async act({ pick, press, think }) {
        const patient = pick((await patientService.getAll({ limit: 100 })).rows);
        // Who lies in a ward is registered only on purpose.
        if (!patient || (await findWhereabouts(idOf(patient))).stay) return;
        await think();
        await press(
          'emergency',
          chiefComplaint =>
            emergencyService.create({ patientId: idOf(patient), chiefComplaint, priority: 'level_2' }),
          { patient: idOf(patient) },
        );
      },
    },
    'sends somebody home from emergency': {
      by: 'doctor',
      async act({ pick, press, think }) {
        const visit = pick(await boardOf());
        if (!visit) return;
        await think();
        await press(
          'leave emergency',
          mark => emergencyService.discharge(visit._id, { outcome: `Discharged home: ${mark}` }),
          { visit: visit._id },
        );
      },
    },
    'asks for a bed': {
      by: 'doctor',
      // Does not wait between reading and asking, unlike the acts that move somebody at once.
      async act({ pick, press }) {
        const visit = pick(await boardOf());
        const ward = pick(await bedManagementService.getWards());
        if (!visit || !ward) return;
        const wish = { patientId: visit.patientId, toWardId: ward.id, requestMeta: {} };
        await press(
          'wish',
          reason => inpatientAdmissionsService.createAdmissionRequest({ ...wish, reason }),
          {
            patient: visit.patientId,
          },
        );
      },
    },
    'asks for another ward': {
      by: 'doctor',
      async act({ pick, press }) {
        const stay = pick(await inpatientAdmissionsService.getActive());
        const ward = pick(await bedManagementService.getWards());
        if (!stay || !ward) return;
        // With isRequest set to true and no bed named, this asks for a move. The act that gives a
        // bed calls the same method with false and a bed.
        const wish = { admissionId: stay._id, toWardId: ward.id, isRequest: true };
        await press('wish', reason => inpatientAdmissionsService.createTransfer({ ...wish, reason }), {
          stay: stay._id,
        });
      },
    },
    'grants a wish for a bed': {
      by: 'headnurse',
      often: 2,
      async act({ pick, press, think }) {
        const wish = pick(await bedManagementService.getPendingTransfers());
        // Picked from whatever is available, without comparing its ward with the one that was
        // wished for.
        const bed = pick(await bedManagementService.getAvailable());
        if (!wish || !bed) return;
        await think();
        await press('grant', () => bedManagementService.approveTransfer(wish, bed.id), {
          patient: wish.patientId,
          bed: bed.bedNumber,
        });
      },
    },
    'admits from emergency': {
      by: 'frontdesk',
      async act({ pick, press, think }) {
        const visit = pick(await boardOf());
        const bed = pick(await bedManagementService.getAvailable());
        if (!visit || !bed) return;
        await think();
        // The ward is taken from the bed, so the two cannot contradict each other in the request.
        const into = { emergencyVisitId: visit._id, toWardId: bed.wardId, toBedId: bed.id };
        await press('admit from emergency', notes =>
          inpatientAdmissionsService.admitFromEmergency({ ...into, notes }),
        );
      },
    },
    'gives a bed to somebody without': {
      by: 'headnurse',
      often: 2,
      async act({ pick, press, think }) {
        // A stay without a bed is active all the same. Another person can give it one during the
        // wait, so the move may reach a stay that is already placed.
        const stay = pick((await inpatientAdmissionsService.getActive()).filter(each => !hasBed(each)));
        const bed = pick(await bedManagementService.getAvailable());
        if (!stay || !bed) return;
        await think();
        const move = { admissionId: stay._id, toWardId: bed.wardId, toBedId: bed.id, isRequest: false };
        await press('place', reason =>
          inpatientAdmissionsService.createTransfer({ ...move, reason }, undefined, ''),
        );
      },
    },
    'lets somebody leave intensive care': {
      by: 'doctor',
      async act({ dice, pick, press, think }) {
        const stay = pick(await icuAdmissionsService.getActiveAdmissions());
        if (!stay) return;
        await think();
        // Drawn once before the press, so the request and the recorded facts name the same
        // destination.
        const dischargeDisposition = dice.pick(['ward_transfer', 'home']);
        await press(
          'leave intensive care',
          dischargeSummary =>
            icuAdmissionsService.dischargePatient(stay, { dischargeDisposition, dischargeSummary }),
          { stay: idOf(stay), dischargeDisposition },
        );
      },
    },
    'lets a baby leave the newborn unit': {
      by: 'doctor',
      async act({ dice, pick, press, think }) {
        const baby = pick((await registryService.listNicuAdmissions({ filter: 'active' })).rows);
        // Only general wards are offered. Without one the act is dropped, even though half of the
        // runs would name no ward.
        const ward = pick((await bedManagementService.getWards()).filter(({ type }) => type === 'general'));
        if (!baby || !ward) return;
        await think();
        // Spread into both the request and the facts. The empty object leaves wardId out entirely
        // instead of sending it as undefined.
        const to = dice.chance(0.5) ? { wardId: ward.id } : {};
        await press(
          'leave newborn unit',
          dischargeSummary => registryService.dischargeNicuAdmission(baby, { dischargeSummary, ...to }),
          { patient: asText(baby.patientId), ...to },
        );
      },
    },
    'releases a bed with its patient': {
      by: 'headnurse',
      async act({ pick, press, think }) {
        const hold = pick(await bedManagementService.getAllocations());
        if (!hold) return;
        await think();
        // Starts from the allocation and not from the stay, so its own id becomes the allocationId
        // and the stay is built from its fields. The patient is given twice, as an object and as
        // an id.
        const { patientId, bedId, id: allocationId } = hold;
        const stay = { patient: { _id: patientId }, patientId, bedId, allocationId };
        const admission = { admissionId: asText(hold.admissionId), bedNumber: asText(hold.bedNumber) };
        await press(
          'release',
          dischargeSummary =>
            dischargePatient(
              { ...stay, ...admission },
              { dischargeSummary, dischargeOutcome: 'recovered', followUpInstructions: '' },
            ),
          { bed: admission.bedNumber, patient: patientId },
        );
      },
    },
    'sees somebody leave a bed': {
      by: 'headnurse',
      async act({ pick, press, think }) {
        const beds = await bedManagementService.getAll();
        // A bed is emptied in two steps, and each run of the act takes one. An occupied bed is
        // first marked as pending discharge; a later pick of it in that status marks the patient
        // as departed. The status read before the wait decides which step is taken.
        const bed = pick(beds.filter(({ status }) => ['occupied', 'pending_discharge'].includes(status)));
        if (!bed) return;
        await think();
        await press(
          'leave bed',
          () =>
            bed.status === 'occupied'
              ? bedManagementService.markPendingDischarge(bed.id)
              : bedManagementService.markPatientDeparted(bed.id),
          { bed: bed.bedNumber, patient: bed.patientId },
        );
      },
    },
  },

  promises: {
    'whoever lies in a unit is on its list, and nobody else': {
      on: 'headnurse',
      async broken({ records }) {
        const types = new Map((await records('wards')).map(({ _id, type }) => [_id, type]));
        const stays = open(await records<Visit>('encounters'), 'IPD');
        // Counts a stay for a unit only if it has a bed and its ward is of that type. A ward that
        // is not in the map has no type and matches neither unit.
        const inBedsOf = (type: string) =>
          stays.filter(({ bedId, wardId }) => bedId && types.get(wardId ?? '') === type);
        // Holds patients with a bed in any ward, not just in the newborn unit. A listed baby in a
        // general bed is therefore still reported, while one without a bed is passed over.
        const placed = new Set(stays.filter(({ bedId }) => bedId).map(({ patientId }) => patientId));
        const babies = (await registryService.listNicuAdmissions({ filter: 'active' })).rows;
        // The keys double as ward types in the comparison below, so they must be spelled as in the
        // wards. The list for intensive care is not narrowed to patients with a bed, so somebody
        // listed there without one is reported.
        const lists = {
          icu: (await icuAdmissionsService.getActiveAdmissions()).map(each => asText(each.patientId)),
          // A baby may belong to the unit before there is a cot.
          nicu: babies.filter(each => placed.has(asText(each.patientId))).map(each => asText(each.patientId)),
        };
        // Compares in both directions. If a and b are listed in icu while b and c lie there, c is
        // reported as not listed and a as listed alone.
        return Object.entries(lists).flatMap(([type, listed]) => {
          const there = inBedsOf(type).map(({ patientId }) => patientId);
          return [
            ...there.filter(id => !listed.includes(id)).map(id => `${id} lies in ${type} and is not listed`),
            ...listed.filter(id => !there.includes(id)).map(id => `${id} is listed in ${type} alone`),
          ];
        });
      },
    },
    'whoever is in emergency is on its board, and once': {
      on: 'doctor',
      async broken({ records }) {
        const visits = open(await records<Visit>('encounters'), 'ED').map(({ patientId }) => patientId);
        const board = (await boardOf()).map(({ patientId }) => patientId);
        // With active visits of p, p and q and a board showing p alone, p has several visits and q
        // is on no board. An entry on the board without an active visit is not reported.
        return [
          ...visits.filter((id, at) => visits.indexOf(id) < at).map(id => `${id} has several visits`),
          ...visits.filter(id => !board.includes(id)).map(id => `${id} is on no board`),
        ];
      },
    },
  },
} satisfies DayPart;
