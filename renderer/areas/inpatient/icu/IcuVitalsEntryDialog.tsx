/*
 * Lets staff type vital signs and ventilator settings for one ICU stay or several, and save them
 * together. One useMeasures instance in Entry holds what is typed for everybody; each patient's
 * section draws its share through measures.of(stay). With one stay, the fields sit in the
 * VitalsDay table beside values that are reloaded while the dialog stands open; with several, a
 * plain section is drawn for each. Both layouts end in the collapsible ventilator part. Checking,
 * the writes and the closing words come from entryRules, and the title, limits and fields follow
 * from facts of the stay.
 */
import { Button, Text } from '@mantine/core';
import { useState } from 'react';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { countMeasures } from '#core/clinical/measureRules';
import { limitsNote } from '#core/clinical/vitalLimits';
import { counted } from '#core/display/counts';
import { idOf } from '#core/kit/answers';
import { MeasureFields } from '#ui/clinical/MeasureFields';
import { MeasuresDialog } from '#ui/clinical/MeasuresDialog';
import { useMeasures } from '#ui/clinical/useMeasures';
import { useLoaded } from '#ui/data/useLoaded';
import { PatientTitle } from '#ui/people/PatientBar';
import { PersonAvatar } from '#ui/people/PersonAvatar';
import { patientAge, patientNumber } from '#ui/people/patientFacts';
import { type IcuAdmission, icuAdmissionsService } from '../services/icuAdmissionsService';
import { checkEntry, entryWrites, failedText, MACHINE_FIELDS, savedText } from './entryRules';
import { icuVitalFields } from './icuVitals';
import { bedOfStay, contextOfStay, icuPerson } from './stayFacts';
import { LastVentilatorSetting } from './VentilatorSettings';
import { VitalsDay } from './VitalsDay';
import { criticalIn } from './waitingVitals';

interface IcuVitalsEntryDialogProps {
  isOpen?: boolean;
  /**
   * Exactly one stay gives the wide layout with the day's table. Any other number, an empty list
   * included, gives the list of sections.
   */
  admissions: readonly IcuAdmission[];
  /**
   * Called both when the dialog is dismissed and when useMeasures reports that it is done.
   */
  onClose: () => void;
  /** After anything was saved, also where another part failed. */
  onSuccess?: () => void;
}

/**
 * The stay with its identifier made plain as `id`, which serves as the React key, as the key for
 * loading the history and as the target of the writes.
 */
type Person = IcuAdmission & { id: string };

/** Vital signs and ventilator settings, of one patient beside the last day, or of several at once. */
export function IcuVitalsEntryDialog({ isOpen = true, ...props }: IcuVitalsEntryDialogProps) {
  // A closed dialog is unmounted, not hidden: Entry's hooks stop, its polling ends, and what was
  // typed is gone at the next opening.
  return isOpen ? <Entry {...props} /> : null;
}

function Entry({ admissions, onClose, onSuccess }: IcuVitalsEntryDialogProps) {
  const people = admissions.map(stay => ({ ...stay, id: idOf(stay) }));
  const [only] = people;
  // The second test is there for the type checker: it narrows `only`, so that the title and the
  // bed can use it without a further check.
  const isOne = people.length === 1 && only !== undefined;
  // Goes into the message after saving: the name for one stay, "3 patients" for three.
  const who = isOne ? only.patient.name || 'the patient' : `${people.length} patients`;
  // One instance for all the people, so that a single press on Save Vitals covers every section.
  // The callbacks get the person they are asked about, because limits and fields differ from stay
  // to stay.
  const measures = useMeasures<Person>({
    people,
    // The vital fields depend on age, so two people in the same dialog may have different ones.
    // The ventilator fields are always in the list, even while their part is folded away; without
    // that, hidden settings would not be among the fields that are handled here.
    fields: person => [...icuVitalFields(contextOfStay(person).ageDays), ...MACHINE_FIELDS],
    check: checkEntry,
    // Critical values are judged in the context of their own stay and handed over with the name,
    // so that in a list of several it is clear whose they are.
    criticalOf: (person, values) => ({
      name: person.patient.name || 'the patient',
      critical: criticalIn(values, contextOfStay(person)),
    }),
    writes: (person, values, recordedAt) => entryWrites(person.id, values, recordedAt),
    done: outcome => savedText(who, outcome),
    failed: failedText,
    onSaved: () => onSuccess?.(),
    onDone: onClose,
  });
  return (
    <MeasuresDialog
      title={isOne ? <OneTitle stay={only} /> : 'ICU / HDU Vitals Entry'}
      sub={`Record vitals for ${counted(people.length, 'patient')}${
        isOne ? ` · Bed ${bedOfStay(only)}` : ''
      }`}
      size={isOne ? 'min(1320px, 97vw)' : 1000}
      onClose={onClose}
      measures={measures}
      submit="Save Vitals"
    >
      {isOne ? (
        <BesideTheDay stay={only} measures={measures} />
      ) : (
        people.map(stay => <OfOne key={stay.id} stay={stay} measures={measures} />)
      )}
    </MeasuresDialog>
  );
}

