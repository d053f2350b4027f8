import type { Fields } from '#core/kit/answers';
import { type ViewTable, view } from '#ui/shell/viewTable';
import { emergencyScreens } from './screens';

declare module '#ui/shell/views' {
  interface Views {
    emergency: Fields;
  }
}

/** The same for everybody; what they may do there follows from their role. */
export const emergencyViews: ViewTable = { emergency: view(emergencyScreens.emergency) };
