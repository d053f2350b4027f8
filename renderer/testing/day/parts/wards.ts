/*
 * Prepares four wards with six beds and lets the front desk, the head nurse and the doctor admit,
 * move and discharge patients and have beds cleaned. The acts read their lists first and usually
 * pause before they press, so several people can go for the same patient or bed on outdated
 * knowledge. The promises then compare the stored encounters with beds, transfers and care
 * assignments, and with the lists that the services return to staff. They return one sentence per
 * breach and an empty list when all agrees.
 */
import { encountersService } from '#areas/frontdesk/services/encountersService';
import { bedManagementService } from '#areas/inpatient/services/bedManagementService';
import { inpatientAdmissionsService } from '#areas/inpatient/services/inpatientAdmissionsService';
import { patientService } from '#areas/patients/services/patientService';
import { idOf } from '#core/kit/answers';
import type { DayPart } from '../dayPart';

/**
 * The position matters: it yields the ward's id through `wardId` and decides which beds the ward
 * gets, so reordering the entries changes both.
 */
const WARDS = [
  ['Medical Ward', 'general'],
  ['Surgical Ward', 'general'],
  ['Intensive Care', 'icu'],
  ['Newborn Unit', 'nicu'],
] as const;
/**
 * The index becomes the last digit of the id, so this holds for at most ten wards.
 */
const wardId = (at: number) => `5b1f1a52-0000-4000-8000-00000000000${at}`;

/**
 * The fields of an encounter that the promises share. `bedId` is optional because a stay can exist
 * without a bed.
 */
interface Stay {
  _id: string;
  patientId: string;
  type: string;
  status: string;
  bedId?: string;
}

/**
 * The states in which a bed must belong to a present stay. In any other state, `available` and
 * `cleaning` included, no present stay may point to the bed.
 */
const HELD = ['occupied', 'pending_discharge'];
/**
 * Keeps the inpatient stays that are still running. Being generic, it preserves extra fields such
 * as `doctorId` that a caller has asked for.
 */
const present = <Each extends Stay>(stays: readonly Each[]) =>
  stays.filter(({ type, status }) => type === 'IPD' && status === 'active');

/** Each value that comes more than once. */
const repeated = (values: readonly (string | undefined)[]) => [
  ...new Set(values.filter((value, at) => value && values.indexOf(value) < at)),
];

