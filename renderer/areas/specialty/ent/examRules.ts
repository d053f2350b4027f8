import { formatDay } from '#core/kit/dates';
import {
  EMPTY_ENT_FINDINGS,
  type EntExamCatalogue,
  type EntExamFindings,
  type EntExamRecord,
  labelIn,
} from './entRecords';

export const SYSTEMS = ['ear', 'nose', 'throat', 'neck', 'text'] as const;
export type System = (typeof SYSTEMS)[number];
export const SYSTEM_TITLES: Readonly<Record<System, string>> = {
  ear: 'Ears',
  nose: 'Nose',
  throat: 'Throat',
  neck: 'Neck',
  text: 'Diagnosis and notes',
};

export interface ExamForm extends EntExamFindings {
  diagnosis: string;
  notes: string;
  /** Systems that stand there as they were found last time, and that nobody has looked at since. */
  old: readonly System[];
}

const holds = (value: unknown): boolean =>
  Array.isArray(value)
    ? value.length > 0
    : typeof value === 'object' && value !== null
      ? Object.values(value).some(holds)
      : Boolean(value);

const isRecorded = (exam: Pick<EntExamRecord, 'findings' | 'diagnosis' | 'notes'>, system: System) =>
  system === 'text' ? holds([exam.diagnosis, exam.notes].filter(Boolean)) : holds(exam.findings[system]);

/** A new examination begins with what was found last time, each system marked as of that day. */
export function newExam(latest: EntExamRecord | undefined): ExamForm {
  if (!latest) return { ...EMPTY_ENT_FINDINGS, diagnosis: '', notes: '', old: [] };
  const { findings, diagnosis, notes } = latest;
  return { ...findings, diagnosis, notes, old: SYSTEMS.filter(system => isRecorded(latest, system)) };
}

/** Nobody looked there today. */
export const withoutSystem = (form: ExamForm, system: System): Partial<ExamForm> => ({
  ...(system === 'text' ? { diagnosis: '', notes: '' } : { [system]: EMPTY_ENT_FINDINGS[system] }),
  old: form.old.filter(each => each !== system),
});

export const examBody = ({ ear, nose, throat, neck, diagnosis, notes }: ExamForm) => ({
  ...{ ear, nose, throat, neck },
  ...(diagnosis.trim() && { diagnosis: diagnosis.trim() }),
  ...(notes.trim() && { notes: notes.trim() }),
});

const tonsilsText = (tonsils: string) =>
  tonsils === 'absent' ? 'tonsils absent' : `tonsils grade ${tonsils}`;

/** The latest examination in one line. */
export function examSummary(
  { ear, nose, throat, neck }: EntExamFindings,
  catalogue?: EntExamCatalogue,
): string {
  return [
    ear.right.tm && `R drum ${labelIn(catalogue?.ear.tm, ear.right.tm)}`,
    ear.left.tm && `L drum ${labelIn(catalogue?.ear.tm, ear.left.tm)}`,
    nose.polyps && nose.polyps !== 'none' && `nasal polyps ${nose.polyps.replace('_', ' ')}`,
    throat.tonsils && tonsilsText(throat.tonsils),
    neck.nodes.length > 0 && `nodes ${neck.nodes.join(', ')}`,
  ]
    .filter(Boolean)
    .join(' · ');
}

const LEVELS = ['I', 'II', 'III', 'IV', 'V', 'VI'];

/** What speaks for a cancer of head or neck. */
export function headNeckRedFlags({ neck, throat, nose }: EntExamFindings): string[] {
  const nodes = [...neck.nodes].sort((a, b) => LEVELS.indexOf(a) - LEVELS.indexOf(b));
  return [
    neck.mass && 'Neck mass',
    nodes.length > 0 && `Cervical nodes ${nodes.join(', ')}`,
    neck.thyroid === 'nodule' && 'Thyroid nodule',
    neck.thyroid === 'diffuse_goitre' && 'Thyroid goitre',
    throat.larynx === 'lesion' && 'Laryngeal lesion',
    throat.larynx === 'cord_palsy' && 'Vocal-cord palsy',
    nose.mass && 'Nasal mass',
  ].filter(flag => typeof flag === 'string');
}

/**
 * What was last found in each system, with the day of the oldest of them: whoever looked only into the ears since has not
 * made a neck mass go away.
 */
export function standingFindings(exams: readonly EntExamRecord[]): EntExamFindings & { since: string } {
  const last = (system: Exclude<System, 'text'>) => exams.find(exam => isRecorded(exam, system));
  const [ear, nose, throat, neck] = (['ear', 'nose', 'throat', 'neck'] as const).map(last);
  const days = [nose, throat, neck].flatMap(exam => exam?.examinedOn ?? []).sort();
  return {
    ear: (ear?.findings ?? EMPTY_ENT_FINDINGS).ear,
    nose: (nose?.findings ?? EMPTY_ENT_FINDINGS).nose,
    throat: (throat?.findings ?? EMPTY_ENT_FINDINGS).throat,
    neck: (neck?.findings ?? EMPTY_ENT_FINDINGS).neck,
    since: days[0] ?? '',
  };
}

/** With what an urgent referral to the department for cancer begins. */
export function referralReason(exams: readonly EntExamRecord[], flags: readonly string[]): string {
  const [latest] = exams;
  return [
    'Suspected head and neck cancer. Please see urgently.',
    flags.length > 0 && `Findings: ${flags.join('; ')}.`,
    latest && `Examined ${formatDay(latest.examinedOn)}.`,
    latest?.diagnosis && `Diagnosis: ${latest.diagnosis}.`,
  ]
    .filter(Boolean)
    .join('\n');
}

const part = (name: string, code: string, list: Parameters<typeof labelIn>[0]) =>
  code && `${name} ${labelIn(list, code)}`;
const joined = (parts: readonly unknown[]) => parts.filter(Boolean).join('; ') || 'not recorded';

/** One ear as it stands on paper; a site belongs to a perforation alone. */
export const earText = (
  { tm, perforationSite, canal }: EntExamFindings['ear']['right'],
  catalogue?: EntExamCatalogue,
): string =>
  joined([
    part('ear drum', tm, catalogue?.ear.tm),
    tm === 'perforation' && part('perforation', perforationSite, catalogue?.ear.perforationSite),
    part('canal', canal, catalogue?.ear.canal),
  ]);

/** Nose, throat and neck as they stand on paper. */
export const printedSystems = (
  { nose, throat, neck }: EntExamFindings,
  catalogue?: EntExamCatalogue,
): (readonly [title: string, text: string])[] => [
  [
    'Nose',
    joined([
      part('septum', nose.septum, catalogue?.nose.septum),
      part('turbinates', nose.turbinates, catalogue?.nose.turbinates),
      part('polyps', nose.polyps, catalogue?.nose.polyps),
      part('discharge', nose.discharge, catalogue?.nose.discharge),
      nose.mass && 'nasal mass',
    ]),
  ],
  [
    'Throat',
    joined([
      throat.tonsils && tonsilsText(throat.tonsils),
      part('pharynx', throat.pharynx, catalogue?.throat.pharynx),
      part('larynx', throat.larynx, catalogue?.throat.larynx),
    ]),
  ],
  [
    'Neck',
    joined([
      neck.nodes.length > 0 && `cervical nodes ${neck.nodes.join(', ')}`,
      part('thyroid', neck.thyroid, catalogue?.neck.thyroid),
      neck.mass && 'neck mass',
    ]),
  ],
];
