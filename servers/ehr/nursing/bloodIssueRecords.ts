import { refuse } from '#servers/kit/answers';
import { type Call, routes } from '#servers/kit/routes';
import { type Sample, sampleId } from '#servers/kit/sample';
import type { Fields, Row } from '#servers/kit/table';

interface Request {
  _id: string;
  patientId: string;
  patientNameSnapshot?: string;
  bloodGroupRequired: string;
  componentRequired: string;
  status: string;
  facilityId: string;
}

const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString();

/** The units of the requests that were granted: waiting at the ward, running, or given. */
function issueRecords(sample: Sample): object[] {
  const dice = sample.dice('blood issues');
  return sample
    .rows<Request>('ehr/blood-bank/transfusion-requests')
    .filter(request => request.status === 'issued')
    .map((request, index) => {
      const _id = sampleId('blood issue', request._id);
      const issuedAt = minutesAgo(dice.int(20, 300));
      const isRunning = index % 3 === 1;
      const isGiven = index % 3 === 2;
      return {
        _id,
        id: _id,
        status: isGiven ? 'transfused' : 'issued',
        issuedAt,
        ...((isRunning || isGiven) && { transfusionStartedAt: minutesAgo(dice.int(5, 15)) }),
        transfusionRequest: {
          _id: request._id,
          patientId: request.patientId,
          patientNameSnapshot: request.patientNameSnapshot,
        },
        bloodUnit: {
          unitNumber: `BU-${String(5_100 + index)}`,
          bloodGroup: request.bloodGroupRequired,
          component: request.componentRequired,
        },
        facilityId: request.facilityId,
        createdAt: issuedAt,
      };
    });
}

const table = (call: Call) => call.table('blood-issue-records');

function step(call: Call<'id'>, allowed: (row: Row) => boolean, fields: Fields) {
  const row = table(call).need(call.params.id);
  if (row.facilityId !== call.facilityId) refuse(404, 'Issue record not found');
  if (!allowed(row)) refuse(422, `This unit is ${String(row.status)} already`);
  return table(call).update(row._id, fields);
}

const now = () => new Date().toISOString();

export default routes(ehr => {
  ehr.sample('blood-issue-records', issueRecords);
  ehr.get('/blood-bank/issue-records', call =>
    table(call)
      .by('facilityId', call.facilityId)
      .sort((a, b) => String(b.issuedAt).localeCompare(String(a.issuedAt))),
  );
  ehr.patch('/blood-bank/issue-records/:id/start', call =>
    step(call, row => row.status === 'issued' && !row.transfusionStartedAt, { transfusionStartedAt: now() }),
  );
  ehr.patch('/blood-bank/issue-records/:id/complete', call =>
    step(call, row => row.status === 'issued' && Boolean(row.transfusionStartedAt), {
      status: 'transfused',
      completedAt: now(),
    }),
  );
  ehr.patch('/blood-bank/issue-records/:id/return', call => {
    if (!call.body.returnReason) refuse(400, 'returnReason should not be empty');
    return step(call, row => row.status === 'issued' && !row.transfusionStartedAt, {
      status: 'returned',
      returnReason: call.body.returnReason,
    });
  });
  ehr.post('/blood-bank/issue-records/:id/adverse-reaction', call => {
    if (!call.body.adverseReactionNotes) refuse(400, 'adverseReactionNotes should not be empty');
    return step(call, () => true, {
      adverseReactionNotes: call.body.adverseReactionNotes,
      adverseReactionAt: now(),
    });
  });
});
