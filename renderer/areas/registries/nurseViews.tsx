import { hasWards } from '#core/access/features';
import { isBirthManagementEnabled, isDeathManagementEnabled } from '#core/session/sessionStore';
import { given, initialOptions, type ViewTable, view, visits } from '#ui/shell/viewTable';
import type { BirthsOptions } from './births/birthDesks';
import { registryScreens } from './screens';

declare module '#ui/shell/views' {
  interface Views {
    'birth-child': BirthsOptions;
  }
}

export const views: ViewTable = {
  'birth-child': view(registryScreens.births, {
    props: context => ({ desk: 'nurse' as const, initialOptions: given(context, 'birth-child') }),
    fresh: visits('birth-child'),
    afresh: options => Boolean(options),
    offered: () => hasWards() && isBirthManagementEnabled(),
  }),
  deceased: view(registryScreens.nurseDeceased, {
    props: initialOptions('deceased'),
    fresh: visits('deceased'),
    afresh: () => true,
    offered: isDeathManagementEnabled,
  }),
};
