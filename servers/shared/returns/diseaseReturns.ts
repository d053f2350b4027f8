/*
 * Turns the records of one period into figures for disease returns: tuberculosis, malaria,
 * leprosy, cancer, sexually transmitted infections and HIV. The first three pick encounters by the
 * beginning of their ICD codes and hand the same list on to shared counters, so their breakdowns
 * rest on one selection. Cancer and the infections reach the patient through an enrolment and drop
 * rows whose enrolment is not of the calling facility, while HIV reads the facility's test records
 * directly. Most figures count visits, tumours, diagnoses or tests rather than people; where
 * people are meant, patient ids are made unique first.
 */
import type { Call } from '../../kit/routes';
import type { Fields } from '../../kit/table';
import { SITES, type TreatmentCycle, type Tumour } from '../../sample/clinicsOncology';
import type { StiEpisodeRow, StiVisitRow } from '../../sample/clinicsSti';
import type { Encounter } from '../../sample/encounters';
import { enrolmentsOf } from '../enrolments';
import type { HctRow } from '../hct';
import { groupsOf, type ReportDays, share } from '../reports/days';
import type { Visit } from '../reports/visits';
import { STI_SYNDROMES } from '../stiCatalogue';
import { byAge, bySex, type Counted, personAt, ranked, sexOf, topDiagnoses, uniquePatients } from './people';
import { byKind, byPlace, newCasesOf, peopleOf, visitsFor } from './visitReturns';

/**
 * Anchored at the start, so that subdivided codes match too: A15.0 passes as A15 does. Without the
 * g flag these shared patterns keep no position between calls of test.
 */
const TUBERCULOSIS = /^A1[5-9]/;
const MALARIA = /^B5[0-4]/;
const LEPROSY = /^A30/;

/**
 * Needs an entry for each three-character group that TUBERCULOSIS lets through, A15 to A19,
 * because the lookups below do not provide for a group without a name. SPECIES and MALARIA are
 * tied together in the same way.
 */
const TB_TYPES: Readonly<Record<string, string>> = {
  A15: 'Pulmonary, confirmed',
  A16: 'Pulmonary, not confirmed',
  A17: 'Of the nervous system',
  A18: 'Of other organs',
  A19: 'Miliary',
};
const SPECIES: Readonly<Record<string, string>> = {
  B50: 'P. falciparum',
  B51: 'P. vivax',
  B52: 'P. malariae',
  B53: 'Other species',
  B54: 'Not specified',
};
/**
 * Cuts a code down to the key of the tables above: B50.9 becomes B50.
 */
const groupOf = ({ icdCode }: Visit) => icdCode.slice(0, 3);
const VISITS = { OPD: 'Clinic', ED: 'Emergency', IPD: 'Ward' } as const;

/**
 * New cases are people and total cases are visits, so follow-ups are whatever visits remain.
 * Somebody with no earlier record who comes twice in the month, at different times, gives 2 total,
 * 1 unique, 1 new and 1 follow-up.
 */
const countsFor = (call: Call, visits: readonly Visit[], codes: RegExp) => {
  const newCases = newCasesOf(call, visits, codes);
  const unique = uniquePatients(visits);
  return {
    totalCases: visits.length,
    uniquePatients: unique,
    newCases,
    followUpCases: visits.length - newCases,
  };
};

/**
 * The age table has one entry per visit, with the age on the day of that visit, so it adds up to
 * totalCases and not to uniquePatients. Only byType gives patients and diagnoses side by side.
 */
export function tuberculosisMonth(call: Call, days: ReportDays): Fields {
  const visits = visitsFor(call, days, TUBERCULOSIS);
  return {
    ...countsFor(call, visits, TUBERCULOSIS),
    byType: byKind(call, visits, visit => TB_TYPES[groupOf(visit)]!, 'tbType'),
    byAgeGender: byAge(peopleOf(call, visits)),
    topDiagnoses: topDiagnoses(visits),
  };
}

/**
 * In days. A person seen for tuberculosis within this time before a visit still counts as under
 * treatment.
 */
const COURSE_DAYS = 180;

