/*
 * Checks how entries on the device change the state of an offered form. Each row lays its
 * differences over one base entry, made yesterday during the current stay, and names the expected
 * state and whether another may be added.
 */
import { expect, test } from 'vitest';
import type { AvailableForm, FormFrequency } from './formPlaces';
import { withFilledForms } from './offlineFormStates';

const now = new Date(2026, 4, 5, 10);
/**
 * Both moments are built in local time, with month 4 being May: day 4 is yesterday and day 5 is
 * today.
 */
const at = (day: number) => new Date(2026, 4, day, 8).toISOString();
const entry = (more: object = {}) => ({
  id: 'e1',
  formCode: 'A',
  encounterId: 'stay',
  submittedAt: at(4),
  ...more,
});

test.each<[string, FormFrequency, object, string, boolean]>([
  ['of this stay', 'once_per_encounter', {}, 'done', false],
  ['of another stay', 'once_per_encounter', { encounterId: 'before' }, 'unknown', true],
  ['of another stay', 'once_per_patient', { encounterId: 'before' }, 'done', false],
  ['of yesterday', 'once_per_day', {}, 'not_started', true],
  ['of today', 'once_per_day', { submittedAt: at(5) }, 'done_today', false],
  ['corrected since', 'once_per_encounter', { current: false }, 'unknown', true],
  ['withdrawn', 'once_per_encounter', { status: 'entered_in_error' }, 'unknown', true],
])('without a connection, an entry %s: %s', (_, frequency, more, state, canAddAnother) => {
  const form: AvailableForm = { formCode: 'A', name: 'A', frequency, state: 'unknown', canAddAnother: true };
  const [shown] = withFilledForms([form], [entry(more)], { encounterId: 'stay' }, now);
  expect(shown).toMatchObject({ state, canAddAnother });
});
