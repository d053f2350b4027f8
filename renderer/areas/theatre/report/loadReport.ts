/*
 * Produces the report to show for one booking, by one of two paths. A published report is returned
 * with its stored fields and photos. Otherwise the records of the operation are read side by side
 * and handed to draftReport, and a record that can't be read is named in missing instead of
 * stopping the draft.
 */
import { nameOnPaper } from '#areas/patients/services/nameOnPaper';
import { patientService } from '#areas/patients/services/patientService';
import { loadRosterZone } from '#areas/staff/services/useRosterClock';
import { asText } from '#core/kit/answers';
import { getFacilityName } from '#core/session/sessionStore';
import { operatingTheatresService as theatres } from '../services/operatingTheatresService';
import type { TheatreBooking } from '../services/theatreBooking';
import type { OperationPhoto } from '../services/theatreRecords';
import { draftReport, type OperativeReportFields, withEmpty } from './reportDraft';

export interface LoadedReport {
  isPublished: boolean;
  fields: OperativeReportFields;
  photos: OperationPhoto[];
  publishedAt: string;
  publishedByName: string;
  /** What the draft had to do without: a gap must not read as "none". */
  missing: string[];
}

/**
 * The published report, or a draft from the records of the operation. Whether one was published has to be known: where
 * that can't be asked, this fails, since a draft could take the place of the report.
 */
export async function loadReport(
  bookingId: string,
  booking: TheatreBooking,
  signal?: AbortSignal,
): Promise<LoadedReport> {
  const stored = await theatres.getReport(bookingId, signal);
  const { publishedAt, publishedByName } = stored;
  if (stored.published) {
    const fields = withEmpty(stored.fields);
    // Only the name goes through nameOnPaper; the other fields keep their stored text.
    const patientName = await nameOnPaper(fields.patientName, booking.patientId);
    return {
      isPublished: true,
      fields: { ...fields, patientName },
      photos: stored.photos,
      publishedAt,
      publishedByName,
      missing: [],
    };
  }

  const missing: string[] = [];
  // Turns a rejected read into undefined plus an entry in missing, so one failure doesn't make
  // Promise.all reject and lose the other answers.
  const read = <Found>(what: string, work: Promise<Found>): Promise<Found | undefined> =>
    work.catch(() => {
      missing.push(what);
      return undefined;
    });
  // Results are matched by position, so a read added to the list needs its name at the same place
  // here. Without a patientId nothing is asked, and the patient doesn't count as missing.
  const [notes, anaesthesia, implants, specimens, orders, photos, counts, recovery, checklist, patient] =
    await Promise.all([
      read('the operative notes', theatres.getOperativeNoteByBooking(bookingId, signal)),
      read('the anaesthesia record', theatres.getAnaesthesiaByBooking(bookingId, signal)),
      read('the implants', theatres.getImplantsByBooking(bookingId, signal)),
      read('the specimens', theatres.getSpecimensByBooking(bookingId, signal)),
      read('the post-op orders', theatres.getPostOpOrders(bookingId, signal)),
      read('the photos', theatres.getPhotos(bookingId, signal)),
      read('the surgical counts', theatres.getCountsByBooking(bookingId, signal)),
      read('the recovery record', theatres.getRecoveryByBooking(bookingId, signal)),
      read('the safety checklist', theatres.getChecklist(bookingId, signal)),
      booking.patientId ? read('the patient', patientService.getById(booking.patientId)) : undefined,
    ]);
  // A zone that can't be loaded is not reported as missing; the draft is then made with zone
  // undefined.
  const zone = await loadRosterZone(signal).catch(() => undefined);
  const sources = { notes, anaesthesia, implants, specimens, orders, counts, recovery, checklist, patient };
  return {
    isPublished: false,
    fields: draftReport({ ...sources, booking, hospital: asText(getFacilityName()), zone }),
    photos: photos ?? [],
    publishedAt: '',
    publishedByName: '',
    missing,
  };
}
