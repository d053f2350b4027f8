import { Button, Table, Text } from '@mantine/core';
import { IconDownload, IconPrinter } from '@tabler/icons-react';
import { useRef } from 'react';
import type { LabReport } from '#areas/laboratory/services/labRequestsService';
import { asText, type Fields, firstOf } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { Dialog } from '#ui/dialogs/Dialog';
import { savePdf } from '#ui/files/pdf';
import { printElement } from '#ui/files/print';
import { Letterhead } from '#ui/print/Letterhead';
import { firstRaised } from '../cards/cardVocabulary';
import { type ChartLabOrder, labOrderDate } from './labOrders';

interface LabReportDialogProps {
  order: ChartLabOrder;
  report: LabReport;
  /** Printed above the results, so that no sheet is without a name. */
  patientName: string;
  patientNumber?: string;
  onClose: () => void;
}

const FLAGS: Record<string, string> = {
  critical: 'critical',
  abnormal: 'urgent',
  high: 'urgent',
  low: 'info',
};

function ResultRow({ test }: { test: Fields }) {
  const flag = asText(test.flag).toLowerCase();
  const remarks = [test.interpretation, test.comment].map(asText).filter(Boolean).join(' · ');
  return (
    <Table.Tr>
      <Table.Td>
        {asText(firstOf(test.testName, test.name, test.testCode))}
        {remarks && (
          <Text size="xs" c="dimmed">
            {remarks}
          </Text>
        )}
      </Table.Td>
      <Table.Td fw={600}>
        {asText(firstOf(test.value)) || '—'} {asText(test.unit)}{' '}
        {FLAGS[flag] && <Tag color={FLAGS[flag]}>{firstRaised(flag)}</Tag>}
      </Table.Td>
      <Table.Td>{asText(firstOf(test.referenceRange)) || '—'}</Table.Td>
    </Table.Tr>
  );
}

/** The results of one laboratory order, to read, print or keep. */
export function LabReportDialog(props: LabReportDialogProps) {
  const { order, report, patientName, patientNumber, onClose } = props;
  const sheet = useRef<HTMLDivElement>(null);
  const number = firstOf(order.requestNumber, asText(report.requestNumber));
  const title = `Laboratory report${number ? ` ${number}` : ''}`;
  const output = useAction(
    async (kind: 'print' | 'save') => {
      if (!sheet.current) return;
      const foot = [patientName, patientNumber].filter(Boolean).join(' · ');
      if (kind === 'print') await printElement(sheet.current, { title, foot });
      else await savePdf(`LabReport_${number ?? 'report'}.pdf`, sheet.current, { title, foot });
    },
    { failed: 'The report could not be printed or saved.' },
  );
  return (
    <Dialog
      title={title}
      size={720}
      onClose={onClose}
      foot={
        <>
          <Button
            variant="default"
            leftSection={<IconDownload size={16} />}
            disabled={output.busy}
            onClick={() => output.run('save')}
          >
            Download PDF
          </Button>
          <Button
            leftSection={<IconPrinter size={16} />}
            loading={output.busy}
            onClick={() => output.run('print')}
          >
            Print
          </Button>
        </>
      }
    >
      <ActionError of={output} />
      <div ref={sheet}>
        <Letterhead title={title} detail={`Ordered ${formatDateTime(labOrderDate(order))}`} />
        <Text fw={600}>{patientName}</Text>
        <Text size="sm" c="dimmed" mb="sm">
          {patientNumber}
        </Text>
        <Table>
          <Table.Thead>
            <Table.Tr>
              <Table.Th>Test</Table.Th>
              <Table.Th>Result</Table.Th>
              <Table.Th>Reference range</Table.Th>
            </Table.Tr>
          </Table.Thead>
          <Table.Tbody>
            {(report.tests ?? []).map((test, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: results have no identity but their place
              <ResultRow key={at} test={test} />
            ))}
          </Table.Tbody>
        </Table>
      </div>
    </Dialog>
  );
}