/** Visits of people who had tuberculosis before and whose treatment then was over. */
function retreatedIn(call: Call, visits: readonly Visit[]): number {
  // Earlier encounters come from the patient's whole record, not just from the period. The start
  // times are compared as text, which needs them all in one sortable format.
  const again = visits.filter(({ patientId, startedAt }) => {
    const since = call
      .table<Encounter>('ehr:encounters')
      .by('patientId', patientId)
      .filter(each => TUBERCULOSIS.test(each.icdCode) && each.startedAt < startedAt)
      .map(each => (Date.parse(startedAt) - Date.parse(each.startedAt)) / 86_400_000);
    // The smallest gap belongs to the latest earlier encounter. With gaps of 400 and 30 days it is
    // 30, so treatment goes on; with 400 alone the visit counts as treated before; exactly 180
    // does not. The length check is needed because Math.min of nothing is Infinity, which would
    // turn first visits into retreatments.
    return since.length > 0 && Math.min(...since) > COURSE_DAYS;
  });
  // Counts visits, but the next visit soon afterwards has a small gap to this one and so is not
  // counted again.
  return again.length;
}

export function tuberculosisNational(call: Call, days: ReportDays): Fields {
  const visits = visitsFor(call, days, TUBERCULOSIS);
  const {
    totalCases,
    uniquePatients: unique,
    newCases,
    followUpCases,
  } = countsFor(call, visits, TUBERCULOSIS);
  // A retreated visit has an earlier tuberculosis encounter, so it is never the one that makes a
  // patient new. New and retreated together therefore cannot exceed the visits, and "Under
  // treatment" below cannot fall under zero.
  const retreated = retreatedIn(call, visits);
  const groups = groupsOf(visits, groupOf);
  // The sputum table rests on the code alone: A15 is positive and all other groups go to the
  // second row. Of 10 visits with 4 under A15 it shows 4 and 6.
  const confirmed = groups.get('A15')?.length ?? 0;
  return {
    totals: { totalCases, uniquePatients: unique, newCases, retreatmentCases: retreated },
    byType: [...groups].map(([icdRange, own]) => ({ type: TB_TYPES[icdRange], icdRange, cases: own.length })),
    byAgeGender: byAge(peopleOf(call, visits)),
    bySputumStatus: [
      { status: 'Positive', cases: confirmed },
      { status: 'Negative or not done', cases: totalCases - confirmed },
    ],
    byTreatmentCategory: [
      { category: 'New', cases: newCases },
      { category: 'Treated before', cases: retreated },
      { category: 'Under treatment', cases: followUpCases - retreated },
    ],
    outpatientVsInpatient: byPlace(visits, 'setting'),
    topDiagnoses: topDiagnoses(visits).map(({ diagnosis, ...row }) => ({ diagnosisText: diagnosis, ...row })),
  };
}

/**
 * Sex and age are counted per visit here. Since bySex has no figure for "other", male and female
 * may add up to less than totalCases.
 */
export function malariaMonth(call: Call, days: ReportDays): Fields {
  const visits = visitsFor(call, days, MALARIA);
  const people = peopleOf(call, visits);
  return {
    totals: { totalCases: visits.length, uniquePatients: uniquePatients(visits), ...bySex(people) },
    bySpecies: byKind(call, visits, visit => SPECIES[groupOf(visit)]!, 'species'),
    byAgeGender: byAge(people),
    byVisitType: ranked(visits, ({ type }) => VISITS[type], 'visitType', 'cases'),
  };
}

/**
 * The types are the diagnosis texts from topDiagnoses, which leaves out visits without a text and
 * stops at its limit, so they may add up to less than totalCases. Without visits the age table is
 * an empty list instead of bands of zeros.
 */
export function leprosyMonth(call: Call, days: ReportDays): Fields {
  const visits = visitsFor(call, days, LEPROSY);
  const { totalCases, uniquePatients: unique, newCases } = countsFor(call, visits, LEPROSY);
  const people = peopleOf(call, visits);
  return {
    totals: { totalCases, uniquePatients: unique, newCases, ...bySex(people) },
    byType: topDiagnoses(visits).map(({ diagnosis, icdCode, count }) => ({
      type: diagnosis,
      icdCode,
      cases: count,
    })),
    // No record says which class somebody has: with cases, "none" would be untrue.
    ...(visits.length === 0 && { byClassification: [] }),
    byAgeGender: visits.length > 0 ? byAge(people) : [],
  };
}

/** The patient of an enrolment as they were on a day. */
function clientAt(call: Call, enrolmentId: string, day: unknown): Counted | undefined {
  // Gives undefined for an unknown enrolment or one of another facility. The callers leave such
  // rows out, and that is what keeps their figures to the own facility.
  const enrolment = enrolmentsOf(call).get(enrolmentId);
  return enrolment?.facilityId === call.facilityId ? personAt(call, enrolment.patientId, day) : undefined;
}

