/*
 * Holds the diagnosis code lists and turns them into rows: the lists themselves, their entries,
 * local words and the crosswalk from the hub to each national list. setsOf first decides which
 * lists exist; with size 'none' that is the hub alone, so words and crosswalks are then empty. The
 * generators of rows all map over these same lists. No dice are used: what varies in the crosswalk
 * follows from status and position.
 */
import { type Sample, sampleId } from '../kit/sample';
import { ICD10 } from './icd10';

/** One version of a list of diagnosis codes. */
export interface CodeSet {
  key: string;
  name: string;
  description?: string;
  version: string;
  status: 'draft' | 'active' | 'retired';
  codeSystem: string;
  scope: string;
  countryCode?: string;
  /** All other lists are reached from it. */
  isHub?: boolean;
  isSystemManaged?: boolean;
  activatedAt?: string;
  updatedAt?: string;
}

export interface CodeSetEntry {
  codeSetId: string;
  code: string;
  display: string;
  /** The ICD-10 codes that it stands for, as they are written: "A15-A19, B90". */
  range?: string;
  section?: string;
  secondaryCode?: string;
  reviewStatus?: string;
  notes?: string;
  sortOrder?: number;
}

export interface CodeSetTerm {
  codeSetId: string;
  term: string;
  code?: string;
}

/** What a code of the hub becomes in another list. Only approved ones count. */
export interface Crosswalk {
  codeSetId: string;
  fromCode: string;
  fromDisplay: string;
  toCode: string;
  toDisplay: string;
  matchKind: string;
  origin: string;
  reviewStatus: 'approved' | 'pending_review' | 'rejected';
  notes?: string;
  reviewedByName?: string;
}

export const HUB_KEY = 'VELTO_CATALOGUE';
const HUB_ID = sampleId('code-set', HUB_KEY);

/**
 * One line for each entry: code, name, bar, ICD-10 ranges. WORDS and the older version in NATIONAL
 * refer to these codes by number, so a renumbered line has to be changed there too.
 */
const TALLY = `
001 Typhoid fever | A01
005 Diarrhoea | A00, A02-A09
011 Pulmonary tuberculosis | A15-A17
012 Other tuberculosis | A18-A19
015 Leprosy | A30
018 Tetanus | A33-A35
019 Whooping cough | A37
021 Septicaemia | A40-A41
022 Sexually transmitted infections | A50-A64
023 Yaws | A66
026 Dengue and other fevers by mosquitoes | A90-A99
027 Chickenpox and shingles | B01-B02
028 Measles | B05
029 Hepatitis | B15-B19
030 HIV disease | B20-B24
031 Malaria, falciparum | B50
032 Malaria, other | B51-B54
035 Worms | B65-B83
036 Scabies | B86
041 Cancer | C00-C97
045 Anaemia | D50-D64
052 Diabetes | E10-E14
055 Malnutrition | E40-E64
061 Mental disorders | F00-F99
065 Epilepsy and other diseases of the nerves | G00-G99
071 Diseases of the eye | H00-H59
075 Diseases of the ear | H60-H95
081 Hypertension | I10-I15
085 Heart disease | I20-I52
086 Stroke | I60-I69
091 Upper respiratory infection | J00-J06
092 Pneumonia | J09-J18
093 Other chest infection | J20-J22
095 Asthma and chronic chest disease | J40-J47
101 Diseases of the mouth and stomach | K00-K31
102 Appendicitis and hernia | K35-K46
105 Skin diseases | L00-L99
111 Diseases of bones and joints | M00-M99
115 Diseases of kidneys and bladder | N00-N39
121 Complications of pregnancy and birth | O00-O99
125 Diseases of newborns | P00-P96
142 Head injury | S00-S09
143 Other injuries | S10-T14
145 Burns | T20-T32
151 Bites and stings | T63
161 Symptoms without a known disease | R00-R69
171 Examinations and vaccinations | Z00-Z29
`;

const WORDS: readonly [term: string, code: string][] = [
  ['Sik malaria', '032'],
  ['Sugar', '052'],
  ['Short wind', '095'],
  ['Pekpek wara', '005'],
  ['Snake bite', '151'],
  ['Fit', '065'],
];

