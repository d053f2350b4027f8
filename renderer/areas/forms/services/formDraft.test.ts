/*
 * Exercises the form builder's draft functions as plain data in, plain data out: a small draft is
 * built, an edit is applied, and the returned draft, its codes or the findings on it are compared
 * with literal values. Edits hand back a new draft, so a result is passed on to the next call, and
 * several tests rely on getting the very same object back when nothing had to change. Later tests
 * turn a draft into a definition, which is also how drafts reach `computeForm`. The small builders
 * at the top are shared by nearly all tests; they hold no state, so the order of the tests does
 * not matter.
 */
import { expect, test } from 'vitest';
import { changedScales, compareDrafts, diffDraftFields } from './draftChanges';
import { checkDraft, groupLintIssues } from './draftCheck';
import { codeFrom, codeProblem, freeCode, typedCode } from './draftCodes';
import { draftToDefinition } from './draftDefinition';
import {
  changePlacement,
  changeTouchpoint,
  describeAudience,
  describeFollowUpRule,
  newFollowUp,
} from './draftPlaces';
import { conditionsOf } from './draftReferences';
import {
  addStandardBlock,
  blockUpgrades,
  codesLeftOff,
  placementBlockHints,
  type StandardBlockTemplate,
  toggleBlockMember,
} from './formBlocks';
import { computeForm } from './formComputation';
import type { FormField } from './formDefinition';
import {
  addField,
  addGridColumn,
  addOption,
  dropRemovedReferences,
  duplicateField,
  EMPTY_DRAFT,
  moveField,
  normalizeDraft,
  removeField,
  removeSection,
  scoreRange,
  updateField,
  updateGridColumn,
  updateOption,
} from './formDraft';
import type { FormDraft } from './formPlaces';

/**
 * The label equals the code unless `more` says otherwise, so messages that quote a label show the
 * code here. `more` is spread last and can replace any default, the section too.
 */
const field = (code: string, type = 'text', more: Partial<FormField> = {}): FormField => ({
  code,
  label: code,
  type,
  section: 's',
  ...more,
});
/**
 * `order` stands before the spread, so a field that brings its own order keeps it; the others
 * count from 1. Without placements, `checkDraft` always adds one finding for the form as a whole.
 */
const draftOf = (...fields: FormField[]): FormDraft => ({
  sections: [{ key: 's', title: 'Section' }],
  fields: fields.map((each, place) => ({ order: place + 1, ...each })),
  placements: [],
});
const codes = ({ fields }: FormDraft) => fields.map(({ code }) => code);
/**
 * The `!` only quiets the type checker: a code that is not there gives undefined, and reading a
 * property of it makes the test throw.
 */
const byCode = ({ fields }: FormDraft, code: string) => fields.find(each => each.code === code)!;

test.each([
  ['What was given for the pain?', 'what_was_given_for_the_pain'],
  ['2nd dose (mL)', '_2nd_dose_ml'],
  ['Température', 'temperature'],
  ['???', 'question'],
  ['Age', 'age_2'],
  ['Or', 'or_2'],
  ['A question that goes on and on until nobody reads it', 'a_question_that_goes_on_and_on_until_nob'],
])('the label “%s” gives the code %s', (label, code) => {
  // Nothing is taken here, so the `_2` on “Age” and “Or” shows that these words are held back by
  // themselves. The longest label is cut to 40 characters, in the middle of a word.
  expect(freeCode(codeFrom(label), new Set())).toBe(code);
});

test('a typed code is refused where it would merge two questions or belongs to somebody else', () => {
  // While typing, the last underscore stays, unlike in a code made from a label, where “pain?”
  // ends in `pain`.
  expect(typedCode('Blood Pressure!')).toBe('blood_pressure_');
  const taken = { taken: new Set(['pain']), retired: new Set(['old']) };
  // The second argument of `expect` is the message on failure, so it tells which code of the loop
  // was let through.
  for (const code of ['', 'pain', 'old', 'std_age', 'ward', '2nd', '__proto__'])
    expect(codeProblem(code, taken), code).not.toBe('');
  expect(codeProblem('pain_at_rest', taken)).toBe('');
});