/**
 * Counts tumours: those diagnosed in the period, and the others of patients who had a treatment
 * cycle in it. A patient with one tumour found this month and an older one, who is treated this
 * month, gives 2 diagnoses, 1 patient, 1 new and 1 follow-up.
 */
export function cancerMonth(call: Call, days: ReportDays): Fields {
  const tumours = call.table<Tumour>('ehr:tumours');
  const found = tumours.all().filter(({ diagnosisDate }) => days.isIn(diagnosisDate));
  // These cycles also decide which courses byTreatment counts: two cycles of one course in the
  // period make one course.
  const given = call
    .table<TreatmentCycle>('ehr:treatment-cycles')
    .all()
    .filter(
      ({ givenDate, enrolmentId }) =>
        days.isIn(givenDate) && enrolmentsOf(call).get(enrolmentId)?.facilityId === call.facilityId,
    );
  // The tumour may have been registered before they left the clinic and came again.
  const patientOf = ({ enrolmentId }: Tumour | TreatmentCycle) =>
    enrolmentsOf(call).get(enrolmentId)?.patientId;
  // The filter above leaves only cycles with a known enrolment, so undefined does not get into
  // this set and a tumour without an enrolment cannot match by accident.
  const treated = new Set(given.map(patientOf));
  // Leaving out what was found keeps a tumour that was both diagnosed and treated in the period
  // from counting twice. The check compares objects, so both readings of the table must hand out
  // the same rows.
  const followed = tumours.all().filter(each => treated.has(patientOf(each)) && !found.includes(each));
  // Ages are those on the last day of the period, not on the day of diagnosis.
  const cases = [...found, ...followed].flatMap(tumour => {
    const person = clientAt(call, tumour.enrolmentId, days.to);
    return person
      ? [
          {
            ...person,
            site: SITES[tumour.topography] ?? 'Other sites',
            code: tumour.topography,
            isNew: found.includes(tumour),
          },
        ]
      : [];
  });
  // Taken from cases and not from found, because some of the found tumours may have been dropped
  // for their facility.
  const newCases = cases.filter(({ isNew }) => isNew).length;
  return {
    totalDiagnoses: cases.length,
    uniquePatients: uniquePatients(cases),
    newCases,
    followUpCases: cases.length - newCases,
    bySiteGroup: [...groupsOf(cases, ({ site }) => site)].map(([siteGroup, own]) => ({
      siteGroup,
      patients: uniquePatients(own),
      diagnoses: own.length,
      ...bySex(own),
    })),
    byAgeGender: byAge(cases),
    topDiagnoses: topDiagnoses(
      cases.map(({ site, code }) => ({ diagnosis: `Cancer: ${site.toLowerCase()}`, icdCode: code })),
    ),
    byTreatment: ranked(
      call
        .table<{ _id: string; modality: string }>('ehr:treatment-courses')
        .all()
        .filter(({ _id }) => given.some(({ courseId }) => courseId === _id)),
      ({ modality }) => modality,
      'treatment',
    ),
  };
}

/**
 * Gives undefined for a code that the catalogue does not have; both users below have a fallback
 * for it.
 */
const syndromeOf = (code: string) => STI_SYNDROMES.find(({ value }) => value === code);

/**
 * One case is one diagnosis, so a visit with two diagnoses adds 2 to the total and to the sex and
 * age figures.
 */
export function syndromesMonth(call: Call, days: ReportDays): Fields {
  const episodes = call.table<StiEpisodeRow>('ehr:sti-episodes');
  const cases = call
    .table<StiVisitRow>('ehr:sti-visits')
    .all()
    // As the clinic's own return counts them, which names those that nobody has signed yet.
    .filter(({ voided, visitDate }) => !voided && days.isIn(visitDate))
    .flatMap(visit => {
      const person = clientAt(call, visit.enrolmentId, visit.visitDate);
      if (!person) return [];
      // The sex recorded for the episode replaces that of the patient, as it is spread in last
      // below. If the episode has none, the case becomes "other" and appears in the total but
      // under neither sex.
      const sex = sexOf(episodes.get(visit.episodeId)?.sexRecorded);
      return visit.diagnoses.map(diagnosis => ({ ...person, sex, diagnosis }));
    });
  const labelOf = (code: string) => syndromeOf(code)?.label ?? code;
  // A regimen is looked up only within the syndrome of its diagnosis, so a code that belongs to
  // another syndrome ends up under "Other or none".
  const treatmentOf = ({ diagnosis }: (typeof cases)[number]) =>
    syndromeOf(diagnosis.syndrome)?.regimens.find(({ code }) => code === diagnosis.regimenCode)?.label ??
    'Other or none';
  return {
    totalCases: cases.length,
    ...bySex(cases),
    bySyndrome: [...groupsOf(cases, ({ diagnosis }) => labelOf(diagnosis.syndrome))].map(
      ([syndrome, own]) => ({ syndrome, ...bySex(own), total: own.length }),
    ),
    byAgeGroup: byAge(cases),
    byTreatment: ranked(cases, treatmentOf, 'treatment'),
    topDiagnoses: ranked(cases, ({ diagnosis }) => labelOf(diagnosis.syndrome), 'diagnosis'),
  };
}

