/*
 * Gathers the facility screens under short keys, so that view tables can refer to a page without
 * importing it directly. Each entry hands `screen` a function, and the page's module is imported
 * only when that function is called. The `then` picks a named export, so a renamed component must
 * be renamed here too.
 */
import { screen } from '#ui/shell/screen';

export const facilityScreens = {
  levelAuthority: screen(() =>
    import('./levels/LevelAuthorityConsole').then(module => module.LevelAuthorityConsole),
  ),
  audit: screen(() => import('./audit/AuditLogPage').then(module => module.AuditLogPage)),
  accessControl: screen(() => import('./access/StaffAccessEditor').then(module => module.StaffAccessEditor)),
  features: screen(() =>
    import('./features/FacilityFeaturesPage').then(module => module.FacilityFeaturesPage),
  ),
  settings: screen(() => import('./settings/AdminSettingsPage').then(module => module.AdminSettingsPage)),
  clinicalLibrary: screen(() =>
    import('./library/ClinicalLibraryPage').then(module => module.ClinicalLibraryPage),
  ),
  requests: screen(() =>
    import('./requests/FacilityRequestsPage').then(module => module.FacilityRequestsPage),
  ),
};
