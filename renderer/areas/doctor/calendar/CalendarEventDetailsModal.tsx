/*
 * Shows one calendar entry in a dialog: its facts, the patient where there is one, and the steps
 * that its state allows. The patient's record is loaded separately, and the name on the entry
 * serves until it comes. Clinical tasks get their steps from TaskActions, other entries from
 * statusActionsFor. Either way a finished step first tells the caller, then closes the dialog.
 */
import { Button } from '@mantine/core';
import { patientService } from '#areas/patients/services/patientService';
import { TASK_ASSIGNEE_ACTION_ORDER } from '#areas/tasks/services/taskActions';
import { TaskActions } from '#areas/tasks/shared/TaskActions';
import { asText, type Fields, firstOf } from '#core/kit/answers';
import { formatDay, formatTime } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { usualColor } from '#ui/badges/usualColors';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { StatusActions } from '#ui/dialogs/StatusActions';
import { type Fact, FactList } from '#ui/page/FactList';
import { IdentityLine } from '#ui/people/IdentityLine';
import { patientName } from '#ui/people/patientFacts';
import { StoredAvatar } from '#ui/people/StoredAvatar';
import { wordsOf } from '../home/homeRules';
import { statusActionsFor } from './calendarActions';
import type { CalendarEvent } from './calendarEvents';
import './calendar.css';

/**
 * A source that is not listed here is shown as it is written, so an appointment reads
 * "appointment".
 */
const SOURCES = { schedule_event: 'schedule event', clinical_task: 'clinical task' } as const;

interface CalendarEventDetailsModalProps {
  event: CalendarEvent;
  onClose: () => void;
  /** A step was taken: the entry is another one now. */
  onActionSuccess: () => void;
  /**
   * Gets the loaded record with the entry's patient id and the shown name laid over it, so the
   * chart can be opened even before the record has come or when it could not be read.
   */
  onOpenPatient: (patient: Fields) => void;
}

/** One entry of the calendar, whom it is about, and what can be done with it. */
export function CalendarEventDetailsModal(props: CalendarEventDetailsModalProps) {
  const { event, onClose, onActionSuccess, onOpenPatient } = props;
  // An entry that is about no patient has an empty id, and there is no record to ask for.
  const patient = useLoaded({
    choice: [event.patientId],
    when: event.patientId !== '',
    load: signal => patientService.getById(event.patientId, signal),
  });
  const known = patient.data;
  const name = known ? patientName(known) : event.patientName;
  const place = asText(firstOf(known?.village, known?.city));
  const facts: Fact[] = [
    ['Event Type', SOURCES[event.source as keyof typeof SOURCES] ?? event.source],
    ['Title', event.title],
    ['Day', formatDay(event.start)],
    ['Time', `${formatTime(event.start)} to ${formatTime(event.end)}`],
    ['Location', event.location || '--'],
    ...event.notes,
  ];
  const finish = () => {
    onActionSuccess();
    onClose();
  };
  // Leaves out empty texts and repeats: a patient "Ann Lee" on an entry titled "Ann Lee" gives the
  // name once, and with the title "Review" it gives "Ann Lee · Review".
  const about = [name, event.title].filter((text, at, all) => text && all.indexOf(text) === at).join(' · ');
  return (
    <Dialog
      title={event.title}
      sub={
        <span className="dc-tags">
          <Tag>{wordsOf(event.type) || 'Task'}</Tag>
          <Tag color={usualColor(event.status)}>{wordsOf(event.status) || 'Pending'}</Tag>
        </span>
      }
      size={560}
      onClose={onClose}
      foot={
        <Button variant="default" onClick={onClose}>
          Close
        </Button>
      }
    >
      <div className="dc-event" style={{ borderColor: event.colorHex }}>
        {event.patientId && (
          <div className="dc-patient">
            <StoredAvatar name={name || '?'} src={known?.profilePhoto} size={44} />
            <div>
              <b>{name || '--'}</b>
              <span>{known && <IdentityLine of={known} after={place} />}</span>
            </div>
            <Button
              variant="default"
              size="xs"
              onClick={() => onOpenPatient({ ...known, _id: event.patientId, name })}
            >
              Open chart
            </Button>
          </div>
        )}
        <FactList facts={facts} />
      </div>
      {event.source === 'clinical_task' ? (
        <TaskActions
          task={{ ...event, _id: event.id, start: undefined, end: undefined }}
          order={TASK_ASSIGNEE_ACTION_ORDER}
          onChanged={finish}
        />
      ) : (
        <StatusActions of={event} actions={statusActionsFor(event)} about={about} onDone={finish} />
      )}
    </Dialog>
  );
}
