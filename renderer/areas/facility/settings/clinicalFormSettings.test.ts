/*
 * Checks how a facility's own form settings are laid over the usual ones, reduced to what changed,
 * and grouped by category.
 */
import { expect, test } from 'vitest';
import { changedForms, diffFormSetting, formChoices, formsByCategory } from './clinicalFormSettings';

/**
 * Only the first form is on by default; the others leave it out, which reads as off. The two
 * maternity forms stand apart so that grouping has something to bring together.
 */
const forms = [
  { formCode: 'PARTOGRAM', formName: 'Partogram', category: 'maternity', defaultEnabled: true },
  { formCode: 'FLUIDS', formName: 'Fluid balance', category: 'general' },
  { formCode: 'APGAR', formName: 'Apgar', category: 'maternity' },
];

test('without a choice of its own a form is on where it usually is', () => {
  const choices = formChoices(forms, [{ formCode: 'FLUIDS', isEnabled: true, letterheadName: null }]);
  // In the order of `forms`: on by default, on by its own setting, off for want of both.
  expect(Object.values(choices).map(each => each.isEnabled)).toEqual([true, true, false]);
  expect(choices.FLUIDS?.letterheadName).toBe('');
});

test('an emptied text is sent as none, and what was typed back is no change', () => {
  const [saved] = Object.values(formChoices([forms[0]!], [{ formCode: 'PARTOGRAM', letterheadName: 'Old' }]));
  expect(diffFormSetting({ ...saved!, letterheadName: '' }, saved!)).toEqual({ letterheadName: null });
  // Compared by value with what was saved, so "Old" typed again leaves no difference.
  expect(changedForms({ PARTOGRAM: { ...saved!, letterheadName: 'Old' } }, { PARTOGRAM: saved! })).toEqual(
    [],
  );
});

test('forms stand under their category, in the order in which it first occurs', () => {
  const groups = formsByCategory(forms).map(([name, rows]) => [name, rows.map(each => each.formCode)]);
  expect(groups).toEqual([
    ['maternity', ['PARTOGRAM', 'APGAR']],
    ['general', ['FLUIDS']],
  ]);
});
