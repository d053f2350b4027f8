/*
 * Shows by which code lists a facility's diagnoses are searched and counted, and lets them be
 * changed by a preset, by hand, or back to the defaults. All three ways run through one action,
 * which brings the new settings onto the page, closes the editor and raises a counter that the
 * panel for past records receives. An edited copy of the rows exists only while someone
 * customises; the presets, the reset and that panel are hidden meanwhile. If loading is refused
 * with a 403, nothing is drawn and the caller is told.
 */
import { Button } from '@mantine/core';
import { useEffect, useState } from 'react';
import { statusOf } from '#core/http/ApiError';
import { apiErrorMessage } from '#core/kit/errors';
import { LoadFailed, Oldness } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useAnswered } from '#ui/data/useAnswered';
import { useLoaded } from '#ui/data/useLoaded';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { type Question, usePrompt } from '#ui/dialogs/usePrompt';
import { PageCard } from '#ui/page/PageCard';
import { type CodeSetSettingRow, type CodeSetSettings, codeSetsService } from '../services/codeSetsService';
import { CODE_SET_PRESET_LABELS } from '../vocabulary';
import { CodeSetProblems, CodeSetRows } from './CodeSetRows';
import { logCodeSets } from './codeSetLog';
import {
  describeSettingsSource,
  setReportingCodeSet,
  toFacilitySetRows,
  validateCodeSetSettings,
} from './codeSetRules';
import { PastRecordsBackfillPanel } from './PastRecordsBackfillPanel';
import { type Status, StatusLine } from './StatusLine';
import './code-sets.css';

/**
 * The constant keeps the literal names, from which the type below is made. 'custom' is left out
 * because it cannot be chosen: it is drawn as an extra, disabled button when the settings have
 * that preset.
 */
const PRESETS = ['global', 'national', 'mixed'] as const;
type Preset = (typeof PRESETS)[number];

/**
 * The Record type demands a text for each preset. The words "the country list" also serve as a
 * placeholder that describe() replaces, so a reworded text must keep them exactly, in lower case.
 */
const DESCRIPTIONS: Record<Preset, string> = {
  global: 'Clinicians search the Velto diagnosis list, and reports count by its codes.',
  national: 'Clinicians search the country list alone, and reports count by its codes.',
  mixed:
    'Clinicians search the country list first, then the Velto diagnosis list; reports count by the country list.',
};

/**
 * Takes what stands before the first colon: "Mixed: both lists" gives "Mixed". A label without a
 * colon is returned whole, since split on a string separator yields at least one part, and so the
 * assertion holds.
 */
const shortName = (preset: string) => CODE_SET_PRESET_LABELS.label(preset).split(':')[0]!;

interface FacilityCodeSetSettingsProps {
  /** The lists of this facility are not for whoever looks. */
  onRefused?: () => void;
}

