import { isBirthManagementEnabled, isDeathManagementEnabled } from '#core/session/sessionStore';
import { given, initialOptions, type ViewTable, view, visits } from '#ui/shell/viewTable';
import type { BirthsOptions } from './births/birthDesks';
import type { DeceasedOptions } from './deaths/DeceasedManagementPage';
import type { PostmortemOptions } from './postmortem/DoctorPostmortemsPage';
import { registryScreens } from './screens';

declare module '#ui/shell/views' {
  interface Views {
    registry: BirthsOptions;
    deceased: DeceasedOptions;
    postmortem: PostmortemOptions;
  }
}

export const views: ViewTable = {
  registry: view(registryScreens.births, {
    props: context => ({ desk: 'frontdesk' as const, initialOptions: given(context, 'registry') }),
    fresh: visits('registry'),
    afresh: options => Boolean(options),
    offered: isBirthManagementEnabled,
  }),
  vaccineSettings: view(registryScreens.vaccineSettings),
  postmortem: view(registryScreens.postmortems, {
    props: context => ({ options: given(context, 'postmortem') }),
    fresh: visits('postmortem'),
    afresh: () => true,
    keep: options => (options && Object.keys(options).length > 0 ? options : null),
    offered: isDeathManagementEnabled,
  }),
  deceased: view(registryScreens.deceased, {
    props: initialOptions('deceased'),
    fresh: visits('deceased'),
    afresh: () => true,
    offered: isDeathManagementEnabled,
  }),
};
