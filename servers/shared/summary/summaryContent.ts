import { formatAgeSpan } from '#areas/registries/services/childMeasurements';
import { medicineFactsOf, wordedRhythm } from '#core/clinical/medicineFacts';
import { counted } from '#core/display/counts';
import { formatDay } from '#core/kit/dates';
import { accountName } from '#servers/kit/accounts';
import type { Call } from '../../kit/routes';
import type { Fields, Row } from '../../kit/table';
import { dayThere } from '../../kit/wallClock';
import type { Reading } from '../../sample/care';
import type { Encounter } from '../../sample/encounters';
import type { Patient } from '../../sample/patients';
import { moreIllnesses } from '../diagnoses';
import { nameWithDoubt } from '../laboratoryControls';
import { currentMedicinesOf } from '../medicines';
import { everyAllergyOf } from '../namesakes';
import { presentEncounter } from '../patientNow';
import { inUsualUnit, readingsOf } from '../readings';
import { recordRows } from '../recordRows';
import { categoriesFor, sensitiveKind } from '../referrals/scope';
import { operationTold } from '../theatre';

/** What a client asks for; only the preset is certain. */
export interface SummaryRequest {
  preset?: string;
  /** Kinds of sensitive information that go in; the others stay out. */
  sensitiveCategories?: string[];
  seasonalWorker?: Record<string, string>;
}

const DAY = 86_400_000;

/** Sections beyond allergies, problems and medicines, and how far back they reach. */
const SCOPES: Record<string, { days: number; sections: readonly string[] }> = {
  minimum: { days: 0, sections: [] },
  episode: { days: 30, sections: ['results', 'care', 'vitals'] },
  recent: { days: 365, sections: ['results', 'care', 'vitals', 'immunizations'] },
  seasonal_worker: { days: 365, sections: ['results', 'immunizations'] },
  full: { days: 365 * 200, sections: ['results', 'care', 'vitals', 'immunizations'] },
};

/** "1 Jan 2027" on the hospital's calendar. */
const wordsOf =
  (call: Call) =>
  (value: string): string =>
    Number.isNaN(Date.parse(value)) ? '' : formatDay(dayThere(call, value));

const text = (value: unknown) => (value === undefined || value === null ? '' : String(value));

/** What the summary says of vital signs, each with its unit as people and as other systems write it. */
export const VITALS: { kind: string; label: string; unit: string; ucum: string; loinc: string }[] = [
  { kind: 'blood-pressure', label: 'BP', unit: ' mmHg', ucum: 'mm[Hg]', loinc: '85354-9' },
  { kind: 'heart-rate', label: 'HR', unit: ' bpm', ucum: '/min', loinc: '8867-4' },
  { kind: 'temperature', label: 'Temp', unit: ' °C', ucum: 'Cel', loinc: '8310-5' },
  { kind: 'oxygen-saturation', label: 'SpO2', unit: '%', ucum: '%', loinc: '2708-6' },
  { kind: 'weight', label: 'Weight', unit: ' kg', ucum: 'kg', loinc: '29463-7' },
];

interface Vital {
  kind: string;
  recordedAt: string;
  value: unknown;
  systolic?: unknown;
  diastolic?: unknown;
}

const newestOfEach = (readings: readonly Reading[]): Vital[] =>
  VITALS.flatMap(({ kind }) => {
    const newest = readings.findLast(each => each.kind === kind);
    if (!newest) return [];
    const { recordedAt, systolic, diastolic } = newest;
    const value = kind === 'blood-pressure' ? newest.value : inUsualUnit(newest);
    return [{ kind, recordedAt, value, systolic, diastolic }];
  });

function vitalsLine(readings: readonly Vital[], day: (value: string) => string) {
  if (readings.length === 0) return undefined;
  const last = readings.map(each => each.recordedAt).sort();
  const date = day(last.at(-1)!);
  const words = readings.map(reading => {
    const { label, unit } = VITALS.find(({ kind }) => kind === reading.kind)!;
    const value = reading.value ?? [reading.systolic, reading.diastolic].filter(Boolean).join('/');
    const at = day(reading.recordedAt);
    // Somebody may have been weighed a year before their fever was taken.
    return `${label} ${text(value)}${unit}${at === date ? '' : ` (${at})`}`;
  });
  return { line: words.join(' · '), date };
}

