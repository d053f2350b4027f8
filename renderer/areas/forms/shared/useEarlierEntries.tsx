/*
 * Loads a patient's entries of one form and turns them into the rows and the small status area of
 * a side list. The history checkbox feeds its state back into the load, so ticking it asks the
 * service again rather than filtering rows already here. Picking a row hands its id to the
 * caller's callback, once the person may leave what is open.
 */
import { Checkbox, Text } from '@mantine/core';
import { useState } from 'react';
import { LoadFailed } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { mayLeave } from '#ui/dialogs/unsaved';
import { type CustomFormPatientEntry, customFormsService } from '../services/customFormsService';
import { type OpenForm, scoreOfEntry } from '../services/formComputation';
import { entryState, entryStatus } from '../vocabulary';
import type { EarlierEntries, EarlierEntry } from './formTypes';

/**
 * The score may be missing, and then total and band stay undefined while the row still appears.
 * Local and failed-sync flags become plain booleans, so an absent flag counts as false.
 */
function earlierEntry(entry: CustomFormPatientEntry, form?: OpenForm): EarlierEntry {
  const score = scoreOfEntry(entry, form);
  // Worked out once for both the label and isOld, so the two cannot disagree.
  const state = entryState(entry);
  return {
    id: entry.id,
    at: entry.submittedAt,
    by: entry.submittedByName,
    state: entryStatus.label(state),
    // Of an unknown version, its total may be on another scale.
    version: entry.version ?? -1,
    total: score?.total,
    band: score?.band,
    isOld: state === 'corrected' || state === 'entered_in_error',
    _isLocal: entry._isLocal === true,
    _syncFailed: entry._syncFailed === true,
  };
}

/** The patient's other entries of one form, to stand beside the one that is open. */
export function useEarlierEntries(
  patientId: string,
  formCode: string,
  open: (id: string) => void,
  form?: OpenForm,
): { earlier: EarlierEntries; reload: () => Promise<void> } {
  const [includeHistory, setIncludeHistory] = useState(false);
  const entries = useLoaded({
    choice: [patientId, formCode],
    view: [includeHistory],
    load: async signal => {
      const all = await customFormsService.patientEntries(patientId, { includeHistory }, signal);
      // The service is asked by patient, not by form, so other forms' entries are dropped here.
      // Restricted ones go too, before a row is built; if nothing remains, the list says "None
      // yet".
      return all.filter(entry => entry.formCode === formCode && !entry.restricted);
    },
    changes: ['custom-form-entries'],
  });
  const { data, error } = entries;
  const earlier: EarlierEntries = {
    title: 'Earlier entries',
    entries: (data ?? []).map(entry => earlierEntry(entry, form)),
    // What is being filled in must not be lost to a look at another one.
    onOpen: async id => {
      if (await mayLeave()) open(id);
    },
    children: (
      <>
        {!data && !error && <Text size="sm">Loading…</Text>}
        {!data && Boolean(error) && (
          <LoadFailed what="Earlier entries could not be loaded." error={error} onRetry={entries.reload} />
        )}
        {data?.length === 0 && (
          <Text size="sm" c="dimmed" mb="sm">
            None yet
          </Text>
        )}
        {data && (
          <Checkbox
            size="xs"
            label="Include corrected and entered-in-error"
            checked={includeHistory}
            onChange={event => setIncludeHistory(event.currentTarget.checked)}
          />
        )}
      </>
    ),
  };
  return { earlier, reload: entries.reload };
}
