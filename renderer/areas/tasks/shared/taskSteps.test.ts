/*
 * Checks which one of the offered steps, if any, gets the main tone.
 */
import { expect, test } from 'vitest';
import type { TaskActionKey } from '../services/taskActions';
import { taskSteps } from './taskSteps';

// In the second row 'start' is not offered, so 'complete' takes its place; with 'reassign' alone
// neither is there, and nothing stands out.
test.each<[status: string, offered: TaskActionKey[], main: string[]]>([
  ['pending', ['start', 'complete', 'skip'], ['Start']],
  ['pending', ['complete', 'skip'], ['Complete']],
  ['in_progress', ['hold', 'complete'], ['Complete']],
  ['pending', ['reassign'], []],
])('of a task that is %s with %j the next step stands out', (status, offered, main) => {
  const steps = taskSteps({ _id: 't', status }, offered);
  expect(steps.filter(({ tone }) => tone === 'main').map(({ label }) => label)).toEqual(main);
});
