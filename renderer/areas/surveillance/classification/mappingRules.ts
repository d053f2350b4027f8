/*
 * Holds the rules for syndrome mappings: the choices on offer, the grades, the counts and the way
 * between a row, the form and a request. For an edit, formOfMapping fills the form, editedMapping
 * lays it over the row, and editMappingBody compares the result with the row as it was. For a new
 * one, newMapping builds a row from the form and createMappingBody turns that into the body.
 * Nothing here keeps state or sends anything itself.
 */
import { asNumber, expectKnown, firstOf, inside } from '#core/kit/answers';
import { timeNow } from '#core/kit/dates';
import { typedNumber } from '#core/kit/typedNumber';
import {
  formatMappingDate,
  normalizeSyndromeMapping,
  type SyndromeMapping,
} from '../services/syndromeMapping';

/** The syndromes, each with the colour of its pill. */
export const SYNDROME_CATEGORIES = {
  Respiratory: 'blue',
  Dengue: 'orange',
  NCD: 'grape',
  Gastrointestinal: 'green',
  Tuberculosis: 'yellow',
  'Acute Febrile': 'red',
} as const;
/**
 * The filters and the choices below are built from this list, so a syndrome added to the object
 * above appears in both, in the same order.
 */
const CATEGORIES = Object.keys(SYNDROME_CATEGORIES);
/**
 * Looks at own keys alone, since a category named like an inherited member, such as 'constructor',
 * would otherwise yield a function instead of a colour.
 */
export const categoryColor = (category: string): string =>
  Object.hasOwn(SYNDROME_CATEGORIES, category)
    ? SYNDROME_CATEGORIES[category as keyof typeof SYNDROME_CATEGORIES]
    : 'gray';

export const SYNDROME_CATEGORY_FILTERS: readonly string[] = ['All', ...CATEGORIES];
/**
 * The empty value stands for no category, under the label the caller gives; createMappingBody
 * later leaves such a field out.
 */
export const categoryChoices = (none: string) => [
  { value: '', label: none },
  ...CATEGORIES.map(value => ({ value, label: value })),
];

export const SYNDROME_MAPPING_TABS = [
  { value: 'active', label: 'Active Mappings' },
  { value: 'review', label: 'Under Review' },
  { value: 'unmapped', label: 'Unmapped' },
  { value: 'archived', label: 'Archived' },
] as const;
export type MappingTab = (typeof SYNDROME_MAPPING_TABS)[number]['value'];

/**
 * Turns the app's name for the review status into the server's; other statuses pass unchanged.
 */
export const toMappingStatusParam = (status: string): string =>
  status === 'review' ? 'under_review' : status;

/** In which tab a new row stands at once. */
export const SYNDROME_TAB_ROW_STATUS: Partial<Record<MappingTab, string>> = {
  active: 'active',
  review: 'review',
};

/**
 * The keys also name the fields of MappingStats, so a new card needs a count of the same name in
 * mappingStats.
 */
export const SYNDROME_STAT_CARDS = [
  { key: 'total', label: 'Total ICD-10 Codes', color: undefined },
  { key: 'active', label: 'Active Syndromes', color: 'good' },
  { key: 'pending', label: 'Pending Review', color: 'warning' },
  { key: 'unmapped', label: 'Unmapped Codes', color: 'critical' },
] as const;
/** What the server leaves out is not known. */
export type MappingStats = Partial<Record<(typeof SYNDROME_STAT_CARDS)[number]['key'], number>>;

/**
 * The counts may lie at the root of the answer or inside data; where both have a name, data wins
 * because it is spread last. An answer marked _notCached makes this throw, so a missing copy is
 * not shown as empty counts.
 */
export function mappingStats(answer: unknown): MappingStats {
  const root = inside(expectKnown(answer));
  const body = { ...root, ...inside(root.data) };
  // A count of 0 stays 0, and one that is missing stays undefined, so the two can be told apart.
  const count = (...values: unknown[]) => asNumber(firstOf(...values));
  return {
    total: count(body.totalIcd10Codes, body.total),
    active: count(body.activeSyndromes, body.active),
    pending: count(body.pendingReview),
    unmapped: count(body.unmappedCodes, body.unmapped),
  };
}

/**
 * The lower bound is 60 here but 65 in the feed's confidenceOf: a confidence of 62 is 'warn' here
 * and 'low' there.
 */
export const confidenceTone = (confidence: number): 'good' | 'warn' | 'bad' =>
  confidence >= 85 ? 'good' : confidence >= 60 ? 'warn' : 'bad';

/** How often a text was seen. */
export const occurrenceGrade = (count: number): 'high' | 'medium' | 'low' =>
  count >= 10 ? 'high' : count >= 3 ? 'medium' : 'low';