const ENTRY_POINTS: Readonly<Record<string, string>> = {
  sti: 'STI clinic',
  vct: 'Voluntary testing',
  anc: 'Antenatal clinic',
  tb: 'TB clinic',
  inpatient: 'Ward',
  outreach: 'Outreach',
};

/**
 * A test counts once it has a final result and unless it was voided. hivTrend repeats these
 * conditions for its months, so a change here belongs there too.
 */
const testedIn = (call: Call, days: ReportDays) =>
  call
    .table<HctRow>('ehr:hct-records')
    .by('facilityId', call.facilityId)
    .filter(({ voided, finalResult, testDate }) => !voided && finalResult && days.isIn(testDate));

const having = (rows: readonly HctRow[], result: string) =>
  rows.filter(({ finalResult }) => finalResult === result).length;
/**
 * Tested includes results that are neither positive nor negative, so it may be more than the two
 * together.
 */
const resultsOf = (rows: readonly HctRow[]) => ({
  tested: rows.length,
  positive: having(rows, 'positive'),
  negative: having(rows, 'negative'),
});

/**
 * Counts tests and not people: somebody tested twice in the period counts twice, each time with
 * the age on that day. The rows go back as well, so that hivMonth can rank results over the same
 * selection.
 */
function hivFigures(call: Call, days: ReportDays) {
  const rows = testedIn(call, days);
  const points = groupsOf(rows, ({ entryPoint }) => ENTRY_POINTS[String(entryPoint)] ?? 'Not recorded');
  const positive = having(rows, 'positive');
  return {
    rows,
    totals: {
      totalTested: rows.length,
      totalPositive: positive,
      positivityRate: share(positive, rows.length) ?? undefined,
    },
    byEntryPoint: [...points].map(([entryPoint, own]) => ({ entryPoint, ...resultsOf(own) })),
    byAge: byAge(rows.map(({ patientId, testDate }) => personAt(call, patientId, testDate))),
  };
}

export function hivTally(call: Call, days: ReportDays): Fields {
  const { totals, byEntryPoint, byAge: byAgeGroup } = hivFigures(call, days);
  return { ...totals, byEntryPoint, byAgeGroup };
}

const MONTHS = 6;

/** The month asked for, and how the five before it went. */
function hivTrend(call: Call, days: ReportDays): Fields[] {
  // Both numbers come from the last day of the period, with the month counted from 1.
  const [year = 0, month = 0] = days.to.split('-').map(Number);
  return Array.from({ length: MONTHS }, (_, index) => {
    // Date.UTC counts months from 0 and carries negative ones into the year before. For March 2024
    // the first step gives 3 - 6 + 0 = -3, October 2023, and the last gives 2, March 2024 itself.
    const first = new Date(Date.UTC(year, month - MONTHS + index, 1, 12));
    const name = first.toISOString().slice(0, 7);
    // Matches on the year and month that the test date begins with, so each point covers a whole
    // calendar month even if the period asked for is shorter.
    const own = call
      .table<HctRow>('ehr:hct-records')
      .by('facilityId', call.facilityId)
      .filter(row => !row.voided && row.finalResult && String(row.testDate).startsWith(name));
    return {
      month: first.toLocaleString('en', { month: 'long', timeZone: 'UTC' }),
      year: first.getUTCFullYear(),
      ...resultsOf(own),
    };
  });
}

export function hivMonth(call: Call, days: ReportDays): Fields {
  const { rows, totals, byEntryPoint, byAge: byAgeGender } = hivFigures(call, days);
  return {
    totals,
    monthlyTrend: hivTrend(call, days),
    byEntryPoint,
    byAgeGender,
    byResult: ranked(rows, ({ finalResult = '' }) => finalResult, 'finalResult'),
  };
}
