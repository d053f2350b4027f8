/*
 * Decides which patients of a hospital fit a study's criteria, and turns the resulting groups into
 * figures that hide small ones. A criterion first becomes a check by way of checksOf and
 * readyChecks; the check then takes a patient and returns a Finding. checkPatient shows the
 * findings for one patient, while countCohort runs the checks over the living patients and
 * collects groups of rows. Those groups still identify people, so runShown passes them through
 * countsShown or roughly before they leave as figures. countsShown remembers the exact numbers it
 * has told, which makes the order of its calls part of the result.
 */
import { createHash } from 'node:crypto';
import {
  type CohortDefinition,
  type Criterion,
  criterionLabel,
  questionOf,
  vitalSign,
} from '#areas/research/services/cohortCriteria';
import { counted } from '#core/display/counts';
import { ageOf, monthsBefore } from '#core/kit/dates';
import { capital, plainText } from '#core/kit/words';
import type { Call } from '#servers/kit/routes';
import type { Fields, Row } from '#servers/kit/table';
import type { Encounter } from '#servers/sample/encounters';
import type { Patient } from '#servers/sample/patients';
import type { StoredCandidate, StoredTrial } from '#servers/sample/research';
import { diagnosesOf } from '../diagnoses';
import { medicinesOf, stateOfMedicine } from '../medicines';
import { latestWeight } from '../patientNow';
import { pregnantSince } from '../pregnancyNow';
import { READING_KINDS, readingsOf } from '../readings';
import { meansMedicine } from './unit';

type Person = Patient & Row;

/** What the record says about one criterion, and since or on which day. */
export interface Finding {
  /**
   * For an exclusion criterion, met means that the patient is taken out.
   */
  isMet: boolean;
  found?: string;
  at?: string;
  isSince?: boolean;
  /** There is a result, in a unit that can't be compared. */
  isOtherUnit?: boolean;
  /** Asked for with codes that the record doesn't use. */
  isOtherCode?: boolean;
  /** Nobody has measured it, or knows it: that excludes nothing, and clears nobody. */
  isUnmeasured?: boolean;
}

const NOT_MET: Finding = { isMet: false };
/**
 * Not met, like NOT_MET: a missing value fails an inclusion criterion and sets off no exclusion.
 * The flag keeps it apart from a plain no.
 */
const UNMEASURED: Finding = { isMet: false, isUnmeasured: true };

/** The names under which this hospital's laboratory reports the usual tests. */
const LABORATORY_NAMES: Readonly<Record<string, readonly string[]>> = {
  '4548-4': ['hba1c', 'glycated haemoglobin'],
  '718-7': ['haemoglobin'],
  '14682-9': ['creatinine'],
  '14749-6': ['glucose'],
  '2823-3': ['potassium'],
  '14647-2': ['total cholesterol', 'cholesterol'],
  '32294-1': ['albumin to creatinine ratio'],
  '1988-5': ['c-reactive protein', 'crp'],
};

/**
 * Gives an ISO time in UTC, because the checks compare times as text; that order is right only
 * while stored times are written the same way. Null, undefined and 0 months all skip the date.
 */
const sinceMonths = (months: number | null | undefined): string =>
  months ? monthsBefore(new Date(), months).toISOString() : '';

/**
 * Evens out spelling before units are compared: both characters for micro become "u", and degree
 * signs and spaces go, so "° C" equals "°C". It converts nothing.
 */
const unitOf = (text: unknown) => plainText(text).replace(/[µμ]/g, 'u').replace(/[°\s]/g, '');

/**
 * Limits are inclusive for "ge", "le" and a range: from 7 to 9, both 7 and 9 fit. A value that is
 * NaN fits nothing, since each of these comparisons is then false.
 */
function fits(
  value: number,
  { operator, value: limit, value2 }: Extract<Criterion, { type: 'lab' | 'vital' }>,
) {
  const low = Number(limit);
  switch (operator) {
    case 'gt':
      return value > low;
    case 'ge':
      return value >= low;
    case 'lt':
      return value < low;
    case 'le':
      return value <= low;
    default:
      return value >= low && value <= Number(value2);
  }
}

