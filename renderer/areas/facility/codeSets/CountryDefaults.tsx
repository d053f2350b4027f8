/*
 * Shows the code lists that a country gives its facilities, and lets them be edited, saved or
 * cleared. The stored defaults are loaded for the country, turned into rows by the look, copied
 * into a state of their own while somebody edits, and turned by the look into what is sent. Saving
 * and clearing share one write, which puts the server's answer in place before editing ends.
 * Texts, columns and the reaction to success or failure come from the parent.
 */
import { Button } from '@mantine/core';
import { useState } from 'react';
import { apiErrorMessage } from '#core/kit/errors';
import { useBannerLoad } from '#ui/data/banners';
import { LoadFailed, Oldness } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useAction } from '#ui/data/useAction';
import { useAnswered } from '#ui/data/useAnswered';
import { useUnsaved } from '#ui/dialogs/unsaved';
import {
  type CodeSetSettingRow,
  type CountryCodeSetDefaultsRecord,
  codeSetsService,
} from '../services/codeSetsService';
import { CodeSetProblems, CodeSetRows } from './CodeSetRows';
import { logCodeSets } from './codeSetLog';
import { readOrder, validateCodeSetSettings } from './codeSetRules';
import './code-sets.css';

/** Where the authority's console and the clinical library differ about the same defaults. */
export interface DefaultsLook {
  words?: { used: string; order: string };
  keys?: boolean;
  keepsHiddenDefault?: boolean;
  /** The column stands there only while somebody edits. */
  mandatoryOnlyEdited?: boolean;
  /** Without any row to show. */
  none: string;
  /** On the button, with stored rows and without. */
  edit: readonly [string, string];
  failed: { load: string; save: string; clear: string };
  savedAction: string;
  /**
   * Makes the rows to show from what was loaded. It may give rows where nothing is stored, so the
   * number of rows does not tell whether a country has defaults.
   */
  rows: (defaults: CountryCodeSetDefaultsRecord) => readonly CodeSetSettingRow[];
  /** What is sent of the rows. */
  send: (rows: readonly CodeSetSettingRow[]) => readonly object[];
}

interface CountryDefaultsProps {
  country: string;
  /** "Papua New Guinea (PG)" */
  label: string;
  look: DefaultsLook;
  mayEdit: boolean;
  /** What editing starts from where a country has no defaults and shows no rows. */
  first?: readonly CodeSetSettingRow[];
  /**
   * Called at each change of the rows, not just when editing starts or ends; false comes after
   * cancelling, saving or clearing.
   */
  onEdited?: (isEdited: boolean) => void;
  onSaved: () => void;
  onCleared: () => void;
  /** Why it failed, and the sentence for an error that says nothing. */
  onFailed: (error: unknown, otherwise: string) => void;
  /** Where a console says what could not be loaded. */
  setError?: (text: string) => void;
  /** Whether a country is to lose all its defaults. */
  askClear?: () => Promise<boolean>;
}

/**
 * A row for a list that has no settings yet: every switch is off and no code set is tied to it.
 */
export const emptyRow = (codeSetKey: string, name: string, searchPriority: number): CodeSetSettingRow => ({
  codeSetKey,
  name,
  searchPriority,
  codeSetId: '',
  isEnabled: false,
  showInPicker: false,
  isPrimary: false,
  isReportingSet: false,
  reportingMandatory: false,
  locked: false,
});

/**
 * Leaves out name, codeSetId and locked, which the row carries for display but which are not part
 * of what is sent.
 */
export const sentRow = (row: CodeSetSettingRow) => {
  const { codeSetKey, isEnabled, isPrimary, isReportingSet, showInPicker, reportingMandatory } = row;
  // The order may be something that cannot be read as a number; it is then sent as 0.
  const searchPriority = readOrder(row.searchPriority) ?? 0;
  return {
    codeSetKey,
    isEnabled,
    searchPriority,
    isPrimary,
    isReportingSet,
    showInPicker,
    reportingMandatory,
  };
};

