/*
 * Lets a supervisor edit the kitchen's settings in one form that is saved as a whole. The boot
 * data is turned into a SetupForm, useSettingsForm holds the edited copy, and each input hands its
 * new value to `form.change`. On saving, problemOf may refuse the form; otherwise changedSettings
 * picks the sections to send, and the boot data is loaded again. Every input is disabled while the
 * form is locked.
 */
import { Button, Checkbox, CloseButton, TagsInput, TextInput } from '@mantine/core';
import { useContext } from 'react';
import { movedTo } from '#core/kit/words';
import { TimeInput } from '#ui/inputs/TimeInput';
import { PageCard } from '#ui/page/PageCard';
import { SettingsOutcome } from '#ui/settings/SettingsOutcome';
import type { OnBar } from '#ui/settings/useSettingsBar';
import { useSettingsForm } from '#ui/settings/useSettingsForm';
import { SortableRows } from '#ui/sortable/SortArea';
import { cateringService } from '../services/cateringService';
import { CateringStart, useKitchen } from '../shared/kitchen';
import { mealLabel } from '../vocabulary';
import { changedSettings, problemOf, type SetupForm, setupForm } from './setupForm';
import '../meals.css';

/** The kitchen's own settings. */
export function CateringSetupForm({ onBar }: { onBar: OnBar }) {
  // The `!` holds only beneath a provider of CateringStart: without one, reading `start.data`
  // would throw.
  const start = useContext(CateringStart)!;
  const { reloadBoot } = useKitchen();
  const boot = start.data;
  // Stays undefined until the boot data has come, so there is nothing to edit before that.
  const known = boot && setupForm(boot);
  const form = useSettingsForm({
    onBar,
    loaded: start,
    form: known,
    save: async (edited: SetupForm) => {
      // Checked before anything is sent: one wrong address or time holds back the whole form, and
      // the sentence from problemOf becomes the message of the error.
      const problem = problemOf(edited);
      if (problem) throw new Error(problem);
      // Compared with the form as last saved. Where there is none, the form is compared with
      // itself, so only the sections of open steps are left to send. `boot` tells which steps are
      // open and holds the stored emails and printing fields that this form does not show.
      await cateringService.updateSettings(changedSettings(edited, form.saved ?? edited, boot!));
      // Which steps are open is read from the boot data: without the reload, a step that this save
      // has just done would still count as open, and its section would be sent again next time.
      await reloadBoot();
      // The form as it was typed goes back, not the body, in which texts are trimmed and lists are
      // split.
      return edited;
    },
    failed: 'The catering setup could not be saved.',
  });
  const shown = form.edited;
  // Covers loading and a failed load alike; everything below can rely on `shown`.
  if (!shown) return <SettingsOutcome of={form} failed="The catering setup could not be loaded." saved="" />;
  const { mealTimes, allergens, wards } = shown;
  // Makes a new list with one new row and leaves the old rows untouched, so the edited form can
  // still be compared with the saved one. With `at` 1 and a new `cutoffAt`, only lunch is
  // replaced, and it keeps its `serveAt`. The comma in `<Row,>` is needed in a .tsx file, where
  // `<Row>` would be read as JSX.
  const changeAt = <Row,>(rows: readonly Row[], at: number, fields: Partial<Row>): Row[] =>
    rows.map((row, index) => (index === at ? { ...row, ...fields } : row));
  // Value, lock and handler for a field of plain text, to be spread into a TextInput.
  // `nurseManagers` and `signatures` stay one string with commas while somebody types; they are
  // split into lists only on saving.
  const text = (name: 'accounts' | 'nurseManagers' | 'header' | 'signatures' | 'currency') => ({
    value: shown[name],
    disabled: form.locked,
    onChange: (event: { currentTarget: { value: string } }) =>
      form.change({ [name]: event.currentTarget.value }),
  });
  // Meals and allergens are changed by their position, wards by their id. An allergen has no id,
  // and its name is the very thing being edited, so it could not serve to find the row.
  return (
    <div className="ml-setup">
      <PageCard title="Meal times">
        {mealTimes.map(({ meal, serveAt, cutoffAt }, at) => (
          <div key={meal} className="ml-three">
            <b>{mealLabel(meal)}</b>
            <TimeInput
              label="Served at"
              aria-label={`${mealLabel(meal)} served at`}
              value={serveAt}
              disabled={form.locked}
              onChange={event =>
                form.change({ mealTimes: changeAt(mealTimes, at, { serveAt: event.target.value }) })
              }
            />
            <TimeInput
              label="Changes close at"
              aria-label={`${mealLabel(meal)} changes close at`}
              value={cutoffAt}
              disabled={form.locked}
              onChange={event =>
                form.change({ mealTimes: changeAt(mealTimes, at, { cutoffAt: event.target.value }) })
              }
            />
          </div>
        ))}
      </PageCard>
      <PageCard title="Special diets">
        <TagsInput
          aria-label="Special diets"
          placeholder="Type a diet and press Enter"
          disabled={form.locked}
          value={shown.specialDiets}
          onChange={specialDiets => form.change({ specialDiets })}
        />
      </PageCard>
      <PageCard title="Allergens">
        <p className="ml-quiet">
          Dishes are marked with these. The words are those by which a patient’s allergy is recognised.
        </p>
        {allergens.map(({ name, words }, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a name changes with every letter
          <div key={at} className="ml-allergen">
            <TextInput
              aria-label={`Allergen ${at + 1}`}
              placeholder="Allergen"
              disabled={form.locked}
              value={name}
              onChange={event =>
                form.change({ allergens: changeAt(allergens, at, { name: event.currentTarget.value }) })
              }
            />
            <TextInput
              aria-label={`Words for ${name || `allergen ${at + 1}`}`}
              placeholder="Words, with commas between them"
              disabled={form.locked}
              value={words}
              onChange={event =>
                form.change({ allergens: changeAt(allergens, at, { words: event.currentTarget.value }) })
              }
            />
            <CloseButton
              aria-label={`Remove ${name || `allergen ${at + 1}`}`}
              disabled={form.locked}
              onClick={() => form.change({ allergens: allergens.filter((_, index) => index !== at) })}
            />
          </div>
        ))}
        <Button
          variant="subtle"
          size="compact-sm"
          disabled={form.locked}
          onClick={() => form.change({ allergens: [...allergens, { name: '', words: '' }] })}
        >
          Add an allergen
        </Button>
      </PageCard>
      <PageCard title="Wards">
        <p className="ml-quiet">
          In the order of the trolleys. The kitchen counts only wards that it serves.
        </p>
        <SortableRows
          label="Wards"
          rows={wards}
          keyOf={({ id }) => id}
          nameOf={({ name }) => name}
          onMove={(from, to) => form.change({ wards: [...movedTo(wards, from, to)] })}
        >
          {({ id, name, served }) => (
            <Checkbox
              label={name}
              disabled={form.locked}
              checked={served}
              onChange={event => {
                // Taken out of the event at once, as React sets `currentTarget` only while the
                // handler runs.
                const { checked } = event.currentTarget;
                // Only `served` changes and the ward keeps its place, because the order of this
                // list is saved as well.
                form.change({
                  wards: wards.map(each => (each.id === id ? { ...each, served: checked } : each)),
                });
              }}
            />
          )}
        </SortableRows>
      </PageCard>
      <PageCard title="Emails">
        <div className="ml-two">
          <TextInput label="Accounts" type="email" {...text('accounts')} />
          <TextInput
            label="Nurse unit managers"
            description="With commas between them"
            {...text('nurseManagers')}
          />
        </div>
      </PageCard>
      <PageCard title="Printing and currency">
        <div className="ml-two">
          <TextInput label="Under the facility’s name" {...text('header')} />
          <TextInput label="Signature lines" description="With commas between them" {...text('signatures')} />
          <TextInput label="Currency word" w={120} {...text('currency')} />
        </div>
      </PageCard>
      <SettingsOutcome
        of={form}
        failed="The catering setup could not be loaded."
        saved="Catering setup saved."
      />
    </div>
  );
}
