/*
 * Turns the server's loosely typed answers about an ENT patient into records with a fixed shape.
 * Small readers for one ear or one system are put together into readers for an audiogram, a
 * tympanogram and an examination, and entPatientOf nests these into the whole patient. A missing
 * code becomes an empty text and a missing measurement stays undefined, so the rules can tell "not
 * measured" from zero. The record types are derived from the readers, so changing a reader changes
 * the type its callers see. The catalogue is read separately and serves to turn codes into labels.
 */
import { asNumber, asText, type Fields, inside, isRecord, listOf } from '#core/kit/answers';
import { flag, many, part, type RecordBy, recordReader, text } from '#core/kit/records';
import { surgeryCatalogueOf, waitlistOf } from '../surgery/waitlistRecords';
import { ENT_URGENCY_TARGET_DAYS } from './entWords';

/**
 * Texts and printed findings list the ears in this order.
 */
export const SIDES = ['right', 'left'] as const;
export type Side = (typeof SIDES)[number];
type Ears<Ear> = Readonly<Record<Side, Ear>>;

/**
 * Both sides exist in the result even if the answer names one or none, so callers can read either
 * ear without a check.
 */
const ears = <Ear>(read: (ear: Fields) => Ear, found: Fields): Ears<Ear> => ({
  right: read(inside(found.right)),
  left: read(inside(found.left)),
});

/** Hertz, and what was just heard there, in dB HL. */
export type Thresholds = Readonly<Record<string, number>>;
/**
 * A frequency without a readable number gets no key at all. The test is against undefined because
 * 0 dB is a real threshold that a check for truth would drop.
 */
const thresholdsIn = (value: unknown): Thresholds =>
  Object.fromEntries(
    Object.entries(inside(value)).flatMap(([hertz, level]) => {
      const decibels = asNumber(level);
      return decibels === undefined ? [] : [[hertz, decibels]];
    }),
  );

export interface EarThresholds {
  air: Thresholds;
  bone: Thresholds;
}
const earThresholds = (ear: Fields): EarThresholds => ({
  air: thresholdsIn(ear.air),
  bone: thresholdsIn(ear.bone),
});

interface EarSummary {
  /** Undefined where an ear was not measured at all its frequencies. */
  pta?: number;
  /**
   * A code, not a label; describeAudiogram calls one it does not know "ungraded".
   */
  grade: string;
  type: string;
  /** The other ear may have heard the test: where the loss sits is not known. */
  needsMasking: boolean;
  airBoneGap?: number;
}
const earSummary = (ear: Fields): EarSummary => ({
  pta: asNumber(ear.pta),
  grade: asText(ear.grade),
  type: asText(ear.type),
  needsMasking: ear.needsMasking === true,
  airBoneGap: asNumber(ear.airBoneGap),
});

export interface AudiogramSummary {
  ears: Ears<EarSummary>;
  /** Of the better ear. */
  grade: string;
  /**
   * False also where the server said nothing, so it does not prove that the ears were compared.
   */
  asymmetric: boolean;
}

const audiogram = recordReader('audiogram', {
  testedOn: text('testedOn', 'testDate', 'createdAt'),
  thresholds: record => ears(earThresholds, inside(record.thresholds)),
  masked: flag('masked'),
  notes: text('notes'),
  // Taken as the server sent it and not worked out from the thresholds: a record with a single
  // threshold at 500 Hz can still carry a PTA of 18.
  summary: (record): AudiogramSummary => {
    const found = inside(record.summary);
    return {
      ears: ears(earSummary, inside(found.ears)),
      grade: asText(found.grade),
      asymmetric: found.asymmetric === true,
    };
  },
});
export type AudiogramRecord = RecordBy<typeof audiogram>;

/**
 * Measurements stay undefined when missing; peakOf then draws with 0 daPa and 0.6 ml, so no
 * default may be filled in here.
 */
export interface TympanogramEar {
  flat: boolean;
  /** daPa */
  peakPressure?: number;
  /** ml */
  peakCompliance?: number;
  /** Of the ear canal, in ml. */
  ecv?: number;
  /**
   * While this is empty, tympanogramCourse draws nothing, even for an ear marked flat.
   */
  type: string;
  interpretation: string;
}
const tympanogramEar = (ear: Fields): TympanogramEar => ({
  flat: ear.flat === true,
  peakPressure: asNumber(ear.peakPressure),
  peakCompliance: asNumber(ear.peakCompliance),
  ecv: asNumber(ear.ecv),
  type: asText(ear.type),
  interpretation: asText(ear.interpretation),
});

const tympanogram = recordReader('tympanogram', {
  testedOn: text('testedOn', 'testDate', 'createdAt'),
  ears: record => ears(tympanogramEar, inside(record.ears)),
});
export type TympanogramRecord = RecordBy<typeof tympanogram>;

export interface EntEar {
  /** The ear drum. */
  tm: string;
  /**
   * Printed only if the ear drum is coded as a perforation.
   */
  perforationSite: string;
  canal: string;
}

/**
 * What an examination of ear, nose, throat and neck found, in the codes of the catalogue. A mass is false where somebody looked
 * and found none, and undefined where nobody looked.
 */