/**
 * Needs no sorted input. Of two rows with the same time the earlier in the list stays, and an
 * empty list gives undefined.
 */
const newest = <T extends { at: string }>(rows: readonly T[]): T | undefined =>
  rows.reduce<T | undefined>((last, each) => (last && last.at >= each.at ? last : each), undefined);

type Check = (person: Person) => Finding;
/**
 * Mapped over the criterion types, so a new type in the union doesn't compile until it has a check
 * here.
 */
type Checks = { [Type in Criterion['type']]: (criterion: Extract<Criterion, { type: Type }>) => Check };

/** Each criterion made ready once, then asked of every patient. */
const checksOf = (call: Call, studyId: string): Checks => ({
  age:
    ({ min, max }) =>
    ({ dateOfBirth }) => {
      const age = ageOf(dateOfBirth);
      if (age === undefined) return UNMEASURED;
      // Both ends count, and a missing end is open in practice: with min 18 and no max, an age of
      // 70 is tested against 18 and 200 and is met.
      return { isMet: age >= (min ?? 0) && age <= (max ?? 200), found: `${age} y` };
    },
  sex:
    ({ values }) =>
    ({ gender }) =>
      !gender || gender === 'unknown'
        ? UNMEASURED
        : { isMet: values.includes(gender), found: capital(gender) },
  diagnosis: ({ codes, activeOnly, withinMonths }) => {
    const since = sinceMonths(withinMonths);
    // Other code systems are dropped here. If nothing is found, the shorter list shows that part
    // of the question was never asked, and isOtherCode says so.
    const wanted = codes.filter(({ system }) => system === 'icd10');
    // With children, a code matches by its beginning: E11 also finds E11.9. Without them, E11
    // finds E11 alone.
    const isWanted = (code: string) =>
      wanted.some(each => (each.includeChildren ? code.startsWith(each.code) : code === each.code));
    return ({ _id }) => {
      const found = newest(
        diagnosesOf(call, _id).filter(
          ({ code, at, isActive }) => (isActive || !activeOnly) && at >= since && isWanted(code),
        ),
      );
      return found
        ? { isMet: true, found: found.code, at: found.at, isSince: true }
        : { isMet: false, isOtherCode: wanted.length < codes.length };
    };
  },
  lab: criterion => {
    const since = sinceMonths(criterion.withinMonths);
    // The names of this laboratory come first; a code that isn't in the table falls back on the
    // criterion's own display text and code. A result may match by its test name or its test code.
    const names =
      LABORATORY_NAMES[criterion.code] ??
      [plainText(criterion.display), plainText(criterion.code)].filter(Boolean);
    return ({ _id }) => {
      // Only the newest result is judged. With 8.1 in January and 6.9 in June, "greater than 7" is
      // not met, although an older result would fit.
      const last = newest(
        call
          .table('ehr:lab-results')
          .by('patientId', _id)
          .filter(
            each => names.includes(plainText(each.testName)) || names.includes(plainText(each.testCode)),
          )
          .map(each => ({ at: String(each.resultedAt), value: each.value, unit: each.unit }))
          .filter(({ at }) => at >= since),
      );
      if (!last) return UNMEASURED;
      const { at, value, unit } = last;
      const found = `${String(value)} ${String(unit ?? '')}`.trim();
      // Values are never converted between units. A mismatch makes the criterion unmet whatever
      // the number is, and the flag lets countCohort warn about it.
      const isOtherUnit = criterion.unit !== '' && unitOf(unit) !== unitOf(criterion.unit);
      // Text is read up to where its number ends, so "7.2 %" gives 7.2. Text that doesn't begin
      // with a number gives NaN and fits nothing, but is still shown as found.
      const number = typeof value === 'number' ? value : Number.parseFloat(String(value));
      return { isMet: !isOtherUnit && fits(number, criterion), found, at, isOtherUnit };
    };
  },
  medication: ({ terms, codes, activeOnly, withinMonths }) => {
    const since = sinceMonths(withinMonths);
    return ({ _id }) => {
      // Orders are narrowed down before the newest is taken, so a newer order for another
      // medicine, or one that is no longer current, can't hide one that counts. The time compared
      // is when the order was created.
      const found = newest(
        medicinesOf(call, _id)
          .filter(order =>
            meansMedicine({ terms, codes }, [order.medicationName, order.name, order.medicationCode]),
          )
          .filter(order => !activeOnly || stateOfMedicine(call, order) === 'current')
          .map(order => ({ at: String(order.createdAt), dose: String(order.dose ?? order.name) }))
          .filter(({ at }) => at >= since),
      );
      return found ? { isMet: true, found: found.dose, at: found.at, isSince: true } : NOT_MET;
    };
  },
  vital: criterion => {
    const since = sinceMonths(criterion.withinMonths);
    const unit = vitalSign(criterion.field)?.unit ?? '';
    return ({ _id }) => {
      const last =
        criterion.field === 'weight' ? weighingOf(call, _id) : readingOf(call, _id, criterion.field);
      // Too old is treated like never measured: the last reading is the only one looked at, so
      // nothing older could help.
      if (!last || last.at < since) return UNMEASURED;
      // A reading without a unit is taken to be in the usual unit of that vital sign, and is shown
      // with it.
      const isOtherUnit = last.unit !== undefined && unitOf(last.unit) !== unitOf(unit);
      const found = `${last.value} ${last.unit ?? unit}`;
      return { isMet: !isOtherUnit && fits(last.value, criterion), found, at: last.at, isOtherUnit };
    };
  },
  pregnancy: ({ withinMonths }) => {
    const since = sinceMonths(withinMonths);
    return ({ _id }) => {
      // Takes codes that begin with O, and Z33 to Z36: Z34.0 counts, Z37 doesn't. Whether the
      // diagnosis is still active plays no part.
      const found = newest(
        diagnosesOf(call, _id).filter(({ code, at }) => at >= since && /^(O|Z3[3-6])/.test(code)),
      );
      // Few pregnancies have a code: the clinic and the register know of them.
      const known = pregnantSince(call, _id, since);
      // What pregnantSince knows goes before a code, since it can tell "is" from "was"; the code
      // is used only when it knows nothing.
      if (known) return { isMet: true, found: known.isNow ? 'Pregnant' : 'Was pregnant', at: known.at };
      return found ? { isMet: true, found: found.code, at: found.at } : NOT_MET;
    };
  },
  programme: ({ programCodes, activeOnly }) => {
    const wanted = programCodes.map(plainText);
    return ({ _id }) => {
      // Takes the first enrolment that matches, not the newest, and has no limit in time. A
      // programme may be named by its own code or by the department's code, specialty or name.
      const found = call
        .table('ehr:department-enrolments')
        .by('patientId', _id)
        .filter(each => !activeOnly || each.status === 'active')
        .find(({ departmentId, programCode }) => {
          const department = call.table('ehr:departments').get(departmentId);
          return [programCode, department?.code, department?.specialtyKey, department?.name]
            .map(plainText)
            .some(name => wanted.includes(name));
        });
      return found
        ? { isMet: true, found: 'Enrolled', at: String(found.enrolledAt), isSince: true }
        : NOT_MET;
    };
  },
  encounter: ({ department = '', withinMonths }) => {
    const since = sinceMonths(withinMonths);
    return ({ _id }) => {
      // Part of a department's name is enough: "cardiology" also finds "paediatric cardiology".
      const found = newest(
        call
          .table<Encounter>('ehr:encounters')
          .by('patientId', _id)
          .filter(
            each => plainText(each.department).includes(plainText(department)) && each.startedAt >= since,
          )
          .map(each => ({ at: each.startedAt, department: each.department })),
      );
      return found ? { isMet: true, found: found.department, at: found.at } : NOT_MET;
    };
  },
  other_trial:
    ({ interventionalOnly }) =>
    ({ _id }) => {
      const found = call
        .table<StoredCandidate>('ehr:research-candidates')
        .by('patientId', _id)
        .find(each => {
          const trial = call.table<StoredTrial>('ehr:research-studies').get(each.studyId);
          const takesPart = ['consented', 'enrolled'].includes(each.stage) && !each.withdrawn;
          // Only an explicit false lets other kinds of study count; when the setting is missing,
          // the trial must be interventional.
          const counts = interventionalOnly === false || trial?.studyType === 'interventional';
          // The study being asked about is passed over, or its own participants would count as
          // taking part in another trial. A closed trial no longer counts.
          return each.studyId !== studyId && takesPart && trial?.status !== 'closed' && counts;
        });
      return found ? { isMet: true, found: 'Takes part' } : NOT_MET;
    },
  // Only a person can answer it.
  manual: () => () => ({ isMet: true }),
});

