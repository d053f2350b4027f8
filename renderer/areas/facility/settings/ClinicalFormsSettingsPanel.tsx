/*
 * Loads the built-in clinical forms together with the facility's settings for them, and lets the
 * user switch forms on or off and fill in their letterheads. Edits gather in useEdits and are not
 * sent as they are made; changedForms compares them with the saved choices, and its list drives
 * the count given to the settings bar, the "Changed" tags and the save. Saving sends one request
 * per changed form, in turn, and tells the outcome below the list. The checkboxes and letterhead
 * fields are disabled meanwhile.
 */
import { Button, Checkbox, Text, Textarea, TextInput, Title } from '@mantine/core';
import { useState } from 'react';
import { clinicalFormsService } from '#areas/forms/services/clinicalFormsService';
import { isFeatureVisible } from '#core/access/features';
import { apiErrorMessage } from '#core/kit/errors';
import { inWords } from '#core/kit/words';
import { watchQueuedWrites } from '#core/offline/queuedWrites';
import { Tag } from '#ui/badges/Tag';
import { LoadFailed, Oldness } from '#ui/data/Loaded';
import { waitingText } from '#ui/data/tellDone';
import { useInSight } from '#ui/data/useInSight';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { useEdits } from '#ui/settings/useEdits';
import { type OnBar, useSettingsBar } from '#ui/settings/useSettingsBar';
import type { Navigate } from '#ui/shell/views';
import {
  changedForms,
  diffFormSetting,
  type FormChoice,
  type FormChoices,
  formChoices,
  formsByCategory,
} from './clinicalFormSettings';
import './facility-settings.css';

/**
 * A category without an entry still gets a heading: inWords makes one from the raw key, and
 * "Other" stands in where that gives an empty string.
 */
const CLINICAL_FORM_CATEGORY_LABELS: Readonly<Record<string, string>> = {
  maternity: 'Maternity',
  general: 'General',
  diagnostics: 'Diagnostics',
};

/**
 * Both requests start together and share the abort signal. If either is refused the whole load
 * fails, because choices cannot be worked out from forms or settings alone.
 */
async function loadForms(signal: AbortSignal) {
  const [forms, settings] = await Promise.all([
    clinicalFormsService.listAll({}, signal),
    clinicalFormsService.getSettings(undefined, signal),
  ]);
  return { forms, choices: formChoices(forms, settings) };
}

interface LetterheadProps {
  choice: FormChoice;
  disabled: boolean;
  onChange: (changes: Partial<FormChoice>) => void;
}

function Letterhead({ choice, disabled, onChange }: LetterheadProps) {
  // Builds the props that all five inputs share, so each one reads and writes the property it is
  // named for. isEnabled is excluded because it belongs to the checkbox of the row, not to a text
  // input.
  const field = (name: Exclude<keyof FormChoice, 'isEnabled'>, label: string, placeholder: string) => ({
    label,
    placeholder,
    disabled,
    value: choice[name],
    // Passes on a change of one property: typing "MR-14" as the local form number calls onChange
    // with { localFormNumber: 'MR-14' }, and the panel merges that into the rest of the choice.
    onChange: (event: { currentTarget: { value: string } }) =>
      onChange({ [name]: event.currentTarget.value }),
  });
  return (
    <div className="fs-letterhead">
      <TextInput {...field('letterheadName', 'Letterhead name', 'Defaults to the facility name')} />
      <TextInput {...field('letterheadSubtitle', 'Subtitle', 'Central Provincial Health Authority')} />
      <TextInput {...field('localFormNumber', 'Local form number', 'MR-14 · 3 · Jan 2026')} />
      <TextInput {...field('addressOverride', 'Address override', 'Defaults to the facility address')} />
      <Textarea
        {...field('footerNote', 'Footer note', 'Printed at the foot of the form')}
        autosize
        minRows={2}
      />
    </div>
  );
}

interface ClinicalFormsSettingsPanelProps {
  onBar?: OnBar;
  onNavigate?: Navigate;
}

