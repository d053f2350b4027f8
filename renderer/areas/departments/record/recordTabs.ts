import type { Enrolment } from '../services/enrolment';

/** What each part of an enrolled patient's record gets. */
export interface RecordTabProps {
  departmentId: string;
  enrolment: Enrolment;
  canEdit: boolean;
  /** Brings what stands around up to date after a change. */
  onChanged: () => Promise<void>;
}
