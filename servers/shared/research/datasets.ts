import { randomUUID } from 'node:crypto';
import { ageOf } from '#core/kit/dates';
import { forSpreadsheets } from '#core/kit/spreadsheets';
import type { Call } from '#servers/kit/routes';
import type { Fields } from '#servers/kit/table';
import type { Patient } from '#servers/sample/patients';
import type { StoredExport } from '#servers/sample/research';
import { medicinesOf } from '../medicines';
import { LABORATORY, readingsOf } from '../readings';
import { figuresShown } from './cohort';
import { sitesOf, sumsShown } from './feasibility';
import { csvOf, dateShift } from './files';
import { type Candidate, candidatesOfTrial, contactOf, nameOf, settingsOf, type Trial } from './unit';

interface Made {
  body: string;
  isJson?: boolean;
}

const ageGroup = (born: unknown): string => {
  const age = ageOf(String(born));
  if (age === undefined) return '';
  if (age > 89) return '90+';
  const from = Math.floor(age / 5) * 5;
  // A spreadsheet takes "10-14" for a day in October.
  return `${from} to ${from + 4}`;
};

const own = (call: Call, table: string, patientId: string): Fields[] =>
  call.table(`ehr:${table}`).by('patientId', patientId);

/** What each kind of data adds, one line for each thing that was found. Free text and names never leave. */
const GROUPS: Readonly<
  Record<
    string,
    (
      call: Call,
      patientId: string,
    ) => [kind: string, name: unknown, value: unknown, unit: unknown, at: unknown][]
  >
> = {
  diagnoses: (call, id) =>
    own(call, 'conditions', id).map(each => ['diagnosis', each.icdCode, '', '', each.createdAt]),
  labs: (call, id) =>
    own(call, 'lab-results', id)
      .filter(each => typeof each.value === 'number')
      .map(each => ['laboratory', each.testName, each.value, each.unit, each.resultedAt]),
  medications: (call, id) =>
    medicinesOf(call, id).map(each => ['medicine', each.medicationName, each.dose, '', each.createdAt]),
  vitals: (call, id) =>
    readingsOf(call, id)
      .filter(({ source }) => source !== LABORATORY)
      .slice(-20)
      .map(each => ['vital sign', each.kind, each.value, each.unit, each.recordedAt]),
  visits: (call, id) => own(call, 'encounters', id).map(each => ['visit', each.type, '', '', each.startedAt]),
};

/** Who knew it could shift the dates of a file back: it never leaves the server. */
function secretOf(call: Call, trialId: string): string {
  const secrets = call.table('ehr:research-date-secrets');
  return String((secrets.get(trialId) ?? secrets.add({ _id: trialId, secret: randomUUID() })).secret);
}

/** At most so many days of the newest are left out: they come with a later file. */
const LATEST_DAYS = 30;

/**
 * The file is of today: whoever was seen today, or yesterday, would have a last line that tells by how much the dates are
 * shifted. So nobody can know how long before today somebody's lines end.
 */
function endOf(call: Call, { patientId, studyCode }: Candidate, secret: string): string {
  const running = own(call, 'encounters', patientId).filter(each => each.status === 'active');
  const latest = dateShift(studyCode, `${secret} end`, LATEST_DAYS)(new Date().toISOString());
  return [latest, ...running.map(each => String(each.startedAt))].sort()[0]!;
}

const OTHER: Readonly<Record<string, string>> = {
  diagnosis: 'Other diagnosis',
  medicine: 'Other medicine',
  laboratory: 'Other test',
  'vital sign': 'Other vital sign',
};

type Line = Readonly<{ kind: string; name: string; studyId: string; value: unknown; unit: unknown }>;

/** What only a few have would name them: a diagnosis is told by its chapter, all else without what it was. */
function withoutRare<Given extends Line>(rows: readonly Given[], least: number): Given[] {
  const people = new Map<string, Set<string>>();
  for (const { kind, name, studyId } of rows) {
    const key = `${kind} ${name}`;
    people.set(key, (people.get(key) ?? new Set()).add(studyId));
  }
  return rows.map(row => {
    const other = OTHER[row.kind];
    if (!other || row.name === other || (people.get(`${row.kind} ${row.name}`)?.size ?? 0) >= least)
      return row;
    const isCode = row.kind === 'diagnosis' && !row.name.startsWith('Chapter');
    return { ...row, name: isCode ? `Chapter ${row.name.charAt(0)}` : other, value: '', unit: '' };
  });
}

