/*
 * Builds each kind of document from small records and reads the resulting HTML back as text,
 * without a browser layout. Values in labelled rows are found by `shownAt`, and a bill's sums by
 * `sumsOf`; the rest is matched in the markup itself. The records come in several shapes, wrapped
 * in `data` and `content` or bare, because the builder unwraps both. Expected values are therefore
 * written as they stand in the HTML, with escaped signs.
 */
import { expect, test } from 'vitest';
import { buildPrintableDocumentHtml } from './printableDocuments';

const build = buildPrintableDocumentHtml;

/** The values behind a label, as they are read on paper. */
const shownAt = (html: string, label: string): string | undefined =>
  new RegExp(`<span>${label}</span><b>(?:<span[^>]*>)?([^<]*)`).exec(html)?.[1];

test('a vaccination card prints what the record says as text, and "--" for what it lacks', () => {
  // Both wrappers at once: the builder takes `data` as the record and its `content` as what is
  // drawn.
  const html = build('vaccination_card', {
    data: {
      content: {
        patient: { firstName: 'Ana', lastName: '<b>Kila</b>', dateOfBirth: '2024-03-05T00:00:00.000Z' },
        immunizations: [
          { vaccineName: 'BCG & co', doseNumber: 1, administeredBy: { name: 'Rose', role: 'Senior Nurse' } },
          { vaccine: 'OPV', administeredBy: 'Ben', administeredByRole: 'Doctor (Admin)' },
        ],
      },
    },
  });
  expect(html).toContain('Ana &lt;b&gt;Kila&lt;/b&gt;');
  // Midnight UTC counts as a calendar day, so only its date part is read and the day does not
  // shift with the time zone.
  expect(shownAt(html, 'Date of Birth')).toBe('March 5, 2024');
  expect(html).toContain('BCG &amp; co');
  // The role is printed right after its badge's colour. This one comes from inside
  // `administeredBy`, the next from `administeredByRole` beside a plain name.
  expect(html).toMatch(/#dcfce7[^>]*>Senior Nurse/);
  expect(html).toMatch(/#dbeafe[^>]*>Doctor \(Admin\)/);
  expect(html).toContain('Card No: <b>--</b>');
  // An empty record still gives a whole card, with a sentence in place of the doses.
  expect(build('vaccination_card', {})).toContain('No immunization records available');
});

const birth = {
  documentNumber: 'B-7',
  generatedAt: '2026-02-01T10:00:00',
  content: {
    facility: { name: 'Harbour' },
    child: {
      firstName: 'Ana',
      gender: 'female',
      dateOfBirth: '2026-01-31',
      birthWeightGrams: 3250,
      apgarScore1: 0,
    },
    mother: { name: 'Rose Kila' },
    delivery: { deliveryMode: 'caesarean_emergency' },
    birthOutcome: 'live_birth',
    attendingClinician: 'Dr Okuk',
  },
};

test('a birth certificate: a day of birth names no hour, and zero is a score', () => {
  // A kind that is not in the table falls back to the birth certificate, and `clinicianName` goes
  // before the record's "Dr Okuk".
  const html = build('unknown kind', birth, { clinicianName: 'Dr Tau' });
  // Zero and absent must stay apart: the first APGAR score is 0 and is printed, the second is
  // missing and becomes "--". The weight is given in both units, 3250 / 1000 = 3.25.
  const shown = {
    'Full Name': 'Ana',
    Gender: 'Female',
    'Date of Birth': 'January 31, 2026',
    'Time of Birth': '--',
    'Birth Weight': '3250g (3.25 kg)',
    'APGAR 1 min': '0',
    'APGAR 5 min': '--',
    'Delivery Mode': 'Caesarean emergency',
    'Birth Outcome': 'Live Birth',
    'Multiple Birth': 'No',
    Clinician: 'Dr Tau',
    Issued: 'February 1, 2026',
  };
  // Label and value are compared as a pair, so that a failure names the row.
  for (const [label, value] of Object.entries(shown))
    expect([label, shownAt(html, label)]).toEqual([label, value]);
  expect(html).toContain('Registration No: <b>B-7</b>');
  expect(html).not.toContain('Birth Order');
  // This record has no `content`, so it is its own content. Its birth has an hour, unlike the
  // plain day above, and a weight of 0 is printed as unknown, not as a measurement.
  const timed = { child: { dateOfBirth: '2026-01-31T09:05:00', birthWeight: 0 }, isMultipleBirth: true };
  const other = build('birth_certificate', { ...timed, birthOrderInSet: 2 });
  expect(shownAt(other, 'Time of Birth')).toBe('09:05 AM');
  expect(shownAt(other, 'Birth Weight')).toBe('--');
  expect(shownAt(other, 'Birth Order')).toBe('2');
});

test('a stillbirth certificate names the infant, or says that it has no name', () => {
  // The infant's fields carry names of their own here, such as `infantGender`, and no name is
  // given at all.
  const content = { infant: { infantGender: 'male', classification: 'fresh' }, gestationalAgeWeeks: 31 };
  const html = build('stillbirth_certificate', { content });
  expect(shownAt(html, 'Name')).toBe('Not Named');
  expect(shownAt(html, 'Gestational Age')).toBe('31 weeks');
  expect(shownAt(html, 'Classification')).toBe('Fresh');
  expect(html).toContain('Registration No: <b>--</b>');
});

test('a death certificate: the chain of causes in order, what contributed apart', () => {
  // Arrows part the causes and the bar begins what contributed. Five causes are one more than the
  // lettered lines a) to d), so the fifth must still appear, without a letter.
  const html = build('death_certificate', {
    causeOfDeath: 'Sepsis → Pneumonia → COPD → Smoking → Poverty | Contributing: Diabetes',
    causeOfDeathIcdCode: 'A41.9',
    timeOfDeath: 'before dawn',
    nextOfKin: [{ name: 'Ben', relation: 'son', phone: '7000' }, { name: 'Rose' }],
  });
  // The code's span is optional in the pattern: a row without one gives `undefined` for that
  // group, which the expected rows spell out.
  const rows = [
    ...html.matchAll(/class="cause">([^<]*)<\/td><td>(?:<span[^>]*>([^<]*)<\/span>)?<b>([^<]*)/g),
  ];
  expect(rows.map(([, label, code, cause]) => [label, code, cause])).toEqual([
    ['a) Immediate cause', 'ICD-10: A41.9', 'Sepsis'],
    ['b) Due to', undefined, 'Pneumonia'],
    ['c) Due to', undefined, 'COPD'],
    ['d) Due to', undefined, 'Smoking'],
    ['Due to', undefined, 'Poverty'],
  ]);
  expect(html).toMatch(/Part II[^<]*<\/p><div[^>]*>Diabetes</);
  // Text that is no time is printed as it came.
  expect(shownAt(html, 'Time of Death')).toBe('before dawn');
  // A missing relation shows as "--", while a missing phone leaves out its dash as well.
  expect(shownAt(html, 'Next of Kin')).toBe('Ben (son) — 7000; Rose (--)');
  // Without any cause the first line stays, blank, and Part II is left out.
  const bare = build('death_certificate', {});
  expect(bare).toMatch(/Immediate cause<\/td><td><b>--/);
  expect(bare).not.toContain('Part II');
});

// Under a year the age is told in whole months. Years count only once the birthday is reached: 9
// June gives 73 and 10 June 74. A birth that cannot be read gives no age.
test.each([
  ['2024-01-15', '2024-03-20', '2 months'],
  ['1950-06-10', '2024-06-09', '73 years'],
  ['1950-06-10', '2024-06-10T08:00:00', '74 years'],
  ['2024-03-20', '2024-03-20', '0 months'],
  ['about 1950', '2024-03-20', '--'],
])('somebody born %s who died %s was %s', (dateOfBirth, dateOfDeath, age) => {
  const html = build('death_certificate', { deceased: { dateOfBirth }, dateOfDeath });
  expect(shownAt(html, 'Age at Death')).toBe(age);
});

test('a birthday that was reckoned from an age stands on no paper', () => {
  const person = { dateOfBirth: '1951-01-01', dateOfBirthEstimated: true };
  const died = build('death_certificate', { deceased: person, dateOfDeath: '2024-03-20' });
  // Reckoned by year from the guessed birth, 2024 - 1951 = 73, and marked as a guess.
  expect(shownAt(died, 'Age at Death')).toBe('about 73 years');
  // The same person stands under a different key in each paper: `deceased`, `patient` and `child`.
  const papers = [
    died,
    build('medical_bill', { patient: person }),
    build('vaccination_card', { child: person }),
  ];
  expect(papers.map(html => shownAt(html, 'Date of Birth'))).toEqual(Array(3).fill('about 1951'));
});

/** The sums of a bill: subtotal, paid, due. */
const sumsOf = (bill: object, currency?: string) =>
  [...build('medical_bill', bill, { currency }).matchAll(/<span>[^<]*:<\/span><span>([^<]*)/g)].map(
    ([, sum]) => sum,
  );

test('a bill adds up what it prints, and says what is due', () => {
  // The lines come to 3 * 120.50 = 361.50, then 0, then 80, together 441.50. The amount of 0 must
  // win over the unit price of 9, or the sum would be 450.50.
  const items = [
    { description: 'Bed', quantity: 3, unitPrice: 120.5 },
    { name: 'Dressing', amount: 0, unitPrice: 9 },
    { service: 'X-ray', rate: 80, total: 80 },
  ];
  expect(sumsOf({ items, amountPaid: 100 }, 'WST')).toEqual(['WST 441.50', 'WST 100.00', 'WST 341.50']);
  // Without items the stated total is taken. The stated balance of 0 also stands, although 50 - 20
  // would leave 30.
  expect(sumsOf({ totalAmount: 50, paidAmount: 20, balance: 0, currency: 'USD' })).toEqual([
    'USD 50.00',
    'USD 20.00',
    'USD 0.00',
  ]);
  // With no currency in the record or the options, sums are in PGK.
  expect(sumsOf({})).toEqual(['PGK 0.00', 'PGK 0.00', 'PGK 0.00']);
  expect(build('medical_bill', {}, { facilityName: 'Harbour' })).toContain('<h1>Harbour</h1>');
  expect(build('medical_bill', {})).toContain('No line items');
});