/**
 * Gives a weight the same shape as readingOf does, so the vital check can treat both alike. No
 * weight stays undefined.
 */
const weighingOf = (call: Call, patientId: string) => {
  const last = latestWeight(call, patientId);
  return last && { value: last.kg, at: last.at, unit: 'kg' };
};

const KINDS: Readonly<Record<string, string>> = {
  heartRate: 'heart-rate',
  temperature: 'temperature',
  oxygenSaturation: 'oxygen-saturation',
  respiratoryRate: 'respiratory-rate',
  height: 'height',
};

function readingOf(call: Call, patientId: string, field: string) {
  // Both pressures are stored in one reading of kind "blood-pressure", so the field picks the part
  // to read rather than the kind.
  const pressure = { systolicBP: 'systolic', diastolicBP: 'diastolic' }[field];
  const kind = pressure ? 'blood-pressure' : KINDS[field];
  if (!kind) return undefined;
  // Takes the last in the order of readingsOf, so this is the newest reading only while that list
  // runs from oldest to newest.
  const last = readingsOf(call, patientId).findLast(each => each.kind === kind);
  // Looks for the pressure part, then for the field this kind of reading uses, and falls back on
  // the plain value.
  const value = Number(last?.[pressure ?? READING_KINDS[kind]?.field ?? 'value'] ?? last?.value);
  // A value that isn't a finite number counts as no reading; earlier readings are not tried
  // instead.
  return last && Number.isFinite(value) ? { value, at: last.recordedAt, unit: last.unit } : undefined;
}

