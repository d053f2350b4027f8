import { isBirthManagementEnabled, isDeathManagementEnabled } from '#core/session/sessionStore';
import { given, initialOptions, type ViewTable, view, visits } from '#ui/shell/viewTable';
import type { BirthsOptions } from './births/birthDesks';
import type { DeceasedOptions } from './deaths/DeceasedManagementPage';
import { registryScreens } from './screens';

declare module '#ui/shell/views' {
  interface Views {
    registry: BirthsOptions;
    deceased: DeceasedOptions;
  }
}

export const views: ViewTable = {
  registry: view(registryScreens.births, {
    props: context => ({ desk: 'frontdesk' as const, initialOptions: given(context, 'registry') }),
    fresh: visits('registry'),
    afresh: options => Boolean(options),
    offered: isBirthManagementEnabled,
  }),
  deceased: view(registryScreens.deceased, {
    props: initialOptions('deceased'),
    fresh: visits('deceased'),
    offered: isDeathManagementEnabled,
  }),
};