interface Line {
  code: string;
  display: string;
  range?: string;
}

/**
 * The text starts and ends with a line break; without trim both would become empty entries.
 */
const tally: Line[] = TALLY.trim()
  .split('\n')
  .map(line => {
    // '005 Diarrhoea | A00, A02-A09' gives 005, Diarrhoea and 'A00, A02-A09'. A line of another
    // shape raises no error but becomes an entry of empty strings.
    const [, code = '', display = '', range = ''] = /^(\S+) (.+) \| (.+)$/.exec(line) ?? [];
    return { code, display, range };
  });

/** The three characters of ICD-10, each once. */
const categories: Line[] = [...new Map(ICD10.map(each => [each.code.slice(0, 3), each])).entries()].map(
  ([code, { display }]) => ({ code, display: display.replace(/, unspecified$/, '') }),
);

interface SampleSet extends CodeSet {
  _id: string;
  /**
   * ICD10 itself for the hub, otherwise the tally or the three-character categories. The
   * categories have no range, so crosswalkOf finds them by code alone.
   */
  lines: readonly Line[];
}

/**
 * The version is part of the id, so the draft 3 and the active 2 of one key stay apart. Status and
 * lines are left to the caller.
 */
const national = (countryCode: string, key: string, name: string, version: number) => ({
  _id: sampleId('code-set', `${key} ${version}`),
  key,
  name,
  version: String(version),
  codeSystem: 'ICD10',
  scope: 'national',
  countryCode,
});

const HUB: SampleSet = {
  _id: HUB_ID,
  key: HUB_KEY,
  name: 'Velto diagnosis list',
  version: '2026',
  status: 'active',
  codeSystem: 'ICD10',
  scope: 'global',
  isHub: true,
  activatedAt: '2026-01-01T00:00:00.000Z',
  lines: ICD10,
};

const NATIONAL: SampleSet[] = [
  {
    ...national('PG', 'PNG_MORBIDITY', 'PNG morbidity tally list', 3),
    status: 'draft',
    lines: tally,
  },
  {
    ...national('PG', 'PNG_MORBIDITY', 'PNG morbidity tally list', 2),
    status: 'active',
    activatedAt: '2024-01-01T00:00:00.000Z',
    // Heads were counted with all other injuries, and bites nowhere.
    lines: tally
      .filter(({ code }) => !['142', '151', '093'].includes(code))
      .map(line => (line.code === '143' ? { ...line, range: 'S00-T14' } : line)),
  },
  {
    ...national('WS', 'SAMOA_NATIONAL', 'Samoa national list', 5),
    status: 'active',
    activatedAt: '2025-07-01T00:00:00.000Z',
    lines: categories,
  },
];

/** A world without a sample knows the diagnoses all the same. */
const setsOf = ({ size }: Sample): SampleSet[] => (size === 'none' ? [HUB] : [HUB, ...NATIONAL]);

export const codeSets = (sample: Sample): object[] => setsOf(sample).map(({ lines: _lines, ...set }) => set);

export const codeSetEntries = (sample: Sample): object[] =>
  setsOf(sample).flatMap(({ _id: codeSetId, lines }) =>
    lines.map((line, at) => ({
      // The hub's are the diagnoses of the catalogue.
      _id:
        codeSetId === HUB_ID
          ? sampleId('diagnosis', line.code)
          : sampleId('code', `${codeSetId} ${line.code}`),
      codeSetId,
      ...line,
      sortOrder: at + 1,
    })),
  );

export const codeSetTerms = (sample: Sample): object[] =>
  setsOf(sample)
    .filter(({ key }) => key === 'PNG_MORBIDITY')
    .flatMap(({ _id: codeSetId }) =>
      WORDS.map(([term, code]) => ({
        _id: sampleId('code word', `${codeSetId} ${term}`),
        codeSetId,
        term,
        code,
      })),
    );

