import { type ViewTable, view } from '#ui/shell/viewTable';
import { cateringScreens } from './screens';

// Everybody begins on it, so it comes while they are still being signed in.
import('./today/CateringTodayPage').catch(() => {});

export const views: ViewTable = {
  today: view(cateringScreens.today),
};
