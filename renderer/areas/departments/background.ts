import { screen } from '#ui/shell/screen';
import { provideSection } from '#ui/shell/sections';

// The level authority looks into the departments of other facilities, and departments ask the facility's teams for things.
provideSection(
  'departmentSupport',
  screen(() => import('./shared/DepartmentSupportView').then(module => module.DepartmentSupportView)),
);
