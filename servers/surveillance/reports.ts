/*
 * Makes surveillance reports from templates, lists and exports them, and records to whom they were
 * sent. Generating takes the events of a period, lets tableOf sum them by area and indicator, and
 * stores the resulting CSV with the report; exports start from that text. Templates and reports
 * are joined by templateId, and title, category and formats are looked up in the template at each
 * request. Several handlers depend on reportsOf giving the newest report first.
 */
import Papa from 'papaparse';
import { SURVEILLANCE_RIGHTS } from '#areas/surveillance/services/ministryRoles';
import { capital, looksLikeEmail } from '#core/kit/words';
import { sendMessage } from '#servers/kit/accounts';
import { refuse } from '#servers/kit/answers';
import { paged } from '#servers/kit/query';
import { type Call, checkRequired } from '#servers/kit/routes';
import { AREAS, COUNTRY_NAMES, REGIONS } from '#servers/sample/surveillance/areas';
import type { SurveillanceEventRow } from '#servers/sample/surveillance/events';
import type { ReportingFacility } from '#servers/sample/surveillance/facilities';
import {
  type ReportRow,
  type ReportTemplateRow,
  recipients,
  reports,
  templates,
} from '#servers/sample/surveillance/reports';
import { csvText } from '#servers/shared/csv';
import { tableOfCountry } from '#servers/shared/surveillance/ofCountry';
import { undecidedEvents } from '#servers/shared/surveillance/pairs';
import { addDays, greenwichToday, isDay } from '#servers/shared/surveillance/period';
import { indicatorsOf, programmesOf } from '#servers/shared/surveillance/programmes';
import { logAct, surveillance } from '#servers/shared/surveillance/routes';
import { countryOf } from '#servers/shared/surveillance/scope';

const roles = SURVEILLANCE_RIGHTS.decide;
const templateTable = (call: Call) => tableOfCountry<ReportTemplateRow>(call, 'report-templates');

/**
 * Names the event field that holds the area's code at each level. The keys double as the list of
 * levels that tableOf accepts.
 */
const FIELDS = {
  country: 'countryCode',
  region: 'regionCode',
  district: 'districtCode',
  facility: 'facilityId',
} as const;
type Level = keyof typeof FIELDS;

/** The places of a country that a report has a row for. */
function placesOf(call: Call, country: string, level: Level): { code: string; name: string }[] {
  if (level === 'country') return [{ code: country, name: COUNTRY_NAMES[country] ?? country }];
  if (level === 'facility')
    return call
      .table<ReportingFacility>('facilities')
      .by('countryCode', country)
      .map(({ _id, name }) => ({ code: _id, name }));
  // What is left is region or district, each with a fixed list of its own.
  return (level === 'region' ? REGIONS : AREAS).filter(area => area.countryCode === country);
}

