/*
 * Gathers the saved medical reports of a patient from all the lists of the service and pairs each
 * with a document to print it on. The lists are asked at the same time, and each answer is then
 * read by itself, so one bad list does not hide the others. A kind with a form uses it; otherwise
 * a paper is built from the saved values, guessing from each value how it should be printed.
 */
import { asText, type Fields, isRecord } from '#core/kit/answers';
import { code, person, type RecordBy, recordReader, text } from '#core/kit/records';
import { inWords, newestFirst } from '#core/kit/words';
import { medicalReportsService } from '../services/medicalReportsService';
import { fitnessToTravel, nextOfKinCertificate } from './certificates';
import { casualtyReport, incidentReport, medicalBill } from './incidentReports';
import { type DocumentField, type FormValue, isBillLine, type MedicalDocument } from './medicalDocument';
import { mortalityReport } from './mortalityReport';
import { finalReport, interimReport, surgeonOpLog, traumaReport } from './reports';

const savedReport = recordReader('report', {
  title: text('title'),
  status: code('status'), // draft, signed, published
  author: person('authorName', 'author', 'createdByName', 'createdBy', 'authorId'),
  writtenAt: text('createdAt', 'updatedAt'),
  notes: text('notes'),
  signature: text('signatureDataUrl'),
  // Form data that is not an object becomes an empty one, so a paper can still be built from it.
  // The cast checks nothing about the single values.
  values: (record: Fields) => (isRecord(record.formData) ? record.formData : {}) as Record<string, FormValue>,
});

/**
 * The answer stays unknown until the record reader has gone through it.
 */
type List = (patientId: string) => Promise<unknown>;

const service = medicalReportsService;
/** Every kind of report, with its form where this application has one. */
const KINDS: readonly [label: string, list: List, form?: MedicalDocument][] = [
  ['Casualty reports', service.listCasualty, casualtyReport],
  ['Interim reports', service.listInterim, interimReport],
  ['Final reports', service.listFinal, finalReport],
  ['Incident reports', service.listIncident, incidentReport],
  ['Mortality reports', service.listMortality, mortalityReport],
  ['Trauma reports', service.listTrauma, traumaReport],
  ['Medical bills', service.listMedicalBill, medicalBill],
  ['Fitness to travel', service.listFitnessToTravel, fitnessToTravel],
  ['Next of kin certificates', service.listNextOfKin, nextOfKinCertificate],
  ['Operation logs', service.listSurgeonOpLog, surgeonOpLog],
];

export interface SavedReport extends RecordBy<typeof savedReport> {
  document: MedicalDocument;
}

/**
 * Guesses the kind from the value alone. "2026-12-30" has ten characters and is a day;
 * "2026-12-30T10:00" is longer and is a moment. An empty array counts as a list.
 */
const kindOf = (value: FormValue): DocumentField['kind'] => {
  if (typeof value === 'boolean') return 'check';
  if (Array.isArray(value)) return value.some(isBillLine) ? 'bill' : 'list';
  const text = asText(value);
  if (/^\d{4}-\d\d-\d\d(T.*)?$/.test(text)) return text.length > 10 ? 'moment' : 'day';
  return text.length > 60 ? 'long' : 'text';
};

/** The paper of a report whose form is not known here: everything that was saved, under the names of its fields. */
export const paperOf = (title: string, values: Record<string, FormValue>): MedicalDocument => ({
  title,
  filePrefix: `${title.replace(/\W+/g, '_')}_`,
  sections: [
    {
      title: 'Report',
      fields: Object.entries(values).map(([name, value]) => ({
        name,
        label: inWords(name),
        kind: kindOf(value),
      })),
    },
  ],
});

/** The reports of all kinds, newest first, and the kinds that could not be read; fails when none could. */
export async function listSavedReports(patientId: string) {
  // Settled answers keep the order of the kinds, so the position of an answer tells which kind it
  // belongs to.
  const answers = await Promise.allSettled(KINDS.map(([, list]) => list(patientId)));
  const missing: string[] = [];
  const reports = answers.flatMap((answer, at): SavedReport[] => {
    const [label, , form] = KINDS[at]!;
    try {
      // Thrown on purpose, so that a failed request and an answer that cannot be read end in the
      // same place below.
      if (answer.status === 'rejected') throw answer.reason;
      return savedReport.list(answer.value).map(report => ({
        ...report,
        document: form ?? paperOf(report.title || label, report.values),
      }));
    } catch (error) {
      missing.push(label);
      // Reached only when the last kind has failed as well; its error then stands for all of them.
      if (missing.length === KINDS.length) throw error;
      return [];
    }
  });
  return { reports: newestFirst(reports, report => report.writtenAt), missing };
}
