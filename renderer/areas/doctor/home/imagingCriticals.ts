/*
 * Reads the signed imaging reports that are critical and still open, and maps them to the row
 * shape used for other critical results. Each signed status is read page by page, with a stop for
 * servers that ignore the filter; the answers are then merged, filtered again and mapped.
 * `readCriticalImages` knows nothing of the doctor, so `ownImaging` has to be applied to its
 * result before it is shown as theirs.
 */
import { asAmended } from '#areas/laboratory/services/amendments';
import { isCriticalImage, isOpenCriticalImage } from '#areas/laboratory/services/criticalResults';
import {
  type ImagingRequest,
  imagingRequestsService,
} from '#areas/laboratory/services/imagingRequestsService';
import { withSide } from '#areas/laboratory/services/studySide';
import { getUserDisplayName } from '#core/display/names';
import { statusOf } from '#core/http/ApiError';
import { readAllPages } from '#core/kit/allPages';
import { asText, firstOf, idOf, isRecord } from '#core/kit/answers';
import { parseMoment, timeNow } from '#core/kit/dates';
import { namesakeFacts } from '#ui/people/namesakeFacts';
import type { CriticalResultItem } from './homeRules';

/** Reports that the imaging department marked critical; whose they are is decided by `ownImaging`. */
export interface CriticalImage extends CriticalResultItem {
  /**
   * The ids found on the request for the doctor or requesting clinician; `ownImaging` accepts a
   * match with any of them.
   */
  doctorIds: string[];
}

/**
 * Limits the reading only where a server sends uncritical reports as well; it is no limit on the
 * age of what is shown.
 */
const DAYS = 14;
const SIGNED = ['reported', 'dispatched'];

function criticalImage(request: ImagingRequest): CriticalImage {
  const patient = isRecord(request.patient) ? request.patient : {};
  const clinician = request.requestingClinician;
  const reportedAt = asText(request.reportedAt);
  const study = asText(firstOf(request.studyDescription, request.bodyPart, request.modality));
  // Gives a list of one or of none, so that spreading it leaves out the sections without text.
  const text = (name: string, value: unknown) => (asText(value) ? [{ name, value, flag: '' }] : []);
  return {
    key: `img:${idOf(request)}:${reportedAt}`,
    source: 'imaging',
    id: idOf(request),
    name: withSide(study, request.laterality) || 'Imaging result',
    value: asAmended(asText(request.impression)),
    unit: '',
    domain: 'imaging',
    patientId: asText(request.patientId) || idOf(patient),
    patientName: asText(request.patientName) || getUserDisplayName(patient),
    whose: namesakeFacts({ ...patient }),
    location: '',
    resultedAt: reportedAt || undefined,
    timeAgo: '',
    fields: [
      ...text('Findings', request.findings),
      ...text('Impression', request.impression),
      ...text('Recommendations', request.recommendations),
    ],
    requestNumber: request.requestNumber,
    orderedBy: request.requestingClinicianName || getUserDisplayName(clinician ?? {}),
    doctorIds: [request.doctorId, request.requestingClinicianId, clinician?.userId, clinician]
      .map(idOf)
      .filter(Boolean),
  };
}

/**
 * The critical ones alone, however old: nobody has taken note of them. A server that sends all reports is asked for those
 * of the last days, the newest first: a busy department signs more than one page of them.
 */
async function readSigned(status: string, since: number, signal?: AbortSignal): Promise<ImagingRequest[]> {
  // Set while one page is handled and looked at before the next is requested; each call of
  // `readSigned` has its own.
  let isPast = false;
  const { rows } = await readAllPages<ImagingRequest>(
    async (page, limit) => {
      // An empty page ends the reading without another request.
      if (isPast) return { rows: [] };
      const query = { status, resultStatus: 'critical', page, limit };
      const found = await imagingRequestsService.getRequests(query, signal);
      const last = found.rows.at(-1);
      // The last row is the oldest of its page, as the newest come first. Without a readable date
      // it counts as 0 and so as old.
      const isOld = (parseMoment(last?.requestedAt ?? last?.createdAt)?.getTime() ?? 0) < since;
      // Age alone does not stop the reading. A page of nothing but critical reports looks like a
      // filtered answer and is followed to its end; one ordinary report among them shows that the
      // filter was ignored.
      isPast = isOld && !found.rows.every(isCriticalImage);
      return found;
    },
    { keys: ['rows'], maxPages: 20 },
  );
  // These may still include ordinary reports; the caller sorts them out.
  return rows;
}

/**
 * Both statuses are read at the same time and share one starting point for the last days.
 */
export async function readCriticalImages(signal?: AbortSignal): Promise<CriticalImage[]> {
  const since = timeNow().getTime() - DAYS * 86_400_000;
  const signed = await Promise.all(
    SIGNED.map(status =>
      readSigned(status, since, signal).catch(error => {
        // A facility without imaging has none.
        if ([403, 404].includes(statusOf(error) ?? 0)) return [];
        // Any other failure rejects the whole reading, so that half a list is never taken for all
        // critical reports.
        throw error;
      }),
    ),
  );
  // The check needs the fields of the raw request, so it runs before the mapping.
  return signed.flat().filter(isOpenCriticalImage).map(criticalImage);
}

/** Those that this doctor asked for, and those of their patients. */
export const ownImaging = (
  images: readonly CriticalImage[],
  doctorId: string,
  patientIds: ReadonlySet<string>,
): CriticalImage[] =>
  images.filter(image => image.doctorIds.includes(doctorId) || patientIds.has(image.patientId));
