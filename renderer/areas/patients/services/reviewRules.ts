/*
 * Decides what the screen for a read document shows and counts: which value stands for a patient's
 * detail, what still blocks an instance, and what each page holds. checkOf is the centre: it finds
 * the template, has checkBesideRecord weigh paper against record, puts the cancer question first
 * and remembers the result. The total, the page summaries and the boxes all take their problems
 * from it. Results are remembered by object identity, so an edited instance must arrive as a new
 * object, and so must changed server data.
 */
import { asText } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import type {
  CancerRegistration,
  ExtractedImage,
  OnRecord,
  PaperBox,
  RecognitionTemplate,
  ReviewDocument,
  ReviewDraft,
  TemplateField,
  TemplateInstance,
} from './documentReviewRecord';
import { isSameDetail, parsePaperDate } from './paperValues';
import { checkInstance, type InstanceCheck, matchOption, textOf } from './templateRules';

/** How one of the patient's details is shown beside what the record says. */
export interface FieldDisplay {
  value: string;
  /** The record's value counts, so there is nothing to correct. */
  locked: boolean;
  /**
   * Is 'record' exactly when locked is true. Otherwise it is 'document' for text from the paper,
   * or 'empty' when neither side has a value.
   */
  origin: 'record' | 'document' | 'empty';
  /**
   * Set together with flag, and only when both sides have a value and the two disagree.
   */
  recordValue?: string;
  flag?: string;
}

/**
 * Problems here are counted for each page, so the pages need not add up to problemCount: an
 * instance read from two pages brings all its problems to both, and one without a page number
 * brings them to none.
 */
export interface PageSummary {
  page: number;
  items: number;
  problems: number;
  images: number;
  empty: boolean;
}

const DIFFERS =
  'Differs from the patient’s record. The record is kept as it is — correct the document value if it was misread.';

const writtenIn = (instance: TemplateInstance, code: string) =>
  textOf(instance.fields.find(field => field.code === code));

/** The record's value as it is written on paper: choices by their word, dates day first. */
function inPlainWords(field: TemplateField, recordValue: unknown): string {
  const record = asText(recordValue).trim();
  // A record date that cannot be parsed is handed on as it was written, so it stays visible
  // instead of becoming empty.
  if (field.type === 'date') return formatDay(parsePaperDate(record) ?? record, 'numeric', '');
  const chosen = matchOption(field, record);
  // Without a matching option chosen is undefined, no option's value equals it, and the record's
  // own text is shown.
  return field.options?.find(({ value }) => value === chosen)?.label ?? record;
}

/** Whether one of the patient's details on paper says what the record says. */
export const isAsOnRecord = (field: TemplateField, record: string, paper: string): boolean => {
  // Both sides are reduced to an option first, so "M" on paper agrees with "Male" on record. Two
  // texts that name no option must not count as equal merely because both give undefined, hence
  // the check before comparing.
  const option = matchOption(field, paper);
  return (
    (option !== undefined && option === matchOption(field, record)) || isSameDetail(field.code, record, paper)
  );
};

/**
 * The order of the cases matters. A disagreement is looked for first and leaves the paper's value
 * open to correction; after that any record value wins and is locked, also when the paper is
 * blank. Only without a record value does the paper stand alone.
 */
export function displayOf(field: TemplateField, recordValue: unknown, paperValue: string): FieldDisplay {
  const record = inPlainWords(field, recordValue);
  if (record && paperValue.trim() && !isAsOnRecord(field, record, paperValue))
    return { value: paperValue, locked: false, origin: 'document', recordValue: record, flag: DIFFERS };
  if (record) return { value: record, locked: true, origin: 'record' };
  return { value: paperValue, locked: false, origin: paperValue.trim() ? 'document' : 'empty' };
}

/** The patient's own details, where the patient is registered already. */
export const patientFieldsFor = (
  template: RecognitionTemplate | undefined,
  onRecord: OnRecord | undefined,
): OnRecord['patientFields'] => (template?.destination === 'patients' ? onRecord?.patientFields : undefined);

/**
 * Checks an instance by what counts of it: where the record's value stands, the paper's is not asked for, and the
 * reviewer could not correct it either.
 */
