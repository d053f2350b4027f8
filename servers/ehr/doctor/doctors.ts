import { hasRole } from '#servers/kit/accounts';
import { refuse } from '#servers/kit/answers';
import { type Call, checkRequired, routes } from '#servers/kit/routes';
import { sampleId } from '#servers/kit/sample';
import type { Row } from '#servers/kit/table';
import type { Encounter } from '#servers/sample/encounters';
import type { StaffMember } from '#servers/sample/staff';

const doctorAt = (call: Call<'id'>) => {
  const staff = call.table<StaffMember>('staff');
  return staff.first('userId', call.params.id) ?? staff.need(call.params.id);
};

/** Whoever can be booked decides when, and those who book for them. */
function needHours(call: Call<'id'>): StaffMember & Row {
  const doctor = doctorAt(call);
  if (doctor.userId !== call.user._id && !hasRole(call.user, ['receptionist']))
    refuse(403, `Only ${doctor.name}, the front desk and administrators change these hours`, {
      code: 'NO_RIGHT',
    });
  return doctor;
}

const WORDS = [
  'Took the time to explain everything.',
  'Very kind to my mother.',
  'We waited long, but the care was good.',
];

/** A doctor's own page: figures, what patients say, and when they can be booked. */
export default routes(ehr => {
  ehr.get('/doctors/specialties', call => [
    ...new Set(
      call
        .table<StaffMember & { specialization?: string }>('staff')
        .all()
        .flatMap(each => each.specialization ?? []),
    ),
  ]);
  ehr.get('/doctors/all-inactive-doctors', call =>
    call
      .table<StaffMember & { isActive?: boolean }>('staff')
      .by('role', 'Doctor')
      .filter(each => each.isActive === false),
  );
  ehr.post('/doctors/sync-fhir', () => ({ synced: 0 }));
  ehr.get('/doctors/:id/stats', call => {
    const stays = call.table<Encounter>('encounters').by('doctorId', doctorAt(call).userId);
    const monthAgo = new Date(Date.now() - 30 * 86_400_000).toISOString();
    return {
      totalPatients: new Set(stays.map(stay => stay.patientId)).size,
      activePatients: stays.filter(stay => stay.status === 'active').length,
      consultations: stays.filter(stay => stay.startedAt >= monthAgo).length,
      rating: 4.6,
    };
  });
  ehr.get('/doctors/:id/performance', call => {
    doctorAt(call);
    return { consultationQuality: 92, treatmentAdherence: 87, followUpCompliance: 78 };
  });
  ehr.get('/doctors/:id/feedback', call =>
    WORDS.map((comment, index) => ({
      id: sampleId('feedback', `${doctorAt(call)._id} ${index}`),
      comment,
      rating: 5 - (index % 2),
      createdAt: new Date(Date.now() - (index * 9 + 2) * 86_400_000).toISOString(),
    })),
  );
  ehr.get('/doctors/:id/availability', call => ({
    slots: call.table('availability').by('doctorId', doctorAt(call).userId),
  }));
  ehr.put('/doctors/:id/availability', call => {
    const { isAvailable, availability } = call.body;
    if (isAvailable === undefined && availability === undefined) refuse(400, 'Nothing to change');
    return call.table('staff').update(needHours(call)._id, {
      ...(isAvailable !== undefined && { isAvailable }),
      ...(availability !== undefined && { availability }),
    });
  });
  ehr.get('/doctors/:id/availability/slots', call =>
    call.table('availability').by('doctorId', doctorAt(call).userId),
  );
  ehr.post('/doctors/:id/availability/slots', call => {
    const { date, dayOfWeek, startTime, endTime } = call.body;
    const isWeekly = dayOfWeek !== undefined;
    checkRequired(call.body, [isWeekly ? 'dayOfWeek' : 'date', 'startTime', 'endTime', 'department']);
    if (!isWeekly && String(endTime) <= String(startTime)) refuse(422, 'The slot has to end after it begins');
    const { userId: doctorId } = needHours(call);
    const own = call.table('availability').by('doctorId', doctorId);
    const isTaken = own.some(
      each =>
        (isWeekly ? each.dayOfWeek === dayOfWeek : each.date === date) &&
        String(each.startTime) < String(endTime) &&
        String(each.endTime) > String(startTime),
    );
    if (isTaken) refuse(409, 'There is a slot at this time already', { code: 'SLOT_OVERLAP' });
    return call.table('availability').add({ ...call.body, doctorId });
  });
  ehr.patch('/doctors/:id/availability/slots/:slotId', call => {
    const { userId: doctorId } = needHours(call);
    const slot = call.table('availability').need(call.params.slotId);
    if (slot.doctorId !== doctorId) refuse(404, 'This doctor has no such slot');
    return call.table('availability').update(slot._id, { ...call.body, doctorId });
  });
});
