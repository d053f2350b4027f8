/*
 * Holds the words and colours that oncology shows for its coded values, and the rules that read
 * grades and stages. Each vocabulary maps a code to a label and, for some, a tone. Stage reading
 * runs in two steps: a stage is found in the free text of the tumour board, then it and the
 * recorded stage are cut down to their main group and compared.
 */
import { asNumber, asText } from '#core/kit/answers';
import { vocabulary } from '#ui/badges/vocabulary';

export const TREATMENT_MODALITIES = vocabulary({
  chemotherapy: ['Chemotherapy'],
  radiotherapy: ['Radiotherapy'],
  surgery: ['Surgery'],
  hormone_therapy: ['Hormone therapy'],
  immunotherapy: ['Immunotherapy'],
  targeted_therapy: ['Targeted therapy'],
  palliative_care: ['Palliative care'],
});
/** Those that go through the whole body, in cycles. */
export const SYSTEMIC_MODALITIES = [
  'chemotherapy',
  'hormone_therapy',
  'immunotherapy',
  'targeted_therapy',
] as const;

export const TREATMENT_PLAN_STATUSES = vocabulary({
  planned: ['Planned', 'neutral'],
  in_progress: ['In progress'],
  completed: ['Completed'],
  stopped: ['Stopped'],
  cancelled: ['Cancelled'],
});

export const CYCLE_STATUSES = vocabulary({
  scheduled: ['Scheduled'],
  given: ['Given', 'good'],
  delayed: ['Delayed', 'warning'],
  omitted: ['Omitted', 'neutral'],
});

export const DISEASE_STATUSES = vocabulary({
  active: ['Active disease', 'info'],
  remission: ['Remission', 'good'],
  stable: ['Stable'],
  progression: ['Progression', 'critical'],
  recurrence: ['Recurrence', 'critical'],
  unknown: ['Unknown', 'neutral'],
});

export const DIAGNOSIS_BASES = vocabulary({
  clinical: ['Clinical'],
  histology: ['Histology'],
  cytology: ['Cytology'],
  imaging: ['Imaging'],
  lab_markers: ['Lab markers'],
  death_certificate: ['Death certificate only'],
  unknown: ['Unknown'],
});

export const LATERALITIES = vocabulary({
  left: ['Left'],
  right: ['Right'],
  bilateral: ['Bilateral'],
  midline: ['Midline'],
  not_applicable: ['Not a paired organ'],
  unknown: ['Side unknown'],
});

export const TREATMENT_INTENTS = vocabulary({
  curative: ['Curative'],
  palliative: ['Palliative'],
  adjuvant: ['Adjuvant'],
  neoadjuvant: ['Neoadjuvant'],
  unknown: ['Unknown'],
});

export const VITAL_STATUSES = vocabulary({ alive: ['Alive'], dead: ['Died'], unknown: ['Unknown'] });

/** What was changed of a planned dose. */
export const DOSE_MODIFICATIONS = vocabulary({
  none: ['Full dose'],
  reduced: ['Dose reduced'],
  delayed: ['Delayed'],
  escalated: ['Escalated'],
});

export type ToxicityLevel = 'off' | 'low' | 'moderate' | 'high' | 'critical';

/** How much a side-effect asks for, by its CTCAE grade. */
export function toxicityLevel(grade: unknown): ToxicityLevel {
  // Blank is tested before the conversion, since a missing grade must not end up as 0 and read as
  // "low".
  if (grade === undefined || grade === null || grade === '') return 'off';
  // A grade that yields no number counts as 0 and so gives "low", not "off".
  const value = asNumber(grade) ?? 0;
  // The limits run from the highest down, so the first that fits decides: 5 and 4 are critical, 3
  // is high, 2 is moderate, 1 and 0 are low.
  if (value >= 4) return 'critical';
  if (value >= 3) return 'high';
  return value >= 2 ? 'moderate' : 'low';
}
export const TOXICITY_COLORS: Readonly<Record<ToxicityLevel, string>> = {
  off: 'neutral',
  low: 'good',
  moderate: 'warning',
  high: 'urgent',
  critical: 'critical',
};

interface Staged {
  stage?: unknown;
  tnmT?: unknown;
  tnmN?: unknown;
  tnmM?: unknown;
}

/** "T2 N1 M0", as far as it is known; 0 is a value. */
export const formatTnm = ({ tnmT, tnmN, tnmM }: Staged): string =>
  [
    ['T', tnmT],
    ['N', tnmN],
    ['M', tnmM],
  ]
    .flatMap(([letter, value]) => (asText(value) === '' ? [] : `${letter}${asText(value)}`))
    .join(' ');

/**
 * The word "stage" must come before the numeral, in any case, and at most one letter A to C may
 * follow. "Stage iiib" matches; "stage IIIB2" does not, because the numeral and letter must end at
 * a word boundary.
 */
const IN_NOTE = /\bstage\s+(0|IV|III|II|I)([ABC]?)\b/i;
/**
 * Gives the first stage named in upper case, such as "IIIB", or empty text when none is named.
 */
const readStageFromNote = (text: unknown): string => {
  const found = IN_NOTE.exec(asText(text));
  return found ? `${found[1]}${found[2]}`.toUpperCase() : '';
};
const stageGroup = (stage: unknown): string =>
  /^(0|IV|III|II|I)/.exec(asText(stage).toUpperCase())?.[1] ?? '';

/** Where the tumour board speaks of another stage than the record: one of them is out of date. */
export function findStageMismatch(
  note: { decision?: unknown; discussion?: unknown },
  tumour: Staged,
): { note: string; record: string; tnm: string } | undefined {
  // The decision counts before the discussion, which is read only when the decision names no
  // stage.
  const named = readStageFromNote(note.decision) || readStageFromNote(note.discussion);
  const [inNote, inRecord] = [stageGroup(named), stageGroup(tumour.stage)];
  // Sub-stages do not count as a conflict: "IIIA" against "IIIB" is III on both sides. A side
  // without a readable stage gives no mismatch either. "IV" in the note against "IIB" in the
  // record is reported, with both texts uncut.
  if (!inNote || !inRecord || inNote === inRecord) return undefined;
  return { note: named, record: asText(tumour.stage), tnm: formatTnm(tumour) };
}
