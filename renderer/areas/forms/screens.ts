/*
 * Gives `screen` a loader for each screen of this area. A loader imports its module dynamically
 * and hands over the named component, so importing this map does not load the pages themselves.
 */
import { screen } from '#ui/shell/screen';

export const formScreens = {
  builder: screen(() => import('./workspace/FormBuilderPage').then(module => module.FormBuilderPage)),
  requestsQueue: screen(() =>
    import('./requests/FormRequestsQueue').then(module => module.FormRequestsQueue),
  ),

  // For the health authorities, in their console.
  nationalLibrary: screen(() => import('./library/FormLibraryPanel').then(module => module.FormLibraryPanel)),
  requiredBlocks: screen(() =>
    import('./governance/RequiredStandardBlocksPanel').then(module => module.RequiredStandardBlocksPanel),
  ),
  formLimits: screen(() => import('./governance/FormLimitsPanel').then(module => module.FormLimitsPanel)),
};
