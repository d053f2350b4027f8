/*
 * Checks the pure rules behind the programme screens: selection, search, frequency texts, days and
 * the bodies sent for indicators. Records are built through the service's own readers, so defaults
 * for left-out fields take part in the results.
 */
import { expect, test } from 'vitest';
import { surveillanceIndicatorOf, surveillanceProgrammeOf } from '../services/surveillanceProgramme';
import {
  editIndicatorBody,
  firstSelected,
  indicatorForm,
  newIndicatorBody,
  PROGRAMME_FREQUENCIES,
  programmeDay,
  reportingText,
  searchProgrammes,
  withStored,
} from './programmeRules';

/**
 * The first programme mentions dengue in its description alone, which shows below that
 * descriptions are not searched.
 */
const programmes = [
  { id: 'p1', code: 'NCD-001', name: 'Chronic', description: 'dengue too' },
  { id: 'p2', code: 'DEN', name: 'Dengue', indicators: [{}, {}] },
].map(surveillanceProgrammeOf);

// Asking for nobody, or for nothing, gives the first programme.
test('a programme is found by its identifier or code, and searched by code and name', () => {
  expect(['DEN', 'p2', 'nobody', undefined].map(asked => firstSelected(programmes, asked))).toEqual([
    'p2',
    'p2',
    'p1',
    'p1',
  ]);
  expect(searchProgrammes(programmes, ' den ').map(({ _id }) => _id)).toEqual(['p2']);
  // No count is given in the record; the two come from its list of indicators.
  expect(programmes[1]?.indicatorCount).toBe(2);
});

// The repeated weekly is named once, and the programme's own frequency outranks those of its
// indicators.
test('how often a programme is reported', () => {
  const indicators = ['weekly', 'monthly', 'weekly'].map(frequency => surveillanceIndicatorOf({ frequency }));
  const text = (reportingFrequency: string, own = indicators) => reportingText({ reportingFrequency }, own);
  expect([text(''), text('daily_weekly'), text('monthly'), text('', [])]).toEqual([
    'Weekly + Monthly',
    'Daily + Weekly',
    'Monthly',
    '—',
  ]);
  expect(withStored(PROGRAMME_FREQUENCIES, 'daily_weekly').at(-1)?.label).toBe('Daily + Weekly');
  // Text that is no date is shown as it came instead of being hidden.
  expect([programmeDay(''), programmeDay('soon'), programmeDay('2026-03-05')]).toEqual([
    'N/A',
    'soon',
    '05 Mar 2026',
  ]);
});

// The same empty baseline is sent as '0' by an edit and left undefined for a new indicator; an
// empty denominator is undefined too.
test('an emptied baseline is zero in a change, and nothing in a new indicator', () => {
  const form = { ...indicatorForm(), name: ' Cases ', code: 'DEN-CASES', numeratorDefinition: 'x ' };
  expect(editIndicatorBody(form)).toMatchObject({
    name: 'Cases',
    baseline: '0',
    denominatorDefinition: undefined,
  });
  expect(newIndicatorBody('p1', form)).toMatchObject({ programId: 'p1', baseline: undefined });
});
