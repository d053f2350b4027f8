import { type ViewTable, view } from '#ui/shell/viewTable';
import { nursingScreens } from './screens';

declare module '#ui/shell/views' {
  interface Views {
    /** Who covers which beds of a ward. */
    wardStaffing: object;
  }
}

export const views: ViewTable = {
  patientAccess: view(nursingScreens.patientAccess),
  wardStaffing: view(nursingScreens.wardStaffing),
};
