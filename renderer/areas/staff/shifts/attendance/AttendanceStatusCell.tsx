import type { AttendanceRow } from '../../services/rosterService';
import { ATTENDANCE_STATES } from '../../vocabulary';
import { statusDetail } from './attendanceRules';

/** How somebody's shift stands, with what there is to say about it. */
export function AttendanceStatusCell({ row }: { row: AttendanceRow }) {
  const detail = statusDetail(row);
  return (
    <span title={detail || undefined}>
      <ATTENDANCE_STATES.Badge of={row.state} />
      {detail && <small className="sa-detail">{detail}</small>}
    </span>
  );
}
