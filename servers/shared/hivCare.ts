import { hasOwnAntibodies } from '#areas/registries/services/hctResult';
import { mayHaveTb } from '#areas/specialty/services/hivRecords';
import {
  formatViralLoad,
  SUPPRESSED_BELOW,
  VIRAL_LOAD_BANDS,
  viralLoadBand,
} from '#areas/specialty/services/viralLoad';
import { birthDayText, type PregnancyNow } from '#core/clinical/pregnancy';
import { addDays } from '#core/kit/dates';
import type { Call } from '../kit/routes';
import type { Fields, Row } from '../kit/table';
import { dayThere, todayOf } from '../kit/wallClock';
import type { ExposedInfantRow, HivLabRow, HivVisitRow } from '../sample/clinicsHiv';
import type { Patient } from '../sample/patients';
import { keptOf } from './clinics';
import { midnightOf, notCome, openFollowUps } from './departmentPatients';
import { type Enrolment, enrolmentsOf, patientOfEnrolment, statusNow } from './enrolments';
import { pregnancyNow } from './pregnancyNow';

const option = (value: string, label: string) => ({ value, label });

export const REGIMENS = [
  {
    code: 'TLD',
    label: 'tenofovir, lamivudine, dolutegravir',
    line: 1,
    medicines: ['tenofovir-lamivudine-dolutegravir'],
  },
  {
    code: 'ABC3TCDTG',
    label: 'abacavir, lamivudine, dolutegravir',
    line: 1,
    medicines: ['abacavir-lamivudine', 'dolutegravir'],
  },
  {
    code: 'AZT3TCLPV',
    label: 'zidovudine, lamivudine, lopinavir/ritonavir',
    line: 2,
    medicines: ['zidovudine-lamivudine', 'lopinavir-ritonavir'],
  },
];

export const HIV_TESTS = [
  { value: 'viral_load', label: 'Viral load', kind: 'vl', unit: 'copies/mL', results: [] },
  { value: 'cd4', label: 'CD4', kind: 'number', unit: 'cells/µL', results: [] },
  { value: 'crag', label: 'CrAg', kind: 'qual', unit: '', results: ['positive', 'negative'] },
  { value: 'tb_lam', label: 'TB LAM', kind: 'qual', unit: '', results: ['positive', 'negative'] },
  {
    value: 'genexpert',
    label: 'GeneXpert',
    kind: 'qual',
    unit: '',
    results: ['detected', 'not_detected', 'resistant'],
  },
];
const RESULT_LABELS: Readonly<Record<string, string>> = {
  positive: 'Positive',
  negative: 'Negative',
  detected: 'TB detected',
  not_detected: 'TB not detected',
  resistant: 'TB detected, rifampicin resistant',
};

export const HIV_CATALOGUE = {
  regimens: REGIMENS.map(({ code, label, medicines }) => ({ code, label, medicines })),
  visitTypes: [option('clinical', 'Clinical'), option('refill', 'Refill')],
  familyPlanning: [
    option('none', 'None'),
    option('condom', 'Condom'),
    option('pill', 'Pill'),
    option('injection', 'Injection'),
    option('implant', 'Implant'),
    option('iud', 'Coil'),
  ],
  tbSymptoms: [
    option('cough', 'Cough'),
    option('fever', 'Fever'),
    option('night_sweats', 'Night sweats'),
    option('weight_loss', 'Weight loss'),
  ],
  tbStatuses: [
    option('no_signs', 'No signs'),
    option('presumptive', 'Presumptive'),
    option('confirmed', 'Confirmed'),
    option('on_treatment', 'On treatment'),
  ],
  adherence: [option('good', 'Good'), option('fair', 'Fair'), option('poor', 'Poor')],
  sideEffects: [
    option('nausea', 'Nausea'),
    option('dizziness', 'Dizziness'),
    option('rash', 'Rash'),
    option('poor_sleep', 'Poor sleep'),
    option('other', 'Other'),
  ],
  labTests: HIV_TESTS,
  labResultLabels: RESULT_LABELS,
  infant: {
    tests: [option('pcr', 'PCR'), option('antibody', 'Antibody')],
    prophylaxis: [
      option('none', 'None'),
      option('nvp', 'Nevirapine'),
      option('azt_nvp', 'Zidovudine and nevirapine'),
    ],
    feeding: [option('breast', 'Breast'), option('formula', 'Formula'), option('mixed', 'Mixed')],
    outcomes: [
      option('negative', 'HIV negative'),
      option('positive_linked', 'HIV positive, in care'),
      option('lost', 'Lost to follow-up'),
      option('transferred', 'Transferred'),
      option('died', 'Died'),
    ],
  },
  indexContact: {
    relationships: [
      option('spouse', 'Spouse'),
      option('partner', 'Partner'),
      option('former_partner', 'Former partner'),
      option('child', 'Child'),
    ],
    results: [
      option('negative', 'Negative'),
      option('positive', 'Positive'),
      option('unknown', 'Not known'),
      option('declined', 'Declined'),
    ],
  },
};

