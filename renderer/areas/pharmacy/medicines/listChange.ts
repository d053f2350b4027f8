import type { ActionOptions } from '#ui/data/useAction';

/** What every dialog over the medicine list gets: it closes and reloads the list once something has changed. */
export interface ListChange extends Pick<ActionOptions<unknown>, 'reload'> {
  /** After success; rows that were chosen are so no longer. */
  onDone: () => void;
  onClose: () => void;
}

/** For the options of a draft or an action. */
export const endsWith = ({ reload, onDone, onClose }: ListChange) => ({
  reload,
  onDone: () => {
    onDone();
    onClose();
  },
});