/** Which built-in forms the facility uses, and under which letterhead each prints. */
export function ClinicalFormsSettingsPanel({ onBar, onNavigate }: ClinicalFormsSettingsPanelProps) {
  const loaded = useLoaded({ load: loadForms, changes: ['clinical-form-settings'] });
  const edits = useEdits<Record<string, FormChoice>>(loaded.data?.choices);
  // The code of the form whose letterhead is unfolded, or an empty string for none. As there is
  // one value for the whole panel, opening a second letterhead folds the first.
  const [openCode, setOpenCode] = useState('');
  const [isSaving, setSaving] = useState(false);
  const [said, setSaid] = useState<{ text: string; failed?: boolean }>();
  const place = useInSight<HTMLParagraphElement>(said?.text);
  // Nothing is there to edit until the load has answered. The empty objects let changedForms and
  // the settings bar run on those early renders too.
  const edited: FormChoices = edits.edited ?? {};
  const saved: FormChoices = edits.saved ?? {};
  const changed = changedForms(edited, saved);

  // One after another: each form is refused by itself, and the others are kept.
  const save = async () => {
    if (isSaving) return;
    setSaving(true);
    setSaid(undefined);
    // The wrapped function catches each refusal itself and returns the list of them, so a refused
    // form does not end the loop. With three changed forms and the second refused, the first and
    // third are still sent and failures holds one text.
    const { value: failures, waits } = await watchQueuedWrites(async () => {
      const refused: string[] = [];
      for (const code of changed) {
        try {
          // Sends what differs from the saved choice, not the whole choice. The non-null marks
          // rely on changedForms naming codes that are present in both edited and saved.
          await clinicalFormsService.updateSetting(code, diffFormSetting(edited[code]!, saved[code]!));
        } catch (error) {
          refused.push(`${code}: ${apiErrorMessage(error, 'failed')}`);
        }
      }
      return refused;
    });
    // After a refusal some forms may be stored and others not, so neither the edited nor the
    // previously saved set can be taken as true. The settings are therefore read again before the
    // edits are dropped; what was refused has to be entered anew.
    if (failures.length > 0) {
      await loaded.reload();
      edits.discard();
      setSaid({ text: failures.join(' · '), failed: true });
    } else {
      // With no refusal the edited set becomes the saved one, which leaves nothing changed and
      // needs no reload.
      edits.keep(edited);
      const text = changed.length === 1 ? 'Saved 1 form.' : `Saved ${changed.length} forms.`;
      // Writes that are still waiting to be sent are worded by waitingText, so the plain "Saved"
      // sentence is not used for them.
      setSaid({ text: waits ? waitingText(text) : text });
    }
    setSaving(false);
  };
  const discard = () => {
    edits.discard();
    setSaid(undefined);
  };
  // Has to stay above the early returns below: React needs the same hooks in the same order on
  // every render, whether the forms are loading, failed or shown.
  useSettingsBar(onBar, { dirty: changed.length, saving: isSaving, save, discard });

  if (loaded.loading) return <Text role="status">Loading clinical forms…</Text>;
  // Tested by the data and not by the error, so a panel that already has its forms stays usable
  // when a later refresh fails.
  if (!loaded.data)
    return (
      <LoadFailed
        what="Failed to load clinical forms."
        error={loaded.error}
        onRetry={loaded.reload}
        busy={loaded.refreshing}
      />
    );
  const change = (code: string, changes: Partial<FormChoice>) => {
    // Hands over the full choice of the one form. Ticking its checkbox thus carries the letterhead
    // texts along instead of replacing the choice with { isEnabled } alone.
    edits.change({ [code]: { ...edited[code]!, ...changes } });
    setSaid(undefined);
  };
  return (
    <PageCard title="Clinical forms">
      <Oldness from={loaded} />
      <Text size="sm" c="gray.7" mb="sm">
        Choose which forms this facility uses, and the letterhead they print under. The fields on each form
        are the same at every hospital and cannot be changed here — that is what lets results be compared
        across facilities.
      </Text>
      {onNavigate && isFeatureVisible('forms.custom') && (
        <Text size="sm" mb="md">
          Need a form of your own?{' '}
          <Button variant="subtle" size="compact-sm" onClick={() => onNavigate('formBuilder')}>
            Build your own form →
          </Button>
        </Text>
      )}
      {formsByCategory(loaded.data.forms).map(([category, forms]) => (
        <section key={category}>
          <Title order={4} fz="sm" mb={4}>
            {CLINICAL_FORM_CATEGORY_LABELS[category] ?? (inWords(category) || 'Other')}
          </Title>
          <ul className="fs-forms">
            {forms.map(({ formCode, formName, fields }) => {
              // A form without a choice is left out of the list, since neither its checkbox nor
              // its letterhead would have a value to show.
              const choice = edited[formCode];
              if (!choice) return null;
              const isOpen = openCode === formCode;
              return (
                <li key={formCode}>
                  <div className="fs-form-row">
                    <Checkbox
                      label={formName}
                      disabled={isSaving}
                      checked={choice.isEnabled}
                      onChange={event => change(formCode, { isEnabled: event.currentTarget.checked })}
                    />
                    {changed.includes(formCode) && <Tag color="info">Changed</Tag>}
                    <Text size="xs" c="gray.7" ml="auto">
                      {fields?.length ?? 0} fields
                    </Text>
                    <Button
                      variant="subtle"
                      size="compact-sm"
                      aria-expanded={isOpen}
                      aria-label={`${isOpen ? 'Hide letterhead' : 'Letterhead'}: ${formName}`}
                      onClick={() => setOpenCode(isOpen ? '' : formCode)}
                    >
                      {isOpen ? 'Hide letterhead' : 'Letterhead'}
                    </Button>
                  </div>
                  {isOpen && (
                    <Letterhead
                      choice={choice}
                      disabled={isSaving}
                      onChange={changes => change(formCode, changes)}
                    />
                  )}
                </li>
              );
            })}
          </ul>
        </section>
      ))}
      <Text size="sm" c="gray.7">
        Wards stay specific to this facility, as they are today. Switching a maternity form on makes it
        available on the labour ward tabs in the nurse and doctor dashboards.
      </Text>
      {said && (
        <p
          ref={place}
          role={said.failed ? 'alert' : 'status'}
          className="fs-outcome"
          data-failed={said.failed || undefined}
        >
          {said.text}
        </p>
      )}
    </PageCard>
  );
}