const DAY = 86_400_000;
const MONTH = 30;

export const visitsOf = (call: Call, enrolment: Enrolment): (HivVisitRow & Row)[] =>
  keptOf<HivVisitRow>(call, 'ehr:hiv-visits', enrolment).sort(
    (a, b) => b.visitDate.localeCompare(a.visitDate) || b.updatedAt.localeCompare(a.updatedAt),
  );

/** So long after the last tablets somebody is taken for one who still has some. */
const SPARE_DAYS = 28;

/** What somebody takes against HIV by their last visit: of one that was copied from a card there is no prescription. */
export function hivMedicinesOf(call: Call, patientId: unknown): readonly string[] {
  const last = call
    .table('ehr:department-enrolments')
    .by('patientId' as '_id', String(patientId))
    .flatMap(({ _id }) => call.table<HivVisitRow>('ehr:hiv-visits').by('enrolmentId', _id))
    .filter(({ regimenCode, voided }) => regimenCode && !voided)
    .sort((a, b) => a.visitDate.localeCompare(b.visitDate))
    .at(-1);
  const lasts = last && addDays(last.visitDate, (Number(last.daysDispensed) || MONTH) + SPARE_DAYS);
  if (!lasts || lasts < todayOf(call)) return [];
  return REGIMENS.find(({ code }) => code === last.regimenCode)?.medicines ?? [];
}

export const labsOf = (call: Call, enrolment: Enrolment): (HivLabRow & Row)[] =>
  keptOf<HivLabRow>(call, 'ehr:hiv-labs', enrolment).sort((a, b) => b.sampleDate.localeCompare(a.sampleDate));

/** Whether a result can be read: the laboratory may have written what nobody could reckon with. */
export const hasValue = ({ valueNum, belowLimit, result }: HivLabRow): boolean =>
  valueNum !== undefined || belowLimit === true || Boolean(result);

const isPending = (row: HivLabRow) =>
  Boolean(row.serviceRequestId) && !row.observationId && !hasValue(row) && !row.needsReview;

/** What kills within weeks although it has no number, or a low one. */
function dangerOf({ test, valueNum, result }: HivLabRow): string | undefined {
  const isFound = ['positive', 'detected', 'resistant'].includes(result ?? '');
  if (test === 'crag') return isFound ? 'Treat now' : undefined;
  if (test === 'tb_lam' || test === 'genexpert') return isFound ? 'Tuberculosis' : undefined;
  return test === 'cd4' && valueNum !== undefined && valueNum < 200 ? 'Advanced disease' : undefined;
}

