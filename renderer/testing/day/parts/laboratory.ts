/*
 * Follows a potassium test from the doctor's order through approval, sampling and values to its
 * release, while critical results from the night wait for a doctor. The acts find their work by
 * the status of a request, so different people can reach the same one. Correcting a value and
 * taking note of it may cross, and one promise asks whether the doctor who took note has heard of
 * the correction. Orders and samples are recognised by the mark saved as clinical indication or
 * barcode; the promise on critical results needs no deeds and compares the records with what a
 * doctor sees.
 */
import { doctorDashboardService } from '#areas/doctor/services/doctorDashboardService';
import { acknowledgeCritical, criticalResultsOf } from '#areas/laboratory/services/criticalResults';
import { labRequestsService } from '#areas/laboratory/services/labRequestsService';
import { patientService } from '#areas/patients/services/patientService';
import { apiClient } from '#core/http/apiClient';
import { idOf } from '#core/kit/answers';
import { path } from '#core/kit/paths';
import type { DayPart } from '../dayPart';

interface Found {
  _id: string;
  requestId: string;
  status: string;
  isCritical?: boolean;
  acknowledgedAt?: string;
}
interface Request {
  _id: string;
  patientId: string;
  clinicalIndication?: string;
}

/**
 * The last group has room for one digit, so `at` must stay between 0 and 9. Requests and results
 * differ in the fourth group, a000 against b000, so the same number never gives the same id.
 */
const requestId = (at: number) => `1ab00000-0000-4000-a000-00000000000${at}`;
const resultId = (at: number) => `1ab00000-0000-4000-b000-00000000000${at}`;

