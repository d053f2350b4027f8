/*
 * Fixes how loosely shaped server records become the words on the report page: statuses, periods,
 * table rows, cards, categories and counters. Each case pairs an input, often incomplete, with the
 * text or number expected, so the fallbacks and their order of precedence are what is mainly held
 * here.
 */
import { expect, test } from 'vitest';
import {
  formatReportPeriod,
  normalizeReportStatus,
  reportCardEntry,
  reportCategories,
  reportCategoryOf,
  reportCountersOf,
  reportRow,
  reportTemplatesOf,
} from './reportRules';

// Case and outer spaces don't matter, a missing status counts as ready, and an unknown one is kept
// with a capital.
test.each([
  ['in-progress', 'Generating'],
  [' Completed ', 'Ready'],
  ['', 'Ready'],
  [undefined, 'Ready'],
  ['archived', 'Archived'],
])('the status %j reads %s', (status, word) => {
  expect(normalizeReportStatus(status)).toBe(word);
});

// A ready-made period wins; otherwise frequency and dates are joined from whichever parts exist.
test.each([
  [{ period: 'Week 52' }, 'Week 52'],
  [
    { frequency: 'weekly', periodStart: '2026-12-21', periodEnd: '2026-12-27' },
    'Weekly · 21 Dec 2026 – 27 Dec 2026',
  ],
  [{ periodStart: '2026-12-21', periodEnd: '2026-12-27' }, '21 Dec 2026 – 27 Dec 2026'],
  [{ periodStart: '2026-12-21' }, '21 Dec 2026'],
  [{ frequency: 'monthly' }, 'Monthly'],
  [{}, '—'],
])('the period of %j is %s', (report, text) => {
  expect(formatReportPeriod(report)).toBe(text);
});

test('a row is called as its template, else by what its metadata say', () => {
  const templates = reportTemplatesOf([{ templateId: 't1', title: 'Dengue', category: 'Outbreak' }]);
  const row = (report: object) => reportRow({ id: 'r', ...report }, templates);
  // The template's title beats the row's own name, and PDF is the format when no content is
  // listed.
  expect(row({ templateId: 't1', name: 'x' })).toMatchObject({
    name: 'Dengue',
    cat: 'Outbreak',
    formats: ['PDF'],
  });
  // Underscores become spaces in the metadata's name, but stay in the row's own field below.
  expect(row({ metadataJson: { templateName: 'weekly_ncd_summary' } }).name).toBe('weekly ncd summary');
  expect(row({ templateName: 'weekly_ncd_summary' }).name).toBe('weekly_ncd_summary');
  expect(row({ csvData: 'a', excelXml: 'b' }).formats).toEqual(['CSV', 'Excel']);
});

test('a card without a report of its own opens none', () => {
  // The empty id matters: the page and the sending dialog both use it to tell that there is no
  // report.
  const card = reportCardEntry({ title: 'Outbreak watch', statusBadge: { label: 'queued' }, tags: ['A'] });
  expect(card).toMatchObject({ id: '', status: 'Generating', icon: 'alert-01.svg', category: '', date: '—' });
  expect(reportCategoryOf({ programCodes: ['NCD', 'MCH'] })).toBe('NCD');
});

test('categories begin with "All", and each stands there once', () => {
  // "all" merges into the leading "All", and a label equal to a plain string counts as the same
  // category.
  expect(reportCategories({ data: ['all', { label: 'Outbreak' }, 'Outbreak'] }, [])).toEqual([
    'All',
    'Outbreak',
  ]);
  // Without an answer, the categories come from the types in the second argument.
  expect(reportCategories(undefined, [{ type: 'NCD' }, {}])).toEqual(['All', 'NCD']);
  // `total` becomes `available`, the text "1" becomes a number, and missing counters are 0.
  expect(reportCountersOf({ data: { counters: { total: 4, inProgress: '1' } } })).toEqual({
    available: 4,
    ready: 0,
    generating: 1,
    scheduled: 0,
  });
});