/** A result with its words and its band. */
export function shownLab(row: HivLabRow & Row, baseline = false): Fields {
  const { test, valueNum, belowLimit = false, result } = row;
  const isLoad = test === 'viral_load';
  const category = isLoad ? viralLoadBand({ valueNum, belowLimit }) : undefined;
  const { unit } = HIV_TESTS.find(({ value }) => value === test) ?? {};
  return {
    ...row,
    id: row._id,
    pending: isPending(row),
    display: isLoad
      ? category && formatViralLoad({ valueNum, belowLimit })
      : result
        ? (RESULT_LABELS[result] ?? result)
        : valueNum === undefined
          ? undefined
          : `${valueNum} ${unit}`,
    danger: row.voided ? undefined : dangerOf(row),
    category,
    categoryLabel: category && VIRAL_LOAD_BANDS[category],
    baseline,
  };
}

/** How the regimens have followed each other, from what was dispensed. */
function periodsOf(visits: readonly HivVisitRow[]) {
  const periods: {
    id: string;
    line: number;
    label: string;
    code: string;
    startDate: string;
    endDate?: string;
  }[] = [];
  for (const { regimenCode, visitDate } of visits) {
    const last = periods.at(-1);
    if (!regimenCode || last?.code === regimenCode) continue;
    if (last) last.endDate = visitDate;
    const { line = 1, label = regimenCode } = REGIMENS.find(({ code }) => code === regimenCode) ?? {};
    periods.push({ id: String(periods.length + 1), line, label, code: regimenCode, startDate: visitDate });
  }
  return periods;
}

export const inWords = (day: string) =>
  new Date(`${day}T12:00:00Z`).toLocaleDateString('en-GB', {
    day: 'numeric',
    month: 'short',
    year: 'numeric',
    timeZone: 'UTC',
  });

/** The next step after what was measured, with the day on which it is due. */
function nextLoad(
  loads: readonly HivLabRow[],
  artStartDate: string | undefined,
  today: string,
  visits: readonly HivVisitRow[],
) {
  const [last, before] = loads;
  const bandOf = (row: HivLabRow | undefined) =>
    row && viralLoadBand({ valueNum: row.valueNum, belowLimit: row.belowLimit === true });
  const at = (action: string, due: string | undefined, says: string) => ({
    action,
    due,
    message: due ? `${says} ${due < today ? 'It was' : 'It is'} due on ${inWords(due)}.` : says,
  });
  if (!last) {
    if (!artStartDate)
      return at('first_due', undefined, 'A viral load is taken six months after the start of treatment.');
    return at('first_due', addDays(artStartDate, 6 * MONTH), 'The first viral load.');
  }
  const band = bandOf(last);
  if (band === 'undetectable')
    return at('routine', addDays(last.sampleDate, 365), 'The next viral load is a routine one.');
  if (band === 'low_level')
    return at('adherence_repeat', addDays(last.sampleDate, 3 * MONTH), 'Talk about adherence, then repeat.');
  // The same sample may stand there twice, written in and from the laboratory: only a repeat after counselling counts.
  const isCounselled = visits.some(
    ({ eacSession, visitDate }) =>
      Boolean(eacSession) && visitDate > (before?.sampleDate ?? '') && visitDate <= last.sampleDate,
  );
  const isAgain =
    isCounselled &&
    bandOf(before) === 'not_suppressed' &&
    Date.parse(last.sampleDate) - Date.parse(before!.sampleDate) < 200 * DAY;
  if (isAgain)
    return at(
      'suspected_failure',
      undefined,
      'Two viral loads above 1000 in spite of counselling: discuss another line.',
    );
  return at(
    'eac_repeat',
    addDays(last.sampleDate, 3 * MONTH),
    'Enhanced adherence counselling, then repeat.',
  );
}

