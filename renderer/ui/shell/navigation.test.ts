/*
 * Checks the navigation rules as plain changes of state, without drawing anything. A small table
 * of habits takes the place of the real views, and go feeds a list of calls through navigateView,
 * each starting from the state that the one before returned. The tests then read the view on
 * screen, the way back, the options and the visit counts from the final state.
 */
import { expect, test } from 'vitest';
import {
  backViewOf,
  firstNavigation,
  type Navigation,
  navigateView,
  optionsOf,
  type ViewHabits,
} from './navigation';
import type { ViewName } from './views';

/**
 * Leaving the options out and giving null are different calls: without a keep rule the first
 * stores an empty object, the second null.
 */
type Step = [view: ViewName, options?: Record<string, unknown> | null];

let births = true;
/**
 * Both null and undefined fall back to what the view had, so a call without a record shows the
 * former one again.
 */
const keepFormer: ViewHabits['keep'] = (given, former) => given ?? former;
const habits: Record<string, ViewHabits> = {
  messages: { toggle: true },
  settings: { toggle: true },
  patientDetails: { keep: keepFormer },
  doctorProfile: { keep: keepFormer },
  staffProfile: { keep: keepFormer, choiceOf: 'doctorProfile' },
  appointments: {
    // Only a call that names a view inside is remembered, and once clears it at the next call that
    // opens another view.
    keep: given => (given?.view ? given : null),
    afresh: given => Boolean(given?.view),
    once: true,
  },
  staff: { afresh: () => true },
  registry: { offered: () => births },
};
const habitsOf = (view: string) => habits[view] ?? {};
const go = (steps: Step[], from = firstNavigation('dashboard')): Navigation =>
  steps.reduce((state, [view, options]) => navigateView(state, view, options, habitsOf), from);

test.each<[Step[], string]>([
  [[['patients'], ['settings'], ['settings']], 'patients'],
  [[['patients'], ['messages'], ['settings'], ['settings']], 'patients'],
  [[['settings'], ['settings']], 'dashboard'],
])('%j ends on %s', (steps, view) => {
  // In the second row settings is opened from messages, itself a toggle, so it takes over the way
  // back of messages. Closing it therefore ends on patients.
  expect(go(steps).view).toBe(view);
});

test('a patient opened from a list still leads back there after a look at the settings', () => {
  const opened: Step[] = [['patients'], ['patientDetails', { _id: 'p1' }]];
  expect(backViewOf(go([...opened, ['settings'], ['settings']]))).toBe('patients');
  const returned = go([...opened, ['messages'], ['patientDetails']]);
  expect([backViewOf(returned), optionsOf(returned, 'patientDetails', habitsOf)]).toEqual([
    'patients',
    { _id: 'p1' },
  ]);
});

test.each<[Step, ViewName]>([
  [['patientDetails'], 'patients'],
  [['patientDetails', { _id: 'p1' }], 'patients'],
  [['patientDetails', { _id: 'p2' }], 'referrals'],
])('from what was opened in a record, %j leads back to %s', (next, list) => {
  // Referrals was opened from the record p1. Calling p1 again, or no record, counts as a return
  // and keeps patients; p2 is another record, so its way back becomes referrals.
  const steps: Step[] = [['patients'], ['patientDetails', { _id: 'p1' }], ['referrals'], next];
  expect(backViewOf(go(steps))).toBe(list);
});

test.each<[string, ViewName]>([
  ['c1', 'consent'],
  ['c2', 'pipeline'],
])('a record that is called by another name leads back to its list, too: %s to %s', (candidateId, list) => {
  // These options have no identifier of their own, so the fields ending in Id are compared: c1
  // equals the former value and keeps consent, c2 does not.
  const steps: Step[] = [['consent'], ['candidate', { candidateId: 'c1' }], ['pipeline']];
  expect(backViewOf(go([...steps, ['candidate', { candidateId }]]))).toBe(list);
});

test('asking for the view on screen leaves the way back as it was', () => {
  // If the second call were recorded, beds would lead back to itself.
  expect(backViewOf(go([['patients'], ['beds'], ['beds']]))).toBe('patients');
});

test.each<[Step[], ViewName, unknown]>([
  [
    [
      ['beds', { wardId: 'w' }],
      ['beds', null],
    ],
    'beds',
    null,
  ],
  [[['beds', { wardId: 'w' }], ['beds']], 'beds', {}],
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
  // The doctorProfile rows read through staffProfile, because choiceOf makes both share one stored
  // choice.
  expect(optionsOf(go(steps), view, habitsOf)).toEqual(options);
});

test('a booking that was asked for opens once, and not again on the way back from the settings', () => {
  const asked = go([['appointments', { view: 'book' }]]);
  expect(optionsOf(asked, 'appointments', habitsOf)).toEqual({ view: 'book' });
  expect(asked.visits.appointments).toBe(1);
  // Opening the settings clears the booking; closing them only changes the view, so appointments
  // comes back with null.
  const back = go([['settings'], ['settings']], asked);
  expect([back.view, optionsOf(back, 'appointments', habitsOf)]).toEqual(['appointments', null]);
});

test('a view that starts afresh does so at every call', () => {
  expect(go([['staff'], ['staff']]).visits).toEqual({ staff: 2 });
});

test('what the facility does not have is the home view', () => {
  // The habits read this variable at each call, so it has to be set back for the second half.
  births = false;
  expect(go([['patients'], ['registry']]).view).toBe('dashboard');
  births = true;
  expect(go([['patients'], ['registry']]).view).toBe('registry');
});
