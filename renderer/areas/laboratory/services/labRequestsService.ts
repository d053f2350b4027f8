/*
 * Sends the laboratory's reads and writes about requests, samples, results, critical values and
 * dispatch, and brings answers into one shape through readers such as labOrderOf, labSampleOf and
 * testFindingsOf. Calls go out through lisClient by address or through laboratory by route name.
 * Writes that move a request or a result on can carry a collection and an itemId, fields that
 * lists here show until the server has them, and a decidedOn, which holds what the user saw and
 * where the present facts can be read. The module keeps no state of its own; collectSample asks
 * for the state of the connection and the server's time before it posts.
 */
import { isRefusal } from '#core/http/ApiError';
import type { DecidedOn } from '#core/http/decisions';
import { serverNow } from '#core/http/serverTime';
import { type AllPages, readAllPages } from '#core/kit/allPages';
import {
  asText,
  expectList,
  expectRecord,
  type Fields,
  firstOf,
  isRecord,
  type Page,
} from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { path } from '#core/kit/paths';
import { lisClient } from '#core/lab/lisClient';
import { isServerAvailable } from '#core/offline/availability';
import { isNetworkError } from '#core/offline/offlineWrites';
import { getLaboratoryScope } from '#core/session/requestScope';
import { type CriticalValue, criticalValueOf } from './criticalValue';
import { laboratory } from './labCalls';
import { readCounts, readDispatchOverview, readStatistics, readWorkload } from './labFigures';
import { type LabOrder, labOrderOf } from './labOrder';
import type { CriticalNotice, NewLabRequest, ResultValues, SampleCollection } from './labRecords';
import { type LabReport, labReportOf } from './labReport';
import { type LabSample, labSampleOf } from './labSample';
import { type LabQuery, labOrFacility, readOfLaboratory } from './labScope';
import { type TestFindings, testFindingsOf } from './testFindings';

/**
 * The action is appended behind the tagged template, so it has to bring its own slash:
 * requestAt('7', '/approve') ends in /laboratory/requests/7/approve, and without an action the
 * address is that of the request itself.
 */
const requestAt = (id: string, action = '') => path`/laboratory/requests/${id}` + action;
const resultAt = (id: string) => path`/laboratory/results/${id}`;
const REQUESTS = '/laboratory/requests';
const onlineOnly = (signal?: AbortSignal) => ({ noOffline: true, signal });

const requests = async (address: string, query?: LabQuery, signal?: AbortSignal): Promise<Page<LabOrder>> =>
  labOrderOf.page(await lisClient.get(address, query, { signal }));

/** A step of one request. Until the server has it, lists here show the state to which it leads. */
const step =
  (action: string, leadsTo: Fields) =>
  (id: string, body: object = {}, decidedOn?: DecidedOn): Promise<unknown> =>
    lisClient.patch(requestAt(id, action), body, {
      collection: 'lab-requests',
      itemId: id,
      localOnlyFields: leadsTo,
      decidedOn,
    });
/**
 * For steps that need no body. The function returned takes the id alone, so a further argument
 * from a caller cannot slip into step as a body or as decidedOn: approve('7') patches with {} and
 * shows status 'approved' in the meantime.
 */
const plainStep = (action: string, leadsTo: Fields) => {
  const send = step(action, leadsTo);
  return (id: string) => send(id);
};

/**
 * Ties a write to one result in the 'lab-results' collection. Without localOnlyFields, as for
 * acknowledgeCritical and notifyDoctorCritical, the write names no interim state for lists to
 * show.
 */
const ofResult = (itemId: string, localOnlyFields?: Fields) => ({
  collection: 'lab-results',
  itemId,
  localOnlyFields,
});

/**
 * Builds the decidedOn of a write about values: what its author saw before, what they enter, and
 * where both are found in the request's results. saveResultValues passes the values known earlier
 * as `before`; stepOfResult passes the entered values on both sides, since completing or verifying
 * changes none of them.
 */
function decidedAt(requestId: string, id: string, before: Fields, { values }: ResultValues) {
  // Walks the names that are being entered, not those found, so a field that the author left out
  // is not compared. With id 'r1', a found result of '5' becomes value: ['5', 'r1.values.result'];
  // the label changes, while the path keeps the name used in the results. asText puts numbers and
  // texts on one footing, as values may be either.
  const facts = (found: Fields) =>
    Object.fromEntries(
      Object.keys(values).map(name => [
        name === 'result' ? 'value' : name,
        [asText(found[name]), `${id}.values.${name}`] as const,
      ]),
    );
  const by = [`${id}.enteredByName`];
  // The same labels and paths as in `before`, filled with the new values, so that the two sets can
  // be held against each other field by field.
  const done = facts(values);
  // Two who have found the same have nothing to decide.
  const own = Object.fromEntries(Object.entries(done).map(([name, fact]) => [name, [fact]]));
  // `read` is the address that getResults asks too, and the paths in the facts begin with the
  // result's id because one request can have several results.
  return { read: requestAt(requestId, '/results'), facts: facts(before), done, own, by };
}

