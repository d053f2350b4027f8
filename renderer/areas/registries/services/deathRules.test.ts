/*
 * Pins down the rules for deaths with small made-up records: causes, age, manner, certificate,
 * custody of the body, certifier and time. Most records pass through `death`, which maps raw
 * fields to a list row first, so these cases cover the mapping together with the rule. Moments
 * that a rule compares with the present are passed in, which keeps the results the same on any
 * day.
 */
import { describe, expect, test } from 'vitest';
import { causesOfAutopsy, primaryCauseOfDeath, readCauses, writeCauses } from '#core/clinical/causeOfDeath';
import type { Fields } from '#core/kit/answers';
import { toDeceasedListRow } from './death';
import {
  certificateStateOf,
  formatCertifierName,
  getBodyCustodyState,
  isTimeLaterThanNowToday,
  notExamined,
} from './deathRules';

const death = (fields: Fields) => toDeceasedListRow({ _id: 'd1', ...fields });

test('causes are written as one text and read back from it', () => {
  // Blank causes are dropped and the rest trimmed, so reading the text back gives the tidied
  // causes and not the input as typed.
  const causes = { chain: ['Septic shock', ' Pneumonia ', ''], contributing: 'Diabetes ' };
  const text = writeCauses(causes);
  expect(text).toBe('Septic shock → Pneumonia | Contributing: Diabetes');
  expect(readCauses(text)).toEqual({ chain: ['Septic shock', 'Pneumonia'], contributing: 'Diabetes' });
  // A dash placeholder and an empty text both count as no cause, and the separator is recognised
  // without spaces around it.
  expect(['--', '', 'Sepsis|Contributing:x'].map(primaryCauseOfDeath)).toEqual([
    ...['Undetermined', 'Undetermined', 'Sepsis'],
  ]);
});

test.each([
  [
    'the whole sequence',
    'Embolism',
    'Embolism → Thrombosis → Hip fracture | Contributing: Diabetes, Smoking',
  ],
  [
    'what led to a cause further down',
    'thrombosis',
    'thrombosis → Hip fracture | Contributing: Diabetes, Smoking',
  ],
  ['no sequence that ends elsewhere', 'Sepsis', 'Sepsis | Contributing: Diabetes, Smoking'],
])('a death record takes over from an autopsy %s', (_, primaryCauseOfDeath, text) => {
  // The blank entries must vanish from the text without breaking the sequence. The primary cause
  // is matched in any casing: "thrombosis" drops "Embolism" before it, keeps its own spelling and
  // goes on with "Hip fracture".
  const causeChain = ['Embolism', 'Thrombosis', '', 'Hip fracture'].map(cause => ({ cause, interval: '' }));
  const findings = { causeChain, contributingConditions: ['Diabetes', ' ', 'Smoking'] };
  expect(causesOfAutopsy({ primaryCauseOfDeath, findings })).toBe(text);
});

// Ages are rounded down: 1 hour 59 minutes is "1 hr", and 30 hours are "1 day". A death that seems
// to come before the birth gives "0 hrs", not a negative age. The space in the last age is a
// non-breaking one, so an ordinary space would fail the comparison.
test.each([
  ['2026-03-01T00:00:00Z', '2026-03-01T05:10:00Z', '5 hrs', true],
  ['2026-03-01T00:00:00Z', '2026-03-01T01:59:00Z', '1 hr', true],
  ['2026-03-01T00:00:00Z', '2026-03-02T06:00:00Z', '1 day', true],
  ['2026-03-01T00:00:00Z', '2026-03-28T00:00:00Z', '27 days', true],
  // Nobody knows the time of death: then the day begins before the birth.
  ['2026-03-01T04:26:00', '2026-03-01T00:00:00', '0 hrs', true],
  ['1981-03-05', '2026-03-06T09:00:00Z', '45\u00a0y', false],
])('whoever was born %s and died %s was %s old', (dateOfBirth, dateOfDeath, age, isNeonatal) => {
  // The age that a record has stated since is not that of the death.
  expect(death({ deceased: { dateOfBirth, age: 99 }, dateOfDeath })).toMatchObject({ age, isNeonatal });
});

test.each([
  ['Natural', undefined, ''],
  ['', undefined, ''],
  ['Homicide', undefined, 'Manner: homicide. No autopsy was ordered.'],
  ['Undetermined', 'cancelled', 'Manner: undetermined. The autopsy was cancelled.'],
  ['Homicide', 'reviewed', ''],
])(
  'a death with the manner "%s" and an autopsy that is %s asks before the body leaves',
  (manner, status, asked) => {
    // Without a status there is no autopsy at all, which is worded differently from a cancelled
    // one.
    const latestAutopsy = status && { id: 'a', status };
    expect(notExamined(death({ mannerOfDeath: manner, latestAutopsy }))).toBe(asked);
  },
);

