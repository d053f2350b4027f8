/*
 * Checks how many pages are gathered, which totals the paper states, and that event text reaches
 * the HTML escaped.
 */
import { expect, test } from 'vitest';
import { buildAuditReport, gatherEvents } from './auditReport';

/**
 * Stands in for a server with the given number of events and records which pages were asked for;
 * past the end it answers with no rows.
 */
const pages = (all: number) => {
  const asked: number[] = [];
  const load = async (page: number, limit: number) => {
    asked.push(page);
    const count = Math.max(0, Math.min(limit, all - (page - 1) * limit));
    return {
      rows: Array.from({ length: count }, () => ({ action: 'view', createdAt: 'never' })),
      total: all,
    };
  };
  return { asked, load };
};

test('five pages are read at most, and the paper says how many there are', async () => {
  const many = pages(1234);
  const gathered = await gatherEvents(many.load);
  expect(many.asked).toEqual([1, 2, 3, 4, 5]);
  const html = buildAuditReport(gathered);
  expect(html).toContain('Total Events: 1234');
  expect(html).toContain('Event Log (500 shown of 1234)');
  expect(html).toContain('Date Range: All time');
  // The unreadable date is printed as it came, which makes each listed row countable: 500 are
  // gathered, 200 listed.
  expect(html.match(/<td>never<\/td>/g)).toHaveLength(200);
  expect(html).not.toContain('Breakglass Access');
  const few = pages(42);
  await gatherEvents(few.load);
  // 42 rows do not fill a page of 100, so no second one is asked for.
  expect(few.asked).toEqual([1]);
});

test('what an event says is text on the paper', () => {
  const event = {
    summary: '<img src=x onerror="go()">',
    flagged: true,
    flagReason: "it's",
    action: 'create',
  };
  const html = buildAuditReport({ events: [event], total: 1, only: 'with “<img>”' });
  expect(html).toContain('Only: with “&lt;img');
  expect(html).not.toContain('<img');
  expect(html).toContain('Flagged Events (1)');
  expect(html).toContain('it&#39;s');
});
