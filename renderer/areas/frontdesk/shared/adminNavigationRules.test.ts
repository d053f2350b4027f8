import { expect, test } from 'vitest';
import {
  type AdminNavigation,
  backViewOf,
  firstNavigation,
  navigateAdminView,
  optionsOf,
} from './adminNavigationRules';

type Step = [view: string, options?: Record<string, unknown> | null];

const everything = { births: true, deaths: true };
const go = (steps: Step[], enabled = everything): AdminNavigation =>
  steps.reduce(
    (state, [view, options]) => navigateAdminView(state, view, options, enabled),
    firstNavigation('dashboard'),
  );

test.each<[Step[], string]>([
  [[['patients'], ['settings'], ['settings']], 'patients'],
  [[['patients'], ['messages'], ['settings'], ['settings']], 'patients'],
  [[['settings'], ['settings']], 'dashboard'],
])('%j ends on %s', (steps, view) => {
  expect(go(steps).view).toBe(view);
});

test('a patient opened from a list still leads back there after a look at the settings', () => {
  const opened: Step[] = [['patients'], ['patientDetails', { _id: 'p1' }]];
  expect(backViewOf(go([...opened, ['settings'], ['settings']]))).toBe('patients');
  const returned = go([...opened, ['messages'], ['patientDetails']]);
  expect([backViewOf(returned), optionsOf(returned, 'patientDetails')]).toEqual(['patients', { _id: 'p1' }]);
});

test('asking for the view on screen leaves the way back as it was', () => {
  expect(backViewOf(go([['patients'], ['beds'], ['beds']]))).toBe('patients');
});

test.each<[Step[], string, unknown]>([
  [
    [
      ['rosterBoard', { unitId: 'u' }],
      ['rosterBoard', { periodId: 'p' }],
    ],
    'rosterBoard',
    null,
  ],
  [[['postmortem', {}]], 'postmortem', null],
  [
    [
      ['beds', { wardId: 'w' }],
      ['beds', null],
    ],
    'beds',
    null,
  ],
  [[['doctorProfile', { id: 'd' }]], 'staffProfile', { id: 'd' }],
  [
    [
      ['doctorProfile', { id: 'd' }],
      ['staffProfile', null],
    ],
    'staffProfile',
    { id: 'd' },
  ],
])('after %j, %s has %j', (steps, view, options) => {
  expect(optionsOf(go(steps), view)).toEqual(options);
});

test('the appointments open with what the last navigation said of them', () => {
  const asked = go([['appointments', { view: 'week', appointment: { _id: 'a' } }]]);
  expect(optionsOf(asked, 'appointments')).toEqual({ view: 'week', appointment: { _id: 'a' } });
  expect(asked.visits.appointments).toBe(1);
  expect(optionsOf(navigateAdminView(asked, 'patients', {}, everything), 'appointments')).toBeNull();
});

test('staff and post-mortems start afresh at every visit', () => {
  expect(go([['staff'], ['staff'], ['postmortem', { postmortemId: 'x' }]]).visits).toEqual({
    staff: 2,
    postmortem: 1,
  });
});

test.each(['registry', 'deceased', 'postmortem'])('%s is the dashboard where the facility has none', view => {
  expect(go([['patients'], [view]], { births: false, deaths: false }).view).toBe('dashboard');
  expect(go([['patients'], [view]]).view).toBe(view);
});
