/*
 * Joins the choice of a report, its paper and the scheduled e-mails on one page, and holds the
 * state they share. The chosen key and the entered values yield the report and its parameters,
 * which are worked out anew at each render and passed down to the paper. The schedule being edited
 * lives here because both sides can begin one: the list by its Add button, and the paper with the
 * recipients of an e-mail.
 */
import { type ReactNode, useState } from 'react';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import { ReportPaper } from './ReportPaper';
import { type ReportParam, type ReportParams, usualParams } from './reportParams';
import type { ReportMail, ReportService, ServerReport } from './reportService';
import { ScheduledEmails, type ScheduleRules } from './ScheduledEmails';
import type { EditedSchedule } from './schedules';
import './server-reports.css';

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
  schedule: ScheduleRules;
  /** Under the reports. */
  note?: ReactNode;
}

/** Reports that a server makes as papers: chosen, shown, printed, saved, sent, and sent again by themselves. */
export function ServerReports(props: ServerReportsProps) {
  const { groups, first, service, mail, schedule } = props;
  const all = groups.flatMap(({ reports }) => reports);
  const [chosen, setChosen] = useState(first);
  // Holds only what somebody has changed; everything else comes from the first values of the
  // fields.
  const [entered, setEntered] = useState<ReportParams>({});
  const [edited, edit] = useState<EditedSchedule>();
  // An unknown key falls back to the first report, so the groups must hold at least one between
  // them.
  const report = all.find(({ key }) => key === chosen) ?? all[0]!;
  // The caller's fields come last and so replace a usual one of the same name.
  const fields = { ...usualParams(props.today), ...props.params };
  // Only the names that this report asks for get in. With today 2024-05-10, an untouched month
  // gives "2024-05" and a chosen one, say "2024-03", wins. `??` lets an emptied field stay empty
  // instead of springing back to its first value.
  const params = Object.fromEntries(
    report.params.map(name => [name, entered[name] ?? fields[name]?.first(report.key) ?? '']),
  );
  // Has no `_id`, so saving it adds a schedule. A report that may not be sent by itself gives way
  // to the one that the rules name.
  const plan = (recipients: readonly string[]) =>
    edit({ ...schedule.first, recipients, report: report.schedulable ? report.key : schedule.report });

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
                        // Values entered for one report must not carry over to the next, which may
                        // ask for a field of the same name. Pressing the open report resets it
                        // too.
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
          <ScheduledEmails
            reports={all}
            contacts={mail.contacts}
            service={service}
            rules={schedule}
            edited={edited}
            onEdit={edit}
            onAdd={() => plan([])}
          />
        </div>
        <ReportPaper
          report={report}
          params={params}
          fields={fields}
          onParam={(name, value) => setEntered(before => ({ ...before, [name]: value }))}
          waits={props.waitsFor?.(report, params) ?? ''}
          service={service}
          mail={mail}
          onSchedule={report.schedulable ? plan : undefined}
          note={props.note}
        />
      </div>
    </>
  );
}
