/*
 * Builds the briefing page from literal answers and reads the HTML back as text, once with no
 * answers and once with all four. The first case fixes what stands in for missing figures, the
 * second which source wins, how numbers are rounded and that markup in names is escaped.
 */
import { expect, test } from 'vitest';
import { briefingHtml } from './briefingDocument';

/**
 * Months count from 0, so 2 is March. The moment is built in local time, as the clock on the page
 * is local too.
 */
const now = new Date(2026, 2, 15, 9, 30);
/**
 * Reads the figure boxes into an object of label and value. It relies on a span followed directly
 * by a bold element, so a change of that markup in the page breaks these tests.
 */
const cellsOf = (html: string) =>
  Object.fromEntries(
    [...html.matchAll(/<span>([^<]+)<\/span><b>([^<]*)<\/b>/g)].map(([, name, value]) => [name, value]),
  );

test('without any answer it is whole, with zeros, and names what is missing', () => {
  const html = briefingHtml({}, { facility: '', now });
  expect(html).toContain('Hospital — Executive Briefing Report');
  expect(html).toContain('As of 15 Mar 2026');
  expect(html).toContain('Generated: 15 Mar 2026, 09:30');
  expect(cellsOf(html)).toMatchObject({
    'Total Active': '0',
    'Bed Occupancy': '0%',
    'Avg ED Wait': 'N/A',
    'Avg Length of Stay': 'N/A',
  });
  // The names come in a fixed order and on one line, which the dot in the pattern needs.
  expect(html).toMatch(/Could not be loaded.*the summary, the patient census, the revenue/);
  expect(html).not.toContain('Doctor Caseload');
});

test('a summary that says nobody is right, names are text, and the census may tell more than a number', () => {
  const html = briefingHtml(
    {
      summary: { activePatients: 0, avgEdWaitMinutes: 46.6, avgLengthOfStayDays: 4 },
      census: { total: 9, ipdPatients: { count: 155 } },
      revenue: { total: 1200 },
      caseload: { data: [{ name: '<b>Kila</b>', activePatients: 3 }] },
    },
    { facility: 'Harbour & Co', from: '2026-03-01', to: '2026-03-14', now },
  );
  // The summary's 0 stands against the census total of 9, because only null and undefined give way
  // to the next source.
  expect(cellsOf(html)).toMatchObject({
    'Total Active': '0',
    IPD: '155',
    'Avg ED Wait': '47 min',
    'Avg Length of Stay': '4.0 days',
  });
  expect(html).toContain('01 Mar 2026 — 14 Mar 2026');
  expect(html).toContain('Harbour &amp; Co');
  expect(html).toContain('&lt;b&gt;Kila&lt;/b&gt;');
  expect(html).not.toContain('class="missing"');
  // Revenue without buckets keeps its two figures but gets no table.
  expect(html).not.toContain('Service Line');
});
