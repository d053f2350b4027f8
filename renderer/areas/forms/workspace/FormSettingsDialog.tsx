/*
 * Shows whether a missing required form warns or blocks at discharge, together with the forms this
 * concerns and the limits, and saves a changed choice. The dialog loads the settings and keeps an
 * unsaved choice apart from the stored one, so that it can tell whether anything changed.
 * `Settings` only draws what it is given and reports a new choice back. After saving, the caller
 * gets a sentence to show and is expected to close the dialog.
 */
import { Button, Radio } from '@mantine/core';
import { useState } from 'react';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { FactList } from '#ui/page/FactList';
import { customFormsService, type FormBuilderSettings } from '../services/customFormsService';
import type { CustomFormSummary, FormBuilderMeta } from '../services/formBuilding';
import { formsAtDischarge, limitsText } from './settingsRules';

interface FormSettingsDialogProps {
  /** Missing while they could not be loaded. */
  forms?: readonly CustomFormSummary[];
  touchpointLabel: (code: string) => string;
  /**
   * When missing, the limits show only the maximum: "Up to 50" in place of "12 of 50".
   */
  activeForms?: number;
  facility: FormBuilderMeta['facility'];
  onClose: () => void;
  /**
   * Receives the finished sentence, not the settings.
   */
  onSaved: (said: string) => void;
}

/** How strictly required forms are asked for at a discharge, and how many forms there may be. */
export function FormSettingsDialog(props: FormSettingsDialogProps) {
  const { onClose, onSaved } = props;
  const settings = useLoaded({ load: () => customFormsService.settings() });
  // Undefined means untouched, and the radio then follows the stored value. A default of `false`
  // would look like a choice to warn.
  const [chosen, setChosen] = useState<boolean>();
  const stored = settings.data?.enforceRequiredForms;
  // False until the settings have loaded, so the footer starts with Close alone and gains Save
  // only for those who may edit.
  const canEdit = settings.data?.canEdit === true;
  // Going back to the stored value is no change: with `true` stored, picking Warn enables Save and
  // picking Block again disables it. The same flag marks the dialog as unsaved.
  const isChanged = chosen !== undefined && chosen !== stored;
  // Save is enabled only after a choice was made, so the comparison merely turns the optional
  // value into a plain boolean.
  const save = useAction(() => customFormsService.saveSettings({ enforceRequiredForms: chosen === true }), {
    done: false,
    // The sentence follows the value in the answer, not the one that was picked, so it tells what
    // was really stored.
    onDone: ({ enforceRequiredForms }) =>
      onSaved(
        enforceRequiredForms
          ? 'Saved. A missing required form now blocks discharge until it is filled.'
          : 'Saved. A missing required form now only warns at discharge.',
      ),
  });
  return (
    <Dialog
      title="Form settings"
      size={600}
      onClose={onClose}
      busy={save.busy}
      unsaved={isChanged}
      foot={leave => (
        <>
          <Button variant="default" disabled={save.busy} onClick={leave}>
            {canEdit ? 'Cancel' : 'Close'}
          </Button>
          {canEdit && (
            <Button disabled={!isChanged} loading={save.busy} onClick={() => void save.run()}>
              Save
            </Button>
          )}
        </>
      )}
    >
      <ActionError of={save} />
      <Loaded from={settings} failed="The settings could not be loaded.">
        {data => (
          <Settings
            {...props}
            settings={data}
            value={chosen ?? data.enforceRequiredForms}
            onChange={setChosen}
          />
        )}
      </Loaded>
    </Dialog>
  );
}

interface SettingsProps extends FormSettingsDialogProps {
  settings: FormBuilderSettings;
  /**
   * The unsaved choice where there is one, otherwise the stored value; `settings` keeps the stored
   * one for comparison.
   */
  value: boolean;
  onChange: (enforced: boolean) => void;
}

/**
 * Compares the shown value with the stored one for its alert: it appears only while switching from
 * Warn to Block, not when Block is already in force. Without the right to edit, both radios are
 * disabled and a line says who may change them.
 */
function Settings({
  settings,
  value,
  onChange,
  forms,
  touchpointLabel,
  activeForms,
  facility,
}: SettingsProps) {
  const { canEdit, enforceRequiredForms, maxActiveForms, maxFieldsPerForm } = settings;
  // Stays undefined when the forms are missing, which is told apart from an empty result: the
  // first says they could not be loaded, the second that no form is required yet.
  const counted = forms && formsAtDischarge(forms);
  return (
    <>
      <Radio.Group
        label="When a required form is missing at discharge"
        value={value ? 'block' : 'warn'}
        onChange={choice => onChange(choice === 'block')}
        mb="sm"
      >
        <Radio
          mt="xs"
          value="warn"
          disabled={!canEdit}
          label="Warn"
          description="The clinician sees which forms are missing and may continue. Recommended while staff get used to the forms."
        />
        <Radio
          mt="xs"
          value="block"
          disabled={!canEdit}
          label="Block"
          description="In-patient and emergency discharge is refused until the required forms are filled."
        />
      </Radio.Group>
      {!canEdit && <p>Only the Super Admin can change this.</p>}
      {value && !enforceRequiredForms && (
        <p className="fm-warn" role="alert">
          Discharges will stop until the forms below are filled. Check that every one of them can be filled by
          the staff who discharge patients.
        </p>
      )}
      <p>Required forms the discharge check counts (forms filled once a day are left out):</p>
      {counted === undefined && <p className="fm-warn">The forms could not be loaded.</p>}
      {counted?.length === 0 && (
        <p>None yet: no live form is required in an in-patient or emergency place.</p>
      )}
      <ul className="ui-bullets">
        {counted?.map(({ _id, name, places }) => (
          <li key={_id}>
            {name} — {places.map(touchpointLabel).join(', ')}
          </li>
        ))}
      </ul>
      <h3>Limits</h3>
      <FactList
        facts={[
          [
            'Active forms',
            activeForms === undefined ? `Up to ${maxActiveForms}` : `${activeForms} of ${maxActiveForms}`,
          ],
          ['Fields per form', `Up to ${maxFieldsPerForm}`],
        ]}
      />
      <p>{limitsText(settings, facility)}</p>
    </>
  );
}
