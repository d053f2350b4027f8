import { isOfflineError } from '#core/http/ApiError';
import { serverNow } from '#core/http/serverTime';
import { asText, type Fields } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { silentFor } from '#core/offline/availability';
import type { ResultValues } from '../services/labRecords';
import { labRequestsService } from '../services/labRequestsService';
import { markOf, type TestFindings } from '../services/testFindings';
import { inWords } from '../shared/samples/specimenChoices';
import {
  criticalBefore,
  enteredMeanwhile,
  isCritical,
  isFlagCritical,
  isHeld,
  pairResults,
  type ResultEntryRow,
  resultFlag,
  savedText,
  valuesOf,
} from './resultRules';

/** A value of which somebody has to be told: it is critical, or a critical one was wrong. */
export interface CriticalResultNotice {
  resultId: string;
  /** When somebody was last told of it, as it was saved. */
  notifiedAt: string;
  /** Whom to tell in place of somebody who has left or is away. */
  hearerName: string;
  /** Theirs, or that of whoever ordered it. */
  hearerPhone: string;
  testName: string;
  value: string;
  unit: string;
  referenceRange: string;
  flag: string;
  /** The critical value that was saved before and is wrong: whoever was told of it has to hear that. */
  before?: string;
}

export interface SavedResults {
  notices: CriticalResultNotice[];
  /** Why the rest could not be saved. */
  failure?: string;
  /** Saved, but kept back by the laboratory's server: the doctor does not get it yet. */
  heldBack?: string;
}

/** Pressing once more must not turn this into an overwriting. */
class EnteredMeanwhile extends Error {}

interface Entry {
  requestId: string;
  lines: readonly ResultEntryRow[];
  notes: string;
  equipmentId: string;
  /** Of a mixed request the instrument has measured a part. */
  isMeasuredThere?: (result: TestFindings) => boolean;
  /** When the sample was taken. */
  collectedAt?: string;
  /** What earlier tries of this form have sent. */
  tried?: readonly ResultEntryRow[];
  /** When the sample before it was given up, as the form knew it. */
  sampleRejectedAt?: string;
}

/** Somebody may have given the sample up while the form was open: what was found in it may be true of another person. */
async function checkSample({ requestId, sampleRejectedAt = '' }: Entry): Promise<void> {
  const order = await labRequestsService.getById(requestId).catch(failure => {
    if (!isOfflineError(failure)) throw failure;
  });
  if (!order || (!order.isSampleRejected && order.sampleRejectedAt === sampleRejectedAt)) return;
  const why = inWords(order.sampleCondition);
  throw new Error(
    `This sample was rejected meanwhile${why && ` (${why})`}. Nothing was saved: another one has to be taken.`,
  );
}

/** What the server says of a critical value; nothing where it judges it otherwise. */
function criticalFlagOf(saved: TestFindings, fieldName: string): Fields | undefined {
  const flag = markOf(saved, fieldName);
  return flag.isCritical === true ? flag : undefined;
}

/** The server judges, but without a connection nobody would: what the person saw counts too. */
function noticesOf(
  answer: TestFindings,
  resultId: string,
  lines: readonly ResultEntryRow[],
  beforeOf: (line: ResultEntryRow) => string,
): CriticalResultNotice[] {
  const isJudged = answer.isCritical;
  const critical = lines.filter(
    line => criticalFlagOf(answer, line.fieldName) || isCritical(line) || isFlagCritical(line),
  );
  const judged = critical.length > 0 ? critical : isJudged ? lines.slice(0, 1) : [];
  return lines.flatMap(line => {
    const [isNow, before] = [judged.includes(line), beforeOf(line)];
    if (!isNow && !before) return [];
    const flag =
      asText(criticalFlagOf(answer, line.fieldName)?.flag) ||
      (isFlagCritical(line) && resultFlag(line)) ||
      'Critical';
    return {
      resultId,
      notifiedAt: answer.notifiedAt,
      hearerName: answer.hearerName,
      hearerPhone: answer.hearerPhone,
      testName: line.testName,
      value: savedText(line),
      unit: line.unit,
      referenceRange: line.referenceRange,
      flag: isNow ? flag : '',
      ...(before && { before }),
    };
  });
}

/** Hands a saved result on to the dispatch queue: with the values that were entered here, never with others. */
async function release(
  { _id: resultId, testName }: TestFindings,
  requestId: string,
  entered: ResultValues,
): Promise<string | undefined> {
  try {
    await labRequestsService.completeResult(resultId, requestId, entered, testName);
    await labRequestsService.verifyResult(resultId, requestId, entered, testName);
    return undefined;
  } catch (failure) {
    return isOfflineError(failure) ? undefined : apiErrorMessage(failure);
  }
}

/**
 * Saves every value onto its own record. What was saved before a failure stays saved, and is told; a second try
 * sends only the rest, since a critical value that arrives anew counts as told to nobody.
 */
export async function saveResults(entry: Entry): Promise<SavedResults> {
  const {
    requestId,
    lines,
    notes,
    equipmentId,
    collectedAt = '',
    tried,
    isMeasuredThere = () => true,
  } = entry;
  const begun = performance.now();
  await checkSample(entry);
  const results = await labRequestsService.getResults(requestId);
  // Nothing has answered since: what is saved now will wait.
  const isAway = silentFor('lis') > performance.now() - begun;
  const resultedAt = isAway ? new Date(serverNow()).toISOString() : undefined;
  if (results.length === 0)
    throw new Error('No result entity found for this request. The backend may not have created one yet.');
  const pairs = [...pairResults(lines, results)].filter(([result]) => result._id);
  if (pairs.length === 0) throw new Error('Could not match entered values to result records.');
  const conflict = enteredMeanwhile(pairs, collectedAt, tried);
  if (conflict) throw new EnteredMeanwhile(conflict);
  const saved: SavedResults = { notices: [] };
  for (const [index, [result, own]] of pairs.entries()) {
    const resultId = result._id;
    const measuredOn = isMeasuredThere(result) ? equipmentId : '';
    const values: ResultValues = valuesOf(own, measuredOn, index === 0 ? notes : '');
    if (resultedAt) values.resultedAt = resultedAt;
    try {
      const { doubtedAt } = own.find(line => line.doubtedAt) ?? {};
      const isThere = isHeld(result, values, collectedAt, doubtedAt);
      const answer = isThere
        ? result
        : await labRequestsService.saveResultValues(resultId, values, requestId, result);
      const beforeOf = (line: ResultEntryRow) => (isThere ? '' : criticalBefore(result, line, collectedAt));
      if (!isThere || !result.notifiedAt) saved.notices.push(...noticesOf(answer, resultId, own, beforeOf));
      if (isThere && result.status === 'verified') continue;
    } catch (failure) {
      if (saved.notices.length === 0) throw failure;
      return { ...saved, failure: apiErrorMessage(failure, 'Failed to enter results.') };
    }
    saved.heldBack = (await release(result, requestId, values)) ?? saved.heldBack;
  }
  const kept = new Set(pairs.flatMap(([, own]) => own));
  const lost = lines.filter(line => !kept.has(line)).map(({ testName }) => testName);
  if (lost.length === 0) return saved;
  return { ...saved, failure: `The laboratory's server has no record for ${lost.join(', ')}.` };
}
