import { screen } from '#ui/shell/screen';

// What the departments show on their own pages.

export const BedsAndWardsScreen = screen(() =>
  import('../beds/BedsAndWardsPage').then(m => m.BedsAndWardsPage),
);
export const IcuAdmissionsScreen = screen(() =>
  import('../icu/IcuAdmissionsPage').then(m => m.IcuAdmissionsPage),
);
