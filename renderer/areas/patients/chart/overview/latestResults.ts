import { type CriticalResult, isOpenCriticalImage } from '#areas/laboratory/services/criticalResults';
import type { ImagingRequest } from '#areas/laboratory/services/imagingRequestsService';
import type { LabResult } from '#areas/laboratory/services/labResult';
import { firstOf, idOf } from '#core/kit/answers';
import { parseMoment, timeNow, toIsoDay } from '#core/kit/dates';
import { newestFirst, timeOf } from '../../services/recordDates';
import { keyOf } from '../../shared/cards/cardVocabulary';
import { hasImagingReport } from '../../shared/cards/ImagingRequestCard';
import { resultRank } from '../../shared/results/resultTexts';

const MOST = 6;

/** The results of the newest day, what is abnormal first. Only normal ones are ever left out. */
export function latestResults(results: readonly LabResult[]): { shown: LabResult[]; hidden: number } {
  const dayOf = ({ resultedAt }: LabResult) => {
    const time = parseMoment(resultedAt);
    return time ? toIsoDay(time) : '';
  };
  const sorted = newestFirst(results, result => result.resultedAt);
  const ofDay = sorted.filter(result => dayOf(result) === dayOf(sorted[0]!));
  const ranked = ofDay.toSorted((a, b) => resultRank(b) - resultRank(a));
  const shown = ranked.filter((result, at) => at < MOST || resultRank(result) > 0);
  return { shown, hidden: ranked.length - shown.length };
}

const RECENT_MS = 30 * 86_400_000;

export const imageReportedAt = ({ reportedAt, requestedAt, createdAt }: ImagingRequest): string =>
  String(firstOf(reportedAt, requestedAt, createdAt) ?? '');

/**
 * Pictures of the last 30 days on which something was found, and critical ones of any age until somebody has taken note.
 * What stands above all results, as critical, is not repeated; where that could not be loaded, it stands here.
 */
export const imagesWithFindings = (
  requests: readonly ImagingRequest[],
  above: readonly Pick<CriticalResult, 'id' | 'source'>[],
): ImagingRequest[] =>
  newestFirst(
    requests.filter(
      request =>
        hasImagingReport(request) &&
        ['abnormal', 'critical'].includes(keyOf(request.resultStatus)) &&
        !above.some(({ id, source }) => source === 'imaging' && id === idOf(request)) &&
        (isOpenCriticalImage(request) || timeNow().getTime() - timeOf(imageReportedAt(request)) < RECENT_MS),
    ),
    imageReportedAt,
  );