export default {
  morning: ({ facilityId, people }) => ({
    staff: [
      {
        _id: 'doctor',
        userId: people.doctor!.user.id,
        name: 'Daniel Okuk',
        role: 'Doctor',
        facilityId,
        facilityIds: [facilityId],
      },
    ],
    wards: WARDS.map(([name, type], at) => {
      // The first two letters serve as the code and differ for the four names: Me, Su, In and Ne.
      // A further ward has to keep them distinct.
      const ward = { _id: wardId(at), id: wardId(at), name, code: name.slice(0, 2), type };
      return { ...ward, status: 'active', isActive: true, genderPolicy: 'mixed', facilityId };
    }),
    // Fewer than there are patients: people have to meet at the same bed.
    beds: Array.from({ length: 6 }, (_, at) => {
      const _id = `5b1f1a52-0000-4000-9000-00000000000${at}`;
      // Six beds are dealt out over four wards in turn: indexes 0 to 3 give each ward one, and 4
      // and 5 go to the first two wards again. Intensive Care and the Newborn Unit therefore have
      // a single bed each.
      const ward = { wardId: wardId(at % 4), wardName: WARDS[at % 4]![0], bedType: 'standard' };
      return { _id, id: _id, bedNumber: `B-${at}`, ...ward, status: 'available', facilityId };
    }),
  }),

  acts: {
    'admits somebody': {
      by: 'frontdesk',
      often: 4,
      async act({ pick, press, think, user, colleague }) {
        const [{ rows }, beds] = await Promise.all([
          patientService.getAll({ limit: 100 }),
          bedManagementService.getAvailable(),
        ]);
        // The patient is picked from the whole list, including people who may already have a stay,
        // and the bed was free only when the list was read. The first promise checks that neither
        // leads to a double admission.
        const [patient, bed] = [pick(rows), pick(beds)];
        if (!patient || !bed) return;
        await think();
        const admissionDate = new Date().toISOString();
        // `mark` is stored as the chief complaint, which links the stay to this press. Ward and
        // bed details are copied from the same `bed` object so that they fit together.
        await press(
          'admit',
          mark =>
            inpatientAdmissionsService.create({
              patientId: idOf(patient),
              admissionDate,
              admissionType: 'elective',
              condition: 'stable',
              department: '',
              ward: bed.wardName,
              wardId: bed.wardId,
              bedNumber: bed.bedNumber,
              bedId: idOf(bed),
              provisionalDiagnosis: 'Malaria',
              chiefComplaint: mark,
              admittingDoctorId: colleague('doctor').id,
              facilityId: user.facilityId,
            }),
          { patient: idOf(patient), bed: bed.bedNumber },
        );
      },
    },
    'moves somebody': {
      by: 'headnurse',
      often: 2,
      async act({ pick, press, think }) {
        const [stays, beds] = await Promise.all([
          inpatientAdmissionsService.getActive(),
          bedManagementService.getAvailable(),
        ]);
        const [stay, bed] = [pick(stays), pick(beds)];
        if (!stay || !bed) return;
        await think();
        // The new bed may be in the same ward or in another one. `isRequest: false` sends the
        // transfer as a move and not as a request for one.
        await press(
          'move',
          reason =>
            inpatientAdmissionsService.createTransfer({
              admissionId: idOf(stay),
              toWardId: bed.wardId,
              toBedId: idOf(bed),
              isRequest: false,
              reason,
            }),
          { stay: idOf(stay), bed: bed.bedNumber },
        );
      },
    },
    'discharges somebody': {
      by: 'doctor',
      // The stay is chosen before the pause, so a colleague may have moved the patient to another
      // bed by the time the discharge is sent.
      async act({ pick, press, think }) {
        const stay = pick(await inpatientAdmissionsService.getActive());
        if (!stay) return;
        await think();
        await press(
          'discharge',
          dischargeSummary =>
            inpatientAdmissionsService.discharge(idOf(stay), {
              dischargeSummary,
              dischargeOutcome: 'recovered',
            }),
          { stay: idOf(stay) },
        );
      },
    },
    'has a bed cleaned': {
      by: 'headnurse',
      often: 2,
      async act({ pick, press }) {
        // Only beds with the status `cleaning` qualify. With none waiting the turn ends without a
        // press.
        const bed = pick((await bedManagementService.getAll()).filter(({ status }) => status === 'cleaning'));
        if (bed) await press('clean', () => bedManagementService.completeCleaning(idOf(bed), true));
      },
    },
  },

  promises: {
    'one patient has one stay and one bed': {
      async broken({ records }) {
        const stays = present(await records<Stay>('encounters'));
        const beds = await records<{ _id: string; status: string; encounterId?: string }>('beds');
        // Maps each bed to the stay that claims it. If two stays name one bed, the later one wins
        // here, and `repeated` reports the double use below. Stays without a bed share the key
        // `undefined`, which matches no bed.
        const held = new Map(stays.map(stay => [stay.bedId, stay._id]));
        // Beds are checked in both directions: an occupied bed without a stay is reported, and so
        // is an available bed that a stay still names. `repeated` lists a value once however often
        // it recurs, and it skips missing beds, so several patients without one are no breach
        // here.
        return [
          ...repeated(stays.map(({ patientId }) => patientId)).map(id => `patient ${id} has several stays`),
          ...repeated(stays.map(({ bedId }) => bedId)).map(id => `several people have bed ${id}`),
          ...beds
            .filter(({ _id, status }) => HELD.includes(status) !== held.has(_id))
            .map(({ _id, status }) => `bed ${_id} is ${status}, stay ${held.get(_id)}`),
        ];
      },
    },
    'who is alive and was not discharged has a place, or somebody is asked for one': {
      async broken({ records }) {
        const stays = present(await records<Stay & { wardId?: string; doctorId?: string }>('encounters'));
        const asked = (await records<{ patientId: string; status: string }>('transfers'))
          .filter(({ status }) => ['pending', 'requested'].includes(status))
          .map(({ patientId }) => patientId);
        // One of three things is enough: a bed, a responsible doctor, or a transfer that is still
        // `pending` or `requested`. Only a patient with none of them is reported.
        return stays
          .filter(({ bedId, doctorId, patientId }) => !bedId && !doctorId && !asked.includes(patientId))
          .map(({ patientId }) => `${patientId} has no bed, and nobody looks for one`);
      },
    },
    'whoever is admitted is in the list of the responsible doctor': {
      on: 'doctor',
      async broken({ records }) {
        const stays = present(await records<Stay & { doctorId: string }>('encounters'));
        const team = await records<{ patientId: string; role: string; unassignedAt?: string }>(
          'care-assignments',
        );
        // The list is requested without naming a doctor, and the promise is set `on: 'doctor'`.
        // Every stay with a `doctorId` is expected in this one list, which fits because admissions
        // here always name the same colleague. A second admitting doctor would break that
        // assumption.
        const own = new Set((await inpatientAdmissionsService.getByDoctor()).map(({ _id }) => _id));
        return stays
          .filter(({ doctorId }) => doctorId)
          .flatMap(({ _id, patientId }) => {
            // Assignments that have ended do not count. Exactly one must remain, so a patient with
            // none and a patient with two are both reported.
            const primary = team.filter(
              each => each.patientId === patientId && each.role === 'primary' && !each.unassignedAt,
            );
            return [
              ...(own.has(_id) ? [] : [`${patientId} is missing among the doctor's patients`]),
              ...(primary.length === 1 ? [] : [`${patientId} has ${primary.length} responsible doctors`]),
            ];
          });
      },
    },
    'whoever is admitted is in the list of their ward and of the hospital': {
      on: 'headnurse',
      async broken({ records }) {
        const stays = present(await records<Stay>('encounters'));
        // Three views of the same patients: the bed tiles of each ward, the active admissions, and
        // the facility's patients.
        const [tiles, listed, { rows }] = await Promise.all([
          Promise.all(WARDS.map((_, at) => bedManagementService.getBedTiles(wardId(at)))),
          inpatientAdmissionsService.getActive(),
          encountersService.getFacilityPatients({ limit: 100 }),
        ]);
        const inBeds = new Set(tiles.flat().map(({ patientId }) => patientId));
        const admitted = new Set(listed.map(({ patientId }) => patientId));
        const here = new Set(rows.map(idOf));
        // The ward view is only expected to show patients who have a bed, while the other two must
        // show everyone with a present stay. One patient can thus cause up to three messages.
        return stays.flatMap(({ patientId, bedId }) => [
          ...(bedId && !inBeds.has(patientId) ? [`${patientId} is missing in their ward`] : []),
          ...(admitted.has(patientId) ? [] : [`${patientId} is missing among the admissions`]),
          ...(here.has(patientId) ? [] : [`${patientId} is missing among the patients of now`]),
        ]);
      },
    },
  },
} satisfies DayPart;
