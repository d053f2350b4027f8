/*
 * Lists the views for nurses, some of them offered to head nurses only.
 */
import { normalizeUserRoles } from '#core/kit/roles';
import { getCurrentUser } from '#core/session/sessionStore';
import { type ViewTable, view } from '#ui/shell/viewTable';
import { rosterView } from './rosterViews';
import { staffScreens } from './screens';

/**
 * Hyphens become spaces, so 'head-nurse' counts too; the user is read at each call.
 */
const isHeadNurse = () =>
  normalizeUserRoles(getCurrentUser()).some(role => role.replace(/-/g, ' ') === 'head nurse');

export const views: ViewTable = {
  myShifts: view(staffScreens.nurseShifts),
  ...rosterView(false, isHeadNurse),
  commandCentre: view(staffScreens.commandCentre, { offered: isHeadNurse }),
};
