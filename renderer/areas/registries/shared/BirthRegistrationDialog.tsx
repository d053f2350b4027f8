import { lazyDialog } from '#ui/dialogs/lazyDialog';

/** Registers the babies of a delivery one after the other, or changes a registration. */
export const BirthRegistrationDialog = lazyDialog(() =>
  import('../births/registration/BirthDialog').then(module => module.BirthDialog),
);