/** What was measured last, in one line. */
export function latestVitalsText(call: Call, patientId: string): string | undefined {
  const found = vitalsLine(newestOfEach(readingsOf(call, patientId)), wordsOf(call));
  return found && `${found.line}, ${found.date}`;
}

const SEASONAL: [field: string, label: string][] = [
  ['scheme', 'Scheme'],
  ['schemeDetail', 'Scheme name'],
  ['destination', 'Destination'],
  ['employer', 'Employer'],
  ['predepartureCheckDate', 'Pre-departure check'],
  ['insurer', 'Insurer'],
  ['policyNumber', 'Policy number'],
];

/** What the summary of one patient tells, as the client asked for it, and what to check first. */
export function summaryFacts(call: Call<'patientId'>, request: SummaryRequest) {
  const patient = call.table<Patient>('patients').need(call.params.patientId);
  const scope = SCOPES[request.preset ?? ''] ?? SCOPES.minimum!;
  const since = new Date(Date.now() - scope.days * DAY).toISOString();
  const rows = (table: string): Row[] => recordRows(call, table, patient._id);
  const recent = (table: string, field: string) =>
    rows(table)
      .filter(each => text(each[field]) >= since)
      .sort((a, b) => text(b[field]).localeCompare(text(a[field])));
  const has = (section: string) => scope.sections.includes(section);

  const categories = categoriesFor(call, request.sensitiveCategories);
  const left = new Map<string, number>();
  const isShared = (row: object): boolean => {
    const kind = sensitiveKind(call, row as Fields);
    if (!kind || categories.includes(kind[0])) return true;
    const about = categoriesFor(call, [kind[0]]).length > 0 ? kind[1] : 'confidential matters';
    left.set(about, (left.get(about) ?? 0) + 1);
    return false;
  };

  // Allergies warn everybody, whichever hospital has found them.
  const allergies = everyAllergyOf(call, patient).map(each => ({
    text: each.allergen,
    reaction: text(each.reaction),
    severity: text(each.severity),
    since: text(each.createdAt),
  }));
  const problems = rows('conditions')
    .filter(each => each.status !== 'resolved' && isShared(each))
    .map(each => ({ text: text(each.condition), code: text(each.icdCode), since: text(each.createdAt) }));
  const listedCodes = rows('conditions').map(each => each.icdCode);
  for (const { text: illness, code, at } of moreIllnesses(call, patient._id, listedCodes, call.facilityId))
    if (isShared({ icdCode: code })) problems.push({ text: illness, code, since: at });
  const stay = presentEncounter(call, patient._id);
  // What somebody is treated for now is a problem of now, whoever lists the lasting ones.
  if (stay?.diagnosis && isShared(stay) && !problems.some(each => each.text === stay.diagnosis))
    problems.unshift({ text: stay.diagnosis, code: text(stay.icdCode), since: stay.startedAt });
  const stays = has('care') ? (recent('encounters', 'startedAt') as unknown as Encounter[]) : [];
  const { user } = call;
  const facts = {
    patient,
    author: { name: accountName(user), role: text(user.title ?? user.roles[0]) },
    allergies,
    problems,
    pastIllnesses: stays
      .filter(isShared)
      .map(each => ({
        text: text(each.diagnosis),
        code: text(each.icdCode),
        where: text(each.department),
        at: each.startedAt,
      }))
      .filter(each => each.text),
    medicines: currentMedicinesOf(call, patient._id).map(each => {
      const { name, strength, form, dose, route, duration } = medicineFactsOf(each);
      return {
        text: [name, strength, form].filter(Boolean).join(' '),
        directions: [dose, route, wordedRhythm(each), duration].filter(Boolean).join(', '),
        since: text(each.prescribedAt ?? each.createdAt),
      };
    }),
    immunisations: has('immunizations')
      ? // Doses go with the patient, whoever gave them.
        call
          .table('ehr:immunization')
          .by('patientId', patient._id)
          .filter(each => !each.voidedAt)
          .map(each => ({
            text: text(each.vaccineName),
            doseNumber: text(each.doseNumber),
            ofDoses: text(each.seriesTotal),
            batch: text(each.batchNumber ?? each.lotNumber),
            at: text(each.administeredDate),
          }))
      : [],
    results: has('results')
      ? recent('lab-results', 'resultedAt')
          .filter(isShared)
          .map(each => ({
            text: nameWithDoubt(call, each),
            value: each.value,
            unit: text(each.unit),
            at: text(each.resultedAt),
          }))
      : [],
    vitals: has('vitals')
      ? newestOfEach(readingsOf(call, patient._id).filter(each => each.recordedAt >= since))
      : [],
    operations: has('care')
      ? recent('theatre-bookings', 'scheduledStart')
          .filter(each => each.status === 'completed')
          .map(each => ({ text: operationTold(call, each), at: text(each.scheduledStart) }))
      : [],
    seasonal:
      request.preset === 'seasonal_worker'
        ? SEASONAL.flatMap(([field, label]): [string, string][] => {
            const value = request.seasonalWorker?.[field];
            return value ? [[label, field.endsWith('Date') ? wordsOf(call)(value) : value]] : [];
          })
        : [],
  };

  const checks = [
    ...(allergies.length === 0
      ? [
          {
            level: 'warning',
            message: 'No allergies are recorded. Ask the patient before you issue the summary.',
          },
        ]
      : []),
    ...[...left].map(([kind, count]) => ({
      level: 'info',
      message: `${counted(count, 'entry', 'entries')} about ${kind} left out.`,
    })),
  ];
  return { facts, checks };
}

