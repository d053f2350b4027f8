import type { ReportPeriod } from '../shared/reportPeriod';

export interface ReportPageProps {
  /** Of the catalogue, such as "ed-wait-analysis". */
  reportId: string;
  /** The time with which it opens; it has a picker of its own. */
  period?: ReportPeriod;
  onBack: () => void;
}

/** One report as a whole page, with its own title and the way back: nothing else stands above it. */
export function ReportPage(_props: ReportPageProps) {
  return null;
}
