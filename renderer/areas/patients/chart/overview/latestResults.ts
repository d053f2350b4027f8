import { isOpenCriticalImage } from '#areas/laboratory/services/criticalResults';
import type { ImagingRequest } from '#areas/laboratory/services/imagingRequestsService';
import type { LabResult } from '#areas/laboratory/services/labResult';
import { firstOf } from '#core/kit/answers';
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

/** Pictures of the last 30 days on which something was found. Critical ones stand above all results until somebody has taken note. */
export const imagesWithFindings = (requests: readonly ImagingRequest[]): ImagingRequest[] =>
  newestFirst(
    requests.filter(
      request =>
        hasImagingReport(request) &&
        ['abnormal', 'critical'].includes(keyOf(request.resultStatus)) &&
        !isOpenCriticalImage(request) &&
        timeNow().getTime() - timeOf(imageReportedAt(request)) < RECENT_MS,
    ),
    imageReportedAt,
  );
