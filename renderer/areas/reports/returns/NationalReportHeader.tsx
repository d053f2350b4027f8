import { formatReportPeriod } from './reportDays';
import './returns.css';

interface NationalReportHeaderProps {
  title: string;
  subtitle?: string;
  facilityName: string;
  /** "YYYY-MM-DD" */
  startDate: string;
  endDate: string;
}

/** Opens every printed page of a national return: each can go out alone, so each says whose it is and of when. */
export function NationalReportHeader(props: NationalReportHeaderProps) {
  const { title, subtitle, facilityName, startDate, endDate } = props;
  return (
    <header className="gr-paper-head">
      <span>National Department of Health</span>
      <h1>{title}</h1>
      {subtitle && <h2>{subtitle}</h2>}
      <p>
        <span>
          Facility: <b>{facilityName}</b>
        </span>
        <span>
          Period: <b>{formatReportPeriod(startDate, endDate)}</b>
        </span>
      </p>
    </header>
  );
}
