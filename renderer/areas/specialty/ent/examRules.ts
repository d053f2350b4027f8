import { formatDay } from '#core/kit/dates';
import {
  EMPTY_ENT_FINDINGS,
  type EntExamCatalogue,
  type EntExamFindings,
  type EntExamRecord,
  labelIn,
  SIDES,
  type Side,
} from './entRecords';

const SYSTEMS = ['rightEar', 'leftEar', 'nose', 'throat', 'neck', 'text'] as const;
export type System = (typeof SYSTEMS)[number];
/** Whoever looked into one ear has not looked into the other. */
export const EAR_SYSTEMS = { right: 'rightEar', left: 'leftEar' } as const satisfies Record<Side, System>;
const sideOf = (system: System): Side | undefined => SIDES.find(side => EAR_SYSTEMS[side] === system);
export const SYSTEM_TITLES: Readonly<Record<System, string>> = {
  rightEar: 'Right ear',
  leftEar: 'Left ear',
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

/** Whether somebody has said anything: that there is no mass is a finding too. */
const holds = (value: unknown): boolean => {
  if (Array.isArray(value)) return value.length > 0;
  if (typeof value === 'object' && value !== null) return Object.values(value).some(holds);
  return typeof value === 'boolean' || Boolean(value);
};

function isRecorded(exam: Pick<EntExamRecord, 'findings' | 'diagnosis' | 'notes'>, system: System): boolean {
  if (system === 'text') return Boolean(exam.diagnosis.trim() || exam.notes.trim());
  const { ear, ...others } = exam.findings;
  const parts = { ...others, rightEar: ear.right, leftEar: ear.left };
  return holds(parts[system]);
}

/** Whoever has looked at nose or neck and ticked no mass has found none. */
const withMasses = ({ ear, nose, throat, neck }: EntExamFindings): EntExamFindings => ({
  ear,
  throat,
  nose: holds(nose) ? { ...nose, mass: nose.mass === true } : nose,
  neck: holds(neck) ? { ...neck, mass: neck.mass === true } : neck,
});

/** A new examination begins with what was found last time, each system marked as of that day. */
export function newExam(latest: EntExamRecord | undefined): ExamForm {
  if (!latest) return { ...EMPTY_ENT_FINDINGS, diagnosis: '', notes: '', old: [] };
  const { findings, diagnosis, notes } = latest;
  return {
    ...withMasses(findings),
    diagnosis,
    notes,
    old: SYSTEMS.filter(system => isRecorded(latest, system)),
  };
}

/** Nobody looked there today. */
export function withoutSystem(form: ExamForm, system: System): Partial<ExamForm> {
  const side = sideOf(system);
  const old = form.old.filter(each => each !== system);
  if (system === 'text') return { diagnosis: '', notes: '', old };
  if (side) return { ear: { ...form.ear, [side]: EMPTY_ENT_FINDINGS.ear[side] }, old };
  return { [system]: EMPTY_ENT_FINDINGS[system as keyof EntExamFindings], old };
}

/** An examination without anything would read as one in which nothing was wrong. */
export const checkExam = (form: ExamForm): Partial<Record<keyof ExamForm, string>> =>
  SYSTEMS.some(system => isRecorded({ ...form, findings: form }, system))
    ? {}
    : { notes: 'Nothing was entered.' };

export const examBody = ({ diagnosis, notes, ...findings }: ExamForm) => ({
  ...withMasses(findings),
  ...(diagnosis.trim() && { diagnosis: diagnosis.trim() }),
  ...(notes.trim() && { notes: notes.trim() }),
});

const tonsilsText = (tonsils: string) =>
  tonsils === 'absent' ? 'tonsils absent' : `tonsils grade ${tonsils}`;

/** The latest examination in one line. */
export function examSummary(findings: EntExamFindings, catalogue?: EntExamCatalogue): string {
  const { ear, nose, throat, neck } = findings;
  // The nodes stand there by themselves.
  const flags = headNeckRedFlags({ ...findings, neck: { ...neck, nodes: [] } });
  return [
    ear.right.tm && `R drum ${labelIn(catalogue?.ear.tm, ear.right.tm)}`,
    ear.left.tm && `L drum ${labelIn(catalogue?.ear.tm, ear.left.tm)}`,
    nose.polyps && nose.polyps !== 'none' && `nasal polyps ${nose.polyps.replace('_', ' ')}`,
    throat.tonsils && tonsilsText(throat.tonsils),
    neck.nodes.length > 0 && `nodes ${neck.nodes.join(', ')}`,
    ...flags.map(flag => flag.toLowerCase()),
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

/** "Not seen" says as little as an empty field. */
const isSeen = (code: string) => code !== '' && !code.startsWith('not_');

export interface StandingFlags {
  flags: readonly { flag: string; day: string }[];
  /** Where nobody has looked yet. */
  unseen: readonly string[];
}

/** Red flags as they were last looked for: whoever looked only into the ears since has not made a neck mass go away. */
export function standingFlags(exams: readonly EntExamRecord[]): StandingFlags {
  const last = (holdsIt: (findings: EntExamFindings) => boolean) =>
    exams.find(({ findings }) => holdsIt(findings));
  const neck = last(found => holds(found.neck));
  const thyroid = last(found => isSeen(found.neck.thyroid));
  const larynx = last(found => isSeen(found.throat.larynx));
  const nose = last(found => holds(found.nose));
  const flagsOf = (exam: EntExamRecord | undefined, part: (found: EntExamFindings) => object) =>
    exam
      ? headNeckRedFlags({ ...EMPTY_ENT_FINDINGS, ...part(exam.findings) }).map(flag => ({
          flag,
          day: exam.examinedOn,
        }))
      : [];
  return {
    flags: [
      ...flagsOf(neck, found => ({ neck: { ...found.neck, thyroid: '' } })),
      ...flagsOf(thyroid, found => ({ neck: { nodes: [], thyroid: found.neck.thyroid } })),
      ...flagsOf(larynx, ({ throat }) => ({ throat })),
      ...flagsOf(nose, found => ({ nose: found.nose })),
    ],
    unseen: [!neck && 'neck', !larynx && 'larynx', !nose && 'nose'].filter(each => typeof each === 'string'),
  };
}

/** With what an urgent referral to the department for cancer begins. */
export function referralReason(exams: readonly EntExamRecord[], flags: StandingFlags['flags']): string {
  const [latest] = exams;
  return [
    'Suspected head and neck cancer. Please see urgently.',
    flags.length > 0 &&
      `Findings: ${flags.map(({ flag, day }) => `${flag} (${formatDay(day)})`).join('; ')}.`,
    latest && `Last examined ${formatDay(latest.examinedOn)}.`,
    latest?.diagnosis && `Diagnosis: ${latest.diagnosis}.`,
  ]
    .filter(Boolean)
    .join('\n');
}

const part = (name: string, code: string, list: Parameters<typeof labelIn>[0]) =>
  code && `${name} ${labelIn(list, code)}`;
const NOT_RECORDED = 'not recorded';
const joined = (parts: readonly unknown[]) => parts.filter(Boolean).join('; ') || NOT_RECORDED;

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

/** All that was found, system by system; whatever nobody looked at is left out. */
export const findingsInWords = (
  findings: EntExamFindings,
  catalogue?: EntExamCatalogue,
): (readonly [title: string, text: string])[] =>
  [
    ...SIDES.map(side => [SYSTEM_TITLES[EAR_SYSTEMS[side]], earText(findings.ear[side], catalogue)] as const),
    ...printedSystems(findings, catalogue),
  ].filter(([, text]) => text !== NOT_RECORDED);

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
