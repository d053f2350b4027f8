import { notBuiltPage } from '#ui/shell/notBuilt';
import { type ViewTable, view } from '#ui/shell/viewTable';

/** The laboratory's views that no area has brought yet; an area takes a row over in its `laboratoryViews.tsx`. */
export const waiting: ViewTable = {
  settings: view(notBuiltPage('Settings'), { toggle: true }),
};
