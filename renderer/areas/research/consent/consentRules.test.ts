/*
 * Spoils one complete consent entry in turn to see what `missingIn` reports, then checks what is
 * sent and asked.
 */
import { expect, test } from 'vitest';
import { type ConsentForm, trialOf } from '../services/researchRecords';
import { CONSENT_CHECKLIST } from '../services/researchRules';
import { type ConsentEntry, consentBody, freeItems, missingIn } from './consentRules';

/**
 * `samples` is also a usual item and `photographs` is not, so the form holds one repeat and one
 * addition.
 */
const optionalItems = [
  { key: 'samples', label: 'Samples' },
  { key: 'photographs', label: 'Photographs' },
];
const form = trialOf({ consentForms: [{ id: 'f1', version: '2', optionalItems }] })
  .consentForms[0] as ConsentForm;

/**
 * Complete only because the method is `screen`: that branch returns before `file` and `witness`
 * are looked at.
 */
const whole: ConsentEntry = {
  language: 'English',
  checks: Object.fromEntries(CONSENT_CHECKLIST.map(({ key }) => [key, true])),
  items: { participate: true, recordAccess: true, samples: null, futureContact: false },
  method: 'screen',
  isSigned: true,
  file: null,
  witness: '',
};

// `missingIn` stops at the first gap, so the thumbprint case brings a file to get as far as the
// witness.
test.each<[Partial<ConsentEntry>, RegExp | undefined]>([
  [{}, undefined],
  [{ language: '' }, /language/],
  [{ checks: { ...whole.checks, copy: false } }, /checklist/],
  [{ items: { ...whole.items, recordAccess: null } }, /agreements/],
  [{ isSigned: false }, /signature/],
  [{ method: 'paper' }, /scan/],
  [{ method: 'thumbprint', file: new File(['x'], 'x.pdf') }, /witness/],
])('no consent is saved with something missing: %j', (changes, missing) => {
  const found = missingIn({ ...whole, ...changes }, form);
  if (missing) expect(found).toMatch(missing);
  else expect(found).toBeUndefined();
});

test('what nobody answered is not sent, and what a form repeats is asked once', () => {
  // `samples` is null and drops out; `futureContact` is false, which is an answer, and stays.
  expect(consentBody(whole, form, 'k').items).toEqual({
    participate: true,
    recordAccess: true,
    futureContact: false,
  });
  expect(freeItems(form).map(({ key }) => key)).toEqual(['samples', 'futureContact', 'photographs']);
});
