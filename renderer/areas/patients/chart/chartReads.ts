import { outpatientVisitsService } from '#areas/doctor/services/outpatientVisitsService';
import { clinicalFormsService } from '#areas/forms/services/clinicalFormsService';
import { isOfflineError, statusOf } from '#core/http/ApiError';
import { expectList, type Fields, idOf, totalOf } from '#core/kit/answers';
import type { MergedList } from '../services/patientChart';
import { idsOf } from '../services/patientReads';
import { patientService } from '../services/patientService';
import { type PatientVisit, patientVisitOf } from '../services/patientVisit';
import { newestFirst } from '../services/recordDates';
import { loadMedicalVisits } from '../shared/record/recordReads';
import { type ChartNote, mergeNotes } from './notes/chartNotes';

/** The answers that came; fails when none did. */
async function atLeastOne<T>(
  reads: readonly Promise<T>[],
): Promise<{ found: T[]; isPartial: boolean; failure?: unknown }> {
  const results = await Promise.allSettled(reads);
  const found = results.filter(result => result.status === 'fulfilled').map(result => result.value);
  const failed = results.find(result => result.status === 'rejected');
  if (failed && found.length === 0) throw failed.reason;
  return { found, isPartial: failed !== undefined, failure: failed?.reason };
}

const PAGE = 100;

/** Visits of a patient, newest first: the outpatient clinic's and the medical history's, each once. */
export async function loadVisits(
  patientId: string,
  patientName: string,
  signal?: AbortSignal,
): Promise<MergedList<PatientVisit>> {
  const ids = await idsOf(patientId);
  const outpatient = async (): Promise<MergedList<PatientVisit>> => {
    const answer = await outpatientVisitsService.getAllV2({ limit: PAGE, search: patientName }, signal);
    // The list is searched by a name that other people may have too.
    const rows = expectList(answer, 'visits')
      .map(patientVisitOf)
      .filter(visit => ids.includes(visit.patientId));
    return { rows, isPartial: (totalOf(answer) ?? 0) > PAGE };
  };
  const history = loadMedicalVisits(patientId, signal);
  const { found, isPartial, failure } = await atLeastOne([outpatient(), history]);
  const seen = new Set<string>();
  const rows = found
    .flatMap(list => list.rows)
    .filter(visit => {
      const id = visit._id;
      if (id && seen.has(id)) return false;
      seen.add(id);
      return true;
    });
  // Half of what this device knows is no "none".
  if (rows.length === 0 && isOfflineError(failure)) throw failure;
  return {
    rows: newestFirst(rows, visit => visit.at),
    isPartial: isPartial || found.some(list => list.isPartial),
  };
}

/** A facility that has no such place, or keeps it from this person, has no notes there. */
const orNone = (reading: Promise<Fields[]>): Promise<Fields[] | undefined> =>
  reading.catch(error => ([400, 403, 404].includes(statusOf(error) ?? 0) ? [] : undefined));

/** Doctors write there too. */
async function loadSheetNotes(patientId: string, signal?: AbortSignal): Promise<Fields[]> {
  const { rows } = await clinicalFormsService.listEntries<Fields>(
    'CONTINUATION_SHEET',
    { patientId },
    signal,
  );
  return rows.map(entry => ({
    _id: `sheet ${idOf(entry)}`,
    note: entry.content,
    createdAt: entry.entryDate,
    authorName: [entry.authorName, 'continuation sheet', entry.isSigned !== true && 'not signed']
      .filter(Boolean)
      .join(' · '),
  }));
}

/** Some servers keep what nurses write among the entries of the chart. */
const loadNursingNotes = async (patientId: string, signal?: AbortSignal): Promise<Fields[]> =>
  (await patientService.getChartEntries(patientId, signal)).filter(
    ({ entryType }) => entryType === 'nursing_note',
  );

/** What doctors and nurses wrote about a patient, newest first. */
export async function loadNotes(patientId: string, signal?: AbortSignal): Promise<MergedList<ChartNote>> {
  const [notes, ...others] = await Promise.all([
    atLeastOne([
      patientService.getMedicalNotes(patientId, signal),
      patientService.getPatientNotes(patientId, signal),
    ]),
    orNone(loadNursingNotes(patientId, signal)),
    orNone(loadSheetNotes(patientId, signal)),
  ]);
  return {
    rows: mergeNotes([...notes.found, ...others.map(found => found ?? [])]),
    isPartial: notes.isPartial || others.includes(undefined),
  };
}