const readyChecks = (call: Call, studyId: string) => {
  const checks = checksOf(call, studyId);
  // A stored criterion may have a type without a check, whatever the types say: it then counts as
  // not met instead of throwing.
  return (criterion: Criterion) => ({
    criterion,
    label: criterion.label ?? criterionLabel(criterion),
    check: (checks[criterion.type] as ((of: Criterion) => Check) | undefined)?.(criterion) ?? (() => NOT_MET),
  });
};

/**
 * The check for a manual criterion is always met. Left in, it would exclude everybody as an
 * exclusion, and let everybody in where any inclusion criterion is enough.
 */
const canBeChecked = ({ type }: Criterion) => type !== 'manual';

/** Whom a hospital can ask at all. */
export const livingPatients = (call: Call): Person[] =>
  call
    .table<Patient>('ehr:patients')
    .by('facilityId', call.facilityId)
    .filter(each => each.isActive && !each.isDeceased);

/** What the record shows of each criterion, for one patient. */
export function checkPatient(call: Call, definition: CohortDefinition, person: Person, studyId: string) {
  const ready = readyChecks(call, studyId);
  const shown = (criteria: readonly Criterion[]) =>
    criteria
      .filter(canBeChecked)
      .map(ready)
      .map(({ criterion, label, check }) => ({ id: criterion.id, label, ...check(person) }));
  const [inclusion, exclusion] = [shown(definition.inclusion), shown(definition.exclusion)];
  // Without criteria to check, "any" includes nobody and "all" includes everybody. countCohort
  // keeps the same rule, so both agree on who matches.
  const isIncluded =
    definition.inclusionLogic === 'any'
      ? inclusion.some(each => each.isMet)
      : inclusion.every(each => each.isMet);
  return { inclusion, exclusion, isMatch: isIncluded && !exclusion.some(each => each.isMet) };
}

/** Whom a figure counts: what is shown of two groups of one size may differ. */
type Group = readonly Row[];

/**
 * Holds the rows and not their numbers, because roughly needs the ids of a group to round it. It
 * must go through runShown or the like before it is sent out.
 */