test('new questions: a first section, the last section for an unknown one, and codes that nobody ever had', () => {
  const first = addField(EMPTY_DRAFT, 'text');
  expect(first.draft.sections).toEqual([{ key: 'section_1', title: 'Section 1' }]);
  // Section `gone` does not exist, so the question lands in `section_1`. `new_question_2` is on no
  // field, but it is retired, so counting goes on to 3.
  const second = addField(first.draft, 'radio', 'gone', { retiredCodes: ['new_question_2'] });
  expect(codes(second.draft)).toEqual(['new_question', 'new_question_3']);
  expect(byCode(second.draft, second.code)).toMatchObject({
    section: 'section_1',
    options: [
      { value: 'option_1', label: 'Option 1' },
      { value: 'option_2', label: 'Option 2' },
    ],
  });
  // Orders are written anew from 1 after an insertion; the old second question moves from 2 to 3.
  const between = addField(second.draft, 'heading', 'section_1', { atIndex: 1 }).draft;
  expect(between.fields.map(({ code, order }) => [code, order])).toEqual([
    ['new_question', 1],
    ['heading', 2],
    ['new_question_3', 3],
  ]);
});

test('a code follows its label until it is typed or published', () => {
  // `weight` is what the label “Weight” would give, so it still follows the label. `own` does not
  // match “Pain”, so it counts as typed and stays.
  const draft = draftOf(
    field('weight', 'number', { label: 'Weight' }),
    field('own', 'text', { label: 'Pain' }),
  );
  expect(updateField(draft, 'weight', { label: 'Body weight' }).code).toBe('body_weight');
  expect(updateField(draft, 'own', { label: 'Pain now' }).code).toBe('own');
  const locked = { lockedCodes: ['weight'] };
  // A locked code wins even over a code that is passed explicitly.
  expect(updateField(draft, 'weight', { label: 'Mass', code: 'mass' }, locked).code).toBe('weight');
  // Taking the code of another question is refused without an error: the old code simply stays.
  expect(updateField(draft, 'weight', { code: 'own' }).code).toBe('weight');
});

test('a renamed question is followed by everything that reads it, and by nothing else', () => {
  // The formula holds `min` in four roles: as a function, as a question, inside the longer code
  // `min_kg` and as quoted text. Only the question may be renamed, so a plain search and replace
  // would fail here.
  const draft: FormDraft = {
    ...draftOf(
      field('min', 'number'),
      field('min_kg', 'number'),
      field('sum', 'calculated', { formula: 'min(min, min_kg) + if(min == "min", 1, min)' }),
      field('shown', 'text', { conditional: { any: [{ field: 'min', operator: 'gt', value: 3 }] } }),
      field('total', 'score', { scoreOf: ['min', 'min_kg'] }),
    ),
    placements: [{ touchpoint: 'opd.triage', actions: [{ key: 'a', when: 'min > 3' }] }],
    requestTo: { departmentId: 'd', reasonField: 'min' },
  };
  const { draft: next } = updateField(draft, 'min', { code: 'lowest' });
  expect(byCode(next, 'sum').formula).toBe('min(lowest, min_kg) + if(lowest == "min", 1, lowest)');
  expect(conditionsOf(byCode(next, 'shown').conditional)[0]?.field).toBe('lowest');
  expect(byCode(next, 'total').scoreOf).toEqual(['lowest', 'min_kg']);
  expect(next.placements[0]!.actions![0]!.when).toBe('lowest > 3');
  expect(next.requestTo!.reasonField).toBe('lowest');
  // The draft passed in must be untouched, since callers may still hold it, for instance to
  // compare it with the new one.
  expect(byCode(draft, 'sum').formula).toContain('min(min');
});

