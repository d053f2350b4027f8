import { refuse } from '#servers/kit/answers';
import { paged, type Query, select } from '#servers/kit/query';
import { type Call, checkRequired, routes } from '#servers/kit/routes';
import type { Fields, Row } from '#servers/kit/table';
import type { Patient } from '#servers/sample/patients';
import type { StaffMember } from '#servers/sample/staff';

interface Referral {
  _id: string;
  patientId: string;
  status: string;
  referredToFacility: string;
  referredFromFacilityName: string;
  referredToFacilityName: string;
  [more: string]: unknown;
}

const CLOSED = ['completed', 'discharged', 'declined', 'rejected', 'cancelled', 'expired', 'closed'];
const referralsOf = (call: Call) => call.table<Referral>('referrals');

function boxRow(call: Call, row: Referral & Row): Fields {
  const patient = call.table<Patient>('patients').get(row.patientId);
  return {
    ...row,
    patientName: patient?.fullName,
    patientMrn: patient?.mrn,
    patient: patient && {
      id: patient._id,
      name: patient.fullName,
      mrn: patient.mrn,
      veltoId: patient.veltoId,
    },
    fromFacilityName: row.referredFromFacilityName,
    toFacilityName: row.referredToFacilityName,
    reason: row.reasonShort,
  };
}

/** What other facilities send here. */
function inbox(call: Call) {
  const { status = 'open', q, ...query } = call.query;
  const isWanted = (row: Referral) =>
    status === 'all' ||
    (status === 'open' && !CLOSED.includes(row.status)) ||
    (status === 'closed' && CLOSED.includes(row.status)) ||
    status.split(',').includes(row.status);
  const wanted: Query = { ...query, facilityId: '', ...(q && { search: q }) };
  const rows = select(
    referralsOf(call),
    wanted,
    { sort: '-sentAt' },
    row => row.referredToFacility === call.facilityId,
  );
  const shown = rows.filter(isWanted);
  const summary = { awaitingTriage: rows.filter(row => ['sent', 'pending'].includes(row.status)).length };
  const more = { referrals: shown.slice(0, 100).map(row => boxRow(call, row)), summary };
  return paged(shown, call.query, { show: row => boxRow(call, row), limit: 25, more });
}

/** A referral that has come to the caller's facility. */
function received(call: Call<'id'>): Referral & Row {
  const row = referralsOf(call).need(call.params.id);
  return row.referredToFacility === call.facilityId ? row : refuse(404, 'Referral not found');
}

export default routes(ehr => {
  ehr.get('/referrals/inbox', inbox);
  ehr.get('/referrals/lookups/facilities', call =>
    call
      .table<{ name: string; type?: string }>('facilities')
      .all()
      .filter(({ type }) => !call.query.type || type === call.query.type)
      .map(({ _id, name, type }) => ({ _id, id: _id, name, type })),
  );
  ehr.post('/referrals/:id/actions', call => {
    const { action, notes } = call.body;
    if (action !== 'accept') refuse(422, `This server does not know the step "${action}" yet`);
    const row = received(call);
    if (CLOSED.includes(row.status) || row.status === 'accepted')
      refuse(422, `This referral is ${row.status} already`);
    const change = { status: 'accepted', acceptedAt: new Date().toISOString(), acceptedBy: call.user._id };
    return boxRow(call, referralsOf(call).update(row._id, { ...change, acceptNotes: notes }));
  });
  ehr.patch('/referrals/:id/delegate', call => {
    checkRequired(call.body, ['doctorId']);
    const staff = call.table<StaffMember>('staff');
    const doctor = staff.first('userId', call.body.doctorId) ?? staff.need(call.body.doctorId);
    const change = { status: 'delegated', assignedToUserId: doctor.userId, assigneeName: doctor.name };
    const row = referralsOf(call).update(received(call)._id, { ...change, delegateNotes: call.body.notes });
    return boxRow(call, row);
  });
});
