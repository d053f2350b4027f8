/*
 * Registers the allergy editor as a side effect of being imported; the role is looked up at each
 * call of isAllowed, not once at load.
 */
import { FACILITY_ADMINS, holdsRole } from '#core/kit/roles';
import { getCurrentUser } from '#core/session/sessionStore';
import { lazyDialog } from '#ui/dialogs/lazyDialog';
import { provideAllergyEditor } from '#ui/people/allergyEditor';

const WRITERS = ['doctor', 'nurse', 'head nurse', 'midwife', 'receptionist', ...FACILITY_ADMINS];

provideAllergyEditor({
  Dialog: lazyDialog(() => import('./allergies/AllergiesDialog').then(module => module.AllergiesDialog)),
  isAllowed: () => holdsRole(getCurrentUser() ?? {}, WRITERS),
});
