import { answer, refuse } from '#servers/kit/answers';
import { type Call, checkRequired, routes } from '#servers/kit/routes';
import { type Sample, sampleId } from '#servers/kit/sample';
import type { Bed } from '#servers/sample/beds';
import { harbour } from '#servers/sample/facilities';
import { wards } from '#servers/sample/places';

interface Assignment {
  nurseId: string;
  wardId: string;
  shiftDate: string;
  shiftType: string;
  bedIds: string[];
  isRostered?: boolean;
  createdAt: string;
  facilityId: string;
  [more: string]: unknown;
}
interface Nurse {
  _id: string;
  userId: string;
  role: string;
  firstName: string;
  lastName: string;
}

const SHIFTS = ['morning', 'afternoon', 'night'];
const BEDS_OF_ONE = 10;

/** Every bed is covered in each shift of yesterday, today and tomorrow. */
function assignments(sample: Sample): object[] {
  const nurses = sample.rows<Nurse>('ehr/staff').filter(each => each.role === 'Nurse');
  const beds = sample.rows<Bed>('ehr/beds');
  if (nurses.length === 0) return [];
  let next = 0;
  return [-1, 0, 1].flatMap(day =>
    SHIFTS.flatMap(shiftType =>
      wards.flatMap(ward => {
        const own = beds.filter(bed => bed.wardId === ward._id).map(bed => bed._id);
        return Array.from({ length: Math.ceil(own.length / BEDS_OF_ONE) }, (_, part) => ({
          _id: sampleId('ward assignment', `${day} ${shiftType} ${ward.code} ${part}`),
          nurseId: nurses[next++ % nurses.length]!._id,
          wardId: ward._id,
          shiftDate: sample.day(day),
          shiftType,
          bedIds: own.slice(part * BEDS_OF_ONE, (part + 1) * BEDS_OF_ONE),
          isRostered: true,
          facilityId: harbour._id,
          createdAt: sample.time(day - 1, 12),
        }));
      }),
    ),
  );
}

const table = (call: Call) => call.table<Assignment>('nurse-ward-assignments');

const ofShift = (call: Call, wardId: string) => {
  const { shiftDate, shiftType } = call.query;
  return table(call)
    .by('wardId', wardId)
    .filter(each => each.shiftDate === shiftDate && each.shiftType === shiftType && !each.endedAt);
};

/** What a nurse covers in a shift; screens name her by her account or by her staff record. */
function ofNurse(call: Call<'nurseId'>) {
  const { shiftDate, shiftType } = call.query;
  const staff = call.table<Nurse>('staff');
  const nurse = staff.first('userId', call.params.nurseId) ?? staff.get(call.params.nurseId);
  return [nurse?._id, nurse?.userId]
    .flatMap(id => (id ? table(call).by('nurseId', id) : []))
    .filter(each => each.shiftDate === shiftDate && each.shiftType === shiftType && !each.endedAt);
}

function bedOfNurse(call: Call, id: string, assignment: Assignment) {
  const bed = call.table<Bed>('beds').get(id);
  const patient = bed?.patientId ? call.table('patients').get(bed.patientId) : undefined;
  return {
    bedId: id,
    bedNumber: bed?.bedNumber,
    status: bed?.status,
    wardId: assignment.wardId,
    wardName: bed?.wardName,
    shiftType: assignment.shiftType,
    patientId: patient?._id,
    patientName: patient?.fullName,
  };
}

const shown = (call: Call) => (assignment: Assignment & { _id: string }) => {
  const staff = call.table<Nurse>('staff');
  const nurse = staff.get(assignment.nurseId) ?? staff.first('userId', assignment.nurseId);
  return {
    assignmentId: assignment._id,
    staff: nurse && {
      id: nurse._id,
      userId: nurse.userId,
      firstName: nurse.firstName,
      lastName: nurse.lastName,
      role: nurse.role,
    },
    assignedAt: assignment.createdAt,
    publishedRoster: assignment.isRostered === true,
  };
};

export default routes(ehr => {
  ehr.sample('nurse-ward-assignments', assignments);
  ehr.get('/beds/:id/coverage', call => {
    const bed = call.table<Bed>('beds').need(call.params.id);
    const covering = ofShift(call, bed.wardId).filter(each => each.bedIds.includes(bed._id));
    return { assignments: covering.map(shown(call)) };
  });
  ehr.get('/nurses/:nurseId/beds', call => ({
    beds: ofNurse(call).flatMap(each => each.bedIds.map(id => bedOfNurse(call, id, each))),
  }));
  ehr.get('/nurses/:nurseId/shift-context', call => {
    const own = ofNurse(call);
    const names = own.map(each => wards.find(ward => ward._id === each.wardId)?.name);
    return {
      wardId: own[0]?.wardId ?? null,
      wardName: [...new Set(names)].join(', '),
      shiftType: own[0]?.shiftType,
      breakWindows: [],
      colleagues: [],
    };
  });
  ehr.get('/wards/:id/nurse-coverage', call => {
    const covering = ofShift(call, call.params.id);
    const beds = call.table<Bed>('beds').by('wardId', call.params.id);
    return {
      beds: beds.map(({ _id, bedNumber, roomNumber }) => ({
        bedId: _id,
        bedNumber,
        roomNumber,
        assignments: covering.filter(each => each.bedIds.includes(_id)).map(shown(call)),
      })),
    };
  });
  ehr.post('/nurse-ward-assignments', call => {
    checkRequired(call.body, ['nurseId', 'wardId', 'shiftDate', 'shiftType', 'bedIds']);
    const { nurseId, bedIds } = call.body as unknown as Assignment;
    const shift = { ...call, query: call.body as Record<string, string> };
    const own = ofShift(shift, String(call.body.wardId)).filter(each => each.nurseId === nurseId);
    if (bedIds.every(id => own.some(each => each.bedIds.includes(id))))
      refuse(409, 'This nurse covers these beds already', { code: 'ALREADY_ASSIGNED' });
    const made = table(call).add({ ...call.body, facilityId: call.facilityId });
    return answer({ success: true, data: made }, 201);
  });
});