/** Cases by area; of an area from which nothing came at all the report says so, and no zeros. */
function tableOf(
  call: Call,
  events: Iterable<SurveillanceEventRow>,
  country: string,
  { programCodes: codes, geographyLevel = '' }: Partial<ReportTemplateRow> = {},
): string {
  // An unknown or missing level becomes district. Object.hasOwn looks at own keys only, so an
  // inherited name such as toString is not taken for a level.
  const level = Object.hasOwn(FIELDS, geographyLevel) ? (geographyLevel as Level) : 'district';
  // A template that names programmes keeps those that are inactive by now.
  const programmes = programmesOf(call).filter(({ code, status }) =>
    codes?.length ? codes.includes(code) : status !== 'inactive',
  );
  const own = indicatorsOf(call);
  // Goes programme by programme, so the columns of one programme stand side by side.
  const indicators = programmes.flatMap(({ _id }) => own.filter(({ programId }) => programId === _id));
  // Area code first, then indicator code, then the sum. An area has an entry as soon as one event
  // came from it, and this is what separates zero from no report below.
  const sums = new Map<string, Map<string, number>>();
  for (const event of events) {
    const { indicatorCode, countValue, duplicateOf } = event;
    const code = event[FIELDS[level]];
    const area = sums.get(code) ?? new Map<string, number>();
    // A duplicate adds 0 but still creates the entry. Events of 4, 3 and a duplicate of 3 give 7;
    // an area with nothing but duplicates shows 0 and not "no report".
    area.set(indicatorCode, (area.get(indicatorCode) ?? 0) + (duplicateOf ? 0 : countValue));
    sums.set(code, area);
  }
  // Starts from the places and not from the sums, so silent areas get a row too. Such a row says
  // "no report" in the first indicator column alone. An event whose area is not among the places
  // is in no row.
  const rows = placesOf(call, country, level).map(({ code, name }) => {
    const found = sums.get(code);
    return [
      name,
      ...indicators.map((each, at) => (found ? (found.get(each.code) ?? 0) : at === 0 ? 'no report' : '')),
    ];
  });
  // Sorted by the name shown, not by code. The header is added afterwards and so stays on top.
  rows.sort(([a], [b]) => String(a).localeCompare(String(b)));
  return csvText([[capital(level), ...indicators.map(each => each.name)], ...rows], { newline: '\n' });
}

/**
 * Both ends belong to the period. The days are compared as text, which is right for dates written
 * year first with leading zeros. Takes the period first and returns the test, ready for filter.
 */
const isWithin =
  ({ countryCode, periodStart, periodEnd }: Pick<ReportRow, 'countryCode' | 'periodStart' | 'periodEnd'>) =>
  (event: SurveillanceEventRow) =>
    event.countryCode === countryCode && event.eventDate >= periodStart && event.eventDate <= periodEnd;

function csvOf(call: Call, report: ReportRow): string {
  // A stored table is handed out as it was made, so events that arrive later do not change a
  // report already generated. Only a report without one is computed here, from the sample events.
  if (report.csvData !== undefined) return report.csvData;
  const events = call.world.sample.rows<SurveillanceEventRow>('surveillance/events').filter(isWithin(report));
  return tableOf(call, events, report.countryCode, templateTable(call).get(report.templateId));
}

/**
 * Writes the four signs as numeric references, & as &#38; for instance. One pass handles all of
 * them, so the & of a new reference is not escaped again.
 */
