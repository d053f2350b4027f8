import { subscribeToDataChanges } from '#core/events/dataChanged';
import { FACILITY_ADMINS, holdsRole } from '#core/kit/roles';
import { getCurrentUser } from '#core/session/sessionStore';
import { lazyDialog } from '#ui/dialogs/lazyDialog';
import { provideAllergyEditor } from '#ui/people/allergyEditor';
import { endSeenAppointments } from './visit/appointmentsToEnd';

const WRITERS = ['doctor', 'nurse', 'head nurse', 'midwife', 'receptionist', ...FACILITY_ADMINS];

provideAllergyEditor({
  Dialog: lazyDialog(() => import('./allergies/AllergiesDialog').then(module => module.AllergiesDialog)),
  isAllowed: () => holdsRole(getCurrentUser() ?? {}, WRITERS),
});

// Patients who were seen without a connection would go on waiting in the queue.
subscribeToDataChanges(['visits', 'appointments'], () => void endSeenAppointments(), { trailing: true });
void endSeenAppointments();
