import { Box, Button } from '@mantine/core';
import { IconDownload, IconPrinter } from '@tabler/icons-react';
import { type ReactNode, useEffect, useRef } from 'react';
import { formatDateTime } from '#core/kit/dates';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { Dialog } from '#ui/dialogs/Dialog';
import { savePdf } from '#ui/files/pdf';
import { printElement } from '#ui/files/print';
import { patientName, patientNumber } from '#ui/people/patientFacts';
import { birthOnPaper } from '#ui/people/patientIdentity';
import type { LabReport } from '../../services/labReport';
import { labPatient } from '../requests/labIdentity';
import { LabReportSheet } from './LabReportSheet';

export const reportFileName = ({ order }: LabReport): string =>
  `LabReport_${order.requestNumber || 'report'}.pdf`;

/** Stands on each page: a sheet that has fallen from its paper clip still says whose it is, and of which report. */
function reportFoot({ order, laboratory }: LabReport): string {
  const patient = labPatient(order);
  const { requestNumber, completedAt } = order;
  const born = birthOnPaper(patient, 'short');
  return [
    patientName(patient),
    patientNumber(patient),
    born && `born ${born}`,
    requestNumber,
    completedAt && `reported ${formatDateTime(completedAt)}`,
    laboratory,
  ]
    .filter(Boolean)
    .join(' · ');
}

interface LabReportViewProps {
  /** Undefined while it is on its way; `instead` stands in its place then. */
  report: LabReport | undefined;
  instead?: ReactNode;
  /** What somebody asked for: it is done once the report stands. */
  atOnce?: 'print' | 'save';
  onClose: () => void;
}

/** One request's report, to read, to print and to keep as a file that shows what the screen shows. */
export function LabReportView({ report, instead, atOnce, onClose }: LabReportViewProps) {
  const sheet = useRef<HTMLDivElement>(null);
  const output = useAction(
    async (kind: 'print' | 'save') => {
      if (!sheet.current || !report) return;
      const title = `Laboratory report ${report.order.requestNumber}`.trim();
      const foot = reportFoot(report);
      if (kind === 'print') await printElement(sheet.current, { title, foot });
      else await savePdf(reportFileName(report), sheet.current, { title, foot });
    },
    { done: false, failed: 'The report could not be printed or saved.' },
  );
  const { run } = output;
  useEffect(() => {
    if (atOnce) void run(atOnce);
  }, [atOnce, run]);
  return (
    <Dialog
      title="Laboratory report"
      size={760}
      onClose={onClose}
      foot={
        <>
          <Button
            variant="default"
            leftSection={<IconPrinter size={16} />}
            disabled={!report || output.busy}
            onClick={() => output.run('print')}
          >
            Print
          </Button>
          <Button
            leftSection={<IconDownload size={16} />}
            disabled={!report}
            loading={output.busy}
            onClick={() => output.run('save')}
          >
            Download PDF
          </Button>
        </>
      }
    >
      <ActionError of={output} />
      {/* A usual report: the buttons below it stay where they are when it comes. */}
      <Box mih={410}>{report ? <LabReportSheet report={report} sheet={sheet} /> : instead}</Box>
    </Dialog>
  );
}
