/*
 * Lets the doctor fill in one medicine of the draft, from its route to its repeats. The values
 * live in the draft and each edit goes out through `change`, often with a second field: another
 * route or unit empties the dose, and a frequency passes through `withFrequency`. The form,
 * strength and drug of the draft narrow what is offered. Start, priority and repeats are folded
 * into one sentence by `Later`, which on a ward tells the hour of the first dose instead of the
 * starting day.
 */
import { Button, Input, Select, Text, TextInput } from '@mantine/core';
import { useEffect, useRef, useState } from 'react';
import { splitDrugStrength } from '#areas/pharmacy/services/medicineNames';
import { routesOf } from '#areas/pharmacy/services/routesOfForm';
import { ORDER_PRIORITY_OPTIONS } from '#areas/pharmacy/vocabulary';
import { firstAfterToday } from '#core/clinical/doseHours';
import { wordedDose, wordedUnit } from '#core/clinical/medicineFacts';
import { formatOpsDateShort, minutesOf, wallTimeOf } from '#core/display/facilityTime';
import { addDays, formatDay, hospitalDay, onHospitalClock } from '#core/kit/dates';
import { twoDigits } from '#core/kit/words';
import { useMinute } from '#ui/data/useMinute';
import { ChoiceChips } from '#ui/inputs/ChoiceChips';
import { DateInput } from '#ui/inputs/DateInput';
import { NumberText } from '#ui/inputs/NumberText';
import { ChildDose } from './ChildDose';
import { doseCheckOf, isUnitPossible, rhythmOf, unitsFor } from './doseWarnings';
import {
  doseInStrength,
  type PrescriptionDraft,
  toMedicationOrderBody,
  withFrequency,
} from './prescriptionDraft';
import type { Prescriptions } from './usePrescriptions';

/**
 * Offered after the units that `unitsFor` names for the medicine, and only where `isUnitPossible`
 * agrees.
 */
const UNITS = ['mg', 'g', 'mcg', 'mL', 'units', 'tablets', 'capsules', 'puffs', 'drops', 'sachets'];

/** Route, dose and frequency, in this order: what comes later depends on what comes before. */
export function MedicineFields({ of, isOnWard = false }: { of: Prescriptions; isOnWard?: boolean }) {
  const { draft, change, problems, frequencies, routes } = of;
  // Only routes that go with the dosage form are offered. If none of the vocabulary is among them,
  // the field falls back to the whole vocabulary, as it is required and could not be filled
  // otherwise.
  const possible = routesOf(draft.dosageForm);
  const fitting = routes.filter(({ value }) => possible.includes(value));
  // The strength is read out of the drug's name. The button made from it appears only while no
  // dose is typed, no weight is known and its unit is possible for the draft.
  const usual = doseInStrength(splitDrugStrength(draft.drug).strength);
  const rhythm = draft.drug ? rhythmOf(draft) : undefined;
  const isPossible = (unit: string) => isUnitPossible(draft, unit);
  // A set keeps the first place of each value, so the draft's own unit leads and is not listed
  // twice: 'mg' in the draft and ['mg', 'tablets'] from `unitsFor` begin as 'mg', 'tablets'. The
  // draft's unit is taken unfiltered, so that the field can show it in any case; an empty one is
  // dropped where the options are made.
  const units = [...new Set([draft.doseUnit, ...unitsFor(draft), ...UNITS.filter(isPossible)])];
  const dose = useRef<HTMLInputElement>(null);
  // Used like a ref: the object stays the same and is changed in place, which causes no render. It
  // starts with the drug of the first render, so a medicine that is there already does not count
  // as newly chosen.
  const [shown] = useState({ drug: draft.drug });
  // Whoever chose a medicine goes on with its dose; a form that was only opened takes no focus.
  useEffect(() => {
    // Without a route the focus stays where it is, since the route comes before the dose.
    // `preventScroll` keeps the page from jumping under the reader.
    if (draft.drug && draft.drug !== shown.drug && draft.route) dose.current?.focus({ preventScroll: true });
    // Noted even when no focus was given. A route chosen later for the same drug therefore does
    // not pull the focus away to the dose.
    shown.drug = draft.drug;
  }, [draft.drug, draft.route, shown]);
  // Each of these names is a key of the draft and of the problems alike, so one name binds value,
  // change and error.
  const text = (name: 'duration' | 'quantityToDispense' | 'instructions' | 'customFrequency') => ({
    value: draft[name],
    onChange: (event: { currentTarget: HTMLInputElement }) => change({ [name]: event.currentTarget.value }),
    error: problems[name],
  });
  return (
    <>
      <div className="rx-fields">
        <Select
          label="Route"
          withAsterisk
          data={[...(fitting.length > 0 ? fitting : routes)]}
          value={draft.route || null}
          // Another way into the body is another dose; what was typed before the first one is meant for it.
          onChange={route =>
            change({ route: route ?? '', ...(draft.route && route !== draft.route && { dose: '' }) })
          }
          error={problems.route}
        />
        <NumberText
          label="Dose"
          withAsterisk
          ref={dose}
          value={draft.dose}
          onChange={dose => change({ dose })}
          error={problems.dose}
        />
        <Select
          label="Unit"
          withAsterisk
          data={units.filter(Boolean).map(value => ({ value, label: wordedUnit(value) }))}
          value={draft.doseUnit || null}
          allowDeselect={false}
          // A number keeps its meaning only with its unit.
          onChange={unit => change({ doseUnit: unit ?? '', ...(draft.doseUnit && { dose: '' }) })}
          error={problems.doseUnit}
        />
      </div>
      {of.weight && draft.drug && (
        <ChildDose
          patientId={of.patientId}
          draft={draft}
          weight={of.weight}
          person={of.person}
          limit={doseCheckOf(draft, of.dosed)?.limit}
        />
      )}
      {/* A child's dose goes by weight, whatever a tablet holds. */}
      {usual && !of.weight && !draft.dose && isPossible(usual.doseUnit) && (
        <Text size="xs" c="dimmed" mt={-6}>
          Usual:{' '}
          <Button variant="default" size="compact-xs" onClick={() => change(usual)}>
            {wordedDose(usual.dose, usual.doseUnit)}, one {draft.dosageForm || 'unit'}
          </Button>
        </Text>
      )}
      <Input.Wrapper label="Frequency" labelElement="div" withAsterisk error={problems.frequency}>
        <ChoiceChips
          label="Frequency"
          variant="light"
          options={frequencies}
          value={draft.frequency}
          onChange={frequency => change(withFrequency(draft, frequency))}
        />
      </Input.Wrapper>
      {rhythm && draft.frequency !== 'custom' && (
        <Text size="sm" fw={600} c="yellow.9" mt={-6}>
          Usually {rhythm}.{' '}
          <Button
            variant="default"
            size="compact-xs"
            onClick={() =>
              change({
                ...withFrequency(draft, 'custom'),
                customFrequency: rhythm.startsWith('once a week') ? 'once a week, on ' : '',
              })
            }
          >
            Not every day
          </Button>
        </Text>
      )}
      {draft.frequency === 'custom' && (
        <TextInput
          label="How often"
          withAsterisk
          placeholder="once a week, on Monday"
          {...text('customFrequency')}
        />
      )}
      <div className="rx-fields">
        <TextInput
          label="Duration"
          inputMode="numeric"
          placeholder="ongoing"
          rightSection="days"
          rightSectionWidth={52}
          {...text('duration')}
        />
        <TextInput
          label="Quantity"
          inputMode="numeric"
          rightSection={draft.quantityUnit}
          rightSectionWidth={24 + 7 * draft.quantityUnit.length}
          {...text('quantityToDispense')}
        />
        <TextInput
          label="Instructions"
          placeholder={draft.frequency === 'prn' ? 'for what, at most every … hours' : 'with food'}
          {...text('instructions')}
        />
      </div>
      <Later of={of} isOnWard={isOnWard} />
    </>
  );
}

