/*
 * Describes the views for births, deaths, post-mortems and vaccine settings to the shell: for
 * which roles, under which condition, and with which page. Pages are imported inside `open`, so
 * their code is loaded only when that runs. The three birth views share one page and tell it
 * through `desk` who is looking; `but` holds what differs for a single role.
 */
import { hasWards } from '#core/access/features';
import { isBirthManagementEnabled, isDeathManagementEnabled } from '#core/session/sessionStore';
import { areaViews, given, initialOptions } from '#ui/shell/areaViews';
import type { BirthsOptions } from './births/birthDesks';
import type { DeceasedOptions } from './deaths/DeceasedManagementPage';
import type { PostmortemOptions } from './postmortem/DoctorPostmortemsPage';

/**
 * Merges these names into the shell's own `Views` interface. It concerns types only and leaves
 * nothing at run time.
 */
declare module '#ui/shell/views' {
  interface Views {
    'birth-child': BirthsOptions;
    'birth-child-management': BirthsOptions;
    deceased: DeceasedOptions;
    postmortem: PostmortemOptions;
    registry: BirthsOptions;
    vaccineSettings: NoOptions;
  }
}

export const views = areaViews({
  registry: {
    label: 'Birth/Child Management',
    icon: 'birth-management.svg',
    for: ['admin'],
    offered: isBirthManagementEnabled,
    open: () => import('./births/BirthsPage').then(m => m.BirthsPage),
    props: context => ({ desk: 'frontdesk' as const, initialOptions: given(context, 'registry') }),
    // Any options object makes this true, even an empty one; null and undefined make it false.
    afresh: options => Boolean(options),
  },
  vaccineSettings: {
    for: ['admin'],
    open: () => import('./vaccines/settings/VaccinationSettingsPage').then(m => m.VaccinationSettingsPage),
  },
  'birth-child-management': {
    label: 'Birth/Child Management',
    icon: 'birth-management.svg',
    for: ['doctor'],
    offered: isBirthManagementEnabled,
    open: () => import('./births/BirthsPage').then(m => m.BirthsPage),
    props: context => ({
      desk: 'doctor' as const,
      initialOptions: given(context, 'birth-child-management'),
    }),
    afresh: options => Boolean(options),
  },
  'birth-child': {
    label: 'Births & Children',
    icon: 'birth-management.svg',
    for: ['nurse'],
    // Nurses need wards as well as birth management. Both are asked on each call, not once at
    // import.
    offered: () => hasWards() && isBirthManagementEnabled(),
    open: () => import('./births/BirthsPage').then(m => m.BirthsPage),
    props: context => ({ desk: 'nurse' as const, initialOptions: given(context, 'birth-child') }),
    afresh: options => Boolean(options),
  },
  deceased: {
    label: 'Deceased Management',
    icon: 'deceased-management.svg',
    for: ['admin', 'nurse'],
    offered: isDeathManagementEnabled,
    open: () => import('./deaths/DeceasedManagementPage').then(m => m.DeceasedManagementPage),
    props: initialOptions('deceased'),
    // True whatever the options are, unlike in the birth views.
    afresh: () => true,
    but: {
      nurse: {
        label: 'Deceased',
        // The nurse's page is another component from the same module.
        open: () => import('./deaths/DeceasedManagementPage').then(m => m.NurseDeceasedPage),
      },
    },
  },
  postmortem: {
    for: ['admin', 'doctor'],
    offered: isDeathManagementEnabled,
    open: () => import('./postmortem/cases/AutopsyManagementPage').then(m => m.AutopsyManagementPage),
    props: context => ({ options: given(context, 'postmortem') }),
    afresh: () => true,
    // An empty object is turned into null, so it counts the same as no options.
    keep: options => (options && Object.keys(options).length > 0 ? options : null),
    but: {
      doctor: {
        label: 'Post-mortem',
        icon: 'deceased-management.svg',
        open: () => import('./postmortem/DoctorPostmortemsPage').then(m => m.DoctorPostmortemsPage),
        // Only the id of the case is kept for a doctor; other options are dropped, and without an
        // id nothing is kept.
        keep: options => (options?.postmortemId ? { postmortemId: options.postmortemId } : null),
      },
    },
  },
});
