/*
 * Adds one extra dose to a single child's plan. The facility schedule is loaded only to suggest
 * vaccine names, and the name stays free text, so the form works while that list is still loading
 * or lacks the vaccine. The draft holds the typed text, checks it, sends it to the register and
 * then tells the parent.
 */
import { Autocomplete, SimpleGrid, Textarea, TextInput } from '@mantine/core';
import { today } from '#core/kit/dates';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { DateInput } from '#ui/inputs/DateInput';
import { dayToSend } from '../services/doseStatus';
import { immunizationService } from '../services/immunizationService';
import { registryService } from '../services/registryService';

interface AddPlanDoseDialogProps {
  patientId: string;
  childName: string;
  onClose: () => void;
  onDone: () => void;
}

/**
 * Every field is a string from the start, since checking and saving call trim on the values
 * without testing for undefined.
 */
const EMPTY = { vaccineName: '', doseNumber: '', dueDate: '', route: '', site: '', notes: '' };

/** One more dose for this child alone. */
export function AddPlanDoseDialog({ patientId, childName, onClose, onDone }: AddPlanDoseDialogProps) {
  const schedule = useLoaded({ load: signal => immunizationService.getFacilitySchedule(signal), every: 0 });
  // Undefined until the schedule has loaded, which gives an empty Set and no suggestions. A
  // vaccine with three enabled doses appears here three times; the Set at the field brings it down
  // to one, as Mantine does not accept duplicate options.
  const names = schedule.data?.list.filter(dose => dose.isEnabled).map(dose => dose.vaccineName);
  const draft = useDraft({
    first: { ...EMPTY, dueDate: today() },
    // Spreading false adds no key, so a valid form yields an empty object. Text of spaces alone
    // counts as missing; route, site and notes may stay blank.
    check: ({ vaccineName, doseNumber, dueDate }) => ({
      ...(!vaccineName.trim() && { vaccineName: 'Which vaccine?' }),
      ...(!doseNumber.trim() && { doseNumber: 'Which dose?' }),
      ...(!dueDate && { dueDate: 'When is it due?' }),
    }),
    save: async form => {
      const texts = Object.entries(form).map(([name, text]) => [name, text.trim()] as const);
      // Blank optional fields are left out instead of being sent as empty strings: a route of
      // spaces and the site "Left thigh" send only the site.
      const filled = Object.fromEntries(texts.filter(([, text]) => text));
      // The due date comes after the spread so that the converted day replaces the raw form text.
      const dose = { ...filled, dueDate: dayToSend(form.dueDate) };
      await registryService.addCustomVaccine(patientId, dose);
      // This sentence is what `done` passes on as the message, so it can name the dose that was
      // added.
      return `${form.vaccineName.trim()} ${form.doseNumber.trim()} added to the plan.`;
    },
    done: text => text,
    failed: 'Could not add this dose.',
    onDone: () => {
      onDone();
      onClose();
    },
  });
  const { field } = draft;
  return (
    <FormDialog
      title="Add a dose to the plan"
      sub={`${childName} · For a catch-up dose, a booster or a vaccine outside the hospital schedule. It is given later from the plan.`}
      draft={draft}
      submit="Add dose"
      onClose={onClose}
    >
      <SimpleGrid cols={2} mb="md">
        <Autocomplete
          label="Vaccine"
          withAsterisk
          data-autofocus
          maxLength={120}
          placeholder="e.g. Hepatitis B"
          data={[...new Set(names)]}
          {...field('vaccineName')}
        />
        <TextInput
          label="Dose"
          withAsterisk
          maxLength={60}
          placeholder="e.g. Catch-up dose"
          {...field('doseNumber')}
        />
        <DateInput label="Due on" withAsterisk max="" {...field('dueDate')} />
        <span />
        <TextInput
          label="Route (optional)"
          maxLength={60}
          placeholder="e.g. Intramuscular"
          {...field('route')}
        />
        <TextInput label="Site (optional)" maxLength={60} placeholder="e.g. Left thigh" {...field('site')} />
      </SimpleGrid>
      <Textarea label="Note (optional)" maxLength={500} {...field('notes')} />
    </FormDialog>
  );
}
