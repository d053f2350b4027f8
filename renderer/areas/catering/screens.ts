import './views';
import { screen } from '#ui/shell/screen';

/** The kitchen's screens, and the ward's half of it. */
export const cateringScreens = {
  today: screen(() => import('./today/CateringHome').then(module => module.CateringHome)),
  statements: screen(() => import('./statements/BedStatementsPage').then(module => module.BedStatementsPage)),
  menu: screen(() => import('./menu/CateringMenuPage').then(module => module.CateringMenuPage)),
  requests: screen(() =>
    import('./requests/CateringRequestsDesk').then(module => module.CateringRequestsDesk),
  ),
  stock: screen(() => import('./stock/CateringStock').then(module => module.CateringStock)),
  reports: screen(() => import('./reports/CateringReportsPage').then(module => module.CateringReportsPage)),
  settings: screen(() => import('./setup/CateringSettingsPage').then(module => module.CateringSettingsPage)),
  wardMeals: screen(() => import('./ward-meals/WardMealsPage').then(module => module.WardMealsPage)),
};
