/*
 * Reads loosely shaped answers about a clinic's patients, catalogue and board into records with
 * fixed fields. Readers are nested through `many`: a patient holds episodes, an episode visits, a
 * visit its diagnoses and tests. An inner reader has to stand above the one that takes it, because
 * these constants are used while the module loads. The record types are derived from the readers,
 * so a field changed in a reader changes its type, too. Lists of options go through `choicesIn`,
 * which brings plain values and records to one shape.
 */
import { asNumber, asText, type Fields, firstOf, idOf, inside, isRecord, listOf } from '#core/kit/answers';
import { code, flag, many, number, type RecordBy, recordReader, reference, text } from '#core/kit/records';
import { drugsIn } from './clinicMedicines';

export interface ClinicChoice {
  value: string;
  label: string;
}

/**
 * A plain 'low' becomes both value and label, and `{ code: 'N' }` gives 'N' for both. `code`
 * stands in only where `value` is null or undefined, but an empty label also falls back to the
 * value.
 */
export const choicesIn = (list: unknown): ClinicChoice[] =>
  listOf<unknown>(list).map(each =>
    isRecord(each)
      ? {
          value: asText(each.value ?? each.code),
          label: asText(each.label) || asText(each.value ?? each.code),
        }
      : { value: asText(each), label: asText(each) },
  );

/**
 * Anything but a list gives an empty one. Entries without an id are dropped, so positions may
 * differ from those in the answer.
 */
const texts = (name: string) => (record: Fields) =>
  Array.isArray(record[name]) ? (record[name] as unknown[]).map(each => idOf(each)).filter(Boolean) : [];

const diagnosis = recordReader('diagnosis', {
  syndrome: text('syndrome', 'code'),
  regimenCode: text('regimenCode'),
  otherText: text('otherText'),
  /** The pharmacy's orders that were made for it. */
  prescriptionIds: texts('prescriptionIds'),
  prescribedAt: text('prescribedAt'),
});
export type StiDiagnosis = RecordBy<typeof diagnosis>;

const visitLab = recordReader('test', {
  test: text('test'),
  /** Empty while it is pending. */
  result: text('result'),
  detail: record => inside(record.detail),
  pointOfCare: flag('pointOfCare'),
  kitName: text('kitName'),
  lotNumber: text('lotNumber'),
  receivedAt: text('receivedAt'),
  /** "lis", "poc" or "manual". */
  resultSource: code('resultSource'),
  serviceRequestId: reference('serviceRequestId'),
  observationId: reference('observationId'),
  orderedAt: text('orderedAt'),
  lisRequestNumber: text('lisRequestNumber'),
  lisValue: text('lisValue'),
  needsReview: flag('needsReview'),
});
export type StiVisitLab = RecordBy<typeof visitLab>;

const hctOutcome = recordReader('record', {
  serialNo: text('serialNo'),
  finalResult: code('finalResult'),
  testingDeclined: flag('testingDeclined'),
  knownPositive: flag('knownPositive'),
});

/**
 * `labsPending` may come as a list or as a count: a list of three entries and the number 3 both
 * give 3, and what can't be read gives 0. `answers` hands on the very record that it is given, not
 * a copy, so a change to it would reach the source.
 */
const visit = recordReader('visit', {
  visitKind: code('visitKind'),
  visitDate: text('visitDate'),
  stage: code('stage'),
  diagnoses: many(diagnosis, 'diagnoses'),
  labs: many(visitLab, 'labs'),
  /** How many tests wait for a result. */
  labsPending: ({ labsPending }) =>
    Array.isArray(labsPending) ? labsPending.length : (asNumber(labsPending) ?? 0),
  labsNotDone: flag('labsNotDone'),
  hct: many(hctOutcome, 'hct'),
  anogenitalExam: record => inside(record.anogenitalExam),
  syphilisStage: code('syphilisStage'),
  /** The number after "1:". */
  rprTitreNum: number('rprTitreNum'),
  reviewDate: text('reviewDate'),
  reviewAssessment: text('reviewAssessment'),
  signedAt: text('signedAt'),
  voided: flag('voided'),
  voidReason: text('voidReason'),
  updatedAt: text('updatedAt'),
  /** Every answer of the visit, by the names of its fields. */
  answers: record => record,
});
export type StiVisit = RecordBy<typeof visit>;

const contact = recordReader('contact', {
  name: text('name'),
  deptRegNo: text('deptRegNo'),
  createdAt: text('createdAt'),
});

/**
 * The episode's own `episodeNo` is read as a number, that of `index` as text: convert one before
 * comparing them. `index` is undefined unless the answer holds a record there.
 */
const episode = recordReader('episode', {
  episodeNo: number('episodeNo'),
  status: code('status'),
  outcome: code('outcome'),
  sexRecorded: text('sexRecorded'),
  reasonForVisit: text('reasonForVisit'),
  referredFrom: text('referredFrom'),
  reinfectionOfEpisodeId: reference('reinfectionOfEpisodeId'),
  /** Whoever takes the client over reads here which doses are due. */
  closeNote: text('closeNote'),
  reopenReason: text('reopenReason'),
  /** The card that this client got for partners, and who came in on it. */
  partnerCardIssued: text('partnerCardIssued'),
  contacts: many(contact, 'contacts'),
  /** On whose card this client came in. */
  index: ({ index }) =>
    isRecord(index)
      ? { name: asText(index.name), deptRegNo: asText(index.deptRegNo), episodeNo: asText(index.episodeNo) }
      : undefined,
  visits: many(visit, 'visits'),
  answers: record => record,
});
export type StiEpisode = RecordBy<typeof episode>;