/** Since when somebody takes medicines without a break, and whether they have run out of them since. */
function takingOf(visits: readonly HivVisitRow[], today: string, graceDays: number) {
  let since: string | undefined;
  let lasted = '';
  let isBack = false;
  for (const { regimenCode, visitDate, daysDispensed } of [...visits].reverse()) {
    if (!regimenCode) continue;
    const isBreak = lasted !== '' && visitDate > addDays(lasted, graceDays);
    if (!since || isBreak) since = visitDate;
    isBack ||= isBreak;
    // A start that was copied from another clinic's card doesn't say how long those medicines lasted.
    const days = Number(daysDispensed) || (lasted ? MONTH : 0);
    const end = days > 0 ? addDays(visitDate, days) : '';
    if (end > lasted) lasted = end;
  }
  return { since, isBack, ranOut: lasted !== '' && addDays(lasted, graceDays) < today ? lasted : undefined };
}

/** What a client was expected for on a day, and whether they came. */
function expectedOn(call: Call, enrolment: Enrolment, [last]: readonly HivVisitRow[], day: string) {
  const { ltfuDays } = limitsOf(call, enrolment.departmentId);
  if (day < todayOf(call)) {
    // Follow-ups are moved along with the client: of an earlier day only the visits tell.
    const planned = last?.nextAppointment || undefined;
    const missedAt = planned && planned < day ? planned : undefined;
    return {
      missedAt,
      appointment: planned,
      isLost: missedAt !== undefined && missedAt < addDays(day, -ltfuDays),
    };
  }
  const missedAt = notCome(call, enrolment, midnightOf(call))[0]?.dueAt;
  return {
    missedAt,
    appointment: missedAt ?? openFollowUps(call, enrolment._id)[0]?.dueAt,
    isLost: missedAt !== undefined && missedAt < midnightOf(call, -ltfuDays),
  };
}

const WEEK = 7;

/** Only the repeat waits for the weeks before a birth. */
const AFTER_HIGH: Readonly<Record<string, string>> = {
  eac_repeat: 'Enhanced adherence counselling now.',
  adherence_repeat: 'Talk about adherence now.',
};

/**
 * The last load before a birth decides what the newborn gets: one is taken at 34 to 36 weeks, whatever else is due. Where
 * it was missed, it stays due until weeks after the birth.
 */
function beforeBirth(
  next: ReturnType<typeof nextLoad>,
  loads: readonly HivLabRow[],
  { dueOn, bornAt, isOnOrBefore }: PregnancyNow = {},
): ReturnType<typeof nextLoad> {
  const birth = bornAt ?? dueOn;
  if (!birth || next.action === 'suspected_failure') return next;
  const at = addDays(birth, -5 * WEEK);
  const isTaken = loads.some(({ sampleDate }) => sampleDate >= addDays(at, -WEEK));
  const due = bornAt ?? at;
  if (isTaken || (next.due && next.due <= due)) return next;
  const message = bornAt
    ? `Gave birth ${birthDayText(bornAt, isOnOrBefore)}, and no viral load was taken in the weeks before: take one now, it decides what the newborn gets.`
    : `Pregnant, due on ${inWords(birth)}: a viral load at 35 weeks decides what the newborn gets.`;
  return { action: next.action, due, message: [AFTER_HIGH[next.action], message].filter(Boolean).join(' ') };
}

/** How far six months of preventive medicine against TB have got. Whoever came a month after it ran out, and got none, has stopped. */
function preventionOf(visits: readonly Fields[]): string {
  // What a visit without a number has dispensed was a month's.
  const daysOf = ({ daysDispensed }: Fields) => Number(daysDispensed) || MONTH;
  const given = visits.filter(({ tptDispensed }) => tptDispensed === true);
  const [latest] = given;
  if (!latest) return 'not_started';
  if (given.reduce((sum, each) => sum + daysOf(each), 0) >= 6 * MONTH) return 'completed';
  const lasted = addDays(String(latest.visitDate), daysOf(latest));
  return String(visits[0]!.visitDate) > addDays(lasted, MONTH) ? 'stopped' : 'in_progress';
}

