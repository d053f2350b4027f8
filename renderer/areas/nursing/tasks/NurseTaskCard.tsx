import { Button } from '@mantine/core';
import {
  type ClinicalTask,
  isMedicationTask,
  patientIdOf,
  taskStatusOf,
  taskTitle,
} from '#areas/tasks/services/clinicalTask';
import { allowedTaskActions, type TaskActionKey } from '#areas/tasks/services/taskActions';
import { TaskActions } from '#areas/tasks/shared/TaskActions';
import { TASK_PRIORITIES, TASK_STATUSES, taskPriority, taskTypeLabel } from '#areas/tasks/vocabulary';
import { type EarlyWarningScore, scoreHelp, scoreSign, scoreTime } from '#core/clinical/earlyWarning';
import { lengthText } from '#core/display/lengths';
import { withDoctorTitle } from '#core/display/names';
import { serverNow } from '#core/http/serverTime';
import { asText } from '#core/kit/answers';
import { momentText } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { Row } from '#ui/page/Rows';
import { dueAtOf, hasEnded, isLateTask, taskSmartAction } from './nurseTasks';
import { bedOfTask, patientOfTask, wardOfTask } from './taskListRules';

interface NurseTaskCardProps {
  task: ClinicalTask;
  /** The latest early warning score of the patient. */
  news2?: EarlyWarningScore;
  doctor?: string;
  /** All of them are in one ward, which stands above the list. */
  hideWard?: boolean;
  /** Of a medicine round: who still has to get their doses. */
  waiting?: readonly string[];
  open: boolean;
  onOpen: (task: ClinicalTask) => void;
  onSmart: (task: ClinicalTask) => void;
  onChanged: (task: ClinicalTask) => void;
}

/** A list offers the next step; all others stand in the open task. */
const NEXT: readonly TaskActionKey[] = ['start', 'complete', 'resume', 'completeLate', 'acknowledge'];

/** What is over in a few minutes is pressed once it is done: nobody begins it first. */
const stepsOf = (task: ClinicalTask, isQuick: boolean) =>
  allowedTaskActions(task, isQuick ? ['complete', ...NEXT] : NEXT).slice(0, 1);

const news2Color = (score: number) => (score >= 7 ? 'critical' : score >= 5 ? 'warning' : 'neutral');

/** "10:30, in 20 min" or "09:00, 1 h late". */
function dueText(task: ClinicalTask, now = serverNow().getTime()): string {
  const at = dueAtOf(task);
  if (at === undefined) return 'No Due Date';
  const time = momentText(at);
  if (hasEnded(task)) return time;
  const length =
    at < now ? `${lengthText((now - at) / 60_000)} late` : `in ${lengthText((at - now) / 60_000)}`;
  // A narrow column breaks before it, not between a number and its unit.
  return `${time}, ${length.replaceAll(' ', '\u00a0')}`;
}

/** One task of the shift, with the press that does it. */
export function NurseTaskCard(props: NurseTaskCardProps) {
  const { task, news2, doctor, hideWard, waiting = [], open, onOpen, onSmart, onChanged } = props;
  const isOpen = !hasEnded(task);
  const late = isLateTask(task);
  // A bed's number is not parted at its hyphen.
  const whole = (text: string) => text.replaceAll('-', '\u2011');
  const bed = whole(bedOfTask(task));
  const smart = taskSmartAction(task);
  const words = isOpen && asText(task.description);
  const about = [
    patientOfTask(task) || 'No patient',
    asText(task.patientMrn),
    !hideWard && wardOfTask(task),
    bed && `Bed ${bed}`,
    taskTypeLabel(task.type),
  ]
    .filter(Boolean)
    .join(' · ');
  const hasScore = isOpen && news2 !== undefined;
  const doctorName = doctor && `${hasScore ? '· ' : ''}${withDoctorTitle(doctor)}`;
  return (
    <Row
      title={taskTitle(task)}
      detail={
        <>
          {about} <SyncPendingBadge item={task} />
          {patientIdOf(task) && (
            <div className="nt-more">
              {hasScore && (
                <Tag className="nt-news2" color={news2Color(news2.score)} title={scoreHelp(news2)}>
                  NEWS2 {scoreSign(news2)}
                  {scoreTime(news2)}
                </Tag>
              )}{' '}
              {doctorName}
            </div>
          )}
          {words && (
            <div className="nt-words" title={words}>
              {words}
            </div>
          )}
          {waiting.length > 0 && <div>{`Doses still open: ${whole(waiting.join(', '))}`}</div>}
        </>
      }
      critical={late}
      open={open}
      onOpen={() => onOpen(task)}
    >
      <span className="nt-facts">
        <TASK_PRIORITIES.Badge of={taskPriority(task.priority)} />
        <span className="nt-due" data-late={late || undefined}>
          {dueText(task)}
        </span>
        {late ? <Tag color="critical">Overdue</Tag> : <TASK_STATUSES.Badge of={taskStatusOf(task)} />}
      </span>
      {isOpen && (
        <span className="nt-steps">
          {smart.kind !== 'drawer' && smart.kind !== 'complete' && (
            <Button size="xs" variant="light" onClick={() => onSmart(task)}>
              {smart.label}
            </Button>
          )}
          {/* Doses are recorded one by one, and never by a tick on their round. */}
          {!isMedicationTask(task) && (
            <TaskActions task={task} order={stepsOf(task, smart.kind === 'complete')} onChanged={onChanged} />
          )}
        </span>
      )}
    </Row>
  );
}