test('a relabelled choice takes its rules along; what was published keeps its value', () => {
  const options = [
    { value: 'mild', label: 'Mild' },
    { value: 'option_2', label: 'Option 2' },
  ];
  const pain = field('pain', 'radio', { options });
  const draft: FormDraft = {
    ...draftOf(
      pain,
      field('why', 'text', { conditional: { field: 'pain', operator: 'in', value: ['mild'] } }),
    ),
    placements: [{ touchpoint: 'opd.triage', actions: [{ key: 'a', when: "pain == 'mild'" }] }],
  };
  // The value goes from `mild` to `slight` with its label. `updateField` gets only the new options
  // and must carry the change into the list of the rule and into the quoted text of the follow-up.
  const relabelled = updateOption(pain, 0, { label: 'Slight' });
  const next = updateField(draft, 'pain', { options: relabelled.options }).draft;
  expect(byCode(next, 'why').conditional).toMatchObject({ value: ['slight'] });
  expect(next.placements[0]!.actions![0]!.when).toBe("pain == 'slight'");

  // The map holds published values with their labels. `mild` is in it, so the label changes alone
  // and answers already saved under that value still find their choice.
  expect(updateOption(pain, 0, { label: 'Slight' }, new Map([['mild', 'Mild']])).options![0]).toEqual({
    value: 'mild',
    label: 'Slight',
  });
  // `mild` is in use by the first choice, so the second gets a number rather than the same value.
  // `scoreOf` looks choices up by value and would otherwise take the first one's points for both.
  expect(updateOption(pain, 1, { label: 'Mild' }).options![1]!.value).toBe('mild_2');
  expect(addOption(addOption(pain)).options!.map(({ value }) => value)).toEqual([
    'mild',
    'option_2',
    'option_3',
    'option_4',
  ]);
});

test('changing the type gives or takes the choices', () => {
  const draft = draftOf(field('a', 'radio', { options: [{ value: 'x', label: 'X' }] }), field('b'));
  expect(byCode(updateField(draft, 'a', { type: 'text' }).draft, 'a').options).toBeUndefined();
  expect(byCode(updateField(draft, 'b', { type: 'select' }).draft, 'b').options).toHaveLength(2);
});

test('what is removed leaves no rule behind that could never hold', () => {
  // One missing question must not take the whole rule along: without `a` the condition on `b`
  // stays. Only when no condition is left does `conditional` go, and then as a property, not as an
  // empty rule.
  const rule = (codes: string[]) => ({ any: codes.map(code => ({ field: code, operator: 'is_truthy' })) });
  const shown = field('c', 'text', { conditional: rule(['a', 'b']) });
  expect(dropRemovedReferences(shown, new Set(['a'])).conditional).toEqual(rule(['b']));
  expect(dropRemovedReferences(shown, new Set(['a', 'b']))).not.toHaveProperty('conditional');
  // `toBe` compares identity: with nothing to drop, the same field comes back, not a copy.
  expect(dropRemovedReferences(shown, new Set(['z']))).toBe(shown);
  const draft = {
    ...draftOf(field('a'), field('b'), shown),
    requestTo: { departmentId: 'd', reasonField: 'a' },
  };
  const next = removeField(draft, 'a');
  // Only the reason hangs on the removed question; the department to which the request goes stays.
  expect(next.requestTo).toEqual({ departmentId: 'd' });
  expect(removeSection(next, 's')).toMatchObject({ sections: [], fields: [] });
});

test('copies and moves keep every section in its order', () => {
  const draft = {
    ...draftOf(field('a'), field('b'), field('t', 'grid', { columns: [field('item')] })),
    sections: [
      { key: 's', title: 'One' },
      { key: 'z', title: 'Two' },
    ],
  };
  const copy = duplicateField(draft, 'a');
  expect(codes(copy.draft)).toEqual(['a', 'a_copy', 'b', 't']);
  // Index 9 lies past the end of the empty section `z`, so the grid becomes its first field. Its
  // columns carry a section of their own and have to move along.
  const moved = moveField(copy.draft, 't', 'z', 9);
  expect(byCode(moved, 't')).toMatchObject({ section: 'z', order: 1, columns: [{ section: 'z' }] });
  // Index 0 counts within section `s`, not in the whole list: `b` goes before `a`, while `t` of
  // section `z` keeps its place in the array.
  expect(codes(moveField(moved, 'b', 's', 0))).toEqual(['t', 'b', 'a', 'a_copy']);
  expect(moveField(moved, 'a', 'gone', 0)).toBe(moved);
});

test('columns have codes of their own, which a published table keeps', () => {
  const table = addGridColumn(field('t', 'grid', { columns: [field('item', 'text', { label: 'Item' })] }));
  // The new column takes its code from its label, but `item` belongs to the first column, so it
  // becomes `item_2`. Codes need to differ within the table.
  expect(updateGridColumn(table, 1, { label: 'Item' }).columns![1]!.code).toBe('item_2');
  expect(updateGridColumn(table, 0, { label: 'Thing' }, { locked: true }).columns![0]!.code).toBe('item');
});

