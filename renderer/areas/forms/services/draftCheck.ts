/*
 * Checks a draft before it is published and gives a flat list of findings, each with a severity
 * and the place where it belongs. `checkDraft` runs the checks of the form, its questions, rules,
 * placements and blocks one after another, and no finding stops the next check. What depends on
 * the facility or on earlier versions comes in through `CheckedAgainst`. `ruleIssues` needs only
 * the draft and can run by itself. `groupLintIssues` then sorts findings to the field, section,
 * placement or block where they are shown.
 */
import { counted } from '#core/display/counts';
import { isBlank } from '#core/kit/answers';
import { fieldTypeName } from './builderWords';
import { codeProblem } from './draftCodes';
import { type BuilderTouchpoint, placesWithoutOneDepartment } from './draftPlaces';
import { conditionsOf } from './draftReferences';
import { type BlockHints, placementBlockHints, type StandardBlockTemplate } from './formBlocks';
import type { FormCondition, FormField } from './formDefinition';
import { isChoiceField, rulesReadingAhead, scoreRange, scoresCounting } from './formDraft';
import type { FormDraft } from './formPlaces';
import { isDisplayField } from './formRules';
import { formulaReferences, formulaTexts, parseFormula, referencesOf } from './formula';

/** One finding about a draft, and where it belongs. */
export interface LintIssue {
  /** "error" has to be mended before publishing; anything else is a note. */
  severity: string;
  message: string;
  /**
   * Names the kind of finding for code that has to recognise it, as `isSaidAtOnce` does; the
   * message is only for people.
   */
  code?: string;
  blockCode?: string;
  fieldCode?: string;
  /** The table in which a column stands. */
  parentFieldCode?: string;
  sectionKey?: string;
  /**
   * The position in the draft's list of placements, so it fits only the draft that was checked:
   * after one is removed or moved, it may point to another.
   */
  placementIndex?: number;
}

export interface GroupedIssues {
  byField: Readonly<Record<string, readonly LintIssue[]>>;
  bySection: Readonly<Record<string, readonly LintIssue[]>>;
  byPlacement: Readonly<Record<number, readonly LintIssue[]>>;
  byBlock: Readonly<Record<string, readonly LintIssue[]>>;
  form: readonly LintIssue[];
}

export const isError = ({ severity }: LintIssue): boolean => severity === 'error';

/** Each finding once, where it is to be seen. */
export function groupLintIssues(lint: { issues?: readonly LintIssue[] } | null | undefined): GroupedIssues {
  const groups = { byField: {}, bySection: {}, byPlacement: {}, byBlock: {}, form: [] as LintIssue[] };
  const add = (group: Record<string | number, LintIssue[]>, key: string | number, issue: LintIssue) => {
    const here = group[key];
    if (here) here.push(issue);
    else group[key] = [issue];
  };
  for (const issue of lint?.issues ?? []) {
    const { blockCode, fieldCode, parentFieldCode, sectionKey, placementIndex } = issue;
    // The first match decides. A block that a place demands carries both `blockCode` and
    // `placementIndex` and goes to the place. The index is compared with undefined because the
    // first placement has index 0. A finding about a column goes to its table.
    if (blockCode && placementIndex === undefined) add(groups.byBlock, blockCode, issue);
    else if (fieldCode) add(groups.byField, parentFieldCode || fieldCode, issue);
    else if (sectionKey) add(groups.bySection, sectionKey, issue);
    else if (placementIndex !== undefined) add(groups.byPlacement, placementIndex, issue);
    else groups.form.push(issue);
  }
  return groups;
}

/** What a draft is checked against. */
export interface CheckedAgainst {
  /** The questions of every version that was ever live. */
  publishedFields?: readonly FormField[];
  /**
   * When this is absent, the places are not checked against it; an empty list makes every
   * placement an error.
   */
  touchpoints?: readonly BuilderTouchpoint[];
  /** Those that are open. */
  departmentIds?: ReadonlySet<string>;
  /**
   * Unlike the lists above, leaving this out does not skip the check: each block that the draft
   * uses is then unknown and becomes an error.
   */
  blocks?: readonly StandardBlockTemplate[];
  blockHints?: Readonly<Record<string, BlockHints>>;
  maxFields?: number;
}

type Found = Omit<LintIssue, 'severity' | 'message'>;
const error = (message: string, at: Found = {}): LintIssue => ({ severity: 'error', message, ...at });
const note = (message: string, at: Found = {}): LintIssue => ({ severity: 'note', message, ...at });