describe('the certificate', () => {
  const autopsy = (status: string) => ({ latestAutopsy: { id: 'a', status, caseNumber: 'PM-1' } });
  // Each row gives a name, the raw fields, the label, then whether a certificate can be generated
  // and whether an autopsy can be ordered. Several rows meet two conditions at once and so fix
  // which one wins: a certificate number beats a pending autopsy, and a cancelled autopsy beats
  // "withheld". Once the body has left, a cancelled autopsy swaps both answers: the certificate
  // becomes possible and a new autopsy does not.
  test.each([
    [
      'a number alone means issued',
      { deathCertificateNumber: 'DC-1', ...autopsy('pending') },
      'Issued',
      true,
      false,
    ],
    ['an autopsy under way', autopsy('in_progress'), 'Withheld (Pending autopsy)', false, false],
    [
      'a cancelled one',
      { certificateWithheld: true, ...autopsy('cancelled') },
      'Pending (Autopsy cancelled)',
      false,
      true,
    ],
    [
      'a cancelled one, and the body has left',
      { bodyStatus: 'Released', ...autopsy('cancelled') },
      'Pending (Autopsy cancelled)',
      true,
      false,
    ],
    [
      'held although the autopsy is done',
      { certificateWithheld: true, ...autopsy('completed') },
      'Withheld',
      false,
      false,
    ],
    ['held without any', { certificateWithheld: true }, 'Withheld', false, true],
    ['freed by the autopsy', autopsy('finalized'), 'Pending (Autopsy completed)', true, false],
    ['nothing in its way', {}, 'Pending', true, true],
  ])('%s', (_, fields, label, canGenerate, canOrderAutopsy) => {
    expect(certificateStateOf(death(fields))).toMatchObject({ label, canGenerate, canOrderAutopsy });
  });

  test('for nurses, "withheld" goes before a cancelled autopsy', () => {
    // The same fields as in the cancelled row above; only `isNurse` turns the order round.
    const held = death({ certificateWithheld: true, ...autopsy('cancelled') });
    expect(certificateStateOf(held, { isNurse: true }).label).toBe('Withheld');
  });
});

test('who took the body is read from the record', () => {
  const released = (fields: Fields) =>
    getBodyCustodyState(death({ bodyStatus: 'Released', ...fields })).detail;
  const kin = (name: string) => ({ nextOfKin: [{ name }] });
  // In order of precedence: the named recipient, the next of kin, the witness, and last the bare
  // state. "family" is added to a person's name but not to one containing "Svc", which is already
  // an organisation.
  expect([
    released({ releasedTo: 'Ana', ...kin('Sione') }),
    released(kin('Sione')),
    released(kin('Kila Funeral Svc')),
    released({ witnessName: 'Helen' }),
    released({}),
  ]).toEqual(['Ana', 'Sione family', 'Kila Funeral Svc', 'Helen', 'Released']);
  // Only whole days count: the three deaths lie 11, 35 and 83 hours back, which gives 0, 1 and 3
  // days.
  const now = new Date('2026-03-04T12:00:00Z');
  const held = (dateOfDeath: string) => getBodyCustodyState(death({ dateOfDeath }), { now }).detail;
  expect(['2026-03-04T01:00:00Z', '2026-03-03T01:00:00Z', '2026-03-01T01:00:00Z'].map(held)).toEqual([
    ...['Held <1 day', 'Held 1 day', 'Held 3 days'],
  ]);
});

test('a certifier is found by the account, and never shown by it', () => {
  // Shaped as a UUID, because that is what keeps it from being shown: with no staff to look it up
  // in, the result is the fallback text. A name that already has a title stays exactly as typed.
  const id = '8e44bd95-1ce6-48ac-a73b-665c52b955c3';
  expect(formatCertifierName(id, [{ userId: id, name: 'Daniel Okuk' }])).toBe('Dr Daniel Okuk');
  expect([formatCertifierName(id), formatCertifierName('dr. Sere'), formatCertifierName('Sere')]).toEqual([
    ...['Doctor not recorded', 'dr. Sere', 'Dr Sere'],
  ]);
});

test('a time is still to come only where clocks cannot explain it', () => {
  // Months count from zero, so 2 is March. The moment is built in local time, as the rule builds
  // its own, so the time zone does not matter. 10:05 is exactly five minutes ahead and still
  // tolerated; 10:06 is over the limit.
  const now = new Date(2026, 2, 5, 10, 0);
  const isLater = (time: string) => isTimeLaterThanNowToday('2026-03-05', time, now);
  expect(['10:05', '10:06'].map(isLater)).toEqual([false, true]);
});