test('a score ranges from its worst to its best answers, and says when old totals are another scale', () => {
  const weights = (...points: number[]) =>
    points.map(weight => ({ value: `v${weight}`, label: String(weight), weight }));
  const live = draftOf(
    field('many', 'multiselect', { options: weights(-1, 2, 3) }),
    field('one', 'radio', { options: weights(0, 5) }),
    field('total', 'score', { scoreOf: ['many', 'one'] }),
  );
  // Several choices add up, a single one does not. The lowest is -1 + 0 = -1, with only the
  // negative choice ticked; the highest is (2 + 3) + 5 = 10. This mirrors how `computeForm` sums
  // the chosen weights.
  expect(scoreRange(live, byCode(live, 'total'))).toEqual({ min: -1, max: 10 });
  const options = byCode(live, 'one').options!.map(option => ({ ...option, weight: 4 }));
  const next = updateField(live, 'one', { options }).draft;
  // The result maps each question whose points changed to the scores that count it. New words for
  // the question, as below, leave the map empty.
  expect([...changedScales(live.fields, next)]).toEqual([['one', ['total']]]);
  const relabelled = updateField(live, 'one', { label: 'Other words' }, { lockedCodes: ['one'] }).draft;
  expect(changedScales(live.fields, relabelled).size).toBe(0);
});

test('the comparison names what changed, and only what was really moved', () => {
  const live = draftOf(field('a'), field('b'), field('c'), field('d', 'text', { required: false }));
  // Putting `d` first shifts the order numbers of `a`, `b` and `c` too, so comparing the numbers
  // alone would report four moves instead of one.
  const moved = moveField(live, 'd', 's', 0);
  expect(compareDrafts(live, moved).fields.changed).toEqual([{ code: 'd', label: 'd', changes: ['order'] }]);
  expect(compareDrafts(live, live).identical).toBe(true);
  const next: FormDraft = {
    ...updateField(removeField(live, 'a'), 'b', { required: true }).draft,
    placements: [{ touchpoint: 'ipd.discharge', departmentIds: ['d'], requirement: 'required' }],
    restrictedToDepartment: true,
  };
  expect(compareDrafts(live, next)).toMatchObject({
    identical: false,
    fields: { removed: [{ code: 'a' }], changed: [{ code: 'b', changes: ['required'] }] },
    placements: { added: ['ipd.discharge|some|'] },
    restriction: { from: 'none', to: 'department' },
  });
  expect(diffDraftFields(live.fields, next)).toMatchObject({
    status: { b: 'changed' },
    removed: [{ code: 'a' }],
  });
});

test('the check finds rules that read ahead, broken formulas and bands that overlap', () => {
  // Each field but `late` has a fault of its own: `early` reads a question further down, `bmi`
  // names one that is not there, `pain` uses the value `a` twice and leaves one choice without
  // points. The bands share the total 1, and since both ends count, `bandOf` would take the first,
  // “Low”.
  const draft = draftOf(
    field('early', 'text', { conditional: { field: 'late', operator: 'is_truthy' } }),
    field('late'),
    field('bmi', 'calculated', { formula: 'late / gone' }),
    field('pain', 'radio', {
      options: [
        { value: 'a', label: 'A', weight: 1 },
        { value: 'a', label: 'B' },
      ],
    }),
    field('total', 'score', {
      scoreOf: ['pain'],
      scoreBands: [
        { min: 0, max: 1, label: 'Low' },
        { min: 1, max: 2, label: 'High' },
      ],
    }),
  );
  const { byField, form } = groupLintIssues({ issues: checkDraft(draft) });
  expect(Object.keys(byField).sort()).toEqual(['bmi', 'early', 'pain', 'total']);
  expect(byField.bmi![0]!.message).toBe('Not on this form: gone');
  expect(byField.pain!.map(({ message }) => message)).toContain(
    '“B” has no points and counts as 0 in “total”.',
  );
  expect(form.map(({ message }) => message)).toEqual([
    'A form must appear somewhere before it can be published.',
  ]);
  // `late` was published as a number and is text now, so it gets a finding that it did not have
  // without `publishedFields`.
  const published = checkDraft(draft, { publishedFields: [field('late', 'number')] });
  expect(published.some(issue => issue.fieldCode === 'late')).toBe(true);
});