function checkChoices(field: FormField, at: Found): LintIssue[] {
  const { options = [] } = field;
  // A single tick needs no choices.
  if (options.length === 0) return field.type === 'checkbox' ? [] : [error('Add at least one choice.', at)];
  // A set keeps equal values once: a, b, a leaves 2 values for 3 choices, so one is doubled. Two
  // choices without a value give both findings, the missing value and the doubled one.
  const values = new Set(options.map(({ value }) => value));
  return [
    ...(options.some(({ label }) => !label.trim()) ? [error('A choice has no text.', at)] : []),
    ...(options.some(({ value }) => !value) ? [error('A choice has no stored value.', at)] : []),
    ...(values.size < options.length ? [error('Two choices have the same stored value.', at)] : []),
  ];
}

/** Whether an answer can be this at all; a single tick has no choices. */
const hasChoice = (question: FormField | undefined, value: unknown): boolean =>
  !question ||
  !isChoiceField(question) ||
  !question.options?.length ||
  question.options.some(option => option.value === value);

/** What is wrong with a condition in the language of formulas; an empty text when nothing is. */
function formulaProblem(formula: string | undefined, { fields }: Pick<FormDraft, 'fields'>): string {
  const questions = new Map(fields.map(field => [field.code, field]));
  try {
    // A formula that can't be read shows by an exception, whose message becomes the finding.
    const tree = parseFormula(formula);
    const unknown = formulaReferences(tree).filter(code => !questions.has(code));
    if (unknown.length > 0) return `Not on this form: ${unknown.join(', ')}`;
    // `hasChoice` passes for names that are no question, so whatever is found here belongs to a
    // question that exists and has a label.
    const gone = formulaTexts(tree).find(({ name, text }) => !hasChoice(questions.get(name), text));
    return gone ? `“${questions.get(gone.name)!.label}” has no choice “${gone.text}”.` : '';
  } catch (problem) {
    return problem instanceof Error ? problem.message : String(problem);
  }
}

/** The way on which a formula needs its own result, in the labels of its fields; none where it doesn't. */
export function formulaCircle({ fields }: Pick<FormDraft, 'fields'>, { code, label }: FormField): string[] {
  // Only calculated fields can lead on to further formulas. If A needs B and B needs A, the search
  // from A finds B, then its own code, and the result is the labels A, B, A.
  const calculated = new Map(fields.flatMap(each => (each.type === 'calculated' ? [[each.code, each]] : [])));
  const seen = new Set<string>();
  const wayBack = (formula: string | undefined): string[] | undefined => {
    for (const next of referencesOf(formula)) {
      // Asked before `seen`, so that the way back to the start is recognised at once.
      if (next === code) return [label];
      const field = calculated.get(next);
      // A field met before has led nowhere or is still being followed. Without this, a circle that
      // does not contain the starting field would be followed without end.
      if (!field || seen.has(next)) continue;
      seen.add(next);
      const rest = wayBack(field.formula);
      if (rest) return [field.label, ...rest];
    }
    return undefined;
  };
  // The formula is taken from the draft and not from the field handed in, so a field that the
  // draft doesn't hold as calculated has no circle.
  const way = wayBack(calculated.get(code)?.formula);
  return way ? [label, ...way] : [];
}

export const circleText = (way: readonly string[]): string => `It needs its own result: ${way.join(' → ')}.`;

/** So many different totals are looked at; more come from points that nobody gives. */
const MOST_TOTALS = 5000;
/**
 * Points may be fractions: 0.1 + 0.2 gives 0.30000000000000004, which would stand beside 0.3 as
 * another total and miss a band that ends there.
 */
const rounded = (total: number) => Math.round(total * 1000) / 1000;

/** Every total that the answers can come to, from the lowest. */
function totalsOf({ fields }: FormDraft, { scoreOf = [] }: FormField): number[] {
  // Grows by one step at a time. A multiselect with 1 and 3 points has the steps [0, 1] and [0,
  // 3]: from 0 come 0 and 1, then 0, 1, 3 and 4. The total 2 can't occur, although it lies within
  // the range.
  let totals = new Set([0]);
  for (const code of scoreOf) {
    const question = fields.find(field => field.code === code);
    const points = (question?.options ?? []).map(({ weight }) => (typeof weight === 'number' ? weight : 0));
    const isMany = question?.type === 'multiselect' || question?.type === 'checkbox';
    // Of several choices each may be ticked or not; of one question that is hidden nothing counts.
    const steps = isMany
      ? points.map(weight => [0, weight])
      : [question?.conditional ? [0, ...points] : points];
    for (const step of steps) {
      // A question that is gone or has no choices gives an empty step, which would wipe out all
      // the totals so far. Above the limit further steps are left out, and the list is then not
      // complete.
      if (step.length === 0 || totals.size > MOST_TOTALS) continue;
      totals = new Set([...totals].flatMap(total => step.map(weight => rounded(total + weight))));
    }
  }
  return [...totals].sort((a, b) => a - b);
}