export type SummaryFacts = ReturnType<typeof summaryFacts>['facts'];

/** The same in words, ready to print. */
export function summaryPrint(call: Call, facts: SummaryFacts) {
  const day = wordsOf(call);
  const { patient } = facts;
  const days = (Date.now() - Date.parse(patient.dateOfBirth)) / DAY;
  const ids = [
    patient.veltoId && `Velto ID ${text(patient.veltoId)}`,
    patient.nationalId && `NID ${text(patient.nationalId)}`,
  ];
  return {
    patient: {
      name: patient.fullName || [patient.firstName, patient.lastName].filter(Boolean).join(' '),
      sexAge: [patient.gender, Number.isFinite(days) && formatAgeSpan(days)].filter(Boolean).join(', '),
      dob: day(text(patient.dateOfBirth).slice(0, 10)),
      mrn: text(patient.mrn),
      ids: ids.filter(Boolean).join(', '),
      address: [patient.address, patient.village, patient.district].filter(Boolean).map(String).join(', '),
    },
    author: facts.author,
    allergies: facts.allergies.map(each => ({
      text: each.text,
      detail: [each.reaction, each.severity].filter(Boolean).join(', '),
    })),
    bloodGroup: text(patient.bloodGroup),
    problems: facts.problems.map(each => ({ text: each.text, code: each.code, since: day(each.since) })),
    pastIllnesses: facts.pastIllnesses.map(each => ({
      text: each.text,
      code: each.code,
      where: each.where,
      date: day(each.at),
    })),
    medications: facts.medicines.map(each => ({
      text: each.text,
      directions: each.directions,
      since: day(each.since),
    })),
    immunizations: facts.immunisations.map(each => ({
      text: each.text,
      dose: [each.doseNumber, each.ofDoses].filter(Boolean).join(' of '),
      date: day(each.at),
    })),
    results: facts.results.map(each => ({
      text: each.text,
      value: [text(each.value), each.unit].filter(Boolean).join(' '),
      date: day(each.at),
    })),
    vitals: vitalsLine(facts.vitals, day),
    procedures: facts.operations.map(each => `${each.text}, ${day(each.at)}`),
    seasonal: facts.seasonal,
  };
}

export type SummaryPrint = ReturnType<typeof summaryPrint>;