/** Where a client stands, reckoned from what was written down; of an earlier day, from what lay before it. */
export function careOf(call: Call, enrolment: Enrolment, today = todayOf(call)) {
  const visits = visitsOf(call, enrolment).filter(({ voided, visitDate }) => !voided && visitDate <= today);
  const periods = periodsOf([...visits].reverse());
  const artStartDate = periods[0]?.startDate;
  const labs = labsOf(call, enrolment).filter(({ sampleDate }) => sampleDate <= today);
  const loads = labs.filter(
    each => each.test === 'viral_load' && !each.voided && (each.valueNum !== undefined || each.belowLimit),
  );
  const patient = patientOfEnrolment(call, enrolment);
  const hasDied = patient.isDeceased && String(patient.deceasedDate ?? '').slice(0, 10) <= today;
  const state = today === todayOf(call) ? statusNow(enrolment, patient) : hasDied ? 'deceased' : 'active';
  const status =
    state === 'deceased'
      ? 'died'
      : state === 'transferred'
        ? 'transferred_out'
        : artStartDate
          ? 'on_art'
          : 'pre_art';
  // What was measured before treatment says nothing of how it works.
  const treated = loads.filter(({ sampleDate }) => artStartDate && sampleDate > artStartDate);
  const next = beforeBirth(
    nextLoad(treated, artStartDate, today, visits),
    treated,
    pregnancyNow(call, patient._id),
  );
  const [last] = treated;
  const isSuppressed =
    last !== undefined && ((last.valueNum ?? 0) < SUPPRESSED_BELOW || last.belowLimit === true);
  const months = artStartDate ? (Date.parse(today) - Date.parse(artStartDate)) / DAY / MONTH : 0;
  const hasSigns = (visits[0]?.tbSymptoms ?? []).length > 0;
  const taking = takingOf(visits, today, limitsOf(call, enrolment.departmentId).ltfuDays);
  const isNew = !taking.since || taking.since > addDays(today, -6 * MONTH);
  // Whoever comes back after a break starts anew: what was measured before says nothing of now.
  const reasons = [
    taking.ranOut && `No medicines since ${inWords(taking.ranOut)}`,
    isNew && `${taking.isBack ? 'Back on ART' : 'On ART'} for less than six months`,
    !last && 'No viral load yet',
    last && !isSuppressed && 'Viral load not suppressed',
    last && last.sampleDate < addDays(today, -365) && 'Last viral load more than a year ago',
    hasSigns && 'TB screen positive',
    !hasSigns && mayHaveTb(visits[0] ?? {}) && 'TB not ruled out, or under treatment',
  ].filter(Boolean);
  const { missedAt, isLost, appointment } = expectedOn(call, enrolment, visits, today);
  return {
    visits,
    labs,
    loads,
    months,
    isSuppressed,
    isLost,
    missedAt,
    record: {
      status,
      artStartDate,
      regimens: periods,
      regimenCode: periods.at(-1)?.code,
      ranOutOn: status === 'on_art' ? taking.ranOut : undefined,
    },
    summary: {
      ctxActive: visits[0]?.ctxDispensed === true,
      tpt: { state: preventionOf(visits) },
      viralLoad: { ...next, last: last && shownLab(last) },
      mmd: { eligible: reasons.length === 0, reasons },
      appointment: {
        status: isLost ? 'ltfu' : missedAt ? 'late' : appointment ? 'on_track' : 'no_appointment',
        date: appointment && dayThere(call, appointment),
      },
    },
  };
}

export const limitsOf = (call: Call, departmentId: string) => ({
  ltfuDays: Number(call.table('ehr:department-settings').get(departmentId)?.artLtfuDays ?? 28),
});

export const OWN_ANTIBODIES_DAYS = 548;
const EARLY_DAYS = 14;

