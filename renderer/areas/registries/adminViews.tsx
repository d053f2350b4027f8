import { isBirthManagementEnabled } from '#core/session/sessionStore';
import { given, type ViewTable, view, visits } from '#ui/shell/viewTable';
import type { BirthsOptions } from './births/birthDesks';
import { registryScreens } from './screens';

declare module '#ui/shell/views' {
  interface Views {
    registry: BirthsOptions;
  }
}

export const views: ViewTable = {
  registry: view(registryScreens.births, {
    props: context => ({ desk: 'frontdesk' as const, initialOptions: given(context, 'registry') }),
    fresh: visits('registry'),
    afresh: options => Boolean(options),
    offered: isBirthManagementEnabled,
  }),
};