export interface CohortCounts {
  question: string;
  base: Group;
  matches: Person[];
  inclusion: { id: string; met: Group }[];
  exclusion: { id: string; removed: Group }[];
  /** Those that are left after each step. */
  funnel: { id: string; label: string; left: Group }[];
  otherUnits: Group;
  /** Criteria with codes that the record doesn't use. */
  otherCodes: number;
  questions: number;
}

/** Everybody of this hospital who fits, and how many each criterion leaves. */
export function countCohort(call: Call, definition: CohortDefinition, studyId = ''): CohortCounts {
  // Those who withdrew from this study are gone before the base is counted, so they appear in no
  // figure.
  const withdrawn = new Set(
    call
      .table<StoredCandidate>('ehr:research-candidates')
      .by('studyId', studyId)
      .filter(each => each.withdrawn)
      .map(({ patientId }) => patientId),
  );
  const people = livingPatients(call).filter(({ _id }) => !withdrawn.has(_id));
  const ready = readyChecks(call, studyId);
  const inclusion = definition.inclusion.filter(canBeChecked).map(ready);
  const exclusion = definition.exclusion.filter(canBeChecked).map(ready);
  const isAny = definition.inclusionLogic === 'any';
  // These lists run parallel to the criteria: the same index means the same criterion, here and in
  // the result.
  const met = inclusion.map((): Person[] => []);
  const left = inclusion.map((): Person[] => []);
  const removed = exclusion.map((): Person[] => []);
  const otherUnits: Person[] = [];
  const anyMet: Person[] = [];
  // The filter also fills the lists above as it goes, so it has to run once, and before they are
  // read.
  const matches = people.filter(person => {
    let leaves = true;
    let some = false;
    let hasOtherUnit = false;
    for (const [at, { check }] of inclusion.entries()) {
      const { isMet, isOtherUnit } = check(person);
      if (isOtherUnit) hasOtherUnit = true;
      if (isMet) {
        met[at]!.push(person);
        some = true;
      }
      // Stays false after the first unmet criterion, so the funnel can only shrink. Somebody who
      // meets the first and third of three is in met for both, but in left for the first alone.
      leaves &&= isMet;
      if (leaves) left[at]!.push(person);
    }
    const isIncluded = isAny ? some : leaves;
    if (isAny && some) anyMet.push(person);
    let isExcluded = false;
    // Exclusions are asked only of those who are included, so removed tells whom an exclusion
    // takes from the cohort, not everybody it applies to.
    if (isIncluded) {
      for (const [at, { check }] of exclusion.entries()) {
        const { isMet, isOtherUnit } = check(person);
        if (isOtherUnit) hasOtherUnit = true;
        // There is no early end: somebody with two exclusions is listed under both, and the
        // removed groups may add up to more than were lost.
        if (!isMet) continue;
        removed[at]!.push(person);
        isExcluded = true;
      }
    }
    if (hasOtherUnit) otherUnits.push(person);
    return isIncluded && !isExcluded;
  });
  return {
    question: questionOf(definition),
    base: people,
    matches,
    inclusion: inclusion.map(({ criterion }, at) => ({ id: criterion.id, met: met[at]! })),
    exclusion: exclusion.map(({ criterion }, at) => ({ id: criterion.id, removed: removed[at]! })),
    funnel: isAny
      ? [{ id: 'any', label: 'Any of the inclusion criteria', left: anyMet }]
      : inclusion.map(({ criterion, label }, at) => ({ id: criterion.id, label, left: left[at]! })),
    otherUnits,
    otherCodes: [...definition.inclusion, ...definition.exclusion].filter(
      each => each.type === 'diagnosis' && each.codes.some(({ system }) => system !== 'icd10'),
    ).length,
    questions:
      [...definition.inclusion, ...definition.exclusion].length - inclusion.length - exclusion.length,
  };
}

/**
 * Figures that tell nobody's secret. A small one is withheld; so is one from which a small one could be reckoned with
 * those that are shown: it is rounded. Whatever is asked first keeps its exact number.
 */