export default {
  // Found in the night, and sent to nobody yet.
  morning: ({ facilityId, people }) => {
    // A doctor must be among the people, or the morning fails here.
    const samples = [0, 1, 2].map(at => {
      const patientId = `5b1f1a52-0000-4000-a000-00000000000${at}`;
      return { at, patientId, doctorId: people.doctor!.user.id };
    });
    const flags = { result: { isCritical: true, flag: 'CRITICAL HIGH' } };
    // The three lists hang together by id: a result names its request, and the entry in
    // critical-results has the _id of the result. The last promise relies on both links. `whose`
    // carries patient and doctor into the requests and the critical entries, without the counter.
    return {
      'lis:requests': samples.map(({ at, ...whose }) => ({
        _id: requestId(at),
        id: requestId(at),
        requestNumber: `N-${at}`,
        status: 'in_progress',
        ...whose,
        requestingFacilityId: facilityId,
        tests: [{ testCode: 'K', testName: 'Potassium' }],
      })),
      'lis:results': samples.map(({ at }) => ({
        _id: resultId(at),
        id: resultId(at),
        requestId: requestId(at),
        status: 'entered',
        testCode: 'K',
        testName: 'Potassium',
        values: { result: 69 },
        fieldFlags: flags,
        isCritical: true,
      })),
      'critical-results': samples.map(({ at, ...whose }) => ({
        _id: resultId(at),
        testName: 'Potassium',
        value: '69 mmol/L',
        ...whose,
        facilityId,
      })),
    };
  },

  acts: {
    'orders a laboratory test': {
      by: 'doctor',
      often: 3,
      async act({ pick, press }) {
        const patient = pick((await patientService.getAll({ limit: 100 })).rows);
        if (!patient) return;
        // The path tag builds the address from the patient's id; the order goes out through the
        // plain client and not through a service.
        const address = path`/patients/${idOf(patient)}/lab-orders`;
        await press(
          'order a test',
          clinicalIndication =>
            apiClient.post(address, { testCodes: ['K'], priority: 'routine', clinicalIndication }),
          { patient: idOf(patient) },
        );
      },
    },
    'approves a request': {
      by: 'scientist',
      often: 3,
      async act({ pick, press }) {
        const { rows } = await labRequestsService.getAll({ limit: 100 });
        const request = pick(rows.filter(({ status }) => status === 'pending'));
        // Pressed without a pause and without facts, since no promise asks about approvals.
        if (request) await press('approve a test', () => labRequestsService.approve(idOf(request)));
      },
    },
    'takes a sample': {
      by: 'phlebotomist',
      often: 4,
      async act({ pick, press, think }) {
        // Two phlebotomists may pick the same waiting request before either has pressed, which is
        // the case that the promise on samples looks for.
        const request = pick((await labRequestsService.getAwaitingCollection({ limit: 100 })).rows);
        if (!request) return;
        await think();
        await press(
          'sample',
          barcode => labRequestsService.collectSample(idOf(request), { barcode, sampleType: 'Serum' }),
          { request: idOf(request) },
        );
      },
    },
    'finds and releases a result': {
      by: 'scientist',
      often: 5,
      async act({ pick, press, think, dice }) {
        const { rows } = await labRequestsService.getAll({ limit: 100 });
        const request = pick(
          rows.filter(({ status }) => ['sample_collected', 'in_progress'].includes(`${status}`)),
        );
        if (!request) return;
        // A request in progress may have no results yet, and then there is nothing to fill in.
        const result = pick(await labRequestsService.getResults(idOf(request)));
        if (!result) return;
        const values = { values: { result: dice.pick([4.1, 6.9]) }, fieldFlags: {} };
        await think();
        const id = idOf(result);
        // Values, verification and dispatch run strictly one after another. The first two go by
        // the id of the result, the last by the id of the request.
        await press('result', () => labRequestsService.saveResultValues(id, values, idOf(request)), { id });
        await press('verify', () => labRequestsService.verifyResult(id), { id });
        await press('dispatch', () => labRequestsService.dispatchResult(idOf(request), { method: 'fhir' }), {
          id,
        });
      },
    },
    'puts a critical value right': {
      by: 'scientist',
      often: 3,
      async act({ pick, press }) {
        const { rows } = await labRequestsService.getAll({ limit: 100 });
        const request = pick(rows.filter(({ status }) => status === 'in_progress'));
        // The requests of the morning are in progress too, so a potassium of 69 can be picked here
        // and become 4.2 without flags.
        const id = request && idOf(pick(await labRequestsService.getResults(idOf(request))));
        if (!id) return;
        const values = { values: { result: 4.2 }, fieldFlags: {} };
        await press('result', () => labRequestsService.saveResultValues(id, values, idOf(request)), { id });
      },
    },
    'takes note of a critical result': {
      by: 'doctor',
      often: 5,
      async act({ pick, press, user }) {
        // Asks for the alerts of the doctor who is acting, not for those of everybody.
        const critical = pick(await doctorDashboardService.getCriticalLabAlerts(user.user.id));
        if (!critical) return;
        // `as const` keeps source as the literal 'laboratory'; without it the type would widen to
        // string.
        const found = {
          id: idOf(critical),
          source: 'laboratory',
          patientId: `${critical.patientId}`,
        } as const;
        // The facts keep who took note of which result, because the promise must later name the
        // person to be told.
        await press('take note', () => acknowledgeCritical(found), { id: found.id, by: user.user.id });
      },
    },
  },

  promises: {
    'whoever took note of a value that was wrong is told': {
      async broken({ records, deeds }) {
        // Results that are not critical now. If somebody took note of one of them, the value they
        // saw has been put right since.
        const wrong = new Set(
          (await records<Found>('results', 'lis')).filter(each => !each.isCritical).map(idOf),
        );
        // The title is compared as a whole, so new wording in the notification has to be repeated
        // here.
        const told = (await records<{ recipientUserId: string; title: string }>('notifications'))
          .filter(({ title }) => title === 'Corrected laboratory result')
          .map(({ recipientUserId }) => recipientUserId);
        // Only a press that was answered with 'done' counts. If d1 took note of r1, r1 is no
        // longer critical and no notification went to d1, the line says that nobody told d1.
        return deeds('take note')
          .filter(deed => deed.told === 'done' && wrong.has(`${deed.facts.id}`))
          .filter(({ facts }) => !told.includes(`${facts.by}`))
          .map(({ facts }) => `nobody told ${facts.by} that result ${facts.id} was wrong`);
      },
    },
    'a test that was ordered reaches the laboratory, and once': {
      async broken({ records, deeds, once }) {
        const requests = await records<Request>('requests', 'lis');
        return once(
          deeds('order a test'),
          requests.map(({ clinicalIndication }) => clinicalIndication),
        );
      },
    },
    'one sample is taken for a request': {
      async broken({ records, deeds, once }) {
        const samples = await records<{ requestId: string; barcode: string }>('samples', 'lis');
        const taken = samples.map(({ requestId }) => requestId);
        // Two questions: whether the barcodes agree with the deeds, and whether a request occurs
        // again among the samples. For r1, r2, r1 the third is reported, since its first place 0
        // lies before 2.
        return [
          ...once(
            deeds('sample'),
            samples.map(({ barcode }) => barcode),
          ),
          ...taken.filter((id, at) => taken.indexOf(id) < at).map(id => `request ${id} has two samples`),
        ];
      },
    },
    'a critical result stands with the patient until somebody takes note': {
      on: 'doctor',
      async broken({ records }) {
        // Results carry no patient, so they reach one through their request.
        const requests = new Map((await records<Request>('requests', 'lis')).map(each => [each._id, each]));
        const critical = (await records<Found>('results', 'lis')).filter(
          ({ isCritical, acknowledgedAt }) => isCritical && !acknowledgedAt,
        );
        const missing = critical.map(async ({ _id, requestId }) => {
          const { patientId = '' } = requests.get(requestId) ?? {};
          // Neither answer depends on the other, so both are fetched at once for each result.
          const [{ open }, { warnings, isDeceased }] = await Promise.all([
            criticalResultsOf(patientId),
            patientService.getById(patientId),
          ]);
          // A warning of the kind 'result' is not asked of a deceased patient, but the list of
          // open results must still hold this one.
          const isInHead = isDeceased || warnings?.some(({ kind }) => kind === 'result');
          return open.some(({ id }) => id === _id) && isInHead
            ? []
            : [`critical result ${_id} of ${patientId} is not shown`];
        });
        return (await Promise.all(missing)).flat();
      },
    },
  },
} satisfies DayPart;
