/*
 * Shows which daily department counts were sent to surveillance in a period, and offers the
 * department directory as a file. The section loads entries and indicators together, and the
 * indicators become a map that turns the codes in the entries into names. The directory takes its
 * own path: `saveDirectory` fetches and saves it and answers with one sentence, which the card
 * keeps in `message`, apart from the state of the section.
 */
import { useState } from 'react';
import { asNumber, asText, type Fields, inside, listOf } from '#core/kit/answers';
import { type DateValue, parseMoment, today } from '#core/kit/dates';
import { apiErrorMessage } from '#core/kit/errors';
import { Tag } from '#ui/badges/Tag';
import { useAction } from '#ui/data/useAction';
import { saveFile } from '#ui/files/saveFile';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { reportsApi } from '../services/reportsApi';
import { AnalyticsCard } from '../shared/AnalyticsCard';
import { formatReportDateOrDash, unwrapData } from '../shared/reportFormats';
import type { ReportPeriod } from '../shared/reportPeriod';
import { useAnalyticsSection } from '../shared/useAnalyticsSection';
import { SEND_STATUS_LABELS } from '../vocabulary';
import { expectFields } from './analyticsRules';

/** "age under 5: 3, female: 2" */
function breakdownText(breakdown: unknown): string {
  // Underscores in the names become spaces, so a key `age_under_5` with the value 3 reads "age
  // under 5: 3".
  const parts = Object.entries(inside(breakdown)).map(
    ([name, count]) => `${name.replaceAll('_', ' ')}: ${count}`,
  );
  // Without any parts the joined text is empty, and the dash takes its place.
  return parts.join(', ') || '—';
}

function subtitleOf({ sharesAggregates, enabled }: Fields): string {
  // This is asked before `enabled`, because the switch on the server means nothing to a facility
  // that does not share. A missing flag counts as not shared.
  if (!sharesAggregates)
    return 'Not shared: department counts go to surveillance only for facilities with Advanced reports.';
  return enabled
    ? 'Daily counts per department, sent each night for the day before. Counts only — no patient details.'
    : 'Sharing is switched off on this server (SURVEILLANCE_FORWARDER_ENABLED).';
}

/**
 * Built per render, because the indicator column needs the names that came with the entries.
 */
const columnsOf = (names: ReadonlyMap<string, string>): Column<Fields>[] => [
  {
    id: 'day',
    title: 'Day',
    // The value is the parsed moment, and only the cell turns the date into text for reading.
    value: row => parseMoment(row.eventDate as DateValue),
    cell: row => formatReportDateOrDash(row.eventDate),
    width: 110,
  },
  { id: 'department', title: 'Department', value: row => asText(row.departmentName) },
  {
    id: 'indicator',
    title: 'Indicator',
    // A code that is missing from the indicators is shown as it is, so the row still says what was
    // counted.
    value: row => names.get(asText(row.indicatorCode)) ?? asText(row.indicatorCode),
  },
  { id: 'count', title: 'Count', value: row => asNumber(row.countValue), width: 90 },
  { id: 'breakdown', title: 'Breakdown', value: row => breakdownText(row.breakdown) },
  {
    id: 'status',
    title: 'Status',
    value: row => SEND_STATUS_LABELS.label(asText(row.status)),
    cell: row => {
      const status = asText(row.status);
      // The error of the row itself comes first. The note on retries is only for failed rows
      // without one, and other rows have no hint.
      const hint = asText(row.error) || (status === 'failed' ? 'Retried every night for 7 days' : undefined);
      return (
        <span title={hint}>
          <Tag color={status === 'sent' ? 'good' : 'warning'}>{SEND_STATUS_LABELS.label(status)}</Tag>
        </span>
      );
    },
    width: 140,
  },
];

/** What of the departments' counts leaves the hospital each night. */
export function SurveillanceSharingCard({ period: { from, to } }: { period: ReportPeriod }) {
  const [message, setMessage] = useState('');
  const section = useAnalyticsSection<Fields>({
    sectionKey: 'departments:surveillance',
    dependencies: [from, to],
    // With only one end of the period, or none, no request is made and an empty object stands for
    // the answer.
    loader: async () => (from && to ? reportsApi.getDepartmentSurveillanceReport({ from, to }) : {}),
    read: expectFields,
  });
  const directory = useAction(
    async () => {
      // Clears the former message first, so that it does not stand there as the result of the new
      // attempt.
      setMessage('');
      // `saveDirectory` turns its own failures into text, so success and failure both arrive here
      // as a message.
      setMessage(await saveDirectory());
    },
    { done: false },
  );
  const entries = listOf<Fields>(section.data?.entries);
  // Code to name. If a code comes twice, the later name wins.
  const names = new Map(
    listOf<Fields>(section.data?.indicators).map(({ code, name }) => [asText(code), asText(name)]),
  );
  // The subtitle is left out while loading and after an error: `subtitleOf` would read the missing
  // flags as "Not shared", which nobody knows yet. A message from the directory also replaces the
  // empty text, so it can be read when there are no entries.
  return (
    <AnalyticsCard
      title="Shared with surveillance"
      subtitle={section.loading || section.error ? undefined : subtitleOf(section.data ?? {})}
      section={section}
      actions={[{ label: 'FHIR directory', onClick: () => directory.run(), disabled: directory.busy }]}
      empty={entries.length === 0}
      emptyText={message || 'Nothing sent in this period.'}
      emptyHint={
        section.data?.sharesAggregates
          ? 'New enrolments, cancer cases, dental caries, NCD register conditions and positive depression screens are counted.'
          : undefined
      }
      flush
    >
      {message && (
        <p className="ra-note ra-said" role="status">
          {message}
        </p>
      )}
      <DataTable
        label="Shared with surveillance"
        rows={entries}
        columns={columnsOf(names)}
        rowKey={row => asText(row.id)}
        pageSize={10}
      />
    </AnalyticsCard>
  );
}

/** Saves the facility's departments as other systems read them, and says how that went. */
async function saveDirectory(): Promise<string> {
  try {
    const answer = (await reportsApi.getFhirDirectory()) as Fields;
    const inner = inside(answer.data);
    // The document may lie directly under `data`, where its `resourceType` gives it away.
    // Otherwise `unwrapData` gets the whole answer to find it.
    const document = inner.resourceType ? inner : unwrapData<Fields>(answer);
    const isSaved = await saveFile({
      name: `departments-fhir-directory-${today()}.json`,
      content: JSON.stringify(document, null, 2),
      type: 'application/fhir+json',
    });
    // Counts the entries for the message only. A document without a list of entries is still saved
    // and reported with 0 resources.
    const count = Array.isArray(document?.entry) ? document.entry.length : 0;
    // If `saveFile` reports that nothing was saved, the text is empty and the card shows no
    // message.
    return isSaved ? `Saved the FHIR directory (${count} resources).` : '';
  } catch (error) {
    // Being offline has its own sentence, so it must be checked before the general error text.
    if ((error as { isOffline?: boolean }).isOffline)
      return 'The FHIR directory needs a connection to the server.';
    return apiErrorMessage(error, 'Could not build the FHIR directory.');
  }
}
