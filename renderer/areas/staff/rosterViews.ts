import { given, type ViewTable, view } from '#ui/shell/viewTable';
import type { RosterBoardOptions } from './roster/useRosterBoard';
import { staffScreens } from './screens';

declare module '#ui/shell/views' {
  interface Views {
    /** With the unit, the period and the shift to open. */
    rosterBoard: RosterBoardOptions;
  }
}

/** The same board for whoever plans; only administrators have a page to go back to. */
export const rosterView = (hasStaffPage: boolean, offered?: () => boolean): ViewTable => ({
  rosterBoard: view(staffScreens.rosterBoard, {
    props: context => ({ options: given(context, 'rosterBoard'), hasStaffPage }),
    fresh: context => {
      const asked = given(context, 'rosterBoard');
      return `${asked?.unitId ?? ''} ${asked?.periodId ?? ''} ${asked?.slotId ?? ''}`;
    },
    keep: options => (options?.unitId ? options : null),
    offered,
  }),
});
