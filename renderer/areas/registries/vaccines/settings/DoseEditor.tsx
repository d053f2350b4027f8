/*
 * Edits one dose of the hospital's schedule in a dialog, or adds a new vaccine when no dose is
 * passed in. The form values live in a draft that starts from the stored dose or from NEW_DOSE, is
 * checked by the schedule rules and is saved through the immunization service. Whether the dose is
 * the hospital's own decides which fields show and which calls a save makes. The pharmacy link and
 * the staff note can be set only once the dose exists.
 */
import { Button, Checkbox, Select, SimpleGrid, Textarea, TextInput } from '@mantine/core';
import { choiceOf } from '#ui/dialogs/choiceOf';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { NumberField } from '#ui/inputs/NumberField';
import { formatAgeInDays } from '../../services/doseStatus';
import {
  type FacilityScheduleDose,
  immunizationService,
  type VaccineStockItem,
} from '../../services/immunizationService';
import {
  checkDose,
  type DoseForm,
  doseForm,
  hoursText,
  NEW_DOSE,
  newVaccineOf,
  OLDEST_DAYS,
  ownAge,
  settingOf,
  stockOption,
  vaccineOf,
} from './scheduleRules';

/**
 * The parent decides when the dialog is open by mounting and unmounting it, and hears of the
 * outcome through the callbacks.
 */
interface DoseEditorProps {
  /** Without one a vaccine is added. */
  dose?: FacilityScheduleDose;
  /**
   * Fills the pharmacy select and tells whether the item the dose is linked to is still among the
   * choices. It may be empty.
   */
  stock: readonly VaccineStockItem[];
  /**
   * The remove button shows only when this is passed. Asking for confirmation is left to the
   * caller.
   */
  onRemove?: () => void;
  onClose: () => void;
  /**
   * Called after a successful save, just before onClose. Closing the dialog without saving calls
   * onClose alone.
   */
  onSaved: () => void;
}

function linkHint({ stockDrugCode }: DoseForm) {
  return stockDrugCode
    ? 'Earliest expiry first. If wards are also issued this vaccine from the pharmacy, doses given from ward stock should be recorded as “Not from pharmacy”.'
    : 'Linked: giving a dose takes it from pharmacy stock, earliest expiry first.';
}

