import { answer, listed, refuse } from '#servers/kit/answers';
import { type Call, checkRequired, routes } from '#servers/kit/routes';
import type { Encounter } from '#servers/sample/encounters';
import type { Patient } from '#servers/sample/patients';
import type { Ward } from '#servers/sample/places';

interface Bed {
  _id: string;
  bedNumber: string;
  wardId: string;
  wardName: string;
  status: string;
  patientId?: string;
  facilityId: string;
}

const feature = { feature: 'beds' };
const bedsOf = (call: Call) => call.table<Bed>('beds');
const ownBeds = (call: Call) => bedsOf(call).by('facilityId', call.facilityId);

const tile = (call: Call) => (bed: Bed) => {
  const patient = bed.patientId ? call.table<Patient>('patients').get(bed.patientId) : undefined;
  const ward = { id: bed.wardId, name: bed.wardName };
  return { ...bed, ward, ...(patient && { patientName: patient.fullName, patient }) };
};

const staysInBed = (call: Call) =>
  call
    .table<Encounter>('encounters')
    .by('status', 'active')
    .filter(stay => stay.bedId && stay.facilityId === call.facilityId);

/** Gives a free bed to somebody who has none; whoever is no inpatient yet becomes one. */
function allocate(call: Call) {
  checkRequired(call.body, ['patientId', 'bedId']);
  const patient = call.table<Patient>('patients').need(call.body.patientId);
  const bed = bedsOf(call).need(call.body.bedId);
  if (bed.facilityId !== call.facilityId) refuse(404, 'Bed not found');
  const stays = call.table<Encounter>('encounters');
  const present = stays.by('patientId', patient._id).filter(each => each.status === 'active');
  const held = present.find(each => each.bedId);
  if (held) refuse(422, `${patient.fullName} already has bed ${held.bedNumber}`);
  if (bed.status !== 'available') refuse(422, `Bed ${bed.bedNumber} is no longer free`);

  const admittedAt = String(call.body.allocationDate ?? new Date().toISOString());
  const place = { wardId: bed.wardId, ward: bed.wardName, bedId: bed._id, bedNumber: bed.bedNumber };
  const stay = present.find(each => each.type === 'IPD');
  if (stay) stays.update(stay._id, place);
  else {
    for (const visit of present) stays.update(visit._id, { status: 'completed', endedAt: admittedAt });
    const { doctorId, doctorName, departmentId, department } = present[0] ?? {};
    const admission = { type: 'IPD', encounterType: 'IPD', status: 'active', startedAt: admittedAt } as const;
    const under = { doctorId, doctorName, departmentId, department };
    stays.add({ ...under, ...admission, ...place, patientId: patient._id, facilityId: call.facilityId });
  }
  bedsOf(call).update(bed._id, { status: 'occupied', patientId: patient._id });
  return answer({ success: true, data: { ...allocationOf(call)(bed), patientId: patient._id } }, 201);
}

const allocationOf = (call: Call) => (bed: Bed) => {
  const stay = staysInBed(call).find(each => each.bedId === bed._id);
  return {
    id: stay?._id,
    admissionId: stay?._id,
    status: 'active',
    bedId: bed._id,
    bedNumber: bed.bedNumber,
    wardId: bed.wardId,
    wardName: bed.wardName,
    patientId: stay?.patientId,
    patientName: call.table<Patient>('patients').get(stay?.patientId)?.fullName,
    admittedAt: stay?.startedAt,
    allocatedAt: stay?.startedAt,
  };
};

/** The beds that somebody has lain in, the last one first. */
const releasedBeds = (call: Call, patientId: string) =>
  call
    .table<Encounter>('encounters')
    .by('patientId', patientId)
    .filter(stay => stay.status !== 'active' && stay.bedId && stay.facilityId === call.facilityId)
    .sort((a, b) => b.startedAt.localeCompare(a.startedAt))
    .map(stay => ({
      id: `${stay._id} ${stay.bedId}`,
      status: 'released',
      admissionId: stay._id,
      patientId,
      bedId: stay.bedId,
      bedNumber: stay.bedNumber,
      wardName: stay.ward,
      allocatedAt: stay.startedAt,
      releasedAt: stay.endedAt,
    }));

const bedFigures = (beds: readonly Bed[]) => ({
  totalBeds: beds.length,
  availableBeds: beds.filter(({ status }) => status === 'available').length,
  occupiedBeds: beds.filter(({ status }) => status === 'occupied').length,
});

export default routes(ehr => {
  ehr.get('/bed-management/overview', call => bedFigures(ownBeds(call)), feature);
  ehr.get(
    '/bed-management/overview/icu',
    call => {
      const wards = call.table<Ward>('wards').by('facilityId', call.facilityId);
      const intensive = new Set(wards.filter(({ type }) => type === 'icu').map(({ _id }) => _id));
      return bedFigures(ownBeds(call).filter(({ wardId }) => intensive.has(wardId)));
    },
    feature,
  );
  ehr.get(
    '/bed-management/wards',
    call => {
      const beds = ownBeds(call);
      const wards = call.table<Ward>('wards').by('facilityId', call.facilityId);
      return listed(
        wards.map(ward => {
          const own = beds.filter(bed => bed.wardId === ward._id);
          const count = (status: string) => own.filter(bed => bed.status === status).length;
          return {
            ...ward,
            totalBeds: own.length,
            availableBeds: count('available'),
            occupiedBeds: count('occupied'),
            cleaningBeds: count('cleaning'),
          };
        }),
      );
    },
    feature,
  );
  ehr.get(
    '/bed-management/wards/:id/bed-tiles',
    call =>
      listed(
        ownBeds(call)
          .filter(bed => bed.wardId === call.params.id)
          .map(tile(call)),
      ),
    feature,
  );
  ehr.get(
    '/bed-management/beds/available',
    call => {
      const { wardId } = call.query;
      const free = ownBeds(call).filter(bed => bed.status === 'available');
      return listed(free.filter(bed => !wardId || bed.wardId === wardId).map(tile(call)));
    },
    feature,
  );
  ehr.get(
    '/bed-management/allocations',
    call => {
      const { patientId, status } = call.query;
      const taken = new Set(staysInBed(call).map(stay => stay.bedId));
      const rows = ownBeds(call).filter(bed => taken.has(bed._id));
      const present = rows.map(allocationOf(call)).filter(each => !patientId || each.patientId === patientId);
      return listed(status === 'all' && patientId ? [...present, ...releasedBeds(call, patientId)] : present);
    },
    feature,
  );
  ehr.post('/bed-management/allocations', allocate, feature);
});