/**
 * A component of its own because it calls a hook: Entry needs the allergies only for a single
 * patient, and hooks may not be called conditionally.
 */
const OneTitle = ({ stay }: { stay: IcuAdmission }) => {
  const person = icuPerson(stay);
  return (
    <PatientTitle
      title="ICU / HDU Vitals Entry"
      patient={person}
      allergies={usePatientAllergies(person).allergies}
    />
  );
};

interface OfOneProps {
  stay: Person;
  /**
   * The instance is passed down whole instead of being made again here; a second useMeasures call
   * would hold separate values that the Save button of the dialog knows nothing of.
   */
  measures: ReturnType<typeof useMeasures<Person>>;
}

/** Each new value stands beside the last one and the line of the day. */
function BesideTheDay({ stay, measures }: OfOneProps) {
  // Loaded again on an `icuVitals` change and every 15 seconds. Only the earlier values are
  // replaced; what is being typed lives in `measures`. The error is shown only while there is no
  // data at all, so a failed reload leaves the last known values standing.
  const history = useLoaded({
    choice: [stay.id],
    load: signal => icuAdmissionsService.getVitalsHistory(stay.id, signal),
    // A colleague may measure meanwhile: "latest" has to be theirs.
    changes: ['icuVitals'],
    every: 15_000,
  });
  const context = contextOfStay(stay);
  // Spread into a separate MeasureFields for each row of the table, which gets just that one
  // field. The group is removed from it because the table already prints the group as a heading.
  const own = measures.of(stay);
  return (
    <>
      {Boolean(history.error) && !history.data && (
        <Text size="sm" c="red.8" mb="xs" role="alert">
          The earlier values could not be loaded. New ones can be saved anyway.
        </Text>
      )}
      <Text size="xs" c="gray.7" mb={6}>
        {limitsNote(context.ageDays)}
      </Text>
      <VitalsDay
        fields={icuVitalFields(context.ageDays)}
        readings={history.data ?? []}
        context={context}
        entry={field => <MeasureFields {...own} fields={[{ ...field, group: undefined }]} />}
      />
      <VentilatorPart stay={stay} measures={measures} />
    </>
  );
}

function OfOne({ stay, measures }: OfOneProps) {
  // The same fallback serves the heading, the avatar and the label of the section, so a stay
  // without a name can still be told apart by the bed beside it.
  const name = stay.patient.name || 'Unknown';
  const person = icuPerson(stay);
  const own = measures.of(stay);
  return (
    <section className="icu-person" aria-label={name}>
      <header>
        <PersonAvatar name={name} size={32} />
        <strong>{name}</strong>
        <Text span size="sm" c="gray.7">
          {[`Bed ${bedOfStay(stay)}`, patientNumber(person), patientAge(person)].filter(Boolean).join(' · ')}
        </Text>
      </header>
      <MeasureFields {...own} fields={icuVitalFields(contextOfStay(stay).ageDays)} person={name} />
      <VentilatorPart stay={stay} measures={measures} />
    </section>
  );
}

/** Closing it keeps what was typed, and that is still saved. */
function VentilatorPart({ stay, measures }: OfOneProps) {
  // Governs only what is visible. LastVentilatorSetting is mounted while this is true, so a list
  // of many patients loads ventilator histories only for the parts somebody opened.
  const [isOpen, setOpen] = useState(false);
  const own = measures.of(stay);
  // Two sources: texts that countMeasures refuses, and problems recorded for a ventilator field.
  // Either one brings up the red line while the part is closed, since the marks at the fields
  // themselves can't be seen then.
  const isWrong =
    countMeasures(MACHINE_FIELDS, own.texts).refused > 0 ||
    MACHINE_FIELDS.some(({ key }) => own.problems[key]);
  return (
    <div style={{ marginTop: 8 }}>
      <Button
        variant="subtle"
        size="compact-sm"
        mb="xs"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      >
        {isOpen ? 'Hide Ventilator Settings' : 'Add Ventilator Settings'}
      </Button>
      {!isOpen && isWrong && (
        <Text span size="sm" c="red.8" role="alert">
          A ventilator setting is missing or wrong.
        </Text>
      )}
      {isOpen && (
        <>
          <LastVentilatorSetting stayId={stay.id} />
          <MeasureFields {...own} fields={MACHINE_FIELDS} person={stay.patient.name} />
        </>
      )}
    </div>
  );
}