function checkScore(field: FormField, draft: FormDraft, at: Found): LintIssue[] {
  const { scoreOf = [], scoreBands = [] } = field;
  if (scoreOf.length === 0) return [error('Choose the questions that count.', at)];
  const isCounted = (code: string) => draft.fields.some(each => each.code === code && isChoiceField(each));
  const { min, max } = scoreRange(draft, field);
  const bands = [...scoreBands].sort((a, b) => a.min - b.min);
  // Both ends belong to a band: 0–4 and 4–8 clash at 4, while 0–4 and 5–8 do not. Sorted by their
  // beginning, neighbours are enough, for if any two bands overlap, some pair of neighbours does
  // too.
  const clashes = bands.some((band, place) => place > 0 && band.min <= bands[place - 1]!.max);
  // Only totals that can occur have to be covered: for 0, 1, 3 and 4 the bands 0–1 and 3–4 leave
  // no gap. The note further down waits until no bands clash, and a score without any bands is
  // left alone.
  const without = totalsOf(draft, field).filter(
    total => !bands.some(band => band.min <= total && total <= band.max),
  );
  return [
    ...(scoreOf.every(isCounted) ? [] : [error('It counts a question that is not on this form.', at)]),
    ...(min === max ? [error('No answer has points, so the total never changes.', at)] : []),
    ...(bands.some(({ label }) => !label.trim()) ? [error('A band has no name.', at)] : []),
    ...(bands.some(band => band.min > band.max) ? [error('A band ends before it begins.', at)] : []),
    ...(clashes ? [error('Two bands hold the same total.', at)] : []),
    ...(bands.length > 0 && !clashes && without.length > 0
      ? [note(`Some totals from ${min} to ${max} have no band, such as ${without[0]}.`, at)]
      : []),
  ];
}

/** "Not known" without points would read like the best answer. */
function checkPoints({ code, type, options = [] }: FormField, draft: FormDraft, at: Found): LintIssue[] {
  // Where several scores count the question, only the first is named.
  const [score] = scoresCounting(draft, code);
  // An empty list is one that nobody has answered.
  if (score && type === 'multiselect' && options.every(({ weight }) => weight))
    return [
      note(
        `“${score.label}” has no total when nothing applies: add the choice “None of these”, 0 points.`,
        at,
      ),
    ];
  // Only a mixture is worth a note: points on every choice or on none are taken as meant. A 0 that
  // was typed in counts as given, since the test is for a number and not for a value above zero.
  const without = options.filter(({ weight }) => typeof weight !== 'number');
  if (!score || without.length === 0 || without.length === options.length) return [];
  return [note(`“${without[0]!.label}” has no points and counts as 0 in “${score.label}”.`, at)];
}