// Bands run 0–2 and 3–6, so 2.5 falls between them and 7 lies above. The second case has the same
// gap but no finding, because its points cannot add up to anything inside it. For such a total
// `bandOf` gives null and the score would show no words.
test.each([
  [[0, 2.5, 3], /such as 2\.5/],
  [[0, 2, 3], undefined],
  [[0, 7], /such as 7/],
])('a total that the points %j can give and no band holds is told', (points, told) => {
  const draft = draftOf(
    field('fell', 'radio', {
      options: points.map(weight => ({ value: `v${weight}`, label: String(weight), weight })),
    }),
    field('risk', 'score', {
      scoreOf: ['fell'],
      scoreBands: [
        { min: 0, max: 2, label: 'Low' },
        { min: 3, max: 6, label: 'High' },
      ],
    }),
  );
  const notes = checkDraft(draft).filter(({ fieldCode }) => fieldCode === 'risk');
  expect(notes.map(({ message }) => message)).toEqual(told ? [expect.stringMatching(told)] : []);
});

test('a formula that needs its own result is told the way round', () => {
  // `d` reads `a`, which is part of a loop, yet gets no finding since it does not need itself.
  // `computeForm` would still end on such a form: with four calculated fields it stops after five
  // rounds, settled or not.
  const draft = draftOf(
    field('a', 'calculated', { formula: 'b * 2' }),
    field('b', 'calculated', { formula: 'weight + a' }),
    field('weight', 'number'),
    field('c', 'calculated', { formula: 'c + 1' }),
    field('d', 'calculated', { formula: 'a + weight' }),
  );
  // Findings without a field, such as the one about missing placements, are left out here.
  const told = checkDraft(draft).flatMap(({ fieldCode, message }) =>
    fieldCode ? [[fieldCode, message]] : [],
  );
  expect(told).toEqual([
    ['a', 'It needs its own result: a → b → a.'],
    ['b', 'It needs its own result: b → a → b.'],
    ['c', 'It needs its own result: c → c.'],
  ]);
});

test('each finding stands in one place', () => {
  const issue = (more: object) => ({ severity: 'error', message: '', ...more });
  // The order of precedence shows in the mixed cases: a field wins over a placement, and a
  // placement over a block. The finding on a column goes to its table, where it can be shown, and
  // one that names nothing goes to the form. Placement keys come out as text, because object keys
  // are strings.
  const grouped = groupLintIssues({
    issues: [
      issue({ fieldCode: 'a', placementIndex: 0 }),
      issue({ fieldCode: 'column', parentFieldCode: 'table' }),
      issue({ blockCode: 'B' }),
      issue({ blockCode: 'B', placementIndex: 2 }),
      issue({}),
    ],
  });
  expect(Object.keys(grouped.byField)).toEqual(['a', 'table']);
  expect(Object.keys(grouped.byBlock)).toEqual(['B']);
  expect(Object.keys(grouped.byPlacement)).toEqual(['2']);
  expect(grouped.form).toHaveLength(1);
});

/**
 * The three questions form a chain: `std_why` hangs on `std_species`, which hangs on `std_rdt`. In
 * version 1 there was only `std_rdt`, as text under the same label.
 */
const block: StandardBlockTemplate = {
  code: 'STD_MALARIA',
  name: 'Malaria',
  version: 2,
  feeds: ['surveillance'],
  available: true,
  sections: [{ key: 'std_malaria', title: 'Malaria' }],
  fields: [
    field('std_rdt', 'radio', { label: 'Test' }),
    field('std_species', 'select', { conditional: { field: 'std_rdt', operator: 'is_truthy' } }),
    field('std_why', 'text', { conditional: { field: 'std_species', operator: 'is_truthy' } }),
  ],
  requiredMembers: [],
  optionalMembers: ['std_rdt'],
  previousVersions: [{ version: 1, retired: true, fields: [field('std_rdt', 'text', { label: 'Test' })] }],
};