/** Which lists the facilities of one country begin with. Mount it anew for another country. */
export function CountryDefaults(props: CountryDefaultsProps) {
  const { country, label, look, mayEdit, first = [], onEdited, onFailed, askClear } = props;
  // Undefined means reading. An array means editing, even when nothing was changed yet or the
  // array is empty, so test for undefined and not for length.
  const [edited, setEditedRows] = useState<readonly CodeSetSettingRow[]>();
  // Sets the rows and tells the parent in one step; calling setEditedRows directly would leave the
  // parent with an old state.
  const setEdited = (rows: readonly CodeSetSettingRow[] | undefined) => {
    setEditedRows(rows);
    onEdited?.(rows !== undefined);
  };
  // Counts as unsaved from the press of the edit button on, before any row differs.
  useUnsaved(edited !== undefined);
  const loaded = useBannerLoad(props.setError, {
    choice: [country],
    load: signal => codeSetsService.getCountryDefaults(country, signal),
    // With no message in the error, the sentence would end in a space, which trim takes off.
    describe: error => `${look.failed.load} ${apiErrorMessage(error, '')}`.trim(),
  });
  // Holds the loaded defaults, and answered replaces them with what a write returns, which saves a
  // second request.
  const [defaults, answered] = useAnswered(loaded);

  const write = async (rows: readonly object[]) => {
    // If this throws, nothing below runs, so the edited rows stay and the user can try again. The
    // sets loaded before go along with the new rows.
    const answer = await codeSetsService.updateCountryDefaults(country, rows, defaults?.sets);
    if (answer) answered(answer);
    else await loaded.reload();
    // Comes last, since the stored rows are shown again from here on; done earlier, the old ones
    // would appear until the answer was in place.
    setEdited(undefined);
  };
  const save = useAction(
    async (rows: readonly CodeSetSettingRow[]) => {
      // The log entry and the parent's message follow only once the write has succeeded.
      await write(look.send(rows));
      logCodeSets(look.savedAction, 'CountryCodeSetDefaults', country);
      props.onSaved();
    },
    { done: false, onFailed: error => onFailed(error, look.failed.save) },
  );
  const clear = useAction(
    async () => {
      // A refusal returns before anything is sent. Where no question is given, clearing starts at
      // once.
      if (askClear && !(await askClear())) return;
      // Clearing is a write of no rows; there is no separate call for it.
      await write([]);
      props.onCleared();
    },
    { done: false, onFailed: error => onFailed(error, look.failed.clear) },
  );

  if (!defaults)
    return loaded.error ? (
      <LoadFailed what={look.failed.load} error={loaded.error} onRetry={loaded.reload} />
    ) : (
      <SkeletonRows />
    );
  // Looks at what is stored and not at the rows shown. With three available lists and nothing
  // stored, the button has the second text of look.edit and clearing is not offered.
  const isStored = defaults.sets.length > 0;
  const shown = look.rows(defaults);
  const rows = edited ?? shown;
  // Checked only while editing, so stored rows that break a rule raise no complaint for a mere
  // reader. Any problem blocks Save.
  const problems = edited ? validateCodeSetSettings(edited) : [];
  const isBusy = save.busy || clear.busy;
  return (
    <div className="crl-cs-stack">
      <Oldness from={loaded} failed={look.failed.load} />
      {rows.length > 0 ? (
        <CodeSetRows
          label={`Code lists of ${label}`}
          rows={rows}
          words={look.words}
          keys={look.keys}
          mandatory={!look.mandatoryOnlyEdited || edited !== undefined}
          keepsHiddenDefault={look.keepsHiddenDefault}
          onChange={edited && !isBusy ? setEdited : undefined}
        />
      ) : (
        <p className="crl-cs-note">{look.none}</p>
      )}
      <CodeSetProblems of={problems} />
      {mayEdit && (
        <div className="crl-cs-tools">
          {edited ? (
            <>
              <span>For {label}:</span>
              <Button variant="default" size="xs" disabled={isBusy} onClick={() => setEdited(undefined)}>
                Cancel
              </Button>
              <Button size="xs" disabled={isBusy || problems.length > 0} onClick={() => save.run(edited)}>
                Save
              </Button>
            </>
          ) : (
            <>
              {isStored && (
                <>
                  <span>All facilities of {label}:</span>
                  <Button
                    variant="default"
                    color="red"
                    size="xs"
                    disabled={isBusy}
                    onClick={() => clear.run()}
                  >
                    Clear defaults
                  </Button>
                </>
              )}
              {(rows.length > 0 || first.length > 0) && (
                <Button
                  size="xs"
                  disabled={isBusy}
                  onClick={() => setEdited(shown.length > 0 ? shown : first)}
                >
                  {look.edit[isStored ? 0 : 1]}
                </Button>
              )}
            </>
          )}
        </div>
      )}
    </div>
  );
}