/** Milk can infect as long as a child gets it, and a test finds that three months later. */
function lastTestOf({ dob, feeding, breastfeedingEnded }: ExposedInfantRow) {
  const own = addDays(dob, OWN_ANTIBODIES_DAYS);
  const weaned = breastfeedingEnded ? addDays(String(breastfeedingEnded).slice(0, 10), 3 * MONTH) : '';
  if (weaned > own) return { label: 'Antibody, 3 months after breastfeeding', due: weaned };
  if (!weaned && ['breast', 'mixed'].includes(String(feeding)))
    return { label: 'Antibody from 18 months on, 3 months after breastfeeding', due: undefined };
  return { label: 'Antibody at 18 months', due: own };
}

const stepsOf = (infant: ExposedInfantRow) => [
  { key: 'pcr_6w', kind: 'pcr', label: 'PCR at 6 weeks', due: addDays(infant.dob, 42) },
  { key: 'pcr_9m', kind: 'pcr', label: 'PCR at 9 months', due: addDays(infant.dob, 274) },
  { key: 'antibody_final', kind: 'antibody', ...lastTestOf(infant) },
];

/** Who has HIV is treated today; a small child's antibodies may be the mother's, and only a PCR tells. */
function infantAlert({ dob, tests, outcome }: ExposedInfantRow): string | null {
  const positive = outcome ? [] : tests.filter(({ result }) => result === 'positive');
  const isMothers = ({ kind, sampleDate }: ExposedInfantRow['tests'][number]) =>
    kind === 'antibody' && !hasOwnAntibodies(dob, sampleDate);
  if (positive.some(each => !isMothers(each)))
    return 'A test is positive: start ART today and take a second sample.';
  const last = positive.at(-1);
  const isAnswered = tests.some(
    ({ kind, result, sampleDate }) => kind === 'pcr' && result && last && sampleDate >= last.sampleDate,
  );
  return last && !isAnswered
    ? 'Antibodies found before 18 months may be the mother’s: take a PCR now.'
    : null;
}

/** Milk infects again as soon as the mother's medicines no longer hold the virus down. */
function feedingAlert(infant: ExposedInfantRow, { loads }: ReturnType<typeof careOf>): string | null {
  const { dob, feeding, breastfeedingEnded, outcome, tests } = infant;
  const [last] = loads;
  const isFed = ['breast', 'mixed'].includes(String(feeding)) && !breastfeedingEnded && !outcome;
  if (!isFed || !last || last.sampleDate <= dob || last.belowLimit) return null;
  if ((last.valueNum ?? 0) < SUPPRESSED_BELOW) return null;
  const isTested = tests.some(({ kind, sampleDate }) => kind === 'pcr' && sampleDate >= last.sampleDate);
  const found = `${formatViralLoad(last)}, ${inWords(last.sampleDate)}`;
  return `Breastfed, and the mother’s viral load is high again (${found}): ${isTested ? '' : 'take a PCR now, and '}give prophylaxis until it is below ${SUPPRESSED_BELOW}.`;
}

/** The record of an infant, by its mother and day of birth; of twins the one whose sex or name tells. */
export function recordOfInfant(call: Call, infant: ExposedInfantRow): Patient | undefined {
  const { patientId } = enrolmentsOf(call).need(infant.enrolmentId);
  const born = call
    .table<Patient>('ehr:patients')
    .by('linkedMotherId', patientId)
    // One who has died is still the twin: the other would get the medicines of both.
    .filter(each => each.isActive !== false && each.dateOfBirth.slice(0, 10) === infant.dob.slice(0, 10));
  const isNamed = ({ fullName, firstName }: Patient) =>
    [fullName, firstName].some(name => name?.toLowerCase() === infant.name.toLowerCase());
  const isOfSex = ({ gender }: Patient) => gender.charAt(0).toUpperCase() === infant.sex;
  const followed = call
    .table<ExposedInfantRow>('ehr:hiv-infants')
    .by('enrolmentId', infant.enrolmentId)
    .filter(({ dob, voided }) => !voided && dob.slice(0, 10) === infant.dob.slice(0, 10));
  // While a twin has no record yet, the only one there may be either's: then the name alone tells.
  const isWhole = born.length >= followed.length;
  const choices = isWhole ? [born, born.filter(isOfSex), born.filter(isNamed)] : [born.filter(isNamed)];
  const found = choices.find(each => each.length === 1);
  return found?.[0];
}

