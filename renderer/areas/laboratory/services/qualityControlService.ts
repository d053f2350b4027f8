import { serverNow } from '#core/http/serverTime';
import { waitingWrites } from '#core/http/waitingWrites';
import { readAllPages } from '#core/kit/allPages';
import {
  asNumber,
  asText,
  expectPage,
  expectRecord,
  type Fields,
  type Page,
  recordOf,
  recordsIn,
} from '#core/kit/answers';
import { isServerAvailable } from '#core/offline/availability';
import { isNetworkError } from '#core/offline/offlineWrites';
import { getLaboratoryScope } from '#core/session/requestScope';
import { type ControlledTest, controlTellsOf } from './controlReach';
import { laboratory } from './labCalls';
import type { LabQuery } from './labScope';

/** One control material measured on one instrument for one test. */
export interface QcRun extends Fields {
  _id?: string;
  id?: string;
  laboratoryId?: string;
  equipmentId?: string;
  testId?: string;
  testName?: string;
  lotNumber?: string;
  /** "low", "normal" or "high". */
  level?: string;
  runDate?: string;
  /** "morning", "afternoon" or "night". */
  shift?: string;
  targetMean?: number;
  targetSd?: number;
  performedBy?: string;
  notes?: string;
  /** "passed", "failed" or "overridden"; without one nobody has judged it yet. */
  status?: string;
  /** Somebody released reporting although the run had failed. */
  overridden?: boolean;
}

export interface QcMeasurement extends Fields {
  value: number;
  flagged?: boolean;
  measuredAt?: string;
  /** It waits on this device, and the flag is this device's own. */
  _isLocal?: boolean;
}

export interface QcChartData {
  results: QcMeasurement[];
  /** Patients' results that somebody may have read and that may be wrong because this control failed. */
  doubted?: Fields[];
  targetMean?: number;
  targetSd?: number;
}

/** Whether patients' results of a test on an instrument are kept back. */
export interface QcReportingStatus {
  blocked: boolean;
}

export interface NewQcRun {
  laboratoryId?: string;
  equipmentId: string;
  testId: string;
  testName: string;
  lotNumber: string;
  level: string;
  runDate: string;
  shift: string;
  targetMean: number;
  targetSd: number;
  performedBy?: string;
  notes: string;
}

/** Of their own, or a measurement would stand in the list of runs while it waits. */
const MEASUREMENTS = 'lab-qc-measurements';

/** Whether a value lies more than two standard deviations off; only servers know the other rules. */
export function isFarOff(value: number, { targetMean, targetSd }: Pick<QcRun, 'targetMean' | 'targetSd'>) {
  const sd = asNumber(targetSd) ?? 0;
  return sd > 0 && Math.abs(value - (asNumber(targetMean) ?? 0)) > 2 * sd;
}

/** What was measured here and is not sent yet. */
async function measuredHere(run: QcRun, id: string): Promise<QcMeasurement[]> {
  const { changes } = await waitingWrites();
  return changes
    .filter(each => each.collection === MEASUREMENTS && !each.refused && each.owners.includes(id))
    .flatMap(({ sent }) => {
      const value = asNumber(sent?.body.value);
      if (!sent || value === undefined) return [];
      const measuredAt = new Date(sent.at).toISOString();
      return [{ value, flagged: isFarOff(value, run), measuredAt, _isLocal: true }];
    });
}

const isOpenFailure = ({ status, overridden }: QcRun) =>
  asText(status).toLowerCase() === 'failed' && overridden !== true;

/** Whether the instruments measure right; while they don't, no patient's result may leave the laboratory. */
export const qualityControlService = {
  listQcRuns: async (query?: LabQuery, signal?: AbortSignal): Promise<Page<QcRun>> =>
    expectPage<QcRun>(await laboratory.read('listQcRuns', [], query, signal), 'runs'),
  getQcRunChart: async (run: QcRun, id: string, signal?: AbortSignal): Promise<QcChartData> => {
    const { results, doubted, targetMean, targetSd } = expectRecord(
      await laboratory.read('getQcRunChart', [id], { _noMerge: true }, signal),
    );
    const measured = recordsIn(results);
    return {
      results: [...(measured as QcMeasurement[]), ...(await measuredHere(run, id))],
      doubted: recordsIn(doubted),
      targetMean: asNumber(targetMean),
      targetSd: asNumber(targetSd),
    };
  },
  /** Never from this device: an old answer could release what is blocked by now. */
  getQcReportingStatus: async (
    equipmentId: string,
    testId: string,
    signal?: AbortSignal,
  ): Promise<QcReportingStatus> => {
    const answer = await laboratory.readNow('getQcReportingStatus', [], { equipmentId, testId }, signal);
    return { blocked: expectRecord(answer).blocked === true };
  },
  /** The failed controls that keep results of these tests back, one for each test and instrument. */
  getBlockingRuns: async (tests: readonly ControlledTest[], signal?: AbortSignal): Promise<QcRun[]> => {
    const query = { ...getLaboratoryScope(), status: 'failed' };
    const { rows } = await readAllPages<QcRun>((page, limit) =>
      qualityControlService.listQcRuns({ ...query, page, limit }, signal),
    );
    const failed = rows.filter(run => isOpenFailure(run) && tests.some(test => controlTellsOf(run, test)));
    const each = [...new Map(failed.map(run => [`${run.equipmentId} ${run.testId}`, run])).values()];
    const states = await Promise.all(
      each.map(({ equipmentId, testId }) =>
        qualityControlService.getQcReportingStatus(asText(equipmentId), asText(testId), signal),
      ),
    );
    return each.filter((_, at) => states[at]?.blocked);
  },
  createQcRun: async (run: NewQcRun): Promise<QcRun | undefined> =>
    recordOf<QcRun>(await laboratory.write('createQcRun', [], run), 'run'),
  addQcMeasurement: (id: string, { value }: { value: number }): Promise<unknown> => {
    // Until it arrives the instrument may have failed: it says nothing of what is measured by then.
    const isAway = isNetworkError() || !isServerAvailable('lis');
    const measuredAt = isAway ? new Date(serverNow()).toISOString() : undefined;
    return laboratory.write('addQcMeasurement', [id], { value, measuredAt }, { collection: MEASUREMENTS });
  },
  /** Results leave the laboratory because of it, so it counts only once the server has it. */
  overrideQcRun: (id: string, body: { overrideReason: string; overriddenBy?: string }): Promise<unknown> =>
    laboratory.write('overrideQcRun', [id], body, {
      collection: 'lab-quality-control',
      itemId: id,
      operation: 'update',
      noOffline: true,
    }),
};
