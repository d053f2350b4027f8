/*
 * Shows one appointment in a dialog: a heading line, warnings, the facts, and buttons in the foot.
 * Whether the server refused the booking, or it belongs to a caller who is not registered yet,
 * decides which of three sets of buttons is drawn. The buttons either call back to the parent or
 * run an operation through the shared actions object. That same object feeds ActionError, so the
 * popup has to stay open for a failure to be seen in it.
 */
import { Alert, Button, Group, Text } from '@mantine/core';
import { IconAlertTriangle, IconPhone } from '@tabler/icons-react';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Dialog } from '#ui/dialogs/Dialog';
import { FactList } from '#ui/page/FactList';
import type { Appointment } from '../../services/appointment';
import { type AppointmentActions, isRefusedBooking } from '../../shared/appointmentRules';
import { AppointmentStatus } from '../AppointmentStatus';
import { type Operation, STEPS } from '../appointmentActions';
import { personFacts, resolvePatientName } from '../appointmentNames';
import type { AppointmentOperations } from '../useAppointmentActions';
import { AssignDoctor } from './AssignDoctor';
import { appointmentDetails } from './appointmentDetails';

interface AppointmentDetailPopupProps {
  appointment: Appointment;
  allowed: AppointmentActions;
  actions: AppointmentOperations;
  onClose: () => void;
  onReschedule: () => void;
  onAssignBed: () => void;
  /** For a booking that the server refused. */
  onBookAgain: () => void;
  onDelete: () => void;
}

/** One appointment with everything that may be done with it now. */
export function AppointmentDetailPopup(props: AppointmentDetailPopupProps) {
  const { appointment, allowed, actions, onClose } = props;
  const isCaller = Boolean(appointment.isProvisional);
  const isRefused = isRefusedBooking(appointment);
  // A doctor known only by name counts as assigned, so both fields must be empty. Callers are left
  // out, and so is an appointment that may not be cancelled.
  const needsDoctor = allowed.cancel && !isCaller && !appointment.doctorId && !appointment.doctorName;
  // The order matters: the refused booking of a caller is both, and must get the buttons for
  // refused ones. Otherwise Create Patient would be offered for a booking that the server did not
  // take.
  const Buttons = isRefused ? RefusedButtons : isCaller ? CallerButtons : AppointmentButtons;
  return (
    <Dialog
      title={resolvePatientName(appointment)}
      size={920}
      onClose={onClose}
      foot={<Buttons {...props} />}
    >
      <ActionError of={actions} />
      <Group gap="sm" mb="md">
        <Text size="sm" c="dimmed">
          {[appointment.veltoId || (isCaller ? '' : '—'), ...personFacts(appointment)]
            .filter(Boolean)
            .join(' · ')}
        </Text>
        {isCaller ? (
          <Tag color="critical">Call-In · Not Registered</Tag>
        ) : (
          <AppointmentStatus of={appointment} />
        )}
      </Group>
      {isRefused && (
        <Alert color="red" icon={<IconAlertTriangle size={18} />} mb="md">
          This was booked without a connection, and the server did not take it
          {appointment._syncError ? `: ${appointment._syncError}` : '.'}
        </Alert>
      )}
      {isCaller && !isRefused && (
        <Alert color="yellow" icon={<IconPhone size={18} />} mb="md">
          This caller phoned in and is not a registered patient yet. No patient record exists, so the doctor
          cannot see this appointment. Click <b>Create Patient</b> once you've verified they're coming, or{' '}
          <b>Delete</b> to discard it entirely.
        </Alert>
      )}
      <FactList facts={appointmentDetails(appointment, allowed)} />
      {needsDoctor && <AssignDoctor appointment={appointment} onDone={onClose} />}
    </Dialog>
  );
}

/**
 * Book again is left out for a refused caller, whose booking can only be deleted here.
 */
function RefusedButtons({ appointment, onBookAgain, onDelete }: AppointmentDetailPopupProps) {
  return (
    <>
      <Button variant="light" color="red" onClick={onDelete}>
        Delete
      </Button>
      {!appointment.isProvisional && <Button onClick={onBookAgain}>Book again</Button>}
    </>
  );
}

function CallerButtons({ appointment, actions, onClose, onDelete }: AppointmentDetailPopupProps) {
  // Disables the button while the operation runs for this appointment, so that a second click does
  // not ask for the patient twice.
  const isCreating = actions.isRunning('createPatient', appointment);
  // Closes only when the operation reports success; after a failure the popup stays where it is.
  const create = async () => {
    if (await actions.run('createPatient', appointment)) onClose();
  };
  return (
    <>
      <Button variant="light" color="red" onClick={onDelete}>
        Delete
      </Button>
      <Button disabled={isCreating} onClick={create}>
        {isCreating ? 'Creating...' : 'Create Patient'}
      </Button>
    </>
  );
}

/**
 * Operations run in two ways: those from STEPS close the popup at once, the others keep it until
 * they have worked. Which buttons are drawn follows from allowed, except for Delete, which stands
 * in each of the three sets.
 */
function AppointmentButtons(props: AppointmentDetailPopupProps) {
  const { appointment, allowed, actions, onClose, onReschedule, onAssignBed, onDelete } = props;
  const isRunning = (operation: Operation) => actions.isRunning(operation, appointment);
  // Closes first and does not wait for the result, so this popup is no place to look for a failure
  // of these operations.
  const start = (operation: Operation) => {
    onClose();
    void actions.run(operation, appointment);
  };
  /** Stays open until it has worked, so that a refusal is seen. */
  const finish = async (operation: Operation) => {
    if (await actions.run(operation, appointment)) onClose();
  };
  // STEPS gives the order and the labels. Each entry names the right it needs, which is looked up
  // in allowed, so a step without a true flag there gets no button.
  return (
    <div className="ap-buttons">
      {STEPS.filter(({ right }) => allowed[right]).map(({ operation, label }) => (
        <Button key={operation} disabled={isRunning(operation)} onClick={() => start(operation)}>
          {label}
        </Button>
      ))}
      {allowed.reschedule && (
        <Button variant="default" onClick={onReschedule}>
          Reschedule
        </Button>
      )}
      {allowed.notAvailable && (
        <Button variant="default" disabled={isRunning('notAvailable')} onClick={() => finish('notAvailable')}>
          {isRunning('notAvailable') ? 'Moving...' : 'Not Available'}
        </Button>
      )}
      {allowed.noShow && (
        <Button variant="default" disabled={isRunning('noShow')} onClick={() => finish('noShow')}>
          {isRunning('noShow') ? '...' : 'No Show'}
        </Button>
      )}
      {allowed.assign && (
        <Button variant="default" onClick={onAssignBed}>
          Assign Bed
        </Button>
      )}
      <span className="ap-buttons-gap" />
      {allowed.cancel && (
        <Button variant="light" color="red" disabled={isRunning('cancel')} onClick={() => finish('cancel')}>
          {isRunning('cancel') ? '...' : 'Cancel appointment'}
        </Button>
      )}
      <Button variant="subtle" color="red" onClick={onDelete}>
        Delete
      </Button>
    </div>
  );
}