test('a standard block stands in its place, without what was left off and what hangs on it', () => {
  const placed = addStandardBlock(draftOf(field('a')), block, { atIndex: 0 });
  // Adding a block that is already there gives back the same draft, so a second click cannot
  // double its questions.
  expect(addStandardBlock(placed, block)).toBe(placed);
  const whole = draftToDefinition(placed, { blocks: [block] });
  // Index 0 puts the block before the draft's own section, but the patient's identification still
  // comes first. The three locked fields are the block's; `a` stays open to changes.
  expect(whole.sections.map(({ key }) => key)).toEqual(['patient_identification', 'std_malaria', 's']);
  expect(whole.fields.filter(({ locked }) => locked)).toHaveLength(3);
  const off = toggleBlockMember(placed, 'STD_MALARIA', 'std_rdt', false);
  // Leaving out `std_rdt` alone also drops the other two, the last one by way of `std_species`.
  // Otherwise their rules would read a question that is not on the form.
  expect(draftToDefinition(off, { blocks: [block] }).fields.map(({ code }) => code)).toEqual(['a']);
  expect(codesLeftOff(block.fields, ['std_species'])).toEqual(new Set(['std_species', 'std_why']));
  expect(toggleBlockMember(off, 'STD_MALARIA', 'std_rdt', true)).toEqual(placed);
});

test('an older block says what the newer one would bring', () => {
  const draft = { ...draftOf(), blocks: [{ code: 'STD_MALARIA', version: 1 }] };
  // `changed` lists labels, while `added` holds codes. “Test” is in it because its type went from
  // text to radio.
  expect(blockUpgrades(draft, [block])).toMatchObject([
    { from: 1, to: 2, retired: true, added: ['std_species', 'std_why'], removed: [], changed: ['Test'] },
  ]);
});

test('places call for blocks once each, and an empty form has its record details only', () => {
  const placements = [{ touchpoint: 'ed.triage' }, { touchpoint: 'ed.triage' }, { touchpoint: 'x' }];
  const hints = { 'ed.triage': { required: ['STD_MALARIA'] } };
  // `ed.triage` stands there twice but is named once, and `x`, for which there are no hints, adds
  // nothing.
  expect(placementBlockHints({ placements }, hints, () => 'ED triage').required).toEqual({
    STD_MALARIA: ['ED triage'],
  });
  // The section is called `std_form_core` although this block, copied from the one above, brings a
  // section with another key.
  const core = { ...block, fields: [field('std_recorded_by')] };
  expect(draftToDefinition(EMPTY_DRAFT, { coreBlock: core }).sections.map(({ key }) => key)).toEqual([
    'patient_identification',
    'std_form_core',
  ]);
});

// Both sexes together narrow nothing and are not mentioned. Ages are kept in months: 60 reads as
// “5 y”, while 18 is no whole number of years and stays “18 mo”. A lower limit of 0 is still a
// limit and must not be taken for a missing one.
test.each([
  [{}, 'All patients'],
  [{ sex: ['female', 'male'], ageMinMonths: 18 }, '18 mo and older'],
  [{ ageMinMonths: 0, ageMaxMonths: 60 }, '0 y–5 y'],
  [{ sex: ['female'], pregnant: true, encounterTypes: ['OPD', 'IPD'] }, 'Female, pregnant, OPD/IPD'],
])('an audience in words: %j', (audience, words) => {
  expect(describeAudience(audience)).toBe(words);
});

test('places keep for whom they are when they move, and lose what a new point cannot have', () => {
  const draft: FormDraft = {
    ...draftOf(),
    placements: [
      {
        touchpoint: 'department.workspace',
        workspaceTab: 'risk',
        departmentIds: ['d'],
        audience: { pregnant: true },
        requirement: 'required',
      },
    ],
  };
  // The new point is not tied to departments, so `departmentIds` and `workspaceTab` go; the
  // audience and the requirement stay.
  const moved = changeTouchpoint(draft, 0, { code: 'patient.chart', departmentScoped: false });
  expect(moved.placements[0]).toEqual({
    touchpoint: 'patient.chart',
    audience: { pregnant: true },
    requirement: 'required',
  });
  // An empty list and `false` restrict nobody, so the whole `audience` is removed instead of being
  // kept as an empty filter.
  const forAll = changePlacement(moved, 0, { audience: { sex: [], pregnant: false } });
  expect(forAll.placements[0]).not.toHaveProperty('audience');
});