export function checkBesideRecord(
  template: RecognitionTemplate | undefined,
  instance: TemplateInstance,
  onRecord: OnRecord | undefined,
): InstanceCheck {
  // An instance listed under repeats has nothing checked, not even whether its template is known.
  // checkOf can still add the cancer question to it.
  if (onRecord?.repeats?.[instance.instanceId]) return { fieldProblems: {}, problems: [] };
  const patientFields = patientFieldsFor(template, onRecord);
  if (!template || !patientFields) return checkInstance(template, instance);

  // Holds the codes whose record value counts, with that value in the words shown on screen.
  const settled = new Map<string, string>();
  for (const field of template.fields) {
    const { code } = field;
    const { locked, value } = displayOf(field, patientFields[code]?.onRecord, writtenIn(instance, code));
    if (locked) settled.set(code, value);
  }
  const others = instance.fields.filter(({ code }) => !settled.has(code));
  // The record's values take the place of the paper's instead of just being left out, so that
  // rules across fields still see them. A detail that is required but blank on paper is thus
  // filled from the record.
  const fields = [...others, ...[...settled].map(([code, value]) => ({ code, value }))];
  const { fieldProblems, problems } = checkInstance(template, { ...instance, fields });
  // A record value may itself break a rule of the template. Such a message is taken out of both
  // results, because a locked field cannot be edited here.
  const open = Object.entries(fieldProblems).filter(([code]) => !settled.has(code));
  // The problems are plain sentences without a code, so those of settled fields are recognised by
  // their text.
  const dropped = new Set([...settled.keys()].map(code => fieldProblems[code]));
  return {
    fieldProblems: Object.fromEntries(open),
    problems: problems.filter(problem => !dropped.has(problem)),
  };
}

export const registrationsFor = (server: ReviewDocument, { instanceId }: TemplateInstance) =>
  server.onRecord?.registrations?.[instanceId] ?? [];

const WHICH_CANCER = 'Say whether this is the same cancer';

function registryProblem(server: ReviewDocument, instance: TemplateInstance): string | undefined {
  const registrations = registrationsFor(server, instance);
  if (!instance.included || registrations.length === 0) return undefined;
  if (instance.registryChoice === 'new') return undefined;
  // Choosing 'update' is an answer only while the chosen id is among the registrations on offer.
  // With an id that is not in the list, the question stays open.
  const isKnown = registrations.some(({ id }) => id === instance.registryUpdateOf);
  return instance.registryChoice === 'update' && isKnown ? undefined : WHICH_CANCER;
}

/**
 * Missing parts drop out together with their separator: no site and stage "II" give "Cancer ·
 * stage II".
 */
export function registrationText({ site, stage, registeredOn }: CancerRegistration): string {
  return [
    site || 'Cancer',
    stage && `stage ${stage}`,
    registeredOn && `registered ${formatDay(registeredOn)}`,
  ]
    .filter(Boolean)
    .join(' · ');
}

export const templateFor = (server: ReviewDocument, { templateCode }: TemplateInstance) =>
  server.templates?.find(({ code }) => code === templateCode);

/** Typing changes one instance, and several parts of the screen ask about all of them. */
const checked = new WeakMap<TemplateInstance, { server: ReviewDocument; check: InstanceCheck }>();

/** Everything that keeps one instance from being assigned. */
export function checkOf(server: ReviewDocument, instance: TemplateInstance): InstanceCheck {
  const before = checked.get(instance);
  // A remembered result holds only for the same server object, since templates and record values
  // come from there. The WeakMap lets go of instances that a newer draft has replaced.
  if (before?.server === server) return before.check;
  const found = checkBesideRecord(templateFor(server, instance), instance, server.onRecord);
  const question = registryProblem(server, instance);
  // Builds a new object because found can be the one empty result that checkInstance shares
  // between calls. Adding to its list would give the question to other instances, too.
  const check = question ? { ...found, problems: [question, ...found.problems] } : found;
  checked.set(instance, { server, check });
  return check;
}

export function takenAtProblem({ takenAt }: ExtractedImage): string | undefined {
  const written = asText(takenAt).trim();
  return written && !parsePaperDate(written) ? `"${written}" is not a date (dd/mm/yyyy)` : undefined;
}

/**
 * Instances that are not included add nothing, as their check comes back empty. Each image adds at
 * most one.
 */