/**
 * Later spreads win. An active list has everything approved, whatever crosswalkOf said. In the
 * draft every sixth row, from 0 on, keeps the status of crosswalkOf, and rows 11, 40 and so on are
 * rejected even where they were approved just before. crosswalkOf gives at most one row for each
 * hub entry, so fromCode is enough for the id.
 */
export const crosswalks = (sample: Sample): object[] =>
  setsOf(sample).flatMap(({ _id: codeSetId, isHub, status, lines }) =>
    isHub
      ? []
      : crosswalkOf(ICD10, lines).map((each, at) => ({
          _id: sampleId('crosswalk', `${codeSetId} ${each.fromCode}`),
          codeSetId,
          ...each,
          // Of the new version most were taken over from the one before.
          ...((status === 'active' || at % 6 > 0) && { reviewStatus: 'approved' }),
          ...(status === 'draft' &&
            at % 29 === 11 && { reviewStatus: 'rejected', notes: 'Counted with its cause' }),
        })),
  );

/**
 * Allows a hyphen or an en dash and an optional decimal part; lower-case letters do not match.
 */
const STRETCH = /^([A-Z]\d\d(?:\.\d+)?)(?:\s*[-–]\s*([A-Z]\d\d(?:\.\d+)?))?$/;

/** "A15-A19, B90" as first and last codes; nothing for what cannot be read. */
export function rangesOf(text: string | undefined): [string, string][] | undefined {
  // No text gives an empty list, while one unreadable part makes the whole result undefined. 'A00,
  // A02-A09' gives A00 to A00 and A02 to A09; empty parts, as after a last comma, are dropped.
  const parts = (text ?? '')
    .split(/[,;]/)
    .map(part => part.trim())
    .filter(Boolean)
    .map(part => STRETCH.exec(part));
  return parts.every(part => part !== null) ? parts.map(part => [part[1]!, part[2] ?? part[1]!]) : undefined;
}

/**
 * The code is cut to the length of each bound before the comparison, so A09.1 is still within
 * A02-A09, while plain text order would put it after A09.
 */
const isWithin = (code: string, [from, to]: readonly [string, string]) =>
  code.slice(0, from.length) >= from && code.slice(0, to.length) <= to;

/** Leads each code of the hub to one of a list, where a rule finds one. What is no plain equality waits for review. */
export function crosswalkOf(hub: readonly Line[], lines: readonly Line[]): Omit<Crosswalk, 'codeSetId'>[] {
  const byCode = new Map(lines.map(line => [line.code, line]));
  const ranged = lines.flatMap(line => (rangesOf(line.range) ?? []).map(range => ({ line, range })));
  return hub.flatMap(({ code, display }) => {
    const same = byCode.get(code);
    const parent = byCode.get(code.slice(0, 3));
    // A stretch of one code says more than a long one.
    const found = ranged
      .filter(({ range }) => isWithin(code, range))
      .sort((a, b) => Number(a.range[0] !== a.range[1]) - Number(b.range[0] !== b.range[1]))[0];
    // An equal code goes first, then its first three characters, and a range only if both fail:
    // A01.0 reaches A01 in a list of categories, but 001 in the tally, by its range.
    const to = same ?? parent ?? found?.line;
    if (!to) return [];
    // Without a found range both sides are undefined and this is true; that changes nothing, as
    // same or parent has then set the match.
    const isSingle = found?.range[0] === found?.range[1];
    const isSame = Boolean(same) || (isSingle && found?.range[0] === code);
    // In the tally, A01 itself is exact, A01.0 falls under the single A01 and is broader, and
    // A15.0 within A15-A17 is a range_rollup that waits for review.
    const matchKind = isSame ? 'exact' : parent || isSingle ? 'broader' : 'range_rollup';
    return {
      fromCode: code,
      fromDisplay: display,
      toCode: to.code,
      toDisplay: to.display,
      matchKind,
      origin: same || parent ? 'auto_truncate' : /^[ST]/.test(code) ? 'auto_trauma_rule' : 'auto_range',
      reviewStatus: matchKind === 'range_rollup' ? 'pending_review' : 'approved',
    };
  });
}
