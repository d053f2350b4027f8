/*
 * Wraps four screens for lazy loading: each dynamic import runs only when its loader is called,
 * and then picks the named export out of the module.
 */
import { screen } from '#ui/shell/screen';

// For the health authorities, in their console.

export const FormRequestsQueue = screen(() =>
  import('../requests/FormRequestsQueue').then(m => m.FormRequestsQueue),
);
export const FormLibraryPanel = screen(() =>
  import('../library/FormLibraryPanel').then(m => m.FormLibraryPanel),
);
export const RequiredStandardBlocksPanel = screen(() =>
  import('../governance/RequiredStandardBlocksPanel').then(m => m.RequiredStandardBlocksPanel),
);
export const FormLimitsPanel = screen(() =>
  import('../governance/FormLimitsPanel').then(m => m.FormLimitsPanel),
);
