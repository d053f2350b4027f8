/*
 * Shows one report as a PDF and offers to print, save, mail or schedule it. The report and its
 * parameters come from the parent; a change in a field goes back up through `onParam`, and the new
 * parameters are what the next PDF is asked for with. The loaded blob feeds the viewer, the
 * printer and the PDF file alike, whereas the CSV and the e-mail are asked of the service with the
 * same parameters. While `waits` holds a reason, no paper is loaded, and the CSV and e-mail
 * buttons are disabled.
 */
import { Alert, Button, Text } from '@mantine/core';
import { IconMail, IconPrinter } from '@tabler/icons-react';
import { type ReactNode, useState } from 'react';
import { apiErrorMessage } from '#core/kit/errors';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { PdfCanvasViewer } from '#ui/documents/viewer/PdfCanvasViewer';
import { madeByServer } from '#ui/documents/viewer/PdfPreviewModal';
import { usePrintPdf } from '#ui/documents/viewer/usePrintPdf';
import { Toast } from '#ui/feedback/Toast';
import { saveFile } from '#ui/files/saveFile';
import { PageCard } from '#ui/page/PageCard';
import { SaveFileButton } from '../files/SaveFileButton';
import { EmailReportDialog } from './EmailReportDialog';
import type { ReportParam, ReportParams } from './reportParams';
import { firstEmail, type ReportMail, type ReportService, type ServerReport } from './reportService';

interface ReportPaperProps {
  report: ServerReport;
  /** What it is asked for, each with its field. */
  params: ReportParams;
  /**
   * Looked up by the names in `report.params`; a name without an entry here shows no field.
   */
  fields: Readonly<Record<string, ReportParam>>;
  onParam: (name: string, value: string) => void;
  /** Why it can't be made yet. */
  waits: string;
  service: ReportService;
  mail: ReportMail;
  /** Offers to send it again and again. */
  onSchedule?: (recipients: readonly string[]) => void;
  note?: ReactNode;
}

/** One report as its server has made it: shown, printed, saved and sent. */
export function ReportPaper(props: ReportPaperProps) {
  const { report, params, fields, onParam, waits, service, mail, onSchedule, note } = props;
  const [isMailing, setMailing] = useState(false);
  const { month, date, weekStart, from, to } = params;
  // With both ends it reads "2024-05-01 to 2024-05-31"; without a start, the end stands alone.
  const range = from && to ? `${from} to ${to}` : to;
  // Names the saved files and the print job. "Menu" with the month 2024-05 becomes "Menu 2024-05";
  // a report without any period is left with its label, as `filter` drops the empty part.
  const title = [report.label, month ?? date ?? weekStart ?? range].filter(Boolean).join(' ');

  // Report and parameters together identify the paper, so both belong in `choice`; an empty
  // `waits` is what lets the loading begin.
  const paper = useLoaded({
    choice: [report.key, params],
    when: !waits,
    load: () => madeByServer(service.reportPdf(report.key, params), 'Could not make the report.'),
  });
  const { data: blob } = paper;
  const [print, printing] = usePrintPdf();
  // Shared by both save actions: failures become a toast, since neither has a place of its own for
  // an error.
  const told = { done: false, onFailed: (error: unknown) => Toast.error(apiErrorMessage(error)) } as const;
  // Writes the blob that is on screen and asks the server for nothing, so the file matches what
  // was read. The CSV below is fetched at the press.
  const savePdf = useAction(async () => blob && saveFile({ name: `${title}.pdf`, content: blob }), told);
  const saveCsv = useAction(
    async () => saveFile({ name: `${title}.csv`, content: await service.reportCsv(report.key, params) }),
    told,
  );

  return (
    <PageCard
      title={report.label}
      tools={
        <div className="ui-reports-tools">
          {report.params.map(name => (
            <span key={`${report.key} ${name}`}>
              {fields[name]?.field(params[name] ?? '', value => onParam(name, value), report.key)}
            </span>
          ))}
        </div>
      }
    >
      <div className="ui-reports-acts">
        <Button
          variant="default"
          leftSection={<IconPrinter size={16} />}
          disabled={!blob || printing}
          onClick={() => blob && print(blob, title)}
        >
          {printing ? 'Preparing...' : 'Print'}
        </Button>
        <SaveFileButton of={savePdf} disabled={!blob}>
          Save PDF
        </SaveFileButton>
        <SaveFileButton of={saveCsv} disabled={Boolean(waits)} />
        <Button
          leftSection={<IconMail size={16} />}
          disabled={Boolean(waits)}
          onClick={() => setMailing(true)}
        >
          Email
        </Button>
      </div>
      <Loaded
        from={paper}
        failed="The report could not be made."
        waiting={<Text c="gray.7">{waits}</Text>}
        skeleton={
          <p role="status" className="ui-reports-making">
            Preparing the report...
          </p>
        }
      >
        {shown => <PdfCanvasViewer blob={shown} title={report.label} />}
      </Loaded>
      {note && (
        <Alert color="info" mt="sm">
          {note}
        </Alert>
      )}
      {isMailing && (
        <EmailReportDialog
          contacts={mail.contacts}
          first={firstEmail(report.key, report.label, params, mail)}
          note={mail.note}
          send={email => service.emailReport(report.key, { params, ...email })}
          onSchedule={
            onSchedule &&
            (recipients => {
              // The mail dialog goes away as the recipients are handed on, so it does not stay
              // open along with the schedule editor that they lead to.
              setMailing(false);
              onSchedule(recipients);
            })
          }
          onClose={() => setMailing(false)}
        />
      )}
    </PageCard>
  );
}
