import { Alert, Button, Text } from '@mantine/core';
import { IconDownload, IconMail, IconPrinter } from '@tabler/icons-react';
import { type ReactNode, useState } from 'react';
import { apiErrorMessage } from '#core/kit/errors';
import { getFacilityName } from '#core/session/sessionStore';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { PdfCanvasViewer } from '#ui/documents/viewer/PdfCanvasViewer';
import { madeByServer } from '#ui/documents/viewer/PdfPreviewModal';
import { usePrintPdf } from '#ui/documents/viewer/usePrintPdf';
import { Toast } from '#ui/feedback/Toast';
import { saveFile } from '#ui/files/saveFile';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { Row, Rows } from '#ui/page/Rows';
import { EmailReportDialog, type ReportEmail } from './EmailReportDialog';
import { type ReportContact, type ReportSchedule, scheduleInWords } from './reportEmails';
import { type ReportParam, type ReportParams, reportPeriod, usualParams } from './reportParams';
import { type ScheduleBody, ScheduleEditor } from './ScheduleEditor';
import './server-reports.css';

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

interface ServerReportsProps {
  /** Under the title. */
  detail: string;
  groups: readonly { caption: string; reports: readonly ServerReport[] }[];
  /** The one that is open at first. */
  first: string;
  /** The facility's day. */
  today: string;
  /** What reports are asked for besides month, date, from, to and week, or otherwise. */
  params?: Readonly<Record<string, ReportParam>>;
  /** Why a report can't be made yet: "Choose which one to show." */
  waitsFor?: (report: ServerReport, params: ReportParams) => string;
  service: ReportService;
  mail: ReportMail;
  schedule: {
    first: Omit<ReportSchedule, '_id' | 'report' | 'recipients'>;
    /** Offered where the open report may not be sent by itself. */
    report: string;
    note: string;
    /** Those that the settings decide on. */
    fixed?: readonly { title: string; text: string }[];
    /** Under the list. */
    foot?: ReactNode;
  };
  /** Under the reports. */
  note?: ReactNode;
}

type Open =
  { kind: 'email' } | { kind: 'schedule'; initial: Partial<ReportSchedule> & Omit<ReportSchedule, '_id'> };