/** By which lists this facility's diagnoses are picked and counted. */
export function FacilityCodeSetSettings({ onRefused }: FacilityCodeSetSettingsProps) {
  // Undefined while nobody customises. Any list, even an unchanged one, means that the editor is
  // open and counts as unsaved.
  const [edited, setEdited] = useState<CodeSetSettingRow[]>();
  const [status, setStatus] = useState<Status>();
  // The number itself means nothing; a new one tells the panel for past records that the settings
  // may have changed.
  const [version, setVersion] = useState(0);
  // Set by that panel while it runs. Through isBusy it locks the presets, the reset and Customise,
  // so that the settings are not changed from here during the run.
  const [isCoding, setCoding] = useState(false);
  const prompt = usePrompt();
  useUnsaved(edited !== undefined);
  const loaded = useLoaded({ load: codeSetsService.getFacilitySettings });
  // The second part puts the answer of a change in the place of the loaded settings, which spares
  // another load.
  const [settings, answered] = useAnswered<CodeSetSettings>(loaded);
  const isRefused = statusOf(loaded.error) === 403;
  useEffect(() => {
    // Told from an effect and not during rendering, because the callback may set state in a
    // parent.
    if (isRefused) onRefused?.();
  }, [isRefused, onRefused]);

  const change = useAction(
    async (done: string, send: () => Promise<CodeSetSettings | undefined>) => {
      setStatus(undefined);
      const answer = await send();
      // A change answers with the new settings or with nothing, and in the latter case they are
      // fetched. The editor closes only afterwards; closed earlier, it would show the old rows
      // until the fetch is done.
      if (answer) answered(answer);
      else await loaded.reload();
      setEdited(undefined);
      setVersion(count => count + 1);
      setStatus({ text: done });
      logCodeSets('FACILITY_CODE_SET_SETTINGS_CHANGED', 'FacilityCodeSetSettings');
    },
    {
      done: false,
      onFailed: error => {
        setStatus({ text: apiErrorMessage(error, 'That was not saved.'), isError: true });
        // With the editor open, the edits stay under the error message for another try, and
        // nothing is loaded.
        if (edited) return;
        // It may hold all the same: past records are coded by what the server has.
        void loaded.reload();
        // Raised without waiting for the reload, so the panel learns of the possible change even
        // if that fails too.
        setVersion(count => count + 1);
      },
    },
  );

  // Stands before the general load failure, which would offer a retry for something the server has
  // refused.
  if (isRefused) return null;
  if (!settings)
    return loaded.error ? (
      <LoadFailed
        what="This facility’s code-set settings could not be loaded."
        error={loaded.error}
        onRetry={loaded.reload}
      />
    ) : (
      <p role="status">Loading this facility’s settings…</p>
    );

  const { sets, preset, presetsAvailable, reportingLocked, facility } = settings;
  const facilityName = facility.name || 'this facility';
  // Undefined if no set has the national key; the descriptions then keep their general wording.
  const national = sets.find(({ codeSetKey }) => codeSetKey === settings.nationalKey)?.name;
  // With a national list named "National ICD-10", the text "Clinicians search the country list
  // alone" becomes "Clinicians search National ICD-10 alone".
  const describe = (each: Preset) =>
    DESCRIPTIONS[each].replaceAll('the country list', national || 'the country list');
  // The loaded sets stay untouched beside the edited copy, because saving passes both to the
  // service.
  const rows = edited ?? sets;
  // Only edited rows are checked, on each render; loaded ones are shown as they came. One problem
  // is enough to lock Save.
  const problems = edited ? validateCodeSetSettings(edited) : [];
  const isBusy = change.busy || isCoding;

  // Presets and the reset ask first, while saving by hand calls change.run directly. The request
  // is wrapped in send, so nothing goes out until the question is answered with yes. done is the
  // status text for a success.
  const ask = async (question: Question, done: string, send: () => Promise<CodeSetSettings | undefined>) => {
    if (await prompt.confirm(question)) await change.run(done, send);
  };
  const choose = (each: Preset) =>
    ask(
      {
        title: `Use the ${shortName(each)} setting?`,
        message: `${describe(each)} This replaces ${facilityName}’s current choice.${
          reportingLocked ? ' The country’s required reporting list stays in place.' : ''
        }`,
        confirmLabel: 'Apply',
      },
      `${shortName(each)} setting applied.`,
      () => codeSetsService.applyPreset(each, sets),
    );
  const reset = () =>
    ask(
      {
        title: 'Go back to the country defaults?',
        message:
          'This facility’s own settings are removed; the country defaults (or the Velto list only, if the country has none) apply.',
        confirmLabel: 'Reset',
      },
      'Back to the default settings.',
      codeSetsService.resetFacilitySettings,
    );

  // Customise starts from a shallow copy of the sets. The rows get a change handler only while
  // that copy exists and no save is running; otherwise onChange is undefined.
  return (
    <section className="crl-cs-stack" aria-label="This facility's code sets">
      <PageCard
        title={`Diagnosis coding at ${facilityName}`}
        tools={
          !edited && (
            <div className="crl-cs-tools">
              {settings.source === 'facility' && (
                <Button variant="default" size="xs" disabled={isBusy} onClick={reset}>
                  Reset to defaults
                </Button>
              )}
              <Button variant="default" size="xs" disabled={isBusy} onClick={() => setEdited([...sets])}>
                Customise
              </Button>
            </div>
          )
        }
      >
        <div className="crl-cs-stack">
          <Oldness from={loaded} />
          <p className="crl-cs-note">
            {describeSettingsSource(settings)}
            {reportingLocked && ' National reporting in the country’s list is required.'}
          </p>
          <StatusLine of={status} onDismiss={() => setStatus(undefined)} />
          {settings.warnings.map(warning => (
            <p key={warning} className="crl-cs-wrong">
              {warning}
            </p>
          ))}
          {!edited && (
            <div className="crl-cs-presets" role="radiogroup" aria-label="Setting">
              {PRESETS.map(each => (
                // biome-ignore lint/a11y/useSemanticElements: choosing one asks first, which a radio could not take back
                <button
                  key={each}
                  type="button"
                  role="radio"
                  aria-checked={preset === each}
                  disabled={!presetsAvailable[each] || preset === each || isBusy}
                  onClick={() => void choose(each)}
                >
                  <b>{CODE_SET_PRESET_LABELS.label(each)}</b>
                  <small>
                    {presetsAvailable[each]
                      ? describe(each)
                      : 'Needs an active national list for this country.'}
                  </small>
                </button>
              ))}
              {preset === 'custom' && (
                // biome-ignore lint/a11y/useSemanticElements: one of the choices above
                <button type="button" role="radio" aria-checked disabled>
                  <b>Custom</b>
                  <small>Set by hand below.</small>
                </button>
              )}
            </div>
          )}
          <CodeSetRows
            label="Code lists"
            rows={rows}
            keys
            reportingFixed={reportingLocked}
            onChange={edited && !change.busy ? setEdited : undefined}
          />
          {edited && (
            <>
              <CodeSetProblems of={problems} />
              <div className="crl-cs-tools">
                {!reportingLocked && edited.some(row => row.isReportingSet) && (
                  <Button variant="subtle" size="xs" onClick={() => setEdited(setReportingCodeSet(edited))}>
                    No reporting list
                  </Button>
                )}
                <Button
                  variant="default"
                  size="xs"
                  disabled={change.busy}
                  onClick={() => setEdited(undefined)}
                >
                  Cancel
                </Button>
                <Button
                  size="xs"
                  disabled={change.busy || problems.length > 0}
                  onClick={() =>
                    change.run('Settings saved.', () =>
                      codeSetsService.saveFacilitySets(toFacilitySetRows(edited), sets),
                    )
                  }
                >
                  Save
                </Button>
              </div>
            </>
          )}
        </div>
      </PageCard>
      {!edited && <PastRecordsBackfillPanel version={version} onRunning={setCoding} />}
    </section>
  );
}