export const problemCount = (server: ReviewDocument, draft: ReviewDraft): number =>
  draft.instances.reduce((sum, instance) => sum + checkOf(server, instance).problems.length, 0) +
  (draft.extractedImages ?? []).filter(image => takenAtProblem(image)).length;

/** The pages that an instance was read from, in order. */
export const pagesOf = ({ fields }: TemplateInstance): number[] =>
  [...new Set(fields.flatMap(({ page }) => (typeof page === 'number' ? [page] : [])))].sort((a, b) => a - b);

export function pageSummaries(server: ReviewDocument, draft: ReviewDraft): PageSummary[] {
  const { instances, extractedImages = [], pages = [] } = draft;
  // The highest page number mentioned anywhere decides, so an item on page 5 is still shown when
  // the server counts 3 pages. The zero for a missing pageCount also keeps Math.max from returning
  // -Infinity.
  const last = Math.max(
    server.pageCount ?? 0,
    ...pages.map(({ page }) => page ?? 0),
    ...instances.flatMap(pagesOf),
    ...extractedImages.map(({ page }) => page ?? 0),
  );
  // Pages count from 1 without gaps, so a page on which nothing was found has a summary as well.
  return Array.from({ length: last }, (_, index) => {
    const page = index + 1;
    const found = instances.filter(instance => pagesOf(instance).includes(page));
    const pictures = extractedImages.filter(image => image.page === page);
    const problems =
      found.reduce((sum, instance) => sum + checkOf(server, instance).problems.length, 0) +
      pictures.filter(image => takenAtProblem(image)).length;
    const counts = { items: found.length, images: pictures.length };
    return { page, ...counts, problems, empty: counts.items + counts.images === 0 };
  });
}

export function pageTooltip({ items, images, problems, empty }: PageSummary): string {
  if (empty) return 'Nothing found on this page';
  const more = [images > 0 && `${images} image(s)`, problems > 0 && `${problems} to fix`].filter(Boolean);
  return [`${items} item(s)`, ...more].join(', ');
}

/** Beside it a page with images has their sign. */
export function pageBadge({ items, problems, empty }: PageSummary): string {
  if (empty) return '·';
  // Problems go before items: 3 items with 2 problems show "⚠2", without problems "✓3". A page
  // with images alone gets no text.
  return problems > 0 ? `⚠${problems}` : items > 0 ? `✓${items}` : '';
}

export interface FieldSection {
  title: string;
  fields: TemplateField[];
}

const DETAILS = 'Details';

/** The fields under the template's headings; one that names none, or an unknown one, is among the details. */
export function sectionsOf({ sections = [], fields }: RecognitionTemplate): FieldSection[] {
  const titles = sections.length > 0 ? sections : [DETAILS];
  const titleOf = ({ section }: TemplateField) => (section && titles.includes(section) ? section : DETAILS);
  // Details comes last unless the template places it itself, and the Set keeps it from appearing
  // twice. Each field falls under exactly one title, and titles without fields are dropped.
  return [...new Set([...titles, DETAILS])]
    .map(title => ({ title, fields: fields.filter(field => titleOf(field) === title) }))
    .filter(section => section.fields.length > 0);
}

export interface FieldPlace {
  instanceId: string;
  code: string;
}

/**
 * The code alone would not do, because two instances of one template share their codes.
 */
export const fieldKey = ({ instanceId, code }: FieldPlace): string => `${instanceId}/${code}`;

/** A value's place on the page that is shown. */
export interface MarkedBox extends FieldPlace {
  box: PaperBox;
  hasProblem: boolean;
}

/**
 * Only included instances have boxes. Problems that belong to no single field, such as the cancer
 * question or "Fill at least one of", mark no box.
 */
export function boxesOn(page: number, server: ReviewDocument, draft: ReviewDraft): MarkedBox[] {
  return draft.instances
    .filter(({ included }) => included)
    .flatMap(instance => {
      const { fieldProblems } = checkOf(server, instance);
      const { instanceId } = instance;
      return instance.fields.flatMap(({ code, box, page: own }) =>
        box && own === page ? [{ instanceId, code, box, hasProblem: Boolean(fieldProblems[code]) }] : [],
      );
    });
}
