import type { MaintenanceRequest } from '../services/maintenanceRecords';
import { isFinished } from '../services/maintenanceWords';

type Asked = Pick<MaintenanceRequest, 'status' | 'confirmedAt' | 'receivedAt'>;

export const awaitsAnswer = ({ status, confirmedAt }: Omit<Asked, 'receivedAt'>): boolean =>
  status === 'completed' && !confirmedAt;

/** What came since then, and whatever is still open: on the first of a month nobody may lose sight of it. */
export const requestsSince = <Row extends Asked>(rows: readonly Row[], since: string): Row[] =>
  rows.filter(row => row.receivedAt >= since || !isFinished(row.status) || awaitsAnswer(row));