test('follow-ups have keys of their own and read as a sentence', () => {
  const rule = (key: string) => ({ key, when: '' });
  expect(newFollowUp([rule('follow_up'), rule('follow_up_2')]).key).toBe('follow_up_3');
  // The first free key is taken, not the highest number plus one: with only `follow_up_2` in use,
  // the plain `follow_up` is free.
  expect(newFollowUp([rule('follow_up_2')]).key).toBe('follow_up');
  expect(describeFollowUpRule({ key: 'a', when: 'x', title: '', type: 'call', dueInDays: 1 })).toBe(
    'Call in 1 day, when x',
  );
});

test('what a server sends as a draft becomes one, and nothing else of it stays', () => {
  // `fields` is no list and `requestTo` names no department, so both fall back to what an empty
  // draft has; keys that a draft does not know are dropped.
  expect(normalizeDraft({ fields: 'no', restrictedSharing: true, requestTo: {}, name: 'x' })).toEqual(
    EMPTY_DRAFT,
  );
});

test('a draft is worked out as the form will be', () => {
  const draft = draftOf(field('weight', 'number'), field('half', 'calculated', { formula: 'weight / 2' }));
  // `computeForm` gives an empty `computed` unless the source is `custom`, so this also holds
  // `draftToDefinition` to that source. The first round gives 80 / 2 = 40, the second finds
  // nothing changed and ends the loop.
  expect(computeForm(draftToDefinition(draft), { weight: 80 }).computed.half).toBe(40);
});

// The columns are the name, what the reading question has, what replaces parts of `pain`, and
// whether a finding is expected. One unknown value in a list is enough for a fault, and so is an
// empty end of a span. Without choices, `true` is a fitting value for a checkbox.
test.each<[string, Partial<FormField>, Partial<FormField>, boolean]>([
  [
    'a choice that is there',
    { conditional: { field: 'pain', operator: 'equals', value: 'mild' } },
    {},
    false,
  ],
  [
    'a choice that is gone',
    { conditional: { field: 'pain', operator: 'in', value: ['mild', 'x'] } },
    {},
    true,
  ],
  ['nothing yet', { conditional: { field: 'pain', operator: 'equals' } }, {}, true],
  ['half a span', { conditional: { field: 'pain', operator: 'between', value: ['', 3] } }, {}, true],
  [
    'a tick without choices',
    { conditional: { field: 'pain', operator: 'equals', value: true } },
    { options: [] },
    false,
  ],
  ['a gone choice in a formula', { type: 'calculated', formula: 'if(pain == "x", 1, 0)' }, {}, true],
])('a rule on %s is a fault or none', (_, more, read, isFault) => {
  const pain = field('pain', 'checkbox', { options: [{ value: 'mild', label: 'Mild' }], ...read });
  const found = checkDraft(draftOf(pain, field('why', 'text', more)));
  expect(found.some(({ fieldCode }) => fieldCode === 'why')).toBe(isFault);
});

test('whoever builds a form hears that a sensitive answer is open to all who read the request', () => {
  const draft = draftOf(field('why', 'text', { sensitive: true }), field('eye', 'text'));
  const told = (reasonField?: string) =>
    checkDraft({ ...draft, requestTo: { departmentId: 'd', reasonField } }).filter(each => each.fieldCode);
  // The finding is a note on the question itself. It depends on the question being the reason of
  // the request: a question that is not sensitive, or no reason at all, gives nothing.
  expect(told('why')).toMatchObject([{ severity: 'note', fieldCode: 'why' }]);
  expect([...told('eye'), ...told()]).toEqual([]);
});

test('a question of another type keeps no limits that no box shows any more', () => {
  // This `field` hides the helper of the same name and has no `order`. A minimum length still
  // makes sense for a longer text, but on a radio it would go on applying where nobody could see
  // or change it.
  const field = { code: 'a', label: 'A', type: 'text', section: 's', validation: { minLength: 20 } };
  const draft = { sections: [], fields: [field], placements: [] };
  const as = (type: string) => updateField(draft, 'a', { type }).draft.fields[0]!.validation;
  expect(as('textarea')).toEqual({ minLength: 20 });
  expect(as('radio')).toBeUndefined();
});
