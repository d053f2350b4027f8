import { expect, test } from 'vitest';
import type { ClinicalFormDefinition } from '#areas/forms/services/formDefinition';
import type { Call } from '../kit/routes';
import type { Entry } from './requiredForms';
import { readableEntry, withHidden } from './sensitiveAnswers';

const definition = {
  sections: [{ key: 'calls', title: 'Calls', repeating: true }],
  fields: [
    { code: 'reached', label: 'Reached', type: 'text', section: 'calls' },
    { code: 'told', label: 'What they told', type: 'text', section: 'calls', sensitive: true },
  ],
} as unknown as ClinicalFormDefinition;
const nurse = { user: { _id: 'nurse', roles: ['nurse'] } } as unknown as Call;
const calls = [
  { reached: 'Mother', told: 'He drinks' },
  { reached: 'Sister', told: 'Nothing' },
  { reached: 'Sister', told: 'He hits her' },
];
const entry = { submittedById: 'doctor', data: { calls } } as unknown as Entry;

test.each([
  ['corrected', ['Aunt', 'Sister', 'Sister'], ['He drinks', 'Nothing', 'He hits her']],
  [
    'corrected, and another added',
    ['Aunt', 'Sister', 'Sister', 'Uncle'],
    ['He drinks', 'Nothing', 'He hits her', undefined],
  ],
  ['taken out', ['Sister', 'Sister'], ['Nothing', 'He hits her']],
  ['taken out, and another added', ['Sister', 'Sister', 'Uncle'], ['Nothing', 'He hits her', undefined]],
])('what somebody may not read stays in its row where one is %s', (_, reached, told) => {
  const given = { calls: reached.map(name => ({ reached: name })) };
  const { calls: kept } = withHidden(nurse, definition, entry, given) as { calls: typeof calls };
  expect(kept.map(row => row.told)).toEqual(told);
});

test('a table in a repeating section keeps its sensitive column, and gets it back when the rest is corrected', () => {
  const columns = [
    { code: 'name', label: 'Name', type: 'text' },
    { code: 'status', label: 'HIV status', type: 'text', sensitive: true },
  ];
  const table = { code: 'partners', label: 'Partners', type: 'table', section: 'calls', columns };
  const withTable = {
    ...definition,
    fields: [...(definition.fields ?? []), table],
  } as unknown as ClinicalFormDefinition;
  const partners = [{ name: 'Tom', status: 'positive' }];
  const full = { calls: [{ reached: 'Mother', told: 'He drinks', partners }] };
  const saved = { submittedById: 'doctor', data: full } as unknown as Entry;

  const { data } = readableEntry(nurse, withTable, saved).entry;
  expect(data).toEqual({ calls: [{ reached: 'Mother', partners: [{ name: 'Tom' }] }] });
  expect(withHidden(nurse, withTable, saved, data)).toEqual(full);
});
