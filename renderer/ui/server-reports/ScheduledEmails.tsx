/*
 * Lists the schedules that the service holds, and lets somebody add, change or remove them. The
 * list is loaded here and given to both the removal and the editor as what they reload. Which
 * schedule is being edited is the parent's state, as one can also be begun from outside this list:
 * `onEdit` with a schedule opens the editor, and with undefined closes it. Saving updates where
 * there is an identifier and adds where there is none.
 */
import { Button } from '@mantine/core';
import type { ReactNode } from 'react';
import { apiErrorMessage } from '#core/kit/errors';
import { Below } from '#ui/data/Below';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { Toast } from '#ui/feedback/Toast';
import { PageCard } from '#ui/page/PageCard';
import { Row, Rows } from '#ui/page/Rows';
import type { ReportService, ServerReport } from './reportService';
import { ScheduleEditor } from './ScheduleEditor';
import { type EditedSchedule, type ReportContact, type ReportSchedule, scheduleInWords } from './schedules';

export interface ScheduleRules {
  /** How a new one begins. */
  first: Omit<ReportSchedule, '_id' | 'report' | 'recipients'>;
  /** Offered where the open report may not be sent by itself. */
  report: string;
  /**
   * Shown in the editor under its fields.
   */
  note: string;
  /** Those that the settings decide on. */
  fixed?: readonly { title: string; text: string }[];
  /** Under the list. */
  foot?: ReactNode;
}

interface ScheduledEmailsProps {
  reports: readonly ServerReport[];
  contacts: readonly ReportContact[];
  service: ReportService;
  /**
   * The editor is mounted for as long as this is set.
   */
  rules: ScheduleRules;
  /** The one that somebody writes or changes. */
  edited: EditedSchedule | undefined;
  onEdit: (schedule: EditedSchedule | undefined) => void;
  onAdd: () => void;
}

/** The reports that the server sends by itself. */
export function ScheduledEmails(props: ScheduledEmailsProps) {
  const { reports, contacts, service, rules, edited, onEdit, onAdd } = props;
  const prompt = usePrompt();
  // The signal goes on to the service, so that a request nobody waits for any longer can be
  // aborted.
  const schedules = useLoaded({ load: signal => service.schedules(signal) });
  // The identifier has to stay the first argument: each row compares `remove.running?.[0]` with
  // its own `_id` to know whether the spinner is its own, while `busy` disables all the Remove
  // buttons at once.
  const remove = useAction((id: string) => service.deleteSchedule(id), {
    done: 'Scheduled email removed.',
    reload: schedules,
    onFailed: error => Toast.error(apiErrorMessage(error)),
  });
  // A schedule may name a report that is not in the list; its key is then shown, so the row can
  // still be told apart and removed.
  const labelOf = (key: string) => reports.find(each => each.key === key)?.label ?? key;
  /** What its rhythm has no use for begins as a new one would. */
  const edit = (each: ReportSchedule) => {
    // These defaults replace undefined only. A null would pass through here and be filled by the
    // editor, with 0 for the weekday and 1 for the day of the month.
    const { dayOfWeek = rules.first.dayOfWeek, dayOfMonth = rules.first.dayOfMonth } = each;
    onEdit({ ...each, dayOfWeek, dayOfMonth });
  };
  const askRemove = async (each: ReportSchedule) => {
    // The question repeats the rhythm and the recipients, because two schedules of the same report
    // have the same title.
    const isSure = await prompt.confirm({
      title: `Stop sending "${labelOf(each.report)}"?`,
      message: scheduleInWords(each),
      confirmLabel: 'Stop sending it',
      danger: true,
    });
    // Without a yes nothing is called, and the list stays as it is.
    if (isSure) await remove.run(each._id);
  };

  return (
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
      <Below of={[schedules]}>
        {rules.fixed && rules.fixed.length > 0 && (
          <Rows label="Sent as the settings say" rows={rules.fixed}>
            {({ title, text }) => <Row key={title} title={title} detail={text} />}
          </Rows>
        )}
        <div className="ui-reports-foot">
          <Button variant="default" size="xs" onClick={onAdd}>
            Add schedule
          </Button>
          {rules.foot}
        </div>
      </Below>
      {edited && (
        <ScheduleEditor
          reports={reports.filter(each => each.schedulable)}
          contacts={contacts}
          initial={edited}
          note={rules.note}
          save={(id, body) => (id ? service.updateSchedule(id, body) : service.addSchedule(body))}
          reload={schedules}
          onClose={() => onEdit(undefined)}
        />
      )}
    </PageCard>
  );
}
