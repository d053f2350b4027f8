/*
 * Checks the CSV text of a report with one loaded and one unloaded part.
 */
import { expect, test } from 'vitest';
import { reportCsv } from './reportFile';

test('a report is saved part under part; what was not loaded says so instead of holding zeros', () => {
  const file = reportCsv([
    { title: 'Waits', time: 'Dec 2026', headings: ['Hour', 'Minutes'], rows: [['08:00', 31.5]] },
    { title: '=Beds', time: 'now', headings: ['Ward', 'Free', 'Cleaning'] },
  ]);
  // Lines are two cells wide: the unloaded part's three headings are not written and don't count.
  expect(file.replace('\ufeff', '').split('\r\n')).toEqual([
    'Waits,Dec 2026',
    'Hour,Minutes',
    '08:00,31.5',
    ',',
    "'=Beds,now",
    'Could not be loaded,',
    '',
  ]);
});