/** Reports that a server makes as papers: chosen, shown, printed, saved, sent, and sent again by themselves. */
export function ServerReports(props: ServerReportsProps) {
  const { groups, first, today, service, mail, schedule, waitsFor } = props;
  const all = groups.flatMap(({ reports }) => reports);
  const [chosen, setChosen] = useState(first);
  const [entered, setEntered] = useState<ReportParams>({});
  const [open, setOpen] = useState<Open>();
  const prompt = usePrompt();

  const report = all.find(({ key }) => key === chosen) ?? all[0]!;
  const known = { ...usualParams(today), ...props.params };
  const params = Object.fromEntries(
    report.params.map(name => [name, entered[name] ?? known[name]?.first(report.key) ?? '']),
  );
  const waits = waitsFor?.(report, params) ?? '';
  const { month, date, weekStart, from, to } = params;
  const range = from && to ? `${from} to ${to}` : to;
  const title = [report.label, month ?? date ?? weekStart ?? range].filter(Boolean).join(' ');

  const paper = useLoaded({
    choice: [report.key, params],
    when: !waits,
    load: () => madeByServer(service.reportPdf(report.key, params), 'Could not make the report.'),
  });
  const schedules = useLoaded({ load: signal => service.schedules(signal) });
  const [print, printing] = usePrintPdf();
  const tell = { onFailed: (error: unknown) => Toast.error(apiErrorMessage(error)) };
  const savePdf = useAction((content: Blob) => saveFile({ name: `${title}.pdf`, content }), {
    done: false,
    ...tell,
  });
  const saveCsv = useAction(
    async () => saveFile({ name: `${title}.csv`, content: await service.reportCsv(report.key, params) }),
    { done: false, ...tell },
  );
  const remove = useAction((id: string) => service.deleteSchedule(id), {
    done: 'Scheduled email removed.',
    reload: schedules,
    ...tell,
  });

  const schedulable = all.filter(each => each.schedulable);
  const labelOf = (key: string) => all.find(each => each.key === key)?.label ?? key;
  const plan = (recipients: readonly string[]) =>
    setOpen({
      kind: 'schedule',
      initial: { ...schedule.first, recipients, report: report.schedulable ? report.key : schedule.report },
    });
  /** What its rhythm has no use for begins as a new one would. */
  const edit = (each: ReportSchedule) => {
    const { dayOfWeek = schedule.first.dayOfWeek, dayOfMonth = schedule.first.dayOfMonth } = each;
    setOpen({ kind: 'schedule', initial: { ...each, dayOfWeek, dayOfMonth } });
  };
  const askRemove = async (each: ReportSchedule) => {
    const isSure = await prompt.confirm({
      title: `Stop sending "${labelOf(each.report)}"?`,
      message: scheduleInWords(each),
      confirmLabel: 'Stop sending it',
      danger: true,
    });
    if (isSure) await remove.run(each._id);
  };
  const { data: blob } = paper;

  return (
    <>
      <PageHeader title="Reports" detail={props.detail} />
      <div className="ui-reports">
        <div className="ui-reports-side">
          <PageCard title="Reports" flush>
            <nav aria-label="Reports">
              {groups.map(({ caption, reports }) => (
                <section key={caption} aria-label={caption}>
                  <h4>{caption}</h4>
                  {reports.map(({ key, label, note }) => (
                    <button
                      key={key}
                      type="button"
                      aria-current={key === report.key || undefined}
                      onClick={() => {
                        setChosen(key);
                        setEntered({});
                      }}
                    >
                      {label}
                      {note && <small>{note}</small>}
                    </button>
                  ))}
                </section>
              ))}
            </nav>
          </PageCard>
          <PageCard title="Scheduled emails" flush>
            <Loaded from={schedules} failed="The scheduled emails could not be loaded.">
              {rows => (
                <Rows label="Scheduled emails" rows={rows}>
                  {each => (
                    <Row key={each._id} title={labelOf(each.report)} detail={scheduleInWords(each)}>
                      <Button variant="subtle" size="compact-sm" onClick={() => edit(each)}>
                        Edit
                      </Button>
                      <Button
                        variant="subtle"
                        color="red"
                        size="compact-sm"
                        loading={remove.running?.[0] === each._id}
                        disabled={remove.busy}
                        onClick={() => askRemove(each)}
                      >
                        Remove
                      </Button>
                    </Row>
                  )}
                </Rows>
              )}
            </Loaded>
            {schedule.fixed && schedule.fixed.length > 0 && (
              <Rows label="Sent as the settings say" rows={schedule.fixed}>
                {({ title: name, text }) => <Row key={name} title={name} detail={text} />}
              </Rows>
            )}
            <div className="ui-reports-foot">
              <Button variant="default" size="xs" onClick={() => plan([])}>
                Add schedule
              </Button>
              {schedule.foot}
            </div>
          </PageCard>
        </div>
        <PageCard
          title={report.label}
          tools={
            <div className="ui-reports-tools">
              {report.params.map(name => (
                <span key={`${report.key} ${name}`}>
                  {known[name]?.field(
                    params[name] ?? '',
                    value => setEntered(before => ({ ...before, [name]: value })),
                    report.key,
                  )}
                </span>
              ))}
            </div>
          }
        >
          <div className="ui-reports-acts">
            <Button
              variant="default"
              leftSection={<IconPrinter size={16} />}
              disabled={!blob || printing}
              onClick={() => blob && print(blob, title)}
            >
              {printing ? 'Preparing...' : 'Print'}
            </Button>
            <Button
              variant="default"
              leftSection={<IconDownload size={16} />}
              disabled={!blob}
              loading={savePdf.busy}
              onClick={() => blob && savePdf.run(blob)}
            >
              Save PDF
            </Button>
            <Button
              variant="default"
              disabled={Boolean(waits)}
              loading={saveCsv.busy}
              onClick={() => saveCsv.run()}
            >
              Export CSV
            </Button>
            <Button
              leftSection={<IconMail size={16} />}
              disabled={Boolean(waits)}
              onClick={() => setOpen({ kind: 'email' })}
            >
              Email
            </Button>
          </div>
          <Loaded
            from={paper}
            failed="The report could not be made."
            waiting={<Text c="gray.7">{waits}</Text>}
            skeleton={<p role="status">Preparing the report...</p>}
          >
            {shown => <PdfCanvasViewer blob={shown} title={report.label} />}
          </Loaded>
          {props.note && (
            <Alert color="info" mt="sm">
              {props.note}
            </Alert>
          )}
        </PageCard>
      </div>
      {open?.kind === 'email' && (
        <EmailReportDialog
          contacts={mail.contacts}
          first={firstEmail(report.key, report.label, params, mail)}
          note={mail.note}
          send={email => service.emailReport(report.key, { params, ...email })}
          onSchedule={report.schedulable ? plan : undefined}
          onClose={() => setOpen(undefined)}
        />
      )}
      {open?.kind === 'schedule' && (
        <ScheduleEditor
          reports={schedulable}
          contacts={mail.contacts}
          initial={open.initial}
          note={schedule.note}
          save={(id, body) => (id ? service.updateSchedule(id, body) : service.addSchedule(body))}
          reload={schedules}
          onClose={() => setOpen(undefined)}
        />
      )}
    </>
  );
}
