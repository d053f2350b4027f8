/*
 * Builds the collection worklist from two lists that are read side by side: requests that still
 * wait for a sample, and samples already taken. Either list may fail alone; its name then goes
 * into the missing list and the other is still shown. Results held on this device are laid over
 * the samples before sorting, and a request is left out of the waiting part once a valid sample of
 * it is present. Only when no row remains is the day's summary asked.
 */
import { waitingWrites } from '#core/http/waitingWrites';
import { asText, listOf } from '#core/kit/answers';
import { filterByFacility } from '#core/session/requestScope';
import { getFacilityId, getLaboratoryId } from '#core/session/sessionStore';
import type { TestNames } from '../services/labCatalogService';
import type { LabOrder } from '../services/labOrder';
import { labRequestsService } from '../services/labRequestsService';
import { type LabSample, labSampleOf } from '../services/labSample';
import { labOrFacility } from '../services/labScope';
import { namesFor } from '../shared/requests/namesFor';
import { readPages } from '../shared/requests/readPages';
import { benchOrder, type SampleRow, toSampleRow, toWaitingRow } from './sampleRules';

export interface Worklist {
  rows: SampleRow[];
  total: number;
  missing: string[];
}

const inPeriod = { daily: 'today', weekly: 'week', monthly: 'month' } as const;

/** The samples, from their usual place or else from the other one. */
async function samplesOf(period: string, signal?: AbortSignal) {
  const scope = labOrFacility();
  const read = (page: number, limit: number) =>
    labRequestsService.getSamples({ limit, page, _noMerge: true, ...scope }, signal);
  try {
    return await readPages<LabSample>(read);
  } catch (failure) {
    // A period outside the table gives undefined here, so the fallback is asked without a named
    // time range.
    const timeRange = inPeriod[period as keyof typeof inPeriod];
    const other = { limit: 100, timeRange, ...scope };
    // When the fallback fails too, the first failure is thrown, since it tells why the usual place
    // could not be read.
    return labRequestsService.getSampleFallbackList(other, signal).catch(() => {
      throw failure;
    });
  }
}

/** Requests whose results wait on this device. */
async function resultsHere(): Promise<Set<string>> {
  const { changes } = await waitingWrites();
  const entered = changes.filter(({ collection, refused }) => collection === 'lab-results' && !refused);
  // Empty ids must go: a sample that names no request has an empty requestId and would otherwise
  // match and be shown as completed.
  return new Set(entered.map(({ fields }) => asText(fields.requestId)).filter(Boolean));
}

/** What waits for a sample, and behind it the samples. */
export async function loadSamples(period = 'daily', signal?: AbortSignal): Promise<Worklist> {
  const scope = labOrFacility();
  const [taken, awaiting] = await Promise.allSettled([
    samplesOf(period, signal),
    readPages<LabOrder>((page, limit) =>
      labRequestsService.getAwaitingCollection({ limit, page, _noMerge: true, ...scope }, signal),
    ),
  ]);
  // One failed list is tolerable, two are not: an empty worklist would look as if there were no
  // work.
  if (taken.status === 'rejected' && awaiting.status === 'rejected') throw taken.reason;
  const own = <Row extends object>(rows: readonly Row[]) =>
    filterByFacility<Row>(rows, getLaboratoryId() ?? getFacilityId());
  const entered = await resultsHere();
  const samples = taken.status === 'fulfilled' ? taken.value : { rows: [], total: 0 };
  const waiting = awaiting.status === 'fulfilled' ? awaiting.value.rows : [];
  const names = await namesFor([...samples.rows.map(({ order }) => order), ...waiting]);
  const sampled = own<LabSample>(samples.rows)
    .map((sample): SampleRow => {
      const row = toSampleRow(sample, names);
      // This has to happen before the sort, because benchOrder puts completed rows last. The local
      // mark also keeps the row in sight whatever period is chosen.
      return entered.has(sample.requestId) ? { ...row, status: 'completed', _isLocal: true } : row;
    })
    .sort(benchOrder);
  // Whose sample was just taken may still be among those that wait.
  const known = new Set(
    sampled.filter(({ whose }) => !whose.isSampleRejected).map(({ requestId }) => requestId),
  );
  // A rejected sample does not count as known, so its request stays among those that wait and can
  // be collected again.
  const rows = [
    ...waiting.map(request => toWaitingRow(request, names)).filter(({ requestId }) => !known.has(requestId)),
    ...sampled,
  ];
  if (rows.length === 0) rows.push(...(await expectedToday(names, signal)));
  // The total adds the samples that were counted but not read: with 130 rows shown, 100 samples
  // read and a total of 250, it is 130 + 150 = 280. A total that is absent or too small adds
  // nothing.
  return {
    rows,
    total: rows.length + Math.max(0, (samples.total ?? 0) - samples.rows.length),
    missing: [
      taken.status === 'rejected' && 'the samples',
      awaiting.status === 'rejected' && 'the requests that wait for a sample',
    ].filter(each => each !== false),
  };
}

/** Some servers tell of the day's samples only in their summary. */
async function expectedToday(names: TestNames, signal?: AbortSignal): Promise<SampleRow[]> {
  try {
    const { items } = await labRequestsService.getCollectionSummary(labOrFacility(), signal);
    return listOf(items).map(item => toSampleRow(labSampleOf(item), names));
  } catch {
    return [];
  }
}