/** One dose of the schedule: when it is due, and from which item of the pharmacy it comes. */
export function DoseEditor({ dose, stock, onRemove, onClose, onSaved }: DoseEditorProps) {
  // A new vaccine counts as the hospital's own, so its name, dose, route, site and last day can be
  // typed. For a dose from another source these fields are hidden and only the hospital's settings
  // for it are saved.
  const isOwn = !dose || dose.source === 'hospital';
  // Stays undefined for a new vaccine, which is what makes the dialog title fall back to the "Add
  // a vaccine" text.
  const name = dose && `${dose.vaccineName} ${dose.doseNumber}`;
  const draft = useDraft({
    first: dose ? doseForm(dose) : NEW_DOSE,
    // The last day has no field when the dose isn't the hospital's own, so the stored limit is
    // handed to the check beside the form. The final argument is true only when a vaccine is being
    // added.
    check: form => checkDose(form, isOwn, dose?.ageRangeMaxDays, !dose),
    save: async form => {
      // Adding ends here with a single create call. The update calls below need the _id of a
      // stored dose.
      if (!dose) {
        await immunizationService.createFacilityVaccine(newVaccineOf(form));
        return `${form.vaccineName.trim()} ${form.doseNumber.trim()} added. New babies will get it on their plan.`;
      }
      // An own dose is saved in two steps, first the vaccine itself and then this hospital's
      // setting for it. They are awaited in turn, so when the first is rejected the second isn't
      // sent. Other doses skip straight to the setting.
      if (isOwn) await immunizationService.updateFacilityVaccine(dose._id, vaccineOf(form, dose));
      await immunizationService.updateFacilitySetting(dose._id, settingOf(form, dose));
      return `${name} saved.`;
    },
    // The save already returns the finished sentence, so it is passed through as it stands.
    done: text => text,
    failed: dose ? 'Could not save this dose.' : 'Could not add this vaccine.',
    // The parent is told to reload before the dialog goes away, so the list behind it is on its
    // way to the new values.
    onDone: () => {
      onSaved();
      onClose();
    },
  });
  const { field, tick, values } = draft;
  // Compares the typed age with the default, so the hint follows the field while typing: with a
  // default of 42, typing 45 adds the WHO default to the description and typing 42 again removes
  // it. An empty field shows its example text instead.
  const isMoved =
    dose && !isOwn && dose.defaultAgeInDays !== undefined && values.ageInDays !== dose.defaultAgeInDays;
  // A select can show only a value it has an option for. When the linked code isn't in the stock
  // list, an extra option is put in front for it, so the present link stays visible and can be
  // kept. The test uses the stored code, so that option remains even after another item is chosen.
  const isListed = !dose?.stockDrugCode || stock.some(item => item.drugCode === dose.stockDrugCode);
  // An empty field becomes 0, which like 1 reads as one unit per dose. Above 1 the hint speaks of
  // vials and the open-vial hours appear; hours already filled in keep that field visible at 1
  // too.
  const perUnit = Number(values.dosesPerUnit);
  // Shown as placeholder and in the hint only. It isn't put into the form, so an empty field stays
  // empty until somebody types.
  const defaultHours = dose?.defaultOpenVialHours;
  return (
    <FormDialog
      title={name ?? 'Add a vaccine to this hospital’s schedule'}
      sub={
        dose
          ? undefined
          : 'For a vaccine the WHO schedule doesn’t cover, e.g. typhoid conjugate or a booster. Add each dose separately.'
      }
      size={680}
      draft={draft}
      submit={dose ? 'Save' : 'Add vaccine'}
      onClose={onClose}
    >
      <SimpleGrid cols={2} mb="md">
        {isOwn && (
          <>
            <TextInput
              label="Vaccine"
              withAsterisk
              maxLength={120}
              placeholder="e.g. Typhoid conjugate"
              {...field('vaccineName')}
            />
            <TextInput label="Dose" withAsterisk maxLength={60} {...field('doseNumber')} />
            <TextInput label="Route" maxLength={60} placeholder="e.g. Intramuscular" {...field('route')} />
            <TextInput label="Site" maxLength={60} placeholder="e.g. Left thigh" {...field('site')} />
          </>
        )}
        <NumberField
          label="Due at (days old)"
          withAsterisk
          decimals={0}
          min={0}
          max={OLDEST_DAYS}
          description={
            values.ageInDays === ''
              ? 'e.g. 270 = 9 months'
              : `${formatAgeInDays(values.ageInDays)}${isMoved ? ` · WHO default ${ownAge(dose.defaultAgeInDays)}` : ''}`
          }
          {...field('ageInDays')}
        />
        {isOwn && (
          <NumberField
            label="Last day it may be given (optional)"
            decimals={0}
            min={0}
            max={OLDEST_DAYS}
            description={values.ageRangeMaxDays === '' ? 'No limit' : formatAgeInDays(values.ageRangeMaxDays)}
            {...field('ageRangeMaxDays')}
          />
        )}
        {!dose && (
          <TextInput
            label="CVX code (optional)"
            maxLength={20}
            description="for FHIR records"
            {...field('vaccineCode')}
          />
        )}
      </SimpleGrid>
      {dose && (
        <>
          <Select
            label="Pharmacy item"
            description={linkHint(values)}
            clearable
            placeholder="Not linked — nurse types the lot number"
            data={[
              ...(isListed
                ? []
                : [
                    {
                      value: dose.stockDrugCode,
                      label: `${dose.stockName || dose.stockDrugCode} (not in stock list)`,
                    },
                  ]),
              ...stock.map(item => ({ value: item.drugCode, label: stockOption(item) })),
            ]}
            mb="md"
            {...choiceOf(draft, 'stockDrugCode')}
          />
          {values.stockDrugCode && (
            <SimpleGrid cols={2} mb="md">
              <NumberField
                label="Doses in one stock unit"
                decimals={0}
                min={1}
                max={50}
                description={
                  perUnit > 1
                    ? `One vial gives ${perUnit} doses; the first dose opens it.`
                    : 'Each dose takes one unit.'
                }
                {...field('dosesPerUnit')}
              />
              {(perUnit > 1 || values.openVialHours !== '') && (
                <NumberField
                  label="Open vial can be used for (hours)"
                  decimals={0}
                  min={1}
                  max={720}
                  placeholder={defaultHours === undefined ? undefined : String(defaultHours)}
                  description={`Empty uses the WHO rule${defaultHours === undefined ? '' : ` (${hoursText(defaultHours)})`}. Leftover doses are not used after this.`}
                  {...field('openVialHours')}
                />
              )}
            </SimpleGrid>
          )}
        </>
      )}
      <Checkbox label={dose ? 'Mandatory at this hospital' : 'Mandatory'} mb="md" {...tick('isMandatory')} />
      {dose && (
        <Textarea
          label="Note for staff (optional)"
          maxLength={1000}
          placeholder="e.g. Give before discharge"
          {...field('notes')}
        />
      )}
      {onRemove && (
        <Button variant="subtle" color="red" mt="md" onClick={onRemove}>
          Remove from schedule
        </Button>
      )}
    </FormDialog>
  );
}
