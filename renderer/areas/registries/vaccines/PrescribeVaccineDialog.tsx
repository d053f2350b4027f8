/*
 * Puts an extra dose on a child's plan, either from the hospital's schedule or typed by hand,
 * together with a reason and a day. The schedule is loaded to fill the list of vaccines, while the
 * typed values live in a draft that checks them, saves them and then closes the dialog. The choice
 * in the list decides which fields are shown, checked and sent. If the schedule cannot be loaded,
 * typing the vaccine is still possible, so prescribing does not depend on it.
 */
import { Select, SimpleGrid, Text, Textarea, TextInput } from '@mantine/core';
import { today } from '#core/kit/dates';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { ChoiceChips } from '#ui/inputs/ChoiceChips';
import { DateInput } from '#ui/inputs/DateInput';
import { dayToSend, groupByAgeLabel } from '../services/doseStatus';
import { immunizationService } from '../services/immunizationService';
import { OTHER, PRESCRIPTION_REASONS, reasonOf, reasonOptions } from './planForms';

interface PrescribeVaccineDialogProps {
  patientId: string;
  childName: string;
  /** Doses of the schedule that are open on the plan already. */
  openTemplateIds?: ReadonlySet<string>;
  onClose: () => void;
  onDone: () => void;
}

/**
 * Stands in the list of vaccines among the ids of the templates, so it must never equal one of
 * them. The check, the save and the two extra fields all test for it.
 */
const ANOTHER = 'another';
/**
 * One set for all renders, so a caller that passes no ids does not get a new object each time.
 */
const NONE: ReadonlySet<string> = new Set();

/** A doctor asks for a dose, and says why: nurses see both. */
export function PrescribeVaccineDialog(props: PrescribeVaccineDialogProps) {
  const { patientId, childName, openTemplateIds = NONE, onClose, onDone } = props;
  const schedule = useLoaded({ load: signal => immunizationService.getFacilitySchedule(signal), every: 0 });
  // Drops entries that are both legacy and disabled. A disabled dose from another source stays and
  // is marked as outside the routine schedule, because a doctor may want just that one. Until the
  // schedule is there the list is empty, and "Another vaccine" remains.
  const offered = (schedule.data?.list ?? []).filter(dose => dose.source !== 'legacy' || dose.isEnabled);
  const draft = useDraft({
    first: {
      dose: '',
      vaccineName: '',
      doseNumber: '',
      chip: '',
      detail: '',
      dueDate: today(),
      notes: '',
    },
    // Each line adds a message under the name of its field, or nothing, since spreading false adds
    // no key. An empty object means that the draft may be saved. Name and dose number are asked
    // for when the vaccine is typed; with a template chosen they stay hidden, and a message there
    // would be seen by nobody.
    check: ({ dose, vaccineName, doseNumber, chip, detail, dueDate }) => ({
      ...(!dose && { dose: 'Which vaccine?' }),
      ...(dose === ANOTHER && !vaccineName.trim() && { vaccineName: 'Which vaccine?' }),
      ...(dose === ANOTHER && !doseNumber.trim() && { doseNumber: 'Which dose?' }),
      ...(!reasonOf(chip, detail) && { detail: 'Why does this child need it?' }),
      ...(!dueDate && { dueDate: 'When?' }),
    }),
    // Sends either a typed name and dose number or the id of a template, never both. Text typed
    // before the user went back to a template stays in the draft but is not sent. A note of spaces
    // alone is left out altogether.
    save: ({ dose, vaccineName, doseNumber, chip, detail, dueDate, notes }) =>
      immunizationService.prescribe(patientId, {
        ...(dose === ANOTHER
          ? { vaccineName: vaccineName.trim(), doseNumber: doseNumber.trim() }
          : { scheduleTemplateId: dose }),
        reason: reasonOf(chip, detail),
        dueDate: dayToSend(dueDate),
        ...(notes.trim() && { notes: notes.trim() }),
      }),
    done: 'Vaccine prescribed. The nurses will see it with your reason.',
    failed: 'Could not prescribe this vaccine.',
    // Tells the caller first, so it can take in the new dose, and closes after that.
    onDone: () => {
      onDone();
      onClose();
    },
  });
  const { field, values } = draft;
  return (
    <FormDialog
      title="Prescribe a vaccine"
      sub={`${childName} · Adds a dose to this child’s plan with your reason. Nurses see it in their vaccines-due list.`}
      size={620}
      draft={draft}
      submit="Prescribe"
      onClose={onClose}
    >
      <Select
        label="Vaccine"
        withAsterisk
        searchable
        data-autofocus
        placeholder="Choose a vaccine…"
        description={
          schedule.error && !schedule.data ? 'The schedule could not be loaded: type the vaccine.' : undefined
        }
        data={[
          ...groupByAgeLabel(offered).map(({ label, items }) => ({
            group: label,
            items: items.map(dose => {
              // A dose already open on the plan stays visible but cannot be chosen, so the doctor
              // sees why it is not on offer and does not ask for it twice.
              const isOpen = openTemplateIds.has(dose._id);
              // Being on the plan goes before being outside the routine schedule: a dose that is
              // both gets the first note, which explains why it is disabled.
              const note = isOpen
                ? ' (already on the plan)'
                : dose.isEnabled
                  ? ''
                  : ' (not in the routine schedule)';
              return {
                value: dose._id,
                disabled: isOpen,
                label: `${dose.vaccineName} — ${dose.doseNumber}${note}`,
              };
            }),
          })),
          { value: ANOTHER, label: 'Another vaccine (type it)…' },
        ]}
        mb="md"
        {...field('dose')}
      />
      {values.dose === ANOTHER && (
        <SimpleGrid cols={2} mb="md">
          <TextInput
            label="Vaccine name"
            withAsterisk
            maxLength={120}
            placeholder="e.g. Hepatitis B immunoglobulin"
            {...field('vaccineName')}
          />
          <TextInput
            label="Dose"
            withAsterisk
            maxLength={60}
            placeholder="e.g. Single dose"
            {...field('doseNumber')}
          />
        </SimpleGrid>
      )}
      <Text size="sm" fw={500} mb={6}>
        Reason
      </Text>
      <ChoiceChips
        label="Reason"
        options={reasonOptions(PRESCRIPTION_REASONS)}
        value={values.chip}
        onChange={chip => draft.change({ chip })}
        onClear={() => draft.change({ chip: '' })}
      />
      <TextInput
        aria-label="Reason in words"
        placeholder={values.chip === OTHER ? 'Why this child needs it' : 'Add detail (optional)'}
        maxLength={500}
        my="xs"
        {...field('detail')}
      />
      <DateInput label="Give on" withAsterisk min={today()} max="" {...field('dueDate')} />
      <Textarea
        mt="md"
        label="Note for the nurse (optional)"
        maxLength={1000}
        placeholder="e.g. Give within 12 hours of birth"
        {...field('notes')}
      />
    </FormDialog>
  );
}
