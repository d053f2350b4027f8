import { askPerson } from '#ui/dialogs/usePrompt';

/** One slip in a list of outcomes must not declare somebody dead. */
export const isDeathMeant = (name: string): Promise<boolean> =>
  askPerson({
    title: `Record that ${name} has died?`,
    message: 'Whoever opens the record reads it from then on.',
    confirmLabel: 'Record death',
    cancelLabel: 'Choose another outcome',
    danger: true,
  });
