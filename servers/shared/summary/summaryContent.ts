import { medicineFactsOf } from '#core/clinical/medicineFacts';
import type { Call } from '../../kit/routes';
import type { Fields, Row } from '../../kit/table';
import type { Reading } from '../../sample/care';
import type { Encounter } from '../../sample/encounters';
import type { Patient } from '../../sample/patients';
import { currentMedicinesOf } from '../medicines';
import { presentEncounter } from '../patientNow';
import { sensitiveKind } from '../referrals/scope';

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

const day = (value: unknown): string => {
  const date = new Date(String(value ?? ''));
  return Number.isNaN(date.getTime())
    ? ''
    : date.toLocaleDateString('en-GB', { day: 'numeric', month: 'short', year: 'numeric', timeZone: 'UTC' });
};

const text = (value: unknown) => (value === undefined || value === null ? '' : String(value));

function vitalsLine(readings: readonly Reading[]): Fields | undefined {
  const newest = (kind: string) =>
    readings
      .filter(each => each.kind === kind)
      .toSorted((a, b) => a.recordedAt.localeCompare(b.recordedAt))
      .at(-1);
  const parts: [string, string, string][] = [
    ['blood-pressure', 'BP', ' mmHg'],
    ['heart-rate', 'HR', ' bpm'],
    ['temperature', 'Temp', ' °C'],
    ['oxygen-saturation', 'SpO2', '%'],
    ['weight', 'Weight', ' kg'],
  ];
  const known = parts.flatMap(([kind, label, unit]) => {
    const reading = newest(kind);
    if (!reading) return [];
    const value = reading.value ?? [reading.systolic, reading.diastolic].filter(Boolean).join('/');
    return [{ line: `${label} ${text(value)}${unit}`, at: reading.recordedAt }];
  });
  if (known.length === 0) return undefined;
  const last = known
    .map(each => each.at)
    .sort()
    .at(-1);
  return { line: known.map(each => each.line).join(' · '), date: day(last) };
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

/** The summary of one patient as the client asked for it, in words ready to print, and what to check first. */
export function summaryContent(call: Call<'patientId'>, request: SummaryRequest) {
  const patient = call.table<Patient>('patients').need(call.params.patientId);
  const scope = SCOPES[request.preset ?? ''] ?? SCOPES.minimum!;
  const since = new Date(Date.now() - scope.days * DAY).toISOString();
  const rows = <T extends object = Row>(table: string) =>
    call.table<T>(table).by('patientId' as keyof T & string, patient._id);
  const recent = (table: string, field: string) =>
    rows(table)
      .filter(each => text(each[field]) >= since)
      .sort((a, b) => text(b[field]).localeCompare(text(a[field])));
  const has = (section: string) => scope.sections.includes(section);

  const left = new Map<string, number>();
  const isShared = (row: object): boolean => {
    const kind = sensitiveKind(call, row as Fields);
    if (!kind || request.sensitiveCategories?.includes(kind[0])) return true;
    left.set(kind[1], (left.get(kind[1]) ?? 0) + 1);
    return false;
  };

  const allergies = rows('allergies')
    .filter(each => !['inactive', 'resolved', 'ended'].includes(String(each.status)))
    .map(each => ({
      text: text(each.allergen),
      detail: [each.reaction, each.severity].filter(Boolean).join(', '),
    }));
  const problems = rows('conditions')
    .filter(each => each.status !== 'resolved' && isShared(each))
    .map(each => ({ text: text(each.condition), code: text(each.icdCode), since: day(each.createdAt) }));
  const stay = presentEncounter(call, patient._id);
  // What somebody is treated for now is a problem of now, whoever lists the lasting ones.
  if (stay?.diagnosis && isShared(stay) && !problems.some(each => each.text === stay.diagnosis))
    problems.unshift({ text: stay.diagnosis, code: text(stay.icdCode), since: day(stay.startedAt) });
  const stays = has('care') ? (recent('encounters', 'startedAt') as unknown as Encounter[]) : [];
  const years = Math.floor((Date.now() - Date.parse(patient.dateOfBirth)) / (365.25 * DAY));
  const { user } = call;
  const seasonal =
    request.preset === 'seasonal_worker'
      ? SEASONAL.flatMap(([field, label]) => {
          const value = request.seasonalWorker?.[field];
          return value ? [[label, field.endsWith('Date') ? day(value) : value]] : [];
        })
      : [];

  const print = {
    patient: {
      name: patient.fullName || [patient.firstName, patient.lastName].filter(Boolean).join(' '),
      sexAge: [patient.gender, Number.isFinite(years) && `${years} years`].filter(Boolean).join(', '),
      dob: day(patient.dateOfBirth),
      mrn: text(patient.mrn),
      ids: [
        patient.veltoId && `Velto ID ${text(patient.veltoId)}`,
        patient.nationalId && `NID ${text(patient.nationalId)}`,
      ]
        .filter(Boolean)
        .join(', '),
      address: [patient.address, patient.village, patient.district].filter(Boolean).map(String).join(', '),
    },
    author: { name: `${user.firstName} ${user.lastName}`, role: text(user.title ?? user.roles[0]) },
    allergies,
    bloodGroup: text(patient.bloodGroup),
    problems,
    pastIllnesses: stays
      .filter(isShared)
      .map(stay => ({
        text: text(stay.diagnosis),
        code: text(stay.icdCode),
        where: text(stay.department),
        date: day(stay.startedAt),
      }))
      .filter(each => each.text),
    medications: currentMedicinesOf(call, patient._id).map(each => {
      const { name, strength, form, dose, route, frequency, duration } = medicineFactsOf(each);
      return {
        text: [name, strength, form].filter(Boolean).join(' '),
        directions: [dose, route, frequency, duration].filter(Boolean).join(', '),
        since: day(each.prescribedAt ?? each.createdAt),
      };
    }),
    immunizations: has('immunizations')
      ? rows('immunization')
          .filter(each => !each.voidedAt)
          .map(each => ({
            text: text(each.vaccineName),
            dose: [each.doseNumber, each.seriesTotal].filter(Boolean).join(' of '),
            date: day(each.administeredDate),
          }))
      : [],
    results: has('results')
      ? recent('lab-results', 'resultedAt')
          .filter(isShared)
          .map(each => ({
            text: text(each.testName),
            value: [each.value, each.unit].filter(part => part !== undefined).join(' '),
            date: day(each.resultedAt),
          }))
      : [],
    vitals: has('vitals')
      ? vitalsLine(rows<Reading>('patient-vitals').filter(each => each.recordedAt >= since))
      : undefined,
    procedures: has('care')
      ? recent('theatre-bookings', 'scheduledStart')
          .filter(each => each.status === 'completed')
          .map(each => `${text(each.procedureNameSnapshot)}, ${day(each.scheduledStart)}`)
      : [],
    seasonal,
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
      message: `${count} ${count === 1 ? 'entry' : 'entries'} about ${kind} left out.`,
    })),
  ];
  return { print, checks };
}

export type SummaryPrint = ReturnType<typeof summaryContent>['print'];