function checkField(
  field: FormField,
  draft: FormDraft,
  codes: ReadonlySet<string>,
  published: FormField | undefined,
): LintIssue[] {
  const at = { fieldCode: field.code };
  const missing = conditionsOf(field.conditional).filter(condition => !codes.has(condition.field));
  // Bounds that are absent become 0 or infinite in the comparisons below, so a lowest or highest
  // value that stands alone never clashes.
  const { columns = [], validation = {} } = field;
  const columnCodes = new Set(columns.map(({ code }) => code));
  const found = [
    ...(field.label.trim() ? [] : [error('It has no text.', at)]),
    ...(published && published.type !== field.type
      ? [error(`It was published as “${fieldTypeName(published.type)}” and can't change its type.`, at)]
      : []),
    ...(missing.length > 0 ? [error('Its show/hide rule reads a question that is gone.', at)] : []),
    ...(isChoiceField(field) ? [...checkChoices(field, at), ...checkPoints(field, draft, at)] : []),
    ...(field.type === 'score' ? checkScore(field, draft, at) : []),
    ...((validation.min ?? -Infinity) > (validation.max ?? Infinity)
      ? [error('Its lowest value is above its highest.', at)]
      : []),
    ...((validation.minLength ?? 0) > (validation.maxLength ?? Infinity)
      ? [error('Its shortest length is above its longest.', at)]
      : []),
  ];
  if (field.type === 'calculated') {
    const circle = formulaCircle(draft, field);
    // One finding for each formula: what can't be read or is not on the form comes first, and a
    // circle is told only when the formula is otherwise in order.
    const problem = formulaProblem(field.formula, draft) || (circle.length > 0 && circleText(circle));
    if (problem) found.push(error(problem, at));
  }
  if (field.type === 'grid') {
    if (columns.length === 0) found.push(error('Add at least one column.', at));
    if (columnCodes.size < columns.length) found.push(error('Two columns have the same code.', at));
    for (const column of columns) {
      // With the table as parent, `groupLintIssues` shows the finding at the table, while
      // `fieldCode` still tells which column is meant.
      const inTable = { fieldCode: column.code, parentFieldCode: field.code };
      // Columns are matched by code, so a new column, or one in a table that was never published,
      // may have any type.
      const former = published?.columns?.find(({ code }) => code === column.code);
      if (former && former.type !== column.type)
        found.push(error(`The column “${column.label}” was published and can't change its type.`, inTable));
      if (!column.label.trim()) found.push(error('A column has no name.', inTable));
      if (isChoiceField(column)) found.push(...checkChoices(column, inTable));
    }
  }
  return found;
}

/** Why a condition can never tell anything, or an empty text. */
function conditionProblem({ operator, value }: FormCondition, question: FormField | undefined): string {
  // These two ask only whether there is an answer that counts as true, so there is no value to
  // check.
  if (operator === 'is_truthy' || operator === 'is_falsy') return '';
  const values = Array.isArray(value) ? value : [value];
  // A single value is treated as a list of one. One blank entry among several is enough to make
  // the rule unfinished.
  if (values.length === 0 || values.some(isBlank))
    return 'Its show/hide rule is not finished: say what the answer is compared with.';
  // `hasChoice` also passes where the question is gone, which `checkField` tells already, so the
  // same rule isn't reported twice and `question` exists in the message.
  const gone = values.find(each => !hasChoice(question, each));
  return gone === undefined
    ? ''
    : `Its show/hide rule waits for a choice that “${question!.label}” does not have any more.`;
}

/**
 * These are the codes that `ruleIssues` gives its findings; another kind of finding added there
 * has to be listed here too, or `isSaidAtOnce` won't recognise it.
 */
const AT_ONCE = new Set(['READS_AHEAD', 'RULE_INCOMPLETE']);
export const isSaidAtOnce = ({ code = '' }: LintIssue): boolean => AT_ONCE.has(code);

/** Rules by which a question is never shown, or always: said at once, also while nothing is saved. */
export function ruleIssues(draft: FormDraft): LintIssue[] {
  const questions = new Map(draft.fields.map(field => [field.code, field]));
  return [
    ...[...rulesReadingAhead(draft)].map(([fieldCode, later]) =>
      error(
        `Its rule can't work: it reads “${later[0]!.label}”, which is asked further down. Move it below.`,
        { fieldCode, code: 'READS_AHEAD' },
      ),
    ),
    ...draft.fields.flatMap(({ code: fieldCode, conditional }) => {
      const problems = conditionsOf(conditional).map(each =>
        conditionProblem(each, questions.get(each.field)),
      );
      // Only the first problem of a question is told; the next one shows once that is mended.
      const problem = problems.find(Boolean);
      return problem ? [error(problem, { fieldCode, code: 'RULE_INCOMPLETE' })] : [];
    }),
  ];
}

/** Whoever reads the referral reads its reason, also where they may not see sensitive answers. */
function checkReason({ fields, requestTo }: FormDraft): LintIssue[] {
  const reason = fields.find(({ code, sensitive }) => sensitive && code === requestTo?.reasonField);
  if (!reason) return [];
  const says = 'It is sensitive, but as the reason of the request everybody reads it who sees the referral.';
  return [note(says, { fieldCode: reason.code })];
}

