import { useState } from 'react';
import { useAction } from '../data/useAction';
import type { LoadedState } from '../data/useLoaded';
import { useEdits } from './useEdits';
import { type OnBar, useSettingsBar } from './useSettingsBar';

interface SettingsFormOptions<Form> {
  onBar?: OnBar;
  /** What the tab has loaded, and the form that this makes; none before it has come. */
  loaded: LoadedState<unknown>;
  form: Form | undefined;
  /** Sends the whole form and gives back what the server has now. */
  save: (form: Form) => Promise<Form>;
  /** Said when the server gives no reason. */
  failed: string;
}

/** A settings tab that is one form: its edits, its part of the page's footer, and how saving went. */
export function useSettingsForm<Form extends object>(options: SettingsFormOptions<Form>) {
  const { onBar, loaded, form, failed } = options;
  const edits = useEdits(form);
  const [done, setDone] = useState(false);
  const save = useAction(async (sent: Form) => ({ held: await options.save(sent), sent }), {
    failed,
    onDone: ({ held, sent }, waits) => {
      edits.keep(held, sent);
      setDone(!waits);
    },
  });
  const clearMessage = () => {
    setDone(false);
    save.clearError();
  };
  useSettingsBar(onBar, {
    dirty: edits.dirty,
    saving: save.busy,
    save: () => {
      clearMessage();
      if (edits.edited) return save.run(edits.edited);
    },
    discard: () => {
      edits.discard();
      clearMessage();
    },
  });
  return {
    ...edits,
    /** What was never read can be looked at, but not saved over what the server has. */
    locked: !edits.edited || save.busy,
    outcome: { loaded, error: save.error, done },
  };
}

export type SettingsForm = Pick<ReturnType<typeof useSettingsForm>, 'saved' | 'outcome'>;
