/*
 * Turns loosely typed answers about oncology patients, the catalogue and the register into records
 * with fixed fields. Each reader is built from small field readers, and the exported types are
 * derived from the readers, so a new field is added in one place. Nesting follows the data: a
 * patient holds tumours and courses, a course holds cycles, a cycle holds toxicities.
 */
import { asNumber, asText, type Fields, listOf } from '#core/kit/answers';
import { dateOnly } from '#core/kit/dates';
import { code, flag, number, type RecordBy, recordReader, text } from '#core/kit/records';
import { formatTnm } from './oncologyWords';

/** A calendar date, the same in every time zone; a month or a year alone stays as it is. */
const day =
  (name: string) =>
  (row: Fields): string => {
    // The text is read first because dateOnly yields nothing for a partial date: "2021-03" then
    // comes through as given instead of vanishing.
    const given = text(name)(row);
    return dateOnly(given) || given;
  };

const tumourOf = recordReader('tumour', {
  topography: text('topography'),
  siteLabel: text('siteLabel'),
  laterality: code('laterality'),
  morphology: text('morphology'),
  morphologyLabel: text('morphologyLabel'),
  diagnosisDate: day('diagnosisDate'),
  diagnosisBasis: code('diagnosisBasis', 'basis'),
  stage: text('stage'),
  tnmT: text('tnmT'),
  tnmN: text('tnmN'),
  tnmM: text('tnmM'),
  intent: code('intent', 'treatmentIntent'),
  diseaseStatus: code('diseaseStatus'),
  registryNumber: text('registryNumber'),
  mdtDecision: text('mdtDecision', 'mdt.decision'),
  mdtDiscussion: text('mdtDiscussion', 'mdt.discussion'),
});
export type TumourRecord = RecordBy<typeof tumourOf>;

const cycleOf = recordReader('cycle', {
  cycleNumber: number('cycleNumber'),
  scheduledDate: day('scheduledDate'),
  givenDate: day('givenDate'),
  status: code('status'),
  doseModification: code('doseModification'),
  weightKg: number('weightKg'),
  notes: text('notes'),
  // The grade stays a number or missing and is not filled with 0, because toxicityLevel tells a
  // blank grade ("off") from grade 0 ("low").
  toxicities: ({ toxicities }) =>
    listOf<Fields>(toxicities).map(each => ({
      term: asText(each.term),
      grade: asNumber(each.grade),
      note: asText(each.note),
    })),
});
export type ChemotherapyCycle = RecordBy<typeof cycleOf>;

const courseOf = recordReader('course', {
  modality: code('modality'),
  regimen: text('regimen', 'name'),
  status: code('status'),
  plannedCycles: number('plannedCycles'),
  cycles: ({ cycles }) => listOf<Fields>(cycles).map(cycleOf),
});
export type ChemotherapyCourse = RecordBy<typeof courseOf>;

/**
 * The plans are read where courses is null or missing. An empty list of courses counts as an
 * answer and does not fall back.
 */
export const oncologyPatientOf = (answer: Fields) => ({
  tumours: listOf<Fields>(answer.tumours).map(tumourOf),
  courses: listOf<Fields>(answer.courses ?? answer.plans).map(courseOf),
});

/**
 * An entry without a label shows its code, so a choice does not appear blank in the list.
 */
const optionsOf = (value: unknown) =>
  listOf<Fields>(value).map(each => ({
    value: asText(each.code),
    label: asText(each.label) || asText(each.code),
  }));

export const oncologyCatalogueOf = (answer: Fields) => ({
  sites: optionsOf(answer.sites),
  morphologies: optionsOf(answer.morphologies),
  toxicities: optionsOf(answer.toxicities),
});
export type OncologyCatalogue = ReturnType<typeof oncologyCatalogueOf>;

/**
 * One row of the register. A patient has left only when isInCare is exactly false; a row that
 * lacks the field counts as still in care.
 */
export const registerEntryOf = recordReader('entry', {
  enrolmentId: text('enrolmentId'),
  deptRegNo: text('deptRegNo'),
  firstName: text('firstName'),
  lastName: text('lastName'),
  displayName: text('displayName', 'name'),
  username: text('username'),
  email: text('email'),
  gender: text('gender'),
  age: text('age'),
  dateOfBirth: text('dateOfBirth'),
  mrn: text('mrn'),
  vitalStatus: code('vitalStatus'),
  siteLabel: text('siteLabel', 'topography'),
  morphologyLabel: text('morphologyLabel', 'morphology'),
  stage: text('stage'),
  // A ready-made text wins; otherwise it is put together from the parts in the raw row, so T 2 and
  // N 0 without an M give "T2 N0".
  tnm: row => text('tnm')(row) || formatTnm(row),
  diagnosisDate: day('diagnosisDate'),
  diseaseStatus: code('diseaseStatus'),
  // Splitting an empty text gives one empty entry, which the filter removes, so no modality means
  // an empty list. "surgery, radiotherapy," becomes two entries without blanks.
  activeModalities: ({ activeModalities }) =>
    asText(activeModalities)
      .split(',')
      .map(each => each.trim())
      .filter(Boolean),
  registryNumber: text('registryNumber'),
  nextCycleOn: day('nextCycleOn'),
  isToxic: flag('isToxic'),
  isNew: flag('isNew'),
  /** Died, or the enrolment was closed: the registry keeps the case. */
  hasLeft: ({ isInCare }) => isInCare === false,
});
export type OncologyRegisterEntry = RecordBy<typeof registerEntryOf>;
