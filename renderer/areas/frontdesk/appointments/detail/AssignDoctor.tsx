import { idOf } from '#core/kit/answers';
import { StatusActions } from '#ui/dialogs/StatusActions';
import { statusActionOf } from '#ui/dialogs/statusActions';
import { type Appointment, appointmentsService } from '../../services/appointmentsService';
import { resolvePatientName } from '../appointmentNames';
import { dateAndTime } from './appointmentDetails';

const assign = statusActionOf<Appointment>()({
  label: 'Assign doctor',
  tone: 'main',
  warn: false,
  // Two patients of one hour would else be told only later.
  needsConnection: true,
  ask: { doctor: { kind: 'person', label: 'Doctor', staffRole: 'Doctor' } },
  send: ({ _id }, { doctor }) =>
    appointmentsService.assignDoctor(
      _id,
      { providerId: idOf(doctor.userId) || idOf(doctor) },
      { noOffline: true },
    ),
  done: 'Doctor assigned',
});

/** For an appointment that no doctor has, most often since theirs has left. */
export const AssignDoctor = ({ appointment, onDone }: { appointment: Appointment; onDone: () => void }) => (
  <StatusActions
    of={appointment}
    actions={[assign]}
    about={[resolvePatientName(appointment), dateAndTime(appointment)].join(' · ')}
    onDone={onDone}
  />
);