export function countsShown(threshold: number): (count: number) => Fields {
  const told: number[] = [];
  return count => {
    // Zero is told as it is; only 1 up to just below the threshold is withheld.
    if (count > 0 && count < threshold) return { count: null, display: `Fewer than ${threshold}` };
    // With a threshold of 5 and 20 already told, 18 lies only 2 away and becomes "About 20". The
    // same 20 again gives nothing new and stays exact.
    const tells = told.some(other => other !== count && Math.abs(other - count) < threshold);
    if (tells) {
      return {
        count: null,
        display: `About ${Math.max(threshold, Math.round(count / threshold) * threshold)}`,
      };
    }
    // Only exact figures are remembered: a rounded one can't be subtracted to the person.
    told.push(count);
    return { count, display: String(count) };
  };
}

/**
 * For whoever asks one question after the other: the difference of two exact answers would be one person. So would a step
 * that always lies at the same number. Where it lies follows from the question and from who is counted: asked again, the
 * answer is the same.
 */
export const roughly =
  (threshold: number, question: string) =>
  (group: Group): Fields => {
    // The ids are hashed in the order of the group, so the same people in another order would get
    // another mark.
    const mark = createHash('sha256')
      .update([question, ...group.map(({ _id }) => _id)].join())
      .digest();
    // The limit lies between the threshold and just below twice that. With 5 and a remainder of 3,
    // groups under 8 are withheld, and the text says "Fewer than 10" so as not to give the limit
    // away. An empty group is withheld too.
    if (group.length < threshold + (mark.readUInt16BE(0) % threshold))
      return { count: null, display: `Fewer than ${2 * threshold}` };
    // Moves the point of rounding by 0 up to the threshold less one. With 5, a group of 23 becomes
    // 25 at step 2, but 20 at step 1.
    const step = mark.readUInt16BE(2) % threshold;
    const count = Math.floor((group.length + step) / threshold) * threshold;
    return { count, display: `About ${count}` };
  };

/** Exact figures where the criteria are settled, rounded ones where they can be changed for the next question. */
export function figuresShown(
  threshold: number,
  isExact: boolean,
  question: string,
): (group: Group) => Fields {
  // Made once for each call, so all groups given to the returned function share one memory of told
  // figures. Calling figuresShown again starts afresh.
  const shown = countsShown(threshold);
  return isExact ? ({ length }) => shown(length) : roughly(threshold, question);
}

/** The answer to whoever counts: figures alone, and rounded ones where the criteria are not settled. */
export function runShown(counts: CohortCounts, threshold: number, isExact = true): Fields {
  const { question, base, matches, inclusion, exclusion, funnel, otherUnits, otherCodes, questions } = counts;
  const shown = figuresShown(threshold, isExact, question);
  const some = isExact
    ? otherUnits.length < threshold
      ? `fewer than ${threshold}`
      : otherUnits.length
    : String(roughly(threshold, question)(otherUnits).display).toLowerCase();
  // Asked first, so that these two are the least likely to be rounded.
  const [ofAll, final] = [shown(base), shown(matches)];
  // Goes from the last step back, so the steps nearest the final number are asked first.
  // toReversed makes a copy and leaves the funnel in counts as it was.
  const steps = funnel.toReversed().map(({ left, ...step }) => ({ ...step, count: shown(left) }));
  const warnings = [
    otherUnits.length > 0 &&
      `Results in another unit than the criterion's were left out, of ${some} patients.`,
    otherCodes > 0 &&
      `Diagnoses are recorded in ICD 10 here: other codes were left out, in ${counted(otherCodes, 'criterion', 'criteria')}.`,
    questions > 0 && `${counted(questions, 'question is', 'questions are')} answered at screening, not here.`,
  ];
  // The fields are worked out from top to bottom, so inclusion and exclusion figures come after
  // the funnel and give way to it. The steps are turned back into their own order here.
  return {
    base: ofAll,
    final,
    funnel: steps.reverse(),
    inclusion: inclusion.map(({ id, met }) => ({ id, count: shown(met) })),
    exclusion: exclusion.map(({ id, removed }) => ({ id, removed: shown(removed) })),
    warnings: warnings.filter(Boolean),
    ranAt: new Date().toISOString(),
  };
}