/**
 * Reads a typed confidence. A cleared field is 0, text that is no number gives the fallback, and
 * the rest is held between 0 and 100: with a fallback of 64, '150' gives 100 and 'abc' gives 64.
 */
const percent = (text: string, otherwise: number) => {
  if (text.trim() === '') return 0;
  const value = typedNumber(text);
  return value === undefined ? otherwise : Math.max(0, Math.min(100, value));
};

export interface MappingForm {
  code: string;
  description: string;
  syndromeTag: string;
  programCode: string;
  indicatorCode: string;
  caseDefinition: string;
  mohNotifiable: boolean;
  /**
   * Stays text while it is typed; percent makes a number of it when a row is built from the form.
   */
  confidence: string;
}

export const EMPTY_MAPPING: MappingForm = {
  code: '',
  description: '',
  syndromeTag: '',
  programCode: '',
  indicatorCode: '',
  caseDefinition: '',
  mohNotifiable: false,
  confidence: '',
};

export const formOfMapping = (mapping: SyndromeMapping): MappingForm => ({
  code: mapping.code,
  description: mapping.description,
  syndromeTag: mapping.syndromeTag,
  programCode: mapping.programCode,
  indicatorCode: mapping.indicatorCode,
  caseDefinition: mapping.caseDefinition,
  mohNotifiable: mapping.mohNotifiable,
  confidence: String(mapping.confidence),
});

/** The row with what was changed in the form. */
export const editedMapping = (mapping: SyndromeMapping, form: MappingForm): SyndromeMapping => ({
  ...mapping,
  code: form.code.trim(),
  description: form.description.trim(),
  syndromeTag: form.syndromeTag,
  caseDefinition: form.caseDefinition.trim(),
  mohNotifiable: form.mohNotifiable,
  confidence: percent(form.confidence, mapping.confidence),
});

/** What a new mapping begins as, before the server has answered. */
export const newMapping = (form: MappingForm): SyndromeMapping =>
  normalizeSyndromeMapping({
    code: form.code.trim().toUpperCase(),
    description: form.description.trim(),
    syndromeTag: form.syndromeTag,
    programCode: form.programCode,
    indicatorCode: form.indicatorCode,
    status: 'active',
    updated: formatMappingDate(timeNow().toISOString()),
    caseDefinition: form.caseDefinition.trim(),
    confidence: percent(form.confidence, 0),
    mohNotifiable: form.mohNotifiable,
  });

/**
 * Turns an empty text into undefined, which JSON leaves out, so a new mapping goes without the
 * field.
 */
const given = (text: string) => text || undefined;

export const createMappingBody = (mapping: SyndromeMapping) => ({
  icd10Code: mapping.code,
  description: given(mapping.description),
  syndrome: mapping.syndromeTag || mapping.code,
  programCode: given(mapping.programCode),
  indicatorCode: given(mapping.indicatorCode),
  caseDefinition: given(mapping.caseDefinition),
  status: toMappingStatusParam(mapping.status || 'active'),
  syndromeCategory: given(mapping.syndromeTag),
  confidence: mapping.confidence,
  mohNotifiable: mapping.mohNotifiable,
  isEnabled: true,
});

/**
 * The fields that an edit can send. Both versions of a row pass through it to be compared with
 * !==, so each value must stay a plain text, number or boolean; a fresh array or object would
 * count as changed every time.
 */
const sent = (mapping: SyndromeMapping) => ({
  icd10Code: mapping.code,
  description: mapping.description,
  syndromeCategory: mapping.syndromeTag,
  caseDefinition: mapping.caseDefinition,
  confidence: mapping.confidence,
  mohNotifiable: mapping.mohNotifiable,
});

/** Only what was changed, so that nothing of a colleague is undone. What was emptied is sent as such. */
export function editMappingBody(mapping: SyndromeMapping, before: SyndromeMapping) {
  const [now, then] = [sent(mapping), sent(before)];
  const changes = Object.entries(now).filter(([name, value]) => value !== then[name as keyof typeof then]);
  // A syndrome without a name of its own is called by its category, else by its code.
  const hadNoName = [before.syndromeTag, before.code, ''].includes(before.syndrome);
  // With 'Dengue' as both syndrome and category, a change to 'Acute Febrile' renames both. A
  // syndrome with a name of its own keeps it, whatever the category becomes.
  const syndrome = hadNoName ? mapping.syndromeTag || mapping.code : before.syndrome;
  return { ...Object.fromEntries(changes), ...(syndrome !== before.syndrome && { syndrome }) };
}

export function mappingCaption(page: number, size: number, total: number, shown: number): string {
  // A total of 0 is taken as one the server did not tell, so the rows on screen are counted
  // instead.
  if (total === 0) return `${shown} records`;
  return `Showing ${(page - 1) * size + 1}–${Math.min(page * size, total)} of ${total} records`;
}