/**
 * Ordered after its hour, a medicine waits for the next day, and one of Sundays for a week: whoever wants it sooner orders a
 * dose for now as well.
 */
function firstDose(draft: PrescriptionDraft, now: Date): string {
  // No sentence without a frequency or for a later start. An empty `startDate` means today, as it
  // does in `Later`.
  if (!draft.frequency || (draft.startDate && draft.startDate !== hospitalDay())) return '';
  const day = hospitalDay();
  // The draft is turned into the order it would become, so that the hours come from the same
  // values as the order. The present time is given in minutes of the day on the hospital's clock,
  // not on that of the device.
  const first = firstAfterToday(
    toMedicationOrderBody(draft, ''),
    day,
    minutesOf(wallTimeOf(onHospitalClock(now))?.time),
  );
  if (!first) return '';
  // With today as the 4th, a first dose on the 5th at hour 20 reads "First dose tomorrow 20:00";
  // one on the 11th names its date instead. Only whole hours are told.
  const when = first.day === addDays(day, 1) ? 'tomorrow' : formatOpsDateShort(first.day);
  return `First dose ${when} ${twoDigits(first.hour)}:00`;
}

/** What is nearly always the same: said in a line, changed when asked. */
function Later({ of, isOnWard }: { of: Prescriptions; isOnWard: boolean }) {
  // Picking a priority also sets `isPriorityChosen`, which marks it as somebody's choice.
  const { draft, change, problems } = of;
  // Set to true by "Change" and not set back in here, so the fields stay open as long as the
  // component is mounted.
  const [open, setOpen] = useState(false);
  const priority = ORDER_PRIORITY_OPTIONS.find(({ value }) => value === draft.fhirPriority);
  // '1' reads "1 repeat", '3' reads "3 repeats", and a blank one "no repeats".
  const repeats = draft.numberOfRepeatsAllowed.trim();
  // Read before the early return below, because hooks must run in the same order at each render.
  const now = useMinute();
  const first = isOnWard ? firstDose(draft, now) : '';
  // A problem with the repeats unfolds the fields without being asked, as its message has a place
  // only there.
  if (!open && !problems.numberOfRepeatsAllowed)
    return (
      <Text size="sm" c="gray.7">
        {first ? <b>{first}</b> : `Starts ${formatDay(draft.startDate || hospitalDay())}`} ·{' '}
        {priority?.short ?? draft.fhirPriority} ·{' '}
        {repeats ? `${repeats} repeat${repeats === '1' ? '' : 's'}` : 'no repeats'}
        <Button variant="subtle" size="compact-xs" ml={4} onClick={() => setOpen(true)}>
          Change
        </Button>
      </Text>
    );
  return (
    <div className="rx-fields">
      <DateInput
        label="Starts"
        max=""
        value={draft.startDate || hospitalDay()}
        onChange={event => change({ startDate: event.target.value })}
      />
      <Select
        label="Priority"
        data={ORDER_PRIORITY_OPTIONS.map(({ value, label }) => ({ value, label }))}
        value={draft.fhirPriority}
        allowDeselect={false}
        onChange={fhirPriority => change({ fhirPriority: fhirPriority ?? 'routine', isPriorityChosen: true })}
      />
      <TextInput
        label="Repeats"
        inputMode="numeric"
        value={draft.numberOfRepeatsAllowed}
        onChange={event => change({ numberOfRepeatsAllowed: event.currentTarget.value })}
        error={problems.numberOfRepeatsAllowed}
      />
    </div>
  );
}
