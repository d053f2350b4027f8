import { expect, test } from 'vitest';
import { settingsForm, settingsToSave } from './settingsRules';

const usual = { smsReminders: false, headApprovesConsultations: false, enforceRequiredForms: null };

test.each([
  ['general', { defaulterDays: 10 }, { ...usual, defaulterDays: 10 }],
  ['hiv_care', { defaulterDays: 10 }, usual],
  [
    'emergency',
    { edTargets: { triage: 0 }, enforceRequiredForms: false },
    {
      ...usual,
      enforceRequiredForms: false,
      edTargets: { triage: 0 },
    },
  ],
])('a %s department saves what it has, and a number taken back is no 0', (module, stored, sent) => {
  expect(settingsToSave(settingsForm(stored), module)).toEqual(sent);
});