/** How the follow-up of an infant ended: nobody asks for the tests of a child who has died. */
export function endOfInfant(call: Call, infant: ExposedInfantRow, child = recordOfInfant(call, infant)) {
  const hasDied = child?.isDeceased === true;
  const diedOn = hasDied && child.deceasedDate ? dayThere(call, String(child.deceasedDate)) : undefined;
  return {
    outcome: infant.outcome ?? (hasDied ? 'died' : undefined),
    outcomeDate: infant.outcomeDate ?? diedOn,
  };
}

const isHighLoad = ({ belowLimit, valueNum }: HivLabRow): boolean =>
  !belowLimit && (valueNum ?? 0) >= SUPPRESSED_BELOW;

/** The last load before a birth, or, where that is an old one, the first of the weeks after it. */
function loadAtBirth(loads: readonly HivLabRow[], born: string): HivLabRow | undefined {
  const before = loads.find(({ sampleDate }) => sampleDate <= born);
  if (before && before.sampleDate >= addDays(born, -6 * WEEK)) return before;
  // Treatment brings a high one down within weeks: then only the first days tell how it was at the birth.
  const days = before && isHighLoad(before) ? WEEK : 6 * WEEK;
  const isSoonAfter = ({ sampleDate }: HivLabRow) => sampleDate > born && sampleDate <= addDays(born, days);
  return loads.findLast(isSoonAfter) ?? before;
}

/** The tests that an exposed infant needs, and how exposed it was. */
export function shownInfant(
  call: Call,
  infant: ExposedInfantRow & Row,
  mother: ReturnType<typeof careOf>,
): Fields {
  const used = new Set<unknown>();
  const steps = stepsOf(infant).map(({ key, label, due, kind }) => {
    const from = due && addDays(due, -EARLY_DAYS);
    const test = infant.tests.find(
      each => from && each.kind === kind && !used.has(each) && each.sampleDate >= from,
    );
    used.add(test);
    return { key, label, due, done: Boolean(test), sampleDate: test?.sampleDate, result: test?.result };
  });
  const atBirth = loadAtBirth(mother.loads, infant.dob.slice(0, 10));
  // Whoever had stopped, or came back shortly before the birth, protected her child no more than a late start does.
  const { departmentId } = enrolmentsOf(call).need(infant.enrolmentId);
  const { since, ranOut } = takingOf(
    mother.visits.filter(({ visitDate }) => visitDate <= infant.dob),
    infant.dob,
    limitsOf(call, departmentId).ltfuDays,
  );
  const isUnprotected = !since || ranOut !== undefined || addDays(since, 28) > infant.dob;
  const reasons = [
    isUnprotected && 'mother on ART for less than four weeks at birth',
    atBirth && isHighLoad(atBirth) && 'mother’s viral load 1000 or more',
  ].filter(Boolean);
  const child = recordOfInfant(call, infant);
  const hasDied = child?.isDeceased === true;
  const { outcome, outcomeDate } = endOfInfant(call, infant, child);
  return {
    ...infant,
    id: infant._id,
    patientId: hasDied ? undefined : child?._id,
    outcome,
    outcomeDate,
    ageWeeks: Math.floor((Date.parse(todayOf(call)) - Date.parse(infant.dob)) / DAY / 7),
    risk: { risk: reasons.length > 0 ? 'high' : 'low', reasons },
    schedule: {
      steps,
      next: steps.find(({ done }) => !done) ?? null,
      alert: hasDied ? null : (infantAlert(infant) ?? feedingAlert(infant, mother)),
    },
  };
}
