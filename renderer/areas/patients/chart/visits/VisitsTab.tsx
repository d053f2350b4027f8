import { useMemo, useState } from 'react';
import { PageCard } from '#ui/page/PageCard';
import { VisitSummaryReportDialog } from '#ui/print/patientPapers';
import { LoadedVisits } from '../../shared/record/LoadedVisits';
import type { PatientChartData } from '../usePatientChart';
import { VisitDialog } from './VisitDialog';
import { VisitHistoryList } from './VisitHistoryList';
import { distinctVisitDays, type VisitRow, visitRows } from './visitRows';

/** Where and when the patient was seen. */
export function VisitsTab({ chart }: { chart: PatientChartData }) {
  const { visits, medicines } = chart;
  const [open, setOpen] = useState<VisitRow>();
  const [summaryOf, setSummaryOf] = useState<string>();
  const records = visits.data?.rows;
  const rows = useMemo(() => visitRows(records ?? [], medicines.data), [records, medicines.data]);
  const days = useMemo(() => distinctVisitDays(records ?? []).length, [records]);
  return (
    <PageCard
      title="Visit history"
      flush
      tools={days > 0 && <span className="pd-quiet">Seen on {days === 1 ? 'one day' : `${days} days`}</span>}
    >
      <LoadedVisits from={visits}>{() => <VisitHistoryList rows={rows} onOpen={setOpen} />}</LoadedVisits>
      {open && (
        <VisitDialog
          row={open}
          chart={chart}
          onSummary={() => setSummaryOf(open.visit._id)}
          onClose={() => setOpen(undefined)}
        />
      )}
      {summaryOf && <VisitSummaryReportDialog visitId={summaryOf} onClose={() => setSummaryOf(undefined)} />}
    </PageCard>
  );
}
