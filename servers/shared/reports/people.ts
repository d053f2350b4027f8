/*
 * Draws four figures from rosters, present stays, beds and care assignments: how far the rosters
 * are filled, how many patients a nurse has, how many a doctor has, and who can go home. Each
 * function reads its rows anew from the call and changes none of them, so they can run in any
 * order. Only the roster coverage looks at the chosen days; the others tell how things stand now,
 * and the staffing load takes nothing from the days but today, to find who is on leave.
 */
import type { Call } from '../../kit/routes';
import type { Row } from '../../kit/table';
import type { Patient } from '../../sample/patients';
import { isDoctor } from '../../sample/staff';
import { stateOf } from '../beds';
import type { CareAssignment } from '../careTeam';
import { presentStays } from '../census';
import { flagsOf } from '../dischargeReady';
import { livePlaces } from '../roster/book';
import { leaveOn, staffHere, staffNamed } from '../staffPerson';
import { bedsHere } from './beds';
import { eachDay, groupsOf, type ReportDays, share } from './days';

/** How many places of the published rosters somebody is on. */
export function rosterCoverage(call: Call, days: ReportDays) {
  // Both ends belong to the range, so a report of a single day still finds the places of that day.
  const places = livePlaces(call, day => day >= days.from && day <= days.to);
  const byDay = groupsOf(places, ({ shiftDate }) => shiftDate);
  const filled = (of: typeof places) => of.filter(each => each.assignedNurseId).length;
  return {
    shifts: places.length,
    filled: filled(places),
    open: places.length - filled(places),
    coveragePercent: share(filled(places), places.length),
    trend: eachDay(days).flatMap(date => {
      // A day without a single place is left out of the trend, while a day whose places are all
      // open still gets its entry. A gap thus means that there was no roster.
      const own = byDay.get(date);
      return own ? [{ date, percent: share(filled(own), own.length) }] : [];
    }),
  };
}

/** Patients with nobody rostered to them who came go before any others; without a roster nobody knows. */
const loadOf = (ward: { patients: number; isRostered: boolean; patientsPerNurse: number | null }) =>
  ward.patientsPerNurse ?? (ward.isRostered && ward.patients > 0 ? Number.POSITIVE_INFINITY : -1);

/** For how many patients those are there whom the rosters have now. */
export function staffingLoad(call: Call, { today }: ReportDays) {
  const now = new Date().toISOString();
  const people = staffHere(call);
  // No day is ruled out, so a night shift that began yesterday is found by its times. The start
  // belongs to the shift and the end does not: at the minute of handover only the later shift
  // counts. Times are compared as text, so they must be written in the same form as now.
  const present = livePlaces(call, () => true).filter(each => each.shiftStart <= now && each.shiftEnd > now);
  const onShift = present.filter(each => each.assignedNurseId);
  // Open places count here too, so a ward whose shift nobody has taken is rostered with 0 nurses
  // and differs from a ward without a roster.
  const rostered = new Set(present.map(({ unitId }) => unitId));
  const patients = groupsOf(
    presentStays(call).filter(({ bedId }) => bedId),
    ({ wardId }) => wardId ?? '',
  );
  const wards = [...groupsOf(bedsHere(call), ({ wardId }) => wardId)].map(([wardId, [bed]]) => {
    const nurses = onShift.filter(({ unitId }) => unitId === wardId).length;
    const isRostered = rostered.has(wardId);
    const inBeds = patients.get(wardId)?.length ?? 0;
    return {
      wardId,
      name: bed!.wardName,
      patients: inBeds,
      nurses,
      isRostered,
      patientsPerNurse: nurses > 0 ? Math.round((10 * inBeds) / nurses) / 10 : null,
    };
  });
  // Only wards with a roster tell how many patients one nurse has.
  const staffed = wards.filter(({ isRostered }) => isRostered);
  // The ratio divides the sums and does not average the wards: 12 patients with 2 nurses and 3
  // patients with 1 nurse give 15 / 3 = 5, where the mean of 6 and 3 would be 4.5.
  const sum = (name: 'patients' | 'nurses') => staffed.reduce((all, ward) => all + ward[name], 0);
  return {
    totalStaff: people.length,
    onLeave: people.filter(person => leaveOn(call, person, today)).length,
    patientNurseRatio: sum('nurses') > 0 ? Math.round((10 * sum('patients')) / sum('nurses')) / 10 : null,
    wards: wards.sort((a, b) => loadOf(b) - loadOf(a)),
  };
}

/** The patients of now by the doctor who is responsible, and by those who help. */
export function doctorCaseload(call: Call) {
  const stays = presentStays(call);
  // Assignments can outlast a stay, so helpers count only for patients who are here now.
  const present = new Set(stays.map(({ patientId }) => patientId));
  const primary = groupsOf(stays, ({ doctorId }) => doctorId);
  const helping = groupsOf(
    call
      .table<CareAssignment>('ehr:care-assignments')
      .by('facilityId', call.facilityId)
      .filter(
        ({ role, unassignedAt, patientId }) =>
          role !== 'primary' && role !== 'nurse' && !unassignedAt && present.has(patientId),
      ),
    ({ doctorId }) => doctorId,
  );
  // The keys of both groups are joined, so a doctor who only helps gets a row as well.
  return [...new Set([...primary.keys(), ...helping.keys()])]
    .flatMap(id => {
      const person = staffNamed(call, id);
      if (!person || !isDoctor(person)) return [];
      // Sets count each patient once. Responsible for A and B and helping with B and C makes 2
      // primary, 2 consulting, but 3 active patients.
      const own = new Set(primary.get(id)?.map(({ patientId }) => patientId));
      const others = new Set(helping.get(id)?.map(({ patientId }) => patientId));
      return {
        doctorId: id,
        name: person.name,
        specialization: person.department,
        activePatients: new Set([...own, ...others]).size,
        primaryCount: own.size,
        consultingCount: others.size,
      };
    })
    .sort((a, b) => b.activePatients - a.activePatients || a.name.localeCompare(b.name));
}

/** Who can go home, and whom only papers keep. */
export function dischargeQueue(call: Call) {
  const patients = call.table<Patient>('ehr:patients');
  const leaving = new Set(
    bedsHere(call).flatMap(bed =>
      stateOf(call, bed) === 'pending_discharge' && bed.patientId ? [bed.patientId] : [],
    ),
  );
  return presentStays(call)
    .filter(({ type }) => type === 'IPD')
    .flatMap(stay => {
      const patient = patients.get(stay.patientId) as (Patient & Row) | undefined;
      if (!patient) return [];
      const isLeaving = leaving.has(patient._id);
      // The state of the bed goes first: somebody already leaving stays in the list whatever the
      // flags say, and the flags are worked out only for the others.
      if (!isLeaving && !flagsOf(call, stay, patient).dischargeReady) return [];
      return {
        patientId: patient._id,
        name: patient.fullName,
        mrn: patient.mrn,
        admissionId: stay._id,
        ward: stay.ward,
        bed: stay.bedNumber,
        doctorName: stay.doctorName,
        admittedAt: stay.startedAt,
        state: isLeaving ? 'leaving' : 'ready',
      };
    })
    .sort((a, b) => a.admittedAt.localeCompare(b.admittedAt));
}