/** Answers for values, so it counts only while they are those that its author has entered. */
const stepOfResult =
  (route: 'completeResult' | 'verifyResult', done: string) =>
  (id: string, requestId?: string, entered?: ResultValues, testName?: string): Promise<unknown> =>
    laboratory.write(
      route,
      [id],
      {},
      {
        ...ofResult(id, testName ? { inWords: `${testName}: result ${done}` } : undefined),
        decidedOn: requestId && entered ? decidedAt(requestId, id, entered.values, entered) : undefined,
      },
    );

/**
 * Holds the time of notice that the screen showed against the one the server has. `done` is added
 * when the notice brings its own notifiedAt; otherwise the spread adds nothing, and there is no
 * time by which to recognise this notice as already recorded. notifyDoctorCritical builds this
 * when it knows a requestId, because the results are read through the request.
 */
const toldAt = (
  id: string,
  notice: Partial<CriticalNotice>,
  { requestId, notifiedAt }: { requestId: string; notifiedAt: string },
): DecidedOn => ({
  read: requestAt(requestId, '/results'),
  facts: { 'clinician told': [notifiedAt, `${id}.notifiedAt`] },
  ...(notice.notifiedAt && { done: { told: [notice.notifiedAt, `${id}.notifiedAt`] } }),
  by: [`${id}.notifiedByName`],
});

/** Longer than this nobody waits only to know whether a write will wait as well. */
const PROBE_PATIENCE_MS = 3000;

/**
 * The server takes a sample for collected when it hears of it. Without a connection that may be hours later, and
 * only the notes have room for the time. A server that died since the page last heard of it is noticed by asking.
 */
async function withTime(requestId: string, sample: SampleCollection): Promise<SampleCollection> {
  // Fixed before the probe, which may take up to three seconds: the note then tells when the
  // sample was reported as taken and not when the waiting ended.
  const taken = `Collected ${formatDateTime(new Date(serverNow()))}`;
  // Either sign is enough to skip the probe below, so somebody known to be without a connection
  // does not wait for it.
  const isAway = isNetworkError() || !isServerAvailable('lis');
  // The timeout starts running as soon as the signal is made, so the request has to follow at
  // once. The probe asks for noOffline because an answer kept on this device would say nothing
  // about the server.
  const probe = onlineOnly(AbortSignal.timeout(PROBE_PATIENCE_MS));
  // An answer proves that the server is there, and so does an error that isRefusal recognises: it
  // had to be reached to refuse. Any other failure, such as the timeout, counts as away and is not
  // thrown, so the collection itself still goes on.
  const isThere =
    !isAway && (await lisClient.get(requestAt(requestId), undefined, probe).then(() => true, isRefusal));
  // A copy, so the caller's sample stays as it was. Notes of 'Left arm' become 'Left arm.
  // Collected …'; empty notes are filtered out, which leaves the time without a stray full stop in
  // front.
  return isThere ? sample : { ...sample, notes: [sample.notes, taken].filter(Boolean).join('. ') };
}

