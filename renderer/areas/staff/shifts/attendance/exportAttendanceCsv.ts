import { counted } from '#core/display/counts';
import { saveCsv } from '#ui/files/saveFile';
import type { AttendanceRow } from '../../services/rosterService';
import { ATTENDANCE_COLUMNS, attendanceFileName } from './attendanceRules';

/** Saves the rows as a file, and says so; nothing where the person closed the dialog. */
export async function exportAttendanceCsv(
  rows: readonly AttendanceRow[],
  from: string,
  to: string,
): Promise<string> {
  const name = attendanceFileName(from, to);
  const columns = ATTENDANCE_COLUMNS.map(column => ({ ...column, id: column.title }));
  return (await saveCsv(name, rows, columns)) ? `Saved ${counted(rows.length, 'shift')} to ${name}.` : '';
}
