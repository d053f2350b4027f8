import { getFacilityName } from '#core/session/sessionStore';
import type { ReportEmail } from './EmailReportDialog';
import { type ReportParams, reportPeriod } from './reportParams';
import type { ReportContact, ReportSchedule, ScheduleBody } from './schedules';

export interface ServerReport {
  key: string;
  label: string;
  /** What it is asked for, in the order of its fields. */
  params: readonly string[];
  /** It may be sent by itself. */
  schedulable?: boolean;
  /** Beside its name: the code of its paper form. */
  note?: string;
}

/** Where reports come from and go to. */
export interface ReportService {
  reportPdf: (report: string, params: ReportParams) => Promise<Blob>;
  reportCsv: (report: string, params: ReportParams) => Promise<Blob>;
  emailReport: (report: string, email: ReportEmail & { params: ReportParams }) => Promise<unknown>;
  schedules: (signal?: AbortSignal) => Promise<ReportSchedule[]>;
  addSchedule: (schedule: ScheduleBody) => Promise<unknown>;
  updateSchedule: (id: string, schedule: ScheduleBody) => Promise<unknown>;
  deleteSchedule: (id: string) => Promise<unknown>;
}

/** How the e-mails of one subsystem are worded. */
export interface ReportMail {
  contacts: readonly ReportContact[];
  /** To whom a report goes unless somebody chooses. */
  recipients: (report: string) => readonly string[];
  /** "Catering Services": signs the subject, after the facility's name. */
  from: string;
  note: string;
  /** The report's name in the middle of a sentence; as it stands when left out. */
  inText?: (label: string) => string;
}

/** The e-mail as it begins: the report, what it covers, and who sends it. */
export function firstEmail(
  report: string,
  label: string,
  params: ReportParams,
  mail: ReportMail,
): ReportEmail {
  const [period, facility] = [reportPeriod(params), getFacilityName()];
  const name = label && (mail.inText?.(label) ?? label);
  return {
    recipients: mail.recipients(report),
    subject: [label, period, facility && `${facility} ${mail.from}`].filter(Boolean).join(', '),
    message: `Please find the ${name || 'report'}${period && ` for ${period}`} attached.`,
  };
}
