/*
 * Describes the screens of the facility area to the shell: the roles each is for, how it is loaded
 * and which props it starts with. Each `open` holds a dynamic import, so the code of a page is
 * fetched only when that function is called. The interface merged into `Views` ties view names to
 * the options they can be opened with.
 */
import { IconClipboardText, IconStairsUp } from '@tabler/icons-react';
import {
  canSeeFacilityRequests,
  isCateringRequestsOn,
  isMaintenanceRequestsOn,
} from '#core/access/facilityRequests';
import { areaViews, initialOptions } from '#ui/shell/areaViews';
import type { AccessOptions } from './access/StaffAccessEditor';

declare module '#ui/shell/views' {
  interface Views {
    'access-control': AccessOptions;
    audit: NoOptions;
    'clinical-library': NoOptions;
    'facility-requests': NoOptions;
    facilityFeatures: NoOptions;
    levelAuthority: { part?: 'requests' };
  }
}

export const views = areaViews({
  levelAuthority: {
    label: 'Level Authority',
    icon: IconStairsUp,
    for: ['admin'],
    open: () => import('./levels/LevelAuthorityConsole').then(m => m.LevelAuthorityConsole),
    props: initialOptions('levelAuthority'),
    // Any options object counts as given, even an empty one; only opening without options leaves
    // this false.
    afresh: given => Boolean(given),
  },
  settings: {
    for: ['admin'],
    open: () => import('./settings/AdminSettingsPage').then(m => m.AdminSettingsPage),
    // Picks the one callback out of what it is handed, so that nothing else reaches the page as a
    // prop.
    props: ({ onUserUpdate }) => ({ onUserUpdate }),
    toggle: true,
  },
  facilityFeatures: {
    for: ['admin'],
    open: () => import('./features/FacilityFeaturesPage').then(m => m.FacilityFeaturesPage),
  },
  'access-control': {
    for: ['admin'],
    open: () => import('./access/StaffAccessEditor').then(m => m.StaffAccessEditor),
    props: initialOptions('access-control'),
    afresh: given => Boolean(given),
  },
  audit: {
    label: 'Audit Logs/Conflicts',
    icon: 'detective.svg',
    for: ['admin'],
    open: () => import('./audit/AuditLogPage').then(m => m.AuditLogPage),
  },
  'clinical-library': {
    label: 'Clinical Library',
    icon: 'clinical-library-dark.svg',
    for: ['admin'],
    open: () => import('./library/ClinicalLibraryPage').then(m => m.ClinicalLibraryPage),
  },
  'facility-requests': {
    label: 'Facility Requests',
    icon: IconClipboardText,
    for: ['admin', 'radiology', 'catering', 'maintenance'],
    offered: canSeeFacilityRequests,
    // For the two roles under `but`, `offered` tests the one module that their `only` leaves. In
    // FacilityRequestCards an `only` of 'maintenance' drops the catering card, so with maintenance
    // off just a notice would remain.
    open: () => import('./requests/FacilityRequestsPage').then(m => m.FacilityRequestsPage),
    but: {
      // The kitchen and the workshop ask each other; their own requests stand on their desks.
      catering: { offered: isMaintenanceRequestsOn, props: () => ({ only: 'maintenance' as const }) },
      maintenance: { offered: isCateringRequestsOn, props: () => ({ only: 'catering' as const }) },
    },
  },
});
