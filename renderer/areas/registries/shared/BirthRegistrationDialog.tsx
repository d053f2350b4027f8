import { lazyDialog } from '#ui/dialogs/lazyDialog';

export type { BirthByOperation, BirthRegistrationDialogProps } from '../births/birthDesks';

/** Registers the babies of a delivery one after the other, or changes a registration. */
export const BirthRegistrationDialog = lazyDialog(() =>
  import('../births/registration/BirthDialog').then(module => module.BirthDialog),
);