export interface EntExamFindings {
  ear: Ears<EntEar>;
  nose: { septum: string; turbinates: string; polyps: string; discharge: string; mass?: boolean };
  throat: { tonsils: string; pharynx: string; larynx: string };
  /**
   * Nodes keep the order in which they were sent; headNeckRedFlags sorts a copy.
   */
  neck: { nodes: readonly string[]; thyroid: string; mass?: boolean };
}

/**
 * Each requested name is present in the result, empty if the answer lacks it, and other keys are
 * dropped. The cast restores the exact names, which Object.fromEntries loses.
 */
const codesOf = <const Names extends readonly string[]>(value: unknown, names: Names) => {
  const found = inside(value);
  return Object.fromEntries(names.map(name => [name, asText(found[name])])) as Record<Names[number], string>;
};

/**
 * Keeps three states apart. If a missing mass became false, a nose or neck nobody examined would
 * count as looked at, and standingFlags would let it hide an older mass.
 */
const massOf = (system: unknown): boolean | undefined => {
  const { mass } = inside(system);
  return typeof mass === 'boolean' ? mass : undefined;
};

function findingsOf(value: unknown): EntExamFindings {
  const { ear, nose, throat, neck } = inside(value);
  return {
    ear: ears(each => codesOf(each, ['tm', 'perforationSite', 'canal']), inside(ear)),
    nose: {
      ...codesOf(nose, ['septum', 'turbinates', 'polyps', 'discharge']),
      mass: massOf(nose),
    },
    throat: codesOf(throat, ['tonsils', 'pharynx', 'larynx']),
    neck: {
      ...codesOf(neck, ['thyroid']),
      nodes: listOf<unknown>(inside(neck).nodes).map(asText).filter(Boolean),
      mass: massOf(neck),
    },
  };
}

/**
 * Shared by new forms, cleared systems and the red flags, whose copies are shallow, so its nested
 * objects must not be changed in place. It is built at load and has to stand below the constant
 * helpers that findingsOf calls.
 */
export const EMPTY_ENT_FINDINGS = findingsOf({});

const exam = recordReader('examination', {
  examinedOn: text('examinedOn', 'createdAt'),
  // The systems may sit under findings or directly on the record.
  findings: record => findingsOf(isRecord(record.findings) ? record.findings : record),
  diagnosis: text('diagnosis'),
  notes: text('notes'),
});
export type EntExamRecord = RecordBy<typeof exam>;

/** What can be listed here; a server that names nothing leaves it to be typed. */
const listingOf = (answer: Fields) => {
  // The server's targets are spread last and win one by one: { urgent: 7 } changes urgent from 14
  // to 7 days and leaves soon at 60.
  const { procedures, targets } = surgeryCatalogueOf(answer);
  return {
    procedures: procedures.length > 0 ? procedures : [{ code: 'other', label: 'Other operation' }],
    targets: { ...ENT_URGENCY_TARGET_DAYS, ...targets },
  };
};

/** All that the clinic keeps of one patient. */
export const entPatientOf = recordReader('patient', {
  latest: part(audiogram, 'latest', 'latestAudiogram'),
  /** Every one, the newest first, where the server tells them. */
  audiograms: many(audiogram, 'audiograms'),
  latestTympanogram: part(tympanogram, 'latestTympanogram'),
  tympanograms: many(tympanogram, 'tympanograms'),
  latestExam: part(exam, 'latestExam'),
  // The order of the answer is kept, and it has to be newest first: standingFlags stops at the
  // first examination that fits, and referralReason takes the first as the latest.
  exams: record => listOf<Fields>(record.exams).map(exam),
  waitlist: waitlistOf,
  listing: listingOf,
});
export type EntPatientData = RecordBy<typeof entPatientOf>;

export interface EntOption {
  value: string;
  label: string;
}
/**
 * An entry may be a record or a bare code; 'swollen' becomes both value and label.
 */
const options = (list: unknown): EntOption[] =>
  listOf<unknown>(list).map(each =>
    isRecord(each)
      ? { value: asText(each.value ?? each.code), label: asText(each.label) || asText(each.value) }
      : { value: asText(each), label: asText(each) },
  );
const lists = <const Names extends readonly string[]>(value: unknown, names: Names) => {
  const found = inside(value);
  return Object.fromEntries(names.map(name => [name, options(found[name])])) as Record<
    Names[number],
    EntOption[]
  >;
};

/** What can be found, by field. */
export const entCatalogueOf = (answer: Fields) => ({
  ear: lists(answer.ear, ['tm', 'perforationSite', 'canal']),
  nose: lists(answer.nose, ['septum', 'turbinates', 'polyps', 'discharge']),
  throat: lists(answer.throat, ['tonsils', 'pharynx', 'larynx']),
  neck: lists(answer.neck, ['nodeLevels', 'thyroid']),
});
export type EntExamCatalogue = ReturnType<typeof entCatalogueOf>;

/**
 * A code the list does not know, or any code without a list, is still readable: 'diffuse_goitre'
 * becomes "diffuse goitre".
 */
export const labelIn = (list: readonly EntOption[] | undefined, code: string): string =>
  list?.find(({ value }) => value === code)?.label ?? code.replaceAll('_', ' ');
