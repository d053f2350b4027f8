import { useEffect, useRef } from 'react';
import { useUnsaved } from '../dialogs/unsaved';

/** What the active tab tells the settings page's footer. */
export interface SettingsBar {
  dirtyCount: number;
  saving: boolean;
  onSave: () => void;
  onDiscard: () => void;
}

export type OnBar = (bar: SettingsBar | null) => void;

interface TabState {
  /** How many changes are unsaved, or whether there are any. */
  dirty: number | boolean;
  saving: boolean;
  save: () => unknown;
  discard: () => void;
}

/** Publishes a tab's unsaved changes to the footer of the settings page for as long as the tab is shown. */
export function useSettingsBar(onBar: OnBar | undefined, state: TabState): void {
  const dirtyCount = Number(state.dirty);
  const { saving } = state;
  useUnsaved(dirtyCount > 0);
  const latest = useRef(state);
  useEffect(() => {
    latest.current = state;
  });
  useEffect(() => {
    onBar?.({
      dirtyCount,
      saving,
      onSave: () => latest.current.save(),
      onDiscard: () => latest.current.discard(),
    });
  }, [onBar, dirtyCount, saving]);
  useEffect(() => () => onBar?.(null), [onBar]);
}
