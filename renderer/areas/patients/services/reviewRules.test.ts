/*
 * Checks the rules for reviewing data recognised on paper: what is locked by the patient's record,
 * what still needs correcting, and how problems are counted per page. The tests share a template
 * and two builders, and each overrides only what it is about.
 */
import { expect, test } from 'vitest';
import type {
  RecognitionTemplate,
  ReviewDocument,
  TemplateField,
  TemplateInstance,
} from './documentReviewRecord';
import { checkOf, displayOf, pageBadge, pageSummaries, pageTooltip, problemCount } from './reviewRules';

/**
 * Last name and date of birth are required and phone is not, so a missing phone is no problem but
 * an unreadable one is.
 */
const details: RecognitionTemplate = {
  code: 'PATIENT_DETAILS',
  name: 'Patient details',
  destination: 'patients',
  fields: [
    { code: 'lastName', label: 'Last name', type: 'text', required: true },
    { code: 'dateOfBirth', label: 'Date of birth', type: 'date', required: true },
    { code: 'phone', label: 'Phone', type: 'phone' },
  ],
};
/**
 * Has two problems by design: no last name, and a phone with too few digits. Fields passed in
 * `more` replace the whole list.
 */
const instance = (more: Partial<TemplateInstance> = {}): TemplateInstance => ({
  instanceId: 'i1',
  templateCode: 'PATIENT_DETAILS',
  included: true,
  fields: [
    { code: 'dateOfBirth', value: '5/3/2020', page: 1 },
    { code: 'phone', value: '12', page: 1 },
  ],
  ...more,
});
const review = (more: Partial<ReviewDocument> = {}, ...instances: TemplateInstance[]): ReviewDocument => ({
  templates: [details],
  draft: { instances },
  ...more,
});

// Values are compared by meaning: 5/3/2020 is read day first and equals 2020-03-05. Case, spaces
// and hyphens do not matter in the national ID, but in the birth certificate number the hyphen's
// place does, so 12-345678 and 1-2345678 differ.
test('a detail that the record has is locked, unless the paper says something else', () => {
  const [name, born] = details.fields as [TemplateField, TemplateField];
  const options = [{ value: 'female', label: 'Female' }];
  const sex: TemplateField = { code: 'gender', label: 'Sex', type: 'choice', options };
  const settled = { locked: true, origin: 'record' };
  expect(displayOf(born, '2020-03-05', '5/3/2020')).toEqual({ value: '05/03/2020', ...settled });
  expect(displayOf(sex, 'female', 'F')).toEqual({ value: 'Female', ...settled });
  const card = { code: 'nationalId', label: 'National ID', type: 'text' };
  expect(displayOf(card, 'NID12345678', 'nid 1234-5678')).toEqual({ value: 'NID12345678', ...settled });
  expect(displayOf(card, 'NID12345678', 'NID 1234 5679')).toMatchObject({ origin: 'document' });
  const certificate = { ...card, code: 'birthCertificateNumber' };
  expect(displayOf(certificate, '12-345678', '1-2345678')).toMatchObject({ origin: 'document' });
  expect(displayOf(name, 'Kila', 'Kilo')).toMatchObject({
    value: 'Kilo',
    locked: false,
    recordValue: 'Kila',
  });
  expect(displayOf(name, undefined, ' ')).toMatchObject({ locked: false, origin: 'empty' });
});

test('what the record settles needs no correction; what is open does', () => {
  // The record has the same short phone, so "12" passes here; "none" differs from it and is
  // reported.
  const onRecord = { patientFields: { lastName: { onRecord: 'Kila' }, phone: { onRecord: '12' } } };
  expect(checkOf(review(), instance()).problems).toEqual(['Phone: too few digits', 'Last name: required']);
  expect(checkOf(review({ onRecord }), instance()).problems).toEqual([]);
  const wrong = instance({ fields: [{ code: 'phone', value: 'none' }] });
  expect(checkOf(review({ onRecord }), wrong).problems).toEqual([
    'Phone: "none" is not a phone number',
    'Date of birth: required',
  ]);
});

test('a registered cancer must be told from a new one', () => {
  const registrations = { i1: [{ id: 'r1' }, { id: 'r2' }] };
  // The template has no fields, so only the registration question can add to the count.
  const server = review({ templates: [{ ...details, fields: [] }], onRecord: { registrations } });
  const problems = (more: Partial<TemplateInstance>) => checkOf(server, instance(more)).problems.length;
  expect(problems({})).toBe(1);
  // Choosing to update is not enough; the registration must be named too.
  expect(problems({ registryChoice: 'update' })).toBe(1);
  expect(problems({ registryChoice: 'update', registryUpdateOf: 'r2' })).toBe(0);
  expect(problems({ registryChoice: 'new' })).toBe(0);
  expect(problems({ included: false })).toBe(0);
});

// The missing last name has no page of its own, yet counts on page 1 with its instance. Page 3
// appears because of its image, though the page count is 2; the total is 2 + 0 + 1 = 3.
test('each page says what was found on it', () => {
  const draft = {
    instances: [instance()],
    extractedImages: [{ page: 3, takenAt: 'May' }],
  };
  const server = review({ pageCount: 2 });
  const pages = pageSummaries(server, draft);
  expect(pages.map(pageBadge)).toEqual(['⚠2', '·', '⚠1']);
  expect(pages.map(pageTooltip)).toEqual([
    '1 item(s), 2 to fix',
    'Nothing found on this page',
    '0 item(s), 1 image(s), 1 to fix',
  ]);
  expect(problemCount(server, draft)).toBe(3);
});
