/*
 * Fetches one examination by id and origin and brings both kinds into the same Study shape, so a
 * caller need not know which service answered. The private reader picks the service by origin:
 * in-house ids go to the imaging requests, every other origin to the radiology portal. The
 * exported function wraps that reader and only steps in when it rejects. Nothing is kept between
 * calls, and the caller's signal goes through to the request.
 */
import { ApiError, isOfflineError } from '#core/http/ApiError';
import { imagingRequestsService } from '../../services/imagingRequestsService';
import { radiologyPortalService } from '../../services/radiologyPortalService';
import type { ReportTexts } from '../../shared/imaging/SignedReport';
import { referredResult, toReferredWorklistRow, toWorklistRow, type WorklistRow } from '../worklistRules';

/** One examination with its report and the way to its pictures. */
export interface Study {
  row: WorklistRow;
  report: ReportTexts;
  /**
   * Filled for in-house examinations only; the referred branch leaves it out.
   */
  orthancStudyId?: string;
  studyInstanceUid?: string;
}

const NOT_HERE = 'This request isn’t available offline yet. Reconnect and try again.';

async function read(id: string, origin: WorklistRow['origin'], signal: AbortSignal): Promise<Study> {
  if (origin === 'in-house') {
    const request = await imagingRequestsService.getRequestById(id, signal);
    const { findings, impression, recommendations, resultStatus, reportedByName, reportedAt } = request;
    return {
      row: toWorklistRow(request),
      report: { findings, impression, recommendations, resultStatus, reportedByName, reportedAt },
      orthancStudyId: request.orthancStudyId,
      studyInstanceUid: request.studyInstanceUid,
    };
  }
  // The portal names the signing fields differently: verifiedBy becomes reportedByName, resultedAt
  // becomes reportedAt, and the result status is worked out from the whole item.
  const item = await radiologyPortalService.getPortalRequest(id, signal);
  const { findings, impression, recommendations, verifiedBy, resultedAt } = item;
  return {
    row: toReferredWorklistRow(item),
    report: {
      findings,
      impression,
      recommendations,
      resultStatus: referredResult(item),
      reportedByName: verifiedBy,
      reportedAt: resultedAt,
    },
    studyInstanceUid: item.studyInstanceUid,
  };
}

export const loadStudy = (id: string, origin: WorklistRow['origin'], signal: AbortSignal): Promise<Study> =>
  read(id, origin, signal).catch(error => {
    // A timeout keeps its own error although it may count as offline; whatever else fails is
    // thrown on unchanged.
    throw isOfflineError(error) && !error.isTimeout ? new ApiError(NOT_HERE, { isOffline: true }) : error;
  });
