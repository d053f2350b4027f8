import type { ImagingRequest } from '../../services/imagingRequestsService';

export interface ImagingReportPanelProps {
  request: ImagingRequest;
  /** Whether this person writes reports and files pictures; others read and look. */
  canReport?: boolean;
  /** Called with the request as it is after its report was published. */
  onUpdate?: (request: ImagingRequest) => void;
}

/** One imaging request with its pictures and its report. */
export const ImagingReportPanel = (_: ImagingReportPanelProps) => (
  <p>The imaging report is not available yet.</p>
);