/**
 * Serves both the doses that are due and the clinicians' reviews, so a change here reaches both
 * lists of the patient.
 */
const booked = recordReader('booking', { notes: text('notes'), due: text('due', 'dueOn', 'dueAt') });
export type StiBooking = RecordBy<typeof booked>;

export const stiPatientOf = recordReader('client', {
  patientId: reference('patientId', 'patient'),
  nuic: text('nuic'),
  nuicApplies: flag('nuicApplies'),
  defaultSex: text('defaultSex'),
  canPrescribe: flag('canPrescribe'),
  episodes: many(episode, 'episodes'),
  dosesDue: many(booked, 'dosesDue'),
  clinicianReviews: many(booked, 'clinicianReviews'),
});
export type StiPatientRecord = RecordBy<typeof stiPatientOf>;

const regimen = recordReader('regimen', {
  code: text('code', 'value'),
  label: text('label'),
  // A regimen that names no number of doses counts as one dose. Only a missing number is replaced:
  // a 0 would stay 0.
  doses: record => number('doses')(record) ?? 1,
  /** None: dosed by weight, and prescribed from the patient's record. */
  drugs: record => drugsIn(record.drugs),
});
export type StiRegimen = RecordBy<typeof regimen>;

/**
 * An empty list of `sexes` stays an empty list and doesn't mean everybody; only something that is
 * no list becomes undefined.
 */
const syndrome = recordReader('syndrome', {
  value: text('value', 'code'),
  label: text('label'),
  /** Undefined: for everybody. */
  sexes: ({ sexes }) => (Array.isArray(sexes) ? sexes.map(asText) : undefined),
  regimens: many(regimen, 'regimens'),
});
export type StiSyndrome = RecordBy<typeof syndrome>;

const testSpec = recordReader('test', {
  value: text('value', 'test'),
  label: text('label'),
  // Only the values are kept; labels that come with the options are dropped here.
  results: ({ results }) => choicesIn(results).map(({ value }) => value),
  /** What else is written down of it: a list of options, `{ multi: options }`, or anything for free text. */
  detail: record => inside(record.detail),
});
export type StiLabTestSpec = RecordBy<typeof testSpec>;

/**
 * Keeps the keys as they come and turns each label into text.
 */
const labels = (value: unknown): Readonly<Record<string, string>> =>
  Object.fromEntries(Object.entries(inside(value)).map(([key, label]) => [key, asText(label)]));

export const stiCatalogueOf = recordReader('catalogue', {
  syndromes: many(syndrome, 'syndromes'),
  // The spread stands last, so the catalogue's own labels win key by key: `{ M: 'Men' }` gives
  // Men, Female and Transgender.
  sexLabels: ({ sexLabels }) => ({ M: 'Male', F: 'Female', TG: 'Transgender', ...labels(sexLabels) }),
  reasonsForVisit: record => choicesIn(record.reasonsForVisit),
  referredFrom: record => choicesIn(record.referredFrom),
  targetPopulations: record => choicesIn(record.targetPopulations),
  spouseCounts: record => choicesIn(record.spouseCounts),
  outcomes: record => choicesIn(record.outcomes),
  stages: record => choicesIn(record.stages),
  reviewAssessments: record => choicesIn(record.reviewAssessments),
  complicationTypes: record => choicesIn(record.complicationTypes),
  // Has no defaults, unlike `sexLabels`: a result without a label gives undefined, though the type
  // promises a string.
  labResultLabels: record => labels(record.labResultLabels),
  /** The tests that are offered at a first visit. */
  labTests: record => listOf<Fields>(firstOf(record.labTests, record.tests)).map(testSpec),
});
export type StiCatalogue = RecordBy<typeof stiCatalogueOf>;

/**
 * A plain set of fields, not a reader, so that it can be spread into several readers. A field
 * added here appears in both kinds of board rows.
 */
const person = {
  enrolmentId: reference('enrolmentId', 'enrolment'),
  patientId: reference('patientId', 'patient'),
  displayName: text('displayName', 'fullName', 'name'),
  firstName: text('firstName'),
  lastName: text('lastName'),
  gender: text('gender'),
  age: text('age'),
  dateOfBirth: text('dateOfBirth'),
  deptRegNo: text('deptRegNo'),
  mrn: text('mrn'),
  phone: text('phone'),
};
export const clinicPerson = person;

const boardClient = recordReader('client', {
  ...person,
  episodeNo: number('episodeNo'),
  visitKind: code('visitKind'),
  visitDate: text('visitDate'),
  stage: code('stage'),
  isToday: flag('isToday'),
  signedAt: text('signedAt'),
  /** A regimen was chosen, and the pharmacy has not got it. */
  isUnsent: flag('isUnsent'),
});
export type StiBoardClient = RecordBy<typeof boardClient>;

/**
 * One shape for the board's doses, results and reviews. `test` and `lisValue` matter for results,
 * so expect them to be unfilled in the other two lists.
 */
const boardEntry = recordReader('entry', {
  ...person,
  notes: text('notes'),
  due: text('due', 'dueOn', 'dueAt'),
  /** Of a result that somebody has to look at. */
  test: text('testLabel', 'test'),
  lisValue: text('lisValue'),
  officerName: text('officerName'),
});
export type StiBoardEntry = RecordBy<typeof boardEntry>;

/** Who is at the clinic, and whom it expects. */
export const stiBoardOf = recordReader('board', {
  clients: many(boardClient, 'clients'),
  doses: many(boardEntry, 'doses', 'dosesDue'),
  results: many(boardEntry, 'results', 'resultsToCheck'),
  reviews: many(boardEntry, 'reviews', 'clinicianReviews'),
});
