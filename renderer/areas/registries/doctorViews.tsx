/*
 * Describes the births and postmortem views for the shell: which screen each opens, which props it
 * gets from the context and when it is offered. The options of both are added to the shared
 * `Views` type under the same keys.
 */
import { isBirthManagementEnabled, isDeathManagementEnabled } from '#core/session/sessionStore';
import { given, type ViewTable, view, visits } from '#ui/shell/viewTable';
import type { BirthsOptions } from './births/birthDesks';
import type { PostmortemOptions } from './postmortem/DoctorPostmortemsPage';
import { registryScreens } from './screens';

declare module '#ui/shell/views' {
  interface Views {
    'birth-child-management': BirthsOptions;
    postmortem: PostmortemOptions;
  }
}

export const views: ViewTable = {
  'birth-child-management': view(registryScreens.births, {
    props: context => ({
      desk: 'doctor' as const,
      initialOptions: given(context, 'birth-child-management'),
    }),
    fresh: visits('birth-child-management'),
    // Births count as opened afresh just when options come along; postmortem below does so every
    // time.
    afresh: options => Boolean(options),
    offered: isBirthManagementEnabled,
  }),
  postmortem: view(registryScreens.doctorPostmortems, {
    props: context => ({ options: given(context, 'postmortem') }),
    fresh: visits('postmortem'),
    afresh: () => true,
    // Of the options nothing but the identifier is kept, and without one nothing at all.
    keep: options => (options?.postmortemId ? { postmortemId: options.postmortemId } : null),
    offered: isDeathManagementEnabled,
  }),
};