const escaped = (text: string) => text.replace(/[&<>"]/g, sign => `&#${sign.charCodeAt(0)};`);
/** The oldest form that every spreadsheet opens. */
function excelOf(csv: string, title: string): string {
  // Parses the CSV back instead of splitting it at commas, because a quoted name may hold a comma
  // or a line break.
  const rows = Papa.parse<string[]>(csv).data.map(cells => `<Row>${cells.map(excelCell).join('')}</Row>`);
  // Excel allows 31 characters in a sheet name. The title is cut before it is escaped, or the cut
  // could fall inside a reference and break the XML.
  return `<?xml version="1.0"?><?mso-application progid="Excel.Sheet"?><Workbook xmlns="urn:schemas-microsoft-com:office:spreadsheet" xmlns:ss="urn:schemas-microsoft-com:office:spreadsheet"><Worksheet ss:Name="${escaped(title.slice(0, 31))}"><Table>${rows.join('')}</Table></Worksheet></Workbook>`;
}
/**
 * Only a cell made of digits alone is a number. "12" can be summed in the sheet, while "no
 * report", a blank cell or "1.5" is text.
 */
const excelCell = (text: string) =>
  `<Cell><Data ss:Type="${/^\d+$/.test(text) ? 'Number' : 'String'}">${escaped(text)}</Data></Cell>`;

/**
 * Latest period first and, within the same period, the latest made. The cards and the distribution
 * take the first report they meet as the newest, so this order must stay. The filter yields a new
 * array, which keeps the sort away from the table's own rows.
 */
const reportsOf = (call: Call) => {
  const country = countryOf(call);
  return call
    .table<ReportRow>('reports')
    .all()
    .filter(report => report.countryCode === country)
    .sort((a, b) => b.periodEnd.localeCompare(a.periodEnd) || b.createdAt.localeCompare(a.createdAt));
};

/** The last whole week or month before today. */
function lastPeriod(today: string, frequency: string): [from: string, to: string] {
  // Read as UTC, so that getUTCDay gives the weekday of that very date wherever the server runs.
  const date = new Date(`${today}T00:00:00Z`);
  if (frequency === 'weekly') {
    // Sunday is day 0 and is turned into 7, so on a Sunday the week before is taken and not the
    // one ending today. On a Wednesday it goes back 3 days to Sunday, and from there 6 more to
    // Monday.
    const sunday = addDays(today, -(date.getUTCDay() || 7));
    return [addDays(sunday, -6), sunday];
  }
  // The day before the first of this month is the last of the previous one, whatever its length.
  // From 15 March this gives 1 February to 28 or 29 February. Any frequency other than weekly ends
  // up here.
  const last = addDays(`${today.slice(0, 7)}-01`, -1);
  return [`${last.slice(0, 7)}-01`, last];
}

/** Kinds of reports, the reports made of them, and to whom they went. */
export default surveillance((serve, server) => {
  server.sample('report-templates', templates);
  server.sample('reports', reports);
  server.sample('report-recipients', recipients);

  // A report may outlive its template, so callers read the result with ?. and bring their own
  // fallback.
  const templateOf = (call: Call, { templateId }: ReportRow) => templateTable(call).get(templateId);

  serve('getReportsSummary', call => {
    const count = (status: string) => reportsOf(call).filter(report => report.status === status).length;
    const counters = {
      total: reportsOf(call).length,
      generated: count('generated'),
      generating: count('generating'),
      scheduled: count('scheduled'),
    };
    return { counters };
  });
  serve('getReportCards', call => {
    const { category } = call.query;
    const all = reportsOf(call);
    const cards = templateTable(call)
      .all()
      .filter(template => !category || template.category === category)
      .map(template => {
        // The first match is the newest, thanks to the order of reportsOf. A template without any
        // report still gets a card, with the status scheduled and no period.
        const latest = all.find(report => report.templateId === template._id);
        return {
          templateId: template._id,
          title: template.name,
          category: template.category,
          description: template.description,
          frequency: template.frequency,
          formats: ['PDF', 'Excel'],
          tags: template.tags ?? [],
          latestReportId: latest?._id,
          status: latest?.status ?? 'scheduled',
          progress: latest?.progress,
          generatedAt: latest?.generatedAt,
          periodStart: latest?.periodStart,
          periodEnd: latest?.periodEnd,
        };
      });
    return { cards };
  });
  serve('getReportCategories', call => [
    ...new Set(
      templateTable(call)
        .all()
        .map(template => template.category),
    ),
  ]);
  serve('getReports', call => {
    const { frequency, status, category } = call.query;
    const rows = reportsOf(call).filter(
      report =>
        (!frequency || report.frequency === frequency) &&
        (!status || report.status === status) &&
        (!category || templateOf(call, report)?.category === category),
    );
    return paged(rows, call.query, {
      limit: 20,
      // The stored table is left out, as a list would otherwise carry the full text of each
      // report. CSV and Excel are offered unless the template says false, so a template without
      // these settings offers both.
      show: ({ csvData: _csv, ...report }) => ({
        ...report,
        title: templateOf(call, report)?.name,
        category: templateOf(call, report)?.category,
        formats: [
          ...(templateOf(call, report)?.includeCsv === false ? [] : ['CSV']),
          ...(templateOf(call, report)?.includeExcel === false ? [] : ['Excel']),
          'PDF',
        ],
      }),
    });
  });

  serve(
    'createReportTemplate',
    call => {
      checkRequired(call.body, ['name', 'frequency']);
      const table = templateTable(call);
      const name = String(call.body.name);
      // Names that differ only in case count as the same, and the comparison covers the templates
      // of this country.
      if (table.all().some(template => template.name.toLowerCase() === name.toLowerCase()))
        refuse(409, 'There is a template of this name already', { code: 'DUPLICATE' });
      // The category and the description are defaults; values in the body replace them.
      return table.add({ category: 'Own templates', description: '', ...call.body });
    },
    { roles },
  );

  serve(
    'generateReports',
    call => {
      const frequency = String(call.body.frequency ?? '');
      // Serves as the default for either end that the body leaves out.
      const [from, to] = lastPeriod(greenwichToday(), frequency);
      const periodStart = String(call.body.periodStart ?? from);
      const periodEnd = String(call.body.periodEnd ?? to);
      // Covers ends that are no valid days as well as a start after the end. Start and end on the
      // same day are allowed.
      if (!isDay(periodStart) || !isDay(periodEnd) || periodStart > periodEnd)
        refuse(400, 'The first day lies after the last one');
      const country = countryOf(call);
      const undecided = undecidedEvents(call);
      // The tilde sorts after digits and hyphens. The day before the start with a tilde therefore
      // lies after that day but before the start, and the end with a tilde lies just after the
      // last day. No plain date equals a bound, so it does not matter whether between includes
      // them.
      const sent = call
        .table<SurveillanceEventRow>('events')
        .between('eventDate', `${addDays(periodStart, -1)}~`, `${periodEnd}~`);
      // Undecided events stay in the list with a count of 0: they add no cases, yet their area
      // still counts as having reported. The spread makes a copy, so the stored event keeps its
      // value.
      const events = ([...sent] as unknown as SurveillanceEventRow[]).map(event =>
        undecided.has(event._id) ? { ...event, countValue: 0 } : event,
      );
      const period = { countryCode: country, periodStart, periodEnd };
      // One report for each template of this frequency, all from the same events and for the same
      // period. isWithin also drops events of other countries, which the range by date lets
      // through.
      const made = templateTable(call)
        .all()
        .filter(template => template.frequency === frequency)
        .map(template =>
          call.table<ReportRow>('reports').add({
            ...period,
            templateId: template._id,
            frequency,
            status: 'generated',
            generatedAt: new Date().toISOString(),
            csvData: tableOf(call, events.filter(isWithin(period)), country, template),
          }),
        );
      // Without a matching template nothing is made or logged, and the answer is a count of 0 with
      // an empty list.
      if (made.length > 0)
        logAct(call, 'REPORT_GENERATED', { module: 'Reports', resourceType: 'SurveillanceReport' });
      return { generatedCount: made.length, reportIds: made.map(report => report._id) };
    },
    { roles },
  );

  serve('exportReport', call => {
    const report = call.table<ReportRow>('reports').need(call.params.id);
    // The country is checked before the status, so officials elsewhere do not learn whether the
    // report is ready.
    if (report.countryCode !== countryOf(call)) refuse(403, 'This report is of another country');
    if (report.status !== 'generated') refuse(409, 'This report is not ready yet', { code: 'NOT_READY' });
    const csv = csvOf(call, report);
    const name = templateOf(call, report)?.name ?? 'Report';
    // Each run of characters other than a to z becomes one hyphen, digits included: "Weekly TB &
    // Dengue" gives weekly-tb-dengue, followed by the last day of the period.
    const file = `${name.toLowerCase().replace(/[^a-z]+/g, '-')}-${report.periodEnd}`;
    if (call.query.format === 'csv') return { filename: `${file}.csv`, contentType: 'text/csv', data: csv };
    logAct(call, 'REPORT_EXPORTED', {
      module: 'Reports',
      resourceType: 'SurveillanceReport',
      resourceId: report._id,
    });
    // The extension is .xls because excelOf writes a single XML document, not the zipped .xlsx
    // format.
    if (call.query.format === 'excel')
      return { filename: `${file}.xls`, contentType: 'application/vnd.ms-excel', data: excelOf(csv, name) };
    return refuse(404, 'There is no PDF of this report here');
  });

  serve('adhocQueryExport', call => {
    // The tilde sorts after any timestamp that starts with a digit, so without an end the log runs
    // up to the latest report.
    const { from = '', to = '~', category } = call.query;
    const rows = reportsOf(call).filter(
      report =>
        report.createdAt >= from &&
        report.createdAt <= to &&
        (!category || templateOf(call, report)?.category === category),
    );
    // The cells must keep the order of the header row below, since nothing but position ties them
    // to it.
    const lines = rows.map(report => [
      templateOf(call, report)?.name ?? '',
      report.frequency,
      report.periodStart,
      report.periodEnd,
      report.status,
      report.generatedAt ?? '',
    ]);
    const data = csvText([['Report', 'Frequency', 'From', 'To', 'Status', 'Generated'], ...lines], {
      newline: '\n',
    });
    return { filename: `report-log-${greenwichToday()}.csv`, contentType: 'text/csv', data };
  });

  // The figures of one country are no business of another's officials.
  const recipientsOf = (call: Call) =>
    call
      .table<{ email: string; countryCode: string }>('report-recipients')
      .by('countryCode', countryOf(call));
  serve('getReportRecipients', recipientsOf);
  serve(
    'addReportRecipient',
    call => {
      checkRequired(call.body, ['name', 'email']);
      if (!looksLikeEmail(String(call.body.email))) refuse(400, 'This is not an email address');
      // Looks only at this country's list, so the same address may stand in the list of another
      // one.
      if (recipientsOf(call).some(({ email }) => email === call.body.email))
        refuse(409, 'This address gets reports already', { code: 'DUPLICATE' });
      // The country comes after the body and thus replaces any that was sent along.
      return call.table('report-recipients').add({ ...call.body, countryCode: countryOf(call) });
    },
    { roles },
  );
  serve(
    'distributeReports',
    call => {
      const { frequency, channels, recipients: addresses } = call.body;
      if (!Array.isArray(channels) || channels.length === 0) refuse(400, 'Choose how the reports are sent');
      const people = Array.isArray(addresses) ? addresses.map(String) : [];
      // Keeps the first report met for each template, which is the newest. A later match is older
      // and must not overwrite it.
      const newest = new Map<string, ReportRow & { _id: string }>();
      for (const report of reportsOf(call))
        if (report.frequency === frequency && !newest.has(report.templateId))
          newest.set(report.templateId, report);
      // As the cards show them: an older one does not go out while its successor is being made.
      const sent = [...newest.values()].filter(report => report.status === 'generated');
      // If the newest weekly report of the only weekly template is still generating, nothing is
      // left to send, even though an older one is finished.
      if (sent.length === 0) refuse(409, `There is no ${frequency} report to send yet`);
      call
        .table('report-distributions')
        .add({ ...call.body, reportIds: sent.map(report => report._id), sentBy: call.user._id });
      const names = sent.map(report => templateOf(call, report)?.name ?? 'Report');
      // The Set sends one message to an address that was given twice. Other channels trigger no
      // message here; they are kept with the distribution row.
      if (channels.includes('email'))
        for (const to of new Set(people))
          sendMessage(call.world, {
            to,
            subject: `Disease surveillance: ${frequency} reports`,
            text: `Attached: ${names.join(', ')}.`,
          });
      logAct(call, 'REPORT_EXPORTED', {
        module: 'Reports',
        actionDescription: `Reports sent to ${people.length} recipient(s)`,
      });
      return { message: `Distribution queued for ${people.length} recipient(s)` };
    },
    { roles },
  );
});