function checkPlaces(draft: FormDraft, against: CheckedAgainst): LintIssue[] {
  const { touchpoints, departmentIds, blocks = [], blockHints } = against;
  const withoutOne = new Set(placesWithoutOneDepartment(draft));
  return draft.placements.flatMap((place, placementIndex) => {
    const at = { placementIndex };
    const point = touchpoints?.find(({ code }) => code === place.touchpoint);
    const closed = departmentIds && place.departmentIds?.some(id => !departmentIds.has(id));
    // Asked for one placement at a time, so that a missing block can be tied to the place that
    // needs it. A block needed at two places gives two findings.
    const called = placementBlockHints({ placements: [place] }, blockHints).required;
    // An age that isn't given leaves its side open: from 0 months, or without an upper end.
    const { ageMinMonths = 0, ageMaxMonths = Infinity } = place.audience ?? {};
    const missing = Object.keys(called).filter(code => !draft.blocks?.some(block => block.code === code));
    const rules = (place.actions ?? []).flatMap(rule => {
      const problem = formulaProblem(rule.when, draft);
      return problem ? [error(`Follow-up “${rule.title || rule.key}”: ${problem}`, at)] : [];
    });
    return [
      ...(touchpoints && !point?.allowed
        ? [error(point?.reason || 'Forms can’t be placed there at your facility.', at)]
        : []),
      ...(withoutOne.has(placementIndex)
        ? [error('To keep entries inside the department it needs exactly one department.', at)]
        : []),
      ...(ageMinMonths > ageMaxMonths ? [error('Its youngest age is above its oldest.', at)] : []),
      ...(closed ? [error('One of its departments is switched off.', at)] : []),
      ...rules,
      ...missing.map(blockCode => {
        // A block that is not in the list is named by its code.
        const name = blocks.find(({ code }) => code === blockCode)?.name ?? blockCode;
        return error(`Forms at this place need the standard block “${name}”.`, {
          ...at,
          blockCode,
          code: 'STD_BLOCK_MISSING',
        });
      }),
    ];
  });
}

function checkBlocks(draft: FormDraft, blocks: readonly StandardBlockTemplate[]): LintIssue[] {
  return (draft.blocks ?? []).flatMap(({ code: blockCode, version }) => {
    const block = blocks.find(({ code }) => code === blockCode);
    // A block that the list doesn't have is treated like one that is not available, with the
    // general text as its reason.
    if (!block?.available)
      return [error(block?.reason || 'This block can’t be used at your facility.', { blockCode })];
    // Only a version listed among the previous ones gives a finding: an error when it is retired,
    // otherwise a note that a newer one is there.
    const old = block.previousVersions?.find(each => each.version === version);
    if (!old) return [];
    const text = `Version ${block.version} of this block is there.`;
    return [
      old.retired
        ? error(`${text} Version ${version} may no longer be published.`, { blockCode })
        : note(text, { blockCode }),
    ];
  });
}

/** Everything that speaks against publishing a draft, and what its author should know. */
export function checkDraft(draft: FormDraft, against: CheckedAgainst = {}): LintIssue[] {
  const { publishedFields = [], departmentIds, blocks = [], maxFields = Infinity } = against;
  const codes = new Set(draft.fields.map(({ code }) => code));
  // If a code occurs more than once among the published questions, the last one in the list
  // decides which type is expected.
  const published = new Map(publishedFields.map(field => [field.code, field]));
  const seen = new Set<string>();
  const wrongCodes = draft.fields.flatMap(({ code }) => {
    // `seen` holds only the codes of the questions above, so of two questions with the same code
    // the second gets the finding. Adding the code before the check would make each question clash
    // with itself.
    const problem = codeProblem(code, { taken: seen });
    seen.add(code);
    return problem ? [error(problem, { fieldCode: code })] : [];
  });
  // Texts and the like that ask nothing don't make a form, but they do count towards `maxFields`,
  // which looks at all the draft's own fields.
  const asked = draft.fields.filter(field => !isDisplayField(field)).length;
  const { requestTo } = draft;
  return [
    ...(asked === 0 && !draft.blocks?.length ? [error('The form asks nothing yet.')] : []),
    ...(draft.fields.length > maxFields
      ? [error(`Your facility's forms have at most ${counted(maxFields, 'field')}.`)]
      : []),
    ...(draft.placements.length === 0
      ? [error('A form must appear somewhere before it can be published.')]
      : []),
    ...(requestTo && departmentIds && !departmentIds.has(requestTo.departmentId)
      ? [error('Choose an open department that gets the requests.')]
      : []),
    ...draft.sections.flatMap(({ key: sectionKey, title }) =>
      title.trim() ? [] : [error('The section has no title.', { sectionKey })],
    ),
    ...wrongCodes,
    ...draft.fields.flatMap(field => checkField(field, draft, codes, published.get(field.code))),
    ...ruleIssues(draft),
    ...checkReason(draft),
    ...checkPlaces(draft, against),
    ...checkBlocks(draft, blocks),
  ];
}
