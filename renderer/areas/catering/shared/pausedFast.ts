import { formatOpsDateShort } from '#core/display/facilityTime';
import type { Draft } from '#ui/dialogs/useDraft';
import type { Prompt } from '#ui/dialogs/usePrompt';

/** What is said of a diet or a fast that waits on this device: the next tray comes as before. */
export const UNHEARD = 'Phone the kitchen: it does not know yet.';

/**
 * The form of a fast, which asks before it is saved with a beginning that ends the present one. `from` is that beginning
 * as the form holds it, and empty where nothing ends.
 */
export const pausedFast = <Form extends Draft>(draft: Form, prompt: Prompt, from: string): Form => ({
  ...draft,
  submit: event => {
    if (!from) return draft.submit(event);
    event?.preventDefault();
    const until = `${formatOpsDateShort(from)} ${from.slice(11, 16)}`;
    void prompt
      .confirm({
        title: `Do meals come again until ${until}?`,
        message: 'The patient fasts now. With this beginning the present fast ends, and the next tray comes.',
        confirmLabel: 'Meals come until then',
        danger: true,
      })
      .then(isSure => isSure && draft.submit());
  },
});
