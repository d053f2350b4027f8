/*
 * Holds the e-mail switches in three layers: what was loaded, what the last save or reset stored,
 * and what is edited now. The later layer wins, and the difference between the stored and the
 * shown switches is both the unsaved mark and the body of the next save. Saving and resetting end
 * in `settle`, which makes the answer the new stored layer and drops the edits. One status line
 * serves all outcomes, with a failure shown before any other message.
 */
import { useState } from 'react';
import { apiErrorMessage } from '#core/kit/errors';
import { useAction } from '../../data/useAction';
import { useLoaded } from '../../data/useLoaded';
import { useUnsaved } from '../../dialogs/unsaved';
import { usePrompt } from '../../dialogs/usePrompt';
import type { EmailSettingsCalls, FacilityEmailSettings } from '../services/emailSettingsService';
import { changeBetween, type EmailSwitches, effectiveToggle } from './emailSettingsRules';

/** What the page says in its own words. */
export interface EmailSettingsWords {
  noFacility: string;
  /** Where the server's own words would not do. */
  loadFailed?: (error: unknown) => string | undefined;
  /**
   * Shown after a save that the server has answered; a queued one gets no such message.
   */
  saved: string;
  /** Asked before all switches go back to how they were at first. */
  reset: string;
}

interface Status {
  text: string;
  type: 'success' | 'error' | 'info';
}

/**
 * Brings the server's shape to the one that `changeBetween` compares.
 */
const switchesOf = ({ masterEnabled, types }: FacilityEmailSettings): EmailSwitches => ({
  master: masterEnabled,
  types,
});

/** The e-mail switches of one facility, as stored and as edited. */
export function useEmailSettings(
  facilityId: string | undefined,
  service: EmailSettingsCalls,
  words: EmailSettingsWords,
) {
  const prompt = usePrompt();
  const loaded = useLoaded({
    choice: [facilityId],
    when: Boolean(facilityId),
    // The `!` holds because `when` keeps this from running without a facility.
    load: () => service.get(facilityId!),
  });
  // Undefined until the first save or reset; from then on it hides the loaded switches, which are
  // not fetched again after a save.
  const [stored, setStored] = useState<EmailSwitches>();
  const [edited, setEdited] = useState<EmailSwitches>();
  const [status, setStatus] = useState<Status>();

  const saved = stored ?? (loaded.data && switchesOf(loaded.data));
  const shown = edited ?? saved;
  // Compared afresh on each render instead of flagged on a click, so switching a kind off and on
  // again leaves nothing to save.
  const change = saved && shown && changeBetween(saved, shown);
  const dirty = change !== undefined;
  useUnsaved(dirty);

  // Without a text the status is emptied, so a queued change does not claim success.
  const settle = (switches: EmailSwitches, text?: string) => {
    setStored(switches);
    setEdited(undefined);
    setStatus(text ? { text, type: 'success' } : undefined);
  };
  const save = useAction(
    async () => {
      // Does nothing when there is no difference to send.
      if (!facilityId || !saved || !change) return;
      const answer = await service.update(facilityId, change);
      // A queued change answers with itself alone: the switches that it leaves out stay as they were.
      const types = answer.isQueued ? { ...saved.types, ...change.types } : answer.types;
      // `??` and not `||`: a queued `masterEnabled: false` over a saved true must give false.
      const master = answer.isQueued ? (change.masterEnabled ?? saved.master) : answer.masterEnabled;
      settle({ master, types }, answer.isQueued ? undefined : words.saved);
    },
    { failed: 'Failed to save settings.' },
  );
  const reset = useAction(
    async () => {
      if (!facilityId) return;
      const answer = await service.reset(facilityId);
      settle(switchesOf(answer), answer.isQueued ? undefined : 'Settings reset to defaults.');
    },
    { failed: 'Failed to reset settings.' },
  );
  // An old failure would otherwise cover the next message, since `failure` wins over `status`.
  const clearStatus = () => {
    setStatus(undefined);
    save.clearError();
    reset.clearError();
  };

  const failure = save.error || reset.error;
  return {
    loading: loaded.loading,
    loadError: facilityId
      ? loaded.error && !loaded.data
        ? (words.loadFailed?.(loaded.error) ??
          apiErrorMessage(loaded.error, 'Failed to load email settings.'))
        : ''
      : words.noFacility,
    settings: loaded.data,
    switches: shown,
    dirty,
    status: failure ? ({ text: failure, type: 'error' } satisfies Status) : status,
    saving: save.busy,
    resetting: reset.busy,
    toggleMaster() {
      if (shown) setEdited({ ...shown, master: !shown.master });
      clearStatus();
    },
    toggle(key: string) {
      // With the master off the single kinds are locked, here as well as on the switch.
      if (!shown?.master) return;
      // A missing kind counts as on, so its first toggle writes false.
      setEdited({ ...shown, types: { ...shown.types, [key]: !effectiveToggle(shown.types, key) } });
      clearStatus();
    },
    save() {
      clearStatus();
      void save.run();
    },
    discard() {
      // Must come before `setStatus`, which it would otherwise undo.
      clearStatus();
      setEdited(undefined);
      setStatus({ text: 'Changes discarded.', type: 'info' });
    },
    async reset() {
      // Asked first, so that declining leaves edits and messages as they were.
      if (!(await prompt.confirm({ title: words.reset, confirmLabel: 'Reset to defaults' }))) return;
      clearStatus();
      void reset.run();
    },
  };
}
