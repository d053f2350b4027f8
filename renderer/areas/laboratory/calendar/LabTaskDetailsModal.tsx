/*
 * Shows one calendar task in a dialog, with what can be done about it. The patient's record is
 * fetched by the id in the event; until it is there, name and place come from the event itself.
 * The lower part depends on the kind of task. A lab request gets buttons that close the dialog and
 * lead to other screens, while other tasks get status actions that refresh the calendar and then
 * close the dialog.
 */
import { Button, Group, Text } from '@mantine/core';
import type { CSSProperties } from 'react';
import { asText, firstOf } from '#core/kit/answers';
import { type DateValue, formatTime } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { usualColor } from '#ui/badges/usualColors';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { StatusActions } from '#ui/dialogs/StatusActions';
import { FactList } from '#ui/page/FactList';
import { patientAge, patientNumber } from '#ui/people/patientFacts';
import { StoredAvatar } from '#ui/people/StoredAvatar';
import type { Navigate, ViewName } from '#ui/shell/views';
import { type LabPatient, labPatientsService } from '../services/labPatientsService';
import { LAB_TASK_ACTIONS } from './taskActions';
import { capitalized, isLabRequest, type LabCalendarEvent } from './taskRules';
import './calendar.css';

interface LabTaskDetailsModalProps {
  event: LabCalendarEvent;
  onClose: () => void;
  /** Something was done: the calendar shows other states now. */
  onRefresh: () => void;
  /**
   * Without it a lab request shows its explanation but no buttons.
   */
  onNavigate?: Navigate;
}

/** "34 Years"; small children in days or months, as everywhere. */
function ageWords(patient: LabPatient | undefined): string {
  const age = patient && patientAge(patient);
  // The pattern needs the blank and the end of the text, so an age in another unit passes
  // unchanged. No patient and no age both give "--".
  return age ? age.replace(/ y$/, ' Years') : '--';
}

/**
 * Before the patient is loaded, the location of the task is all there is to show.
 */
const placeOf = (patient: LabPatient | undefined, { location }: LabCalendarEvent) =>
  asText(firstOf(patient?.village, patient?.city, location)) || '--';

/** One task of the calendar: whom it concerns, when and where, and what can be done with it. */
export function LabTaskDetailsModal(props: LabTaskDetailsModalProps) {
  const { event, onClose } = props;
  const { patientId, title, status, colorHex } = event;
  // An empty id means that there is no record to ask for; `patient` then stays undefined and the
  // fallbacks below apply.
  const loaded = useLoaded({
    choice: [patientId],
    when: patientId !== '',
    load: signal => labPatientsService.getById(patientId, signal),
  });
  const patient = loaded.data;
  // `||` also passes over empty names, which `??` would keep. A task without any patient is thus
  // headed by its own title.
  const name = patient?.name || event.patientName || title || '--';
  const picture = patient?.profilePhoto ?? '';
  const gender = capitalized(patient?.gender ?? '');
  // A written name is enough, even without an id. If both are empty, the line under the title and
  // the picture are left out, as they would describe nobody.
  const isAboutSomebody = patientId !== '' || event.patientName !== '';
  const times = [event.start, event.end].map(time => formatTime(time as DateValue));
  return (
    <Dialog
      title={name}
      sub={
        isAboutSomebody &&
        [ageWords(patient), placeOf(patient, event), gender, patient && patientNumber(patient)]
          .filter(Boolean)
          .join(' • ')
      }
      size={520}
      onClose={onClose}
    >
      <div className="lcal-details" style={{ '--lcal': colorHex } as CSSProperties}>
        <Group gap="sm" mb="md">
          {isAboutSomebody && <StoredAvatar name={name} src={picture} size={40} />}
          <b className="lcal-type">{capitalized(event.type) || 'Task'}</b>
          {status && <Tag color={usualColor(status) ?? 'neutral'}>{capitalized(status)}</Tag>}
        </Group>
        <FactList
          facts={[
            ['Title', title || '--'],
            ['Time', times.join(' – ')],
            ['Location', event.location],
            ['Assigned to', event.assigneeName],
            ['Source', capitalized(event.source)],
            [event.status === 'completed' ? 'Completion notes' : 'Reason', event.note, true],
          ]}
        />
      </div>
      <LabTaskLifecycleActions {...props} />
    </Dialog>
  );
}

/**
 * The view also serves as the button's key, so each may stand here only once.
 */
const WORK: [label: string, view: ViewName][] = [
  ['Incoming Requests', 'incoming-requests'],
  ['Sample Collections', 'sample-collections'],
  ['Results Dispatch', 'results-dispatch'],
];

/** The next steps of a schedule event; a request has its own screens, to which this leads. */
function LabTaskLifecycleActions({ event, onClose, onRefresh, onNavigate }: LabTaskDetailsModalProps) {
  if (!isLabRequest(event)) {
    return (
      <StatusActions
        of={event}
        actions={LAB_TASK_ACTIONS}
        about={event.title}
        size="sm"
        onDone={() => {
          // The calendar is told before the dialog goes; closing alone would leave the old status
          // on show.
          onRefresh();
          onClose();
        }}
      />
    );
  }
  // The dialog is closed before the screen changes. The buttons exist only where `onNavigate` was
  // given, but the prop is optional, so the call is guarded too.
  const leadTo = (view: ViewName) => {
    onClose();
    onNavigate?.(view);
  };
  return (
    <section className="lcal-request" aria-label="Lab Request Lifecycle">
      <h3>Lab Request Lifecycle</h3>
      <Text size="sm">
        This item is a lab request. Status workflow (pending → approved → sample collected → completed) is
        managed in the lab request modules.
      </Text>
      {onNavigate && (
        <Group gap="xs" mt="sm">
          {WORK.map(([label, view]) => (
            <Button key={view} variant="default" size="xs" onClick={() => leadTo(view)}>
              {label}
            </Button>
          ))}
        </Group>
      )}
    </section>
  );
}