/** Orders on the laboratory's server: from their arrival over samples and results to the doctor. */
export const labRequestsService = {
  getAll: (query?: LabQuery, signal?: AbortSignal) => requests(REQUESTS, query, signal),
  create: async (request: NewLabRequest) => labOrderOf.written(await lisClient.post(REQUESTS, request)),
  getById: async (id: string, signal?: AbortSignal) =>
    labOrderOf.one(await lisClient.get(requestAt(id), undefined, { signal })),
  update: (id: string, changes: Fields): Promise<unknown> => lisClient.patch(requestAt(id), changes),
  delete: (id: string): Promise<unknown> => lisClient.delete(requestAt(id)),
  // The query is spread after _noMerge and can override it. Callers get the rows alone; the total
  // of the page is dropped.
  getByPatient: async (patientId: string, query?: LabQuery, signal?: AbortSignal): Promise<LabOrder[]> =>
    (await requests(path`/laboratory/requests/patient/${patientId}`, { _noMerge: true, ...query }, signal))
      .rows,
  /** What one clinician ordered, wherever from; as sent, since it stands in one list with other kinds of orders. */
  getByRequester: (requesterId: string, query?: LabQuery, signal?: AbortSignal): Promise<AllPages<Fields>> =>
    readAllPages(
      (page, limit) => {
        // The first page is asked for without a page number; from the second on it is sent along.
        // The caller's query comes last, so its fields win over those set here.
        const asked = {
          requestedBy: requesterId,
          limit,
          _noMerge: true,
          ...(page > 1 && { page }),
          ...query,
        };
        return lisClient.get('/laboratory/incoming-requests/search', asked, { signal });
      },
      { keys: ['requests'], maxPages: 20 },
    ),
  getIncomingRequests: (query?: LabQuery, signal?: AbortSignal) =>
    requests('/laboratory/incoming-requests', query, signal),
  searchIncomingRequests: (query?: LabQuery, signal?: AbortSignal) =>
    requests('/laboratory/incoming-requests/search', query, signal),
  getPrescriptionsOverview: (query?: LabQuery): Promise<unknown> =>
    lisClient.get('/laboratory/prescriptions/overview', query),

  // Figures
  getStatistics: async (query?: LabQuery, signal?: AbortSignal) => {
    // Handed to readOfLaboratory along with the query. Whatever comes back, these zeros or the
    // server's figures, passes through readStatistics, so screens deal with one shape.
    const none = { total: 0, pending: 0, inProgress: 0, completed: 0, urgent: 0 };
    return readStatistics(await readOfLaboratory(`${REQUESTS}/statistics`, query, none, { signal }));
  },
  getWorkload: async (signal?: AbortSignal) => {
    const none = { workload: 0, activeRequests: 0, capacity: 0 };
    return readWorkload(await readOfLaboratory('/laboratory/dashboard/workload', {}, none, { signal }));
  },
  getTestResultsSummary: async (query?: LabQuery, signal?: AbortSignal) =>
    readCounts(
      await lisClient.get('/laboratory/dashboard/lab-test-results-summary', query, { signal }),
      'normal',
      'abnormal',
      'critical',
    ),
  getTasksSummary: async (query?: LabQuery, signal?: AbortSignal) =>
    expectList(await lisClient.get('/laboratory/dashboard/tasks-summary', query, { signal }), 'tasks'),

  // What the laboratory decides about a request
  approve: plainStep('/approve', { status: 'approved', approvalStatus: 'APPROVED' }),
  reject: plainStep('/reject', { status: 'rejected', approvalStatus: 'REJECTED' }),
  cancel: plainStep('/cancel', { status: 'cancelled' }),
  getReferralTargets: async (signal?: AbortSignal) =>
    expectList(
      await lisClient.get('/laboratory/referral-targets', undefined, onlineOnly(signal)),
      'laboratories',
    ),
  // Uses step directly because the target laboratory has to travel in the body. Lists show the
  // flag isReferredOut in the meantime, and the status is left alone.
  referOut: (id: string, body: { targetLaboratoryId: string; reason?: string }) =>
    step('/refer-out', { isReferredOut: true })(id, body),
  getAllLaboratories: async (signal?: AbortSignal) =>
    expectList(await lisClient.get('/laboratory/list', undefined, onlineOnly(signal)), 'laboratories'),
  getPendingExternalOrders: (query?: LabQuery, signal?: AbortSignal) =>
    laboratory.read('getPendingExternalOrders', [], query, signal).then(labOrderOf.page),
  // Shows the same interim state as approve, but goes out by route name through laboratory instead
  // of by the request's address. A change to what approval looks like in lists has to be made in
  // both.
  approveExternalOrder: (id: string): Promise<unknown> =>
    laboratory.write(
      'approveExternalOrder',
      [id],
      {},
      {
        collection: 'lab-requests',
        itemId: id,
        localOnlyFields: { status: 'approved', approvalStatus: 'APPROVED' },
      },
    ),

  // Samples
  generateBarcode: async (): Promise<string> => {
    const answer = await lisClient.get('/laboratory/barcodes/generate', undefined, onlineOnly());
    // An answer that is no record is replaced by an empty one, so that taking it apart does not
    // throw on null.
    const { data, barcode } = isRecord(answer) ? answer : {};
    // Three shapes are understood, in this order: { data: { barcode: 'A1' } }, { barcode: 'A1' }
    // and { data: 'A1' }. The nested one comes first, since `data` would otherwise be taken whole.
    return asText(firstOf(isRecord(data) ? data.barcode : undefined, barcode, data));
  },
  // withTime is awaited before the post, so the note about the time is already in the body if the
  // write has to wait. specimenRejected is lowered because rejectSpecimen raised it and set the
  // status back to 'approved': without that, a sample taken anew would still show as rejected in
  // lists here. The operation is named since this POST changes a request that exists.
  collectSample: async (id: string, sample: SampleCollection): Promise<unknown> =>
    lisClient.post(requestAt(id, '/collect-sample'), await withTime(id, sample), {
      collection: 'lab-requests',
      itemId: id,
      operation: 'update',
      localOnlyFields: { status: 'sample_collected', specimenRejected: false },
    }),
  /**
   * `known` is the order as the screen showed it: a colleague may have rejected the same sample, and what was taken
   * since is another one.
   */
  rejectSpecimen: (
    id: string,
    { condition, reason }: { condition: string; reason?: string },
    known?: Pick<LabOrder, 'sampleRejectedAt' | 'completedAt'>,
  ) =>
    step('/reject-specimen', { specimenRejected: true, specimenCondition: condition, status: 'approved' })(
      id,
      { condition, reason },
      known && {
        read: requestAt(id),
        facts: {
          'a sample was rejected': [known.sampleRejectedAt, 'specimenRejectedAt'],
          'the results are complete': [known.completedAt, 'completedAt'],
        },
      },
    ),
  getSamples: async (query?: LabQuery, signal?: AbortSignal): Promise<Page<LabSample>> =>
    labSampleOf.page(await lisClient.get('/laboratory/samples', query, { signal })),
  /** The same from another place, for when the list itself cannot be had. */
  getSampleFallbackList: async (query?: LabQuery, signal?: AbortSignal): Promise<Page<LabSample>> =>
    labSampleOf.page(await laboratory.read('getSampleFallbackList', [], query, signal)),
  /** Approved requests from which nothing was taken yet. */
  getAwaitingCollection: async (
    query: LabQuery & { laboratoryId?: string } = {},
    signal?: AbortSignal,
  ): Promise<Page<LabOrder>> => {
    const scope = getLaboratoryScope(query);
    // Without a scope there is no laboratory to ask about, so the caller gets an empty page and no
    // request is sent.
    if (!scope) return { rows: [], total: 0 };
    // The query follows the scope, so a laboratoryId that the caller gives wins over the one from
    // the scope.
    return requests('/laboratory/samples/awaiting-collection', { ...scope, ...query }, signal);
  },
  getCollectionSummary: async (query?: LabQuery, signal?: AbortSignal): Promise<Fields> =>
    expectRecord(await laboratory.read('getCollectionSummary', [], query, signal)),
  getSampleStats: async (query?: LabQuery, signal?: AbortSignal) => {
    const none = { todaysQueue: 0, awaitingCollection: 0, collectedToday: 0, rejectedSamples: 0 };
    return readCounts(
      await readOfLaboratory('/laboratory/samples/stats', query, none, onlineOnly(signal)),
      'todaysQueue',
      'awaitingCollection',
      'collectedToday',
      'collectedTotal',
      'rejectedSamples',
    );
  },
  getPhlebotomistWorkload: async (query?: LabQuery, signal?: AbortSignal): Promise<Fields[]> =>
    expectList(
      await readOfLaboratory(
        '/laboratory/samples/phlebotomist-workload',
        query,
        undefined,
        onlineOnly(signal),
      ),
    ),
  updateSample: (id: string, changes: Fields): Promise<unknown> =>
    lisClient.patch(path`/laboratory/samples/${id}`, changes),
  deleteSample: (id: string): Promise<unknown> => lisClient.delete(path`/laboratory/samples/${id}`),

  // Results
  getResults: async (id: string, signal?: AbortSignal): Promise<TestFindings[]> => {
    const answer = await lisClient.get(requestAt(id, '/results'), { _noMerge: true }, { signal });
    // Unwraps `data` where there is one, merely to see whether the answer is a single result.
    const found = isRecord(answer) ? firstOf(answer.data, answer) : answer;
    // A lone result is known by its `test` record and becomes a list of one. Otherwise the whole
    // answer goes to the list reader, not the unwrapped part.
    return isRecord(found) && isRecord(found.test) ? [testFindingsOf(found)] : testFindingsOf.list(answer);
  },
  /** With the request, so that lists here know that its results wait on this device. */
  saveResultValues: async (
    id: string,
    values: ResultValues,
    requestId?: string,
    /** What stood there for its author: what a colleague has found since is not overwritten by one that waited. */
    known?: TestFindings,
  ): Promise<TestFindings> =>
    testFindingsOf.written(
      await laboratory.write('saveResultValues', [id], values, {
        ...ofResult(id, {
          status: 'entered',
          ...(requestId && { requestId }),
          ...(known?.testName && { inWords: `${known.testName}: result` }),
        }),
        decidedOn: requestId && known ? decidedAt(requestId, id, known.values ?? {}, values) : undefined,
      }),
    ),
  completeResult: stepOfResult('completeResult', 'completed'),
  verifyResult: stepOfResult('verifyResult', 'verified'),
  getReport: async (id: string, query?: LabQuery, signal?: AbortSignal): Promise<LabReport> =>
    labReportOf.one(await lisClient.get(requestAt(id, '/report'), query, onlineOnly(signal))),
  /** By the identifier that the order has in the health records. */
  getReportByFhir: async (id: string, query?: LabQuery, signal?: AbortSignal): Promise<LabReport> =>
    labReportOf.one(await lisClient.get(path`/laboratory/reports/by-fhir/${id}`, query, onlineOnly(signal))),
  getClinicalSummary: async (id: string, signal?: AbortSignal): Promise<Fields> =>
    expectRecord(await lisClient.get(requestAt(id, '/clinical-summary'), undefined, { signal })),
  // The itemId is that of the request. No localOnlyFields are given, since sending a report leads
  // the request to no other state.
  sendEmail: (id: string, body: Fields): Promise<unknown> =>
    lisClient.post(requestAt(id, '/send-email'), body, { itemId: id, operation: 'update' }),
  generatePdf: (id: string, body: Fields): Promise<unknown> =>
    lisClient.post(requestAt(id, '/generate-pdf'), body, { itemId: id, operation: 'update' }),

  // Critical ones
  getCriticalResults: async (signal?: AbortSignal): Promise<CriticalValue[]> =>
    expectList(await lisClient.get(`${REQUESTS}/critical-results`, undefined, { signal }), 'results').map(
      criticalValueOf,
    ),
  getCriticalValues: async (query?: LabQuery, signal?: AbortSignal): Promise<CriticalValue[]> =>
    criticalValueOf.list(
      await readOfLaboratory('/laboratory/results/critical-values', query, undefined, onlineOnly(signal)),
    ),
  /** Somebody who cares for the patient has read it back. */
  acknowledgeCritical: (id: string, readBackBy: string): Promise<unknown> =>
    laboratory.write(
      'acknowledgeCritical',
      [id],
      { acknowledgedAt: new Date(serverNow()).toISOString(), readBackBy },
      ofResult(id),
    ),
  /**
   * Without a notice the server tells whoever ordered; with one it keeps who was told, how and by whom. It keeps one only:
   * `known` tells what the screen showed, so that a colleague's does not go for it unseen.
   */
  notifyDoctorCritical: (
    id: string,
    notice: CriticalNotice | Record<string, never> = {},
    known?: { requestId: string; notifiedAt: string },
  ): Promise<unknown> =>
    lisClient.post(`${resultAt(id)}/notify-doctor`, notice, {
      ...ofResult(id),
      operation: 'update',
      decidedOn: known?.requestId ? toldAt(id, notice, known) : undefined,
    }),

  // The way back to the doctor
  getDispatchQueue: async (query?: LabQuery, signal?: AbortSignal): Promise<Page<LabOrder>> =>
    labOrderOf.page(
      await lisClient.get(`${REQUESTS}/dispatch-queue`, { ...labOrFacility(), ...query }, onlineOnly(signal)),
    ),
  // The method goes out in the body and is also shown at once as dispatchMethod; without a body,
  // {} is sent and the method stays undefined.
  dispatchResult: (id: string, body: { method?: string } = {}) =>
    step('/dispatch', { status: 'dispatched', dispatchMethod: body.method })(id, body),
  // labOrFacility supplies the default scope and the query can override it, as in
  // getDispatchQueue, so that figures and queue cover the same orders when given the same query.
  getDispatchOverview: async (query?: LabQuery, signal?: AbortSignal) =>
    readDispatchOverview(
      await lisClient.get(
        `${REQUESTS}/dispatch-overview`,
        { ...labOrFacility(), ...query },
        onlineOnly(signal),
      ),
    ),
  getDispatchAuditLog: async (query?: LabQuery, signal?: AbortSignal): Promise<Fields[]> =>
    expectList(
      await readOfLaboratory(`${REQUESTS}/dispatch-audit-log`, query, undefined, onlineOnly(signal)),
    ),
};