/** A trial's participants for analysis: study IDs, shifted dates, grouped ages, nothing that only a few have. */
export function datasetOf(
  call: Call,
  trial: Trial,
  { fieldGroups = [], population, format }: StoredExport,
): Made {
  const { dateShiftMaxDays, smallCountThreshold } = settingsOf(call);
  const stages = population === 'consented' ? ['consented', 'enrolled'] : ['enrolled'];
  const people = candidatesOfTrial(call, trial._id).filter(
    each => stages.includes(each.stage) && !each.withdrawn,
  );
  const secret = secretOf(call, trial._id);
  const rows = people.flatMap(participant => {
    const { studyCode, patientId } = participant;
    const shift = dateShift(studyCode, secret, dateShiftMaxDays);
    const patient = call.table<Patient>('ehr:patients').get(patientId);
    const who = { studyId: studyCode };
    const end = endOf(call, participant, secret);
    const lines = fieldGroups.flatMap(group =>
      (GROUPS[group]?.(call, patientId) ?? [])
        .filter(([, , , , at]) => String(at ?? '') < end)
        .map(([kind, name, value, unit, at]) => ({
          ...who,
          kind,
          name: String(name ?? ''),
          value,
          unit,
          date: shift(at),
        })),
    );
    const person = fieldGroups.includes('demographics')
      ? [
          {
            ...who,
            kind: 'age group',
            name: '',
            value: ageGroup(patient?.dateOfBirth),
            unit: 'years',
            date: '',
          },
          { ...who, kind: 'sex', name: '', value: patient?.gender, unit: '', date: '' },
        ]
      : [];
    return [...person, ...lines];
  });
  const least = Math.min(smallCountThreshold, 5);
  // Twice: a chapter may be one person's, too.
  const grouped = withoutRare(withoutRare(rows, least), least);
  if (format === 'json') return { body: JSON.stringify(grouped, null, 2), isJson: true };
  const columns = {
    studyId: 'Study ID',
    kind: 'Kind',
    name: 'Name',
    value: 'Value',
    unit: 'Unit',
    date: 'Shifted date',
  };
  return { body: csvOf(grouped, columns) };
}

export function screeningCsv(call: Call, trial: Trial): Made {
  const rows = candidatesOfTrial(call, trial._id).flatMap(({ studyCode, history }) =>
    history.map(({ by, ...change }) => ({ ...change, studyCode, actor: nameOf(call, by) ?? 'Server' })),
  );
  const columns = {
    at: 'Time (UTC)',
    studyCode: 'Study ID',
    fromStage: 'From',
    toStage: 'To',
    reason: 'Reason',
    actor: 'By',
  };
  return { body: forSpreadsheets(csvOf(rows, columns)) };
}

/** The same sites and the same figures as the screen from which it was asked for. */
export function feasibilityCsv(call: Call, trial: Trial, { scope = 'facility' }: StoredExport): Made {
  const { sites, isExact, question } = sitesOf(call, trial, scope);
  const threshold = settingsOf(call).smallCountThreshold;
  const shown = sumsShown(threshold, isExact, question);
  const agreed = sites.map(({ matches }) =>
    matches.filter(({ _id }) => contactOf(call, _id).status === 'yes'),
  );
  const rows = [
    { name: 'Patients who match', number: shown(sites.map(({ matches }) => matches)).display },
    { name: 'Of them, agreed to research contact', number: shown(agreed).display },
    ...(scope === 'facility'
      ? []
      : sites.map(({ site, matches }) => ({
          name: site.name,
          number: figuresShown(threshold, isExact, question)(matches).display,
        }))),
  ];
  const columns = { name: `${trial.protocolNumber}, ${trial.title}`, number: 'Number' };
  return { body: forSpreadsheets(csvOf(rows, columns)) };
}
