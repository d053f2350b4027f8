/*
 * Lists the reports written about one patient and opens any of them as paper again, to print or to
 * save as a PDF. The list is loaded by patient; choosing a row puts that report into state, which
 * mounts the dialog, and closing clears it. The dialog rebuilds the paper from the stored answers
 * with the same component that the form's preview uses, but with the report's own author and day.
 * Nothing here edits a report.
 */
import { Alert, Button } from '@mantine/core';
import { IconDownload, IconPrinter } from '@tabler/icons-react';
import { type ReactNode, useRef, useState } from 'react';
import type { Fields } from '#core/kit/answers';
import { formatDateTime, toIsoDay } from '#core/kit/dates';
import { vocabulary } from '../../badges/vocabulary';
import { ActionError } from '../../data/ActionError';
import { Below } from '../../data/Below';
import { Loaded } from '../../data/Loaded';
import { useAction } from '../../data/useAction';
import { useLoaded } from '../../data/useLoaded';
import { Dialog } from '../../dialogs/Dialog';
import { savePdf } from '../../files/pdf';
import { printElement } from '../../files/print';
import { PageCard } from '../../page/PageCard';
import { Row, Rows } from '../../page/Rows';
import { patientName, patientNumber } from '../../people/patientFacts';
import { identityFacts } from '../../people/patientIdentity';
import { DocumentPaper } from './DocumentPaper';
import { fileNameOf } from './medicalDocument';
import { listSavedReports, type SavedReport } from './savedReports';
import './medical-documents.css';

/**
 * The words and the colour for a report's status. A draft is the one that stands out, since it
 * still lacks a signature.
 */
const reportState = vocabulary({
  draft: ['Not signed', 'warning'],
  signed: ['Signed', 'neutral'],
  published: ['Published', 'neutral'],
});

interface SavedReportsProps {
  patientId: string;
  patient: Fields;
  /** What stands under them: seen once they have come. */
  children?: ReactNode;
}

/** The medical reports that were written about a patient, to read and to print again. */
export function SavedReports({ patientId, patient, children }: SavedReportsProps) {
  // The report being read; undefined means that no dialog is mounted.
  const [open, setOpen] = useState<SavedReport>();
  // The load function closes over patientId, so the same id stands in choice: another patient is
  // another list.
  const saved = useLoaded({
    choice: [patientId],
    changes: ['medical-reports'],
    load: () => listSavedReports(patientId),
  });
  // An empty list is called empty only if nothing is missing. With no reports and one source that
  // failed, the warning stands alone, because "No reports yet" could then be false.
  return (
    <>
      <PageCard title="Reports" count={saved.data?.reports.length} flush>
        <Loaded from={saved} failed="The reports could not be loaded.">
          {({ reports, missing }) => (
            <>
              {missing.length > 0 && (
                <Alert color="warning" m="md">
                  Not loaded: {missing.join(', ')}.
                </Alert>
              )}
              {reports.length === 0 && missing.length === 0 && <p className="md-none">No reports yet</p>}
              <Rows label="Reports" rows={reports} pageSize={10}>
                {report => (
                  <Row
                    key={report._id}
                    title={report.title || report.document.title}
                    detail={[report.author, formatDateTime(report.writtenAt)].filter(Boolean).join(' · ')}
                    onOpen={() => setOpen(report)}
                  >
                    <reportState.Badge of={report.status} />
                  </Row>
                )}
              </Rows>
            </>
          )}
        </Loaded>
        {open && <ReportDialog report={open} patient={patient} onClose={() => setOpen(undefined)} />}
      </PageCard>
      {children && <Below of={[saved]}>{children}</Below>}
    </>
  );
}

interface ReportDialogProps {
  report: SavedReport;
  patient: Fields;
  onClose: () => void;
}

function ReportDialog({ report, patient, onClose }: ReportDialogProps) {
  const paper = useRef<HTMLDivElement>(null);
  // The layout comes with the report, so one dialog serves all kinds of document.
  const { document, writtenAt } = report;
  const name = patientName(patient);
  // A report without a time of writing gets an empty day, not undefined: DocumentPaper would
  // replace undefined with today and print an age for the wrong day. The file name then says
  // "undated".
  const day = writtenAt ? toIsoDay(new Date(writtenAt)) : '';
  // Stands at the foot of the sheets, so that a loose page can be traced to its patient. A missing
  // number leaves no stray dot.
  const foot = [name, patientNumber(patient)].filter(Boolean).join(' · ');
  // Shared by printing and by the PDF, to keep title, margin and foot the same in both. The title
  // is that of the kind of document, while the dialog prefers the report's own.
  const sheets = { title: document.title, margin: 10, foot };
  // Both ways are awaited, so a failure in either reaches the action and shows as its message
  // above the buttons, and the buttons stay disabled until the work is done.
  const output = useAction(
    async (how: 'print' | 'pdf'): Promise<void> => {
      // The paper is part of this dialog from the start, unlike in the form, so the ref is filled
      // by the time a button can be pressed.
      if (how === 'print') await printElement(paper.current!, { ...sheets, inPage: true });
      else await savePdf(fileNameOf(document, name, day || 'undated'), paper.current!, sheets);
    },
    { failed: 'The report could not be printed or saved.' },
  );
  return (
    <Dialog
      title={report.title || document.title}
      sub={[name, ...identityFacts(patient)].join(' · ')}
      size={960}
      onClose={onClose}
      foot={
        <>
          <ActionError of={output} w="100%" mb={0} />
          <Button
            variant="default"
            leftSection={<IconDownload size={16} />}
            disabled={output.busy}
            onClick={() => output.run('pdf')}
          >
            Save as PDF
          </Button>
          <Button
            leftSection={<IconPrinter size={16} />}
            disabled={output.busy}
            onClick={() => output.run('print')}
          >
            Print
          </Button>
        </>
      }
    >
      <div className="md-desk">
        <DocumentPaper
          ref={paper}
          document={document}
          about={{ patient, patientName: name }}
          values={report.values}
          notes={report.notes}
          signature={report.signature}
          clinician={report.author}
          day={day}
        />
      </div>
    </Dialog>
  );
}
