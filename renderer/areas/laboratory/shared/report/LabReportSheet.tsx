/*
 * Lays out one laboratory report: letterhead, patient, facts about the request, then a row for
 * each result and the notes. It loads and changes nothing; what it shows comes from the `report`
 * it is given. LabReportView passes a ref to the outer element and hands that element to printing
 * and to the PDF, so whatever has to be on paper must stand inside it.
 */
import { Table, Text } from '@mantine/core';
import type { Ref } from 'react';
import { criticalCallText } from '#areas/patients/shared/results/resultTexts';
import { readableUnits } from '#core/display/measures';
import { asText } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { FactList } from '#ui/page/FactList';
import { IdentityLine } from '#ui/people/IdentityLine';
import { patientName } from '#ui/people/patientFacts';
import { Letterhead } from '#ui/print/Letterhead';
import type { LabReport } from '../../services/labReport';
import { isCriticalFlag, type LabResult } from '../../services/labResult';
import { labPatient } from '../requests/labIdentity';

/**
 * Keys are in lower case, because the lookup lowers the flag first. Both critical directions share
 * one color, so only the arrow tells them apart.
 */
const FLAGS: Record<string, [word: string, color: string]> = {
  abnormal: ['abnormal', 'urgent'],
  critical: ['critical', 'critical'],
  'critical high': ['↑ critical', 'critical'],
  'critical low': ['↓ critical', 'critical'],
  high: ['↑ high', 'urgent'],
  low: ['↓ low', 'info'],
};

/** How a result stands to its range, in a word; nothing for a normal one. */
export function ResultFlagTag({ flag }: { flag: unknown }) {
  // "Critical High" is lowered to "critical high" and gives "↑ critical". A flag that is not in
  // the table falls back to the empty array, so `word` is undefined and no tag is drawn.
  const [word, color] = FLAGS[asText(flag).toLowerCase()] ?? [];
  return word ? <Tag color={color}>{word}</Tag> : null;
}

function ResultLine({ result }: { result: LabResult }) {
  // The line about the critical call needs both a critical flag and a `notifiedAt`.
  // `isCriticalFlag` is the one from `services/labResult`, not its namesake in `orderWords.ts`.
  const { testName, value, unit, flag, isDoubtful, referenceRange, comment } = result;
  return (
    <Table.Tr>
      <Table.Td>
        {testName || '—'}
        {comment && (
          <Text size="xs" c="gray.7">
            {comment}
          </Text>
        )}
        {isCriticalFlag(flag) && result.notifiedAt && <Text size="xs">{criticalCallText(result)}</Text>}
      </Table.Td>
      <Table.Td fw={600}>
        {value || '—'} {readableUnits(unit)} <ResultFlagTag flag={flag} />
        {isDoubtful && <Tag color="warning">may be wrong</Tag>}
      </Table.Td>
      <Table.Td>{referenceRange || '—'}</Table.Td>
    </Table.Tr>
  );
}

interface LabReportSheetProps {
  report: LabReport;
  /**
   * Left out where the sheet is only read; printing and saving need it.
   */
  sheet?: Ref<HTMLDivElement>;
}

/** The results of one request as they are read, printed and saved. */
export function LabReportSheet({ report, sheet }: LabReportSheetProps) {
  const { order, results, notes } = report;
  // The foot of the printed pages gets its patient from the same helper, so sheet and foot name
  // the same person.
  const patient = labPatient(order);
  // The report's own verifier goes first; an empty name falls through to the first result that has
  // one. If results were verified by several people, only that first name is shown.
  const verified = report.verifiedByName || results.map(each => each.verifiedByName).find(Boolean);
  // All three times on the sheet go through this, so they share the short form.
  const time = (value: string) => formatDateTime(value, 'short', '');
  return (
    <div ref={sheet}>
      <Letterhead title={`Laboratory report ${order.requestNumber}`.trim()} />
      <Text fw={600} fz="lg">
        {patientName(patient)}
      </Text>
      <Text size="sm" mb="sm">
        <IdentityLine of={patient} />
      </Text>
      <FactList
        facts={[
          ['Requested', time(order.requestedAt)],
          ['Sample taken', time(report.collectedAt)],
          ['Reported', time(order.completedAt)],
          ['Requested by', order.requester],
          ['Verified by', verified],
          ['Laboratory', report.laboratory],
          ['About the sample', report.sampleNotes, true],
        ]}
      />
      <Table mt="sm">
        <Table.Thead>
          <Table.Tr>
            <Table.Th>Test</Table.Th>
            <Table.Th>Result</Table.Th>
            <Table.Th>Reference range</Table.Th>
          </Table.Tr>
        </Table.Thead>
        <Table.Tbody>
          {results.map((result, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: results have no identity but their place
            <ResultLine key={place} result={result} />
          ))}
        </Table.Tbody>
      </Table>
      {results.length === 0 && <Text size="sm">No results are recorded for this request yet.</Text>}
      {notes && (
        <Text size="sm" mt="sm">
          Notes: {notes}
        </Text>
      )}
    </div>
  );
}
