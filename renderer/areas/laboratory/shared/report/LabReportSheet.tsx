import { Table, Text } from '@mantine/core';
import type { Ref } from 'react';
import { asText, type Fields, firstOf, inside } from '#core/kit/answers';
import { type DateValue, formatDateTime } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { FactList } from '#ui/page/FactList';
import { patientName } from '#ui/people/patientFacts';
import { identityFacts } from '#ui/people/patientIdentity';
import { Letterhead } from '#ui/print/Letterhead';
import type { LabReport } from '../../services/labRecords';
import { labPatient } from '../requests/labIdentity';

const FLAGS: Record<string, [word: string, color: string]> = {
  abnormal: ['abnormal', 'urgent'],
  critical: ['critical', 'critical'],
  high: ['↑ high', 'urgent'],
  low: ['↓ low', 'info'],
};

/** How a result stands to its range, in a word; nothing for a normal one. */
export function ResultFlagTag({ flag }: { flag: unknown }) {
  const [word, color] = FLAGS[asText(flag).toLowerCase()] ?? [];
  return word ? <Tag color={color}>{word}</Tag> : null;
}

function ResultLine({ test }: { test: Fields }) {
  const remarks = [test.interpretation, test.comment].map(asText).filter(Boolean).join(' · ');
  return (
    <Table.Tr>
      <Table.Td>
        {asText(firstOf(test.testName, test.name, test.testCode)) || '—'}
        {remarks && (
          <Text size="xs" c="gray.7">
            {remarks}
          </Text>
        )}
      </Table.Td>
      <Table.Td fw={600}>
        {asText(firstOf(test.value)) || '—'} {asText(test.unit)} <ResultFlagTag flag={test.flag} />
      </Table.Td>
      <Table.Td>{asText(test.referenceRange) || '—'}</Table.Td>
    </Table.Tr>
  );
}

interface LabReportSheetProps {
  report: LabReport;
  sheet?: Ref<HTMLDivElement>;
}

/** The results of one request as they are read, printed and saved. */
export function LabReportSheet({ report, sheet }: LabReportSheetProps) {
  const patient = labPatient(report);
  const { requestDate, createdAt, completedAt, requestNumber, notes } = report;
  const tests = report.tests ?? [];
  const verified = asText(firstOf(...tests.map(test => test.verifiedByName)));
  const time = (value: unknown) => formatDateTime(value as DateValue, 'short', '');
  return (
    <div ref={sheet}>
      <Letterhead title={`Laboratory report${requestNumber ? ` ${asText(requestNumber)}` : ''}`} />
      <Text fw={600} fz="lg">
        {patientName(patient)}
      </Text>
      <Text size="sm" mb="sm">
        {identityFacts(patient).join(' · ')}
      </Text>
      <FactList
        facts={[
          ['Requested', time(firstOf(requestDate, createdAt))],
          ['Sample taken', time(report.collectedAt)],
          ['Reported', time(completedAt)],
          ['Requested by', asText(firstOf(report.requestingClinicianName, report.requestedBy))],
          ['Verified by', verified],
          ['Laboratory', asText(inside(report.laboratory).name)],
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
          {tests.map((test, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: results have no identity but their place
            <ResultLine key={place} test={test} />
          ))}
        </Table.Tbody>
      </Table>
      {tests.length === 0 && <Text size="sm">No results are recorded for this request yet.</Text>}
      {asText(notes) && (
        <Text size="sm" mt="sm">
          Notes: {asText(notes)}
        </Text>
      )}
    </div>
  );
}
