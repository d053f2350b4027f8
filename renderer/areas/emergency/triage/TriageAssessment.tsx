/*
 * Takes one emergency visit from an empty form to a recorded triage, and on to a body map if one
 * was chosen. The age and pregnancy decide the steps and with them the measured fields; what is
 * typed into these lives in a draft beside a separately chosen age. Saving first passes two
 * questions, about critical findings and about a newer triage by somebody else, and only then lets
 * the draft check, send and close. Unsaved typing is kept under the visit's id, so that a form
 * opened later for the same visit can go on with it.
 */
import { Chip, Select, TextInput } from '@mantine/core';
import { type FormEvent, useEffect, useMemo, useRef, useState } from 'react';
import { PatientFormsBar } from '#areas/forms/shared/PatientFormsBar';
import { patientService } from '#areas/patients/services/patientService';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { usePatientRecord } from '#areas/patients/services/usePatientRecord';
import { BodyMapModal } from '#areas/patients/shared/body-maps/BodyMapModal';
import { ageDaysOf, limitsNote } from '#core/clinical/vitalLimits';
import { checkPressure } from '#core/clinical/vitalMeasures';
import { counted } from '#core/display/counts';
import { serverNow } from '#core/http/serverTime';
import { asText, firstOf, idOf, recordOf } from '#core/kit/answers';
import { formatDateTime, timeNow, toIsoDay } from '#core/kit/dates';
import { isLocalId } from '#core/offline/localIds';
import { watchQueuedWrites } from '#core/offline/queuedWrites';
import { MeasureFields } from '#ui/clinical/MeasureFields';
import { SegmentChoice } from '#ui/clinical/SegmentChoice';
import { tellUnsentAlarm } from '#ui/clinical/tellUnsentAlarm';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { keptTyping, useKeptTyping } from '#ui/dialogs/keptTyping';
import { useDraft } from '#ui/dialogs/useDraft';
import { askPerson } from '#ui/dialogs/usePrompt';
import { Toast } from '#ui/feedback/Toast';
import { PatientTitle } from '#ui/people/PatientBar';
import { patientName } from '#ui/people/patientFacts';
import { criticalIn, criticalSigns } from '../services/criticalFindings';
import { emergencyService } from '../services/emergencyService';
import type { EmergencyVisit } from '../services/emergencyVisit';
import { CATEGORIES_WITH_ACTIONS } from '../services/triageCategories';
import {
  AVPU,
  GRAVE_SIGNS,
  LOOKED_AGES,
  triageSteps,
  WAITING_ACTIONS,
  WORRYING_SIGNS,
} from '../services/triageFields';
import { TRIAGE_LEVELS } from '../services/triageLevels';
import type { TriageAssessmentModalProps } from '../shared/emergencyTypes';
import { TriageLevels } from '../shared/TriageLevels';
import { LEVELS, levelOf } from '../vocabulary';
import {
  type BegunTriage,
  EMPTY_TRIAGE,
  goOnWith,
  measuredBefore,
  rangeProblem,
  triageRecordOf,
} from './triageRules';

/**
 * The mark "So far" needs the level code of an earlier triage. The form passes a priority only
 * where the visit has a triage time, so a visit not yet triaged has no level marked.
 */
const categoriesFor = (present?: string) =>
  LEVELS.map(({ category, code, level }) => ({
    value: category,
    level,
    label: TRIAGE_LEVELS[code]!,
    detail: code === present ? 'So far' : undefined,
  }));
/**
 * These values travel through the draft into the map's `initialKind` by a cast, so they have to
 * stay the same words as in `MapKind`: the compiler won't notice a difference.
 */
const BODY_MAPS = [
  { value: 'burn', label: 'Burn' },
  { value: 'injury', label: 'Injury' },
];
/**
 * Shared by the hints beside the fields and by the check before saving, so both judge a pair of
 * pressures by the same rule.
 */
const pressure = checkPressure('bloodPressureSystolic', 'bloodPressureDiastolic');

type MapKind = 'burn' | 'injury';

/** Whose map is to be drawn: the answer says it, else the visit; nobody for a triage that waits here. */
async function patientOfTriage(answer: unknown, visitId: string): Promise<string> {
  const own = asText(recordOf(answer)?.patientId);
  if (own) return own;
  // A visit that can't be read ends as an empty id instead of an error: the triage is already
  // recorded by then, and the form closes without a map.
  const visit = await emergencyService.getById(visitId).catch(() => undefined);
  return visit?.patientId ?? '';
}

/** Sorts one emergency patient by urgency. Everything starts empty; only what is entered is recorded. */
export function TriageAssessment({
  patient,
  emergencyVisitId,
  onClose,
  onSuccess,
}: TriageAssessmentModalProps) {
  // The patient whose map is drawn. It is set only after a successful save, and from then on the
  // map stands in place of the form.
  const [mapOf, setMapOf] = useState<string>();
  const patientId = idOf(patient);
  const record = usePatientRecord(patientId);
  // What was found before: whoever looks again has to see that somebody got worse.
  const visit = useLoaded({
    choice: [emergencyVisitId],
    load: signal => emergencyService.getById(emergencyVisitId, signal),
  });
  // The visit's id is part of the key, so typing begun for one visit never turns up in the form of
  // another.
  const begunAs = `triage ${emergencyVisitId}`;
  // Read once, at the first render: further down the same key is used for what is typed now, and
  // this has to remain what was found on opening.
  const [begun] = useState(() => keptTyping<BegunTriage>(begunAs) as BegunTriage | undefined);
  const [lookedAge, setLookedAge] = useState(begun?.lookedAge ?? null);
  // The loaded record wins over what the caller passed in, and `_id` comes last so that neither of
  // them can replace the id used for loading. Until the record is there the caller's data stands
  // alone.
  const person = { ...patient, ...record.data, _id: patientId };
  const { allergies } = usePatientAllergies(person);
  const knownAge = ageDaysOf(person);
  // An age from the record goes before the one chosen by looks. With neither it stays undefined,
  // which also marks the limits in the heading as a guess.
  const ageDays = knownAge ?? (lookedAge === null ? undefined : Number(lookedAge));
  const isPregnant = Boolean(record.data?.pregnancy);
  // Another age or a pregnancy brings other limits, so the steps are made anew when either
  // changes. The texts stay in the draft under their field keys meanwhile.
  const steps = useMemo(() => triageSteps(ageDays, isPregnant), [ageDays, isPregnant]);
  const fields = steps.flatMap(step => step.fields);
  const told = asText(firstOf(visit.data?.chiefComplaint, patient.chiefComplaint, patient.reasonForVisit));
  // A visit that loaded but has no triage time counts as never triaged, and no earlier values are
  // shown beside the fields.
  const before = visit.data?.triageTime ? visit.data : undefined;
  // Reached straight after a save without a map, or when the map closes. `onSuccess` therefore
  // comes late if a map is drawn, and closing the form unsaved doesn't call it.
  const finish = () => {
    onSuccess?.();
    onClose();
  };
  const draft = useDraft({
    first: EMPTY_TRIAGE,
    // Without one the patient would leave the list of those who wait for triage, and stand nowhere by urgency.
    check: ({ category }) => (category ? {} : { category: 'Choose a triage category' }),
    // What this returns decides what comes next: a patient id opens the body map, an empty text
    // closes the form. A throw before `recordTriage` means that nothing was sent.
    save: async form => {
      // Single values are checked before the pair of pressures, and only the first problem is
      // told. A pain score of 11 stops here with "Pain must be between 0 and 10."
      const problem = rangeProblem(fields, form.texts) ?? Object.values(pressure(form.texts))[0];
      if (problem) throw new Error(problem);
      // The time is taken at saving, not at opening, and from the server's clock, since triages
      // are compared by their times.
      const triage = triageRecordOf(form, fields, serverNow().toISOString());
      if (Object.keys(triage.vitals).length === 0 && !triage.triageAssessment && !triage.notes)
        throw new Error('Nothing was entered yet.');
      // The watcher tells whether the write went out or waits in the queue; `waits` decides both
      // the alarm and whether a map can follow.
      const { value, waits } = await watchQueuedWrites(() =>
        emergencyService.recordTriage(emergencyVisitId, triage),
      );
      // While the triage waits here, others can't see its critical findings, so whoever saved it
      // is told them by name.
      if (waits) tellUnsentAlarm(patientName(person), criticalIn(fields, form.texts).join(', '));
      // Of a record that could not be read nobody knows that it lacks the birth date.
      if (record.data && knownAge === undefined && lookedAge !== null)
        await keepLookedAge(patientId, lookedAge);
      // A waiting triage gets no map even if one was chosen: the empty text leads to `finish`.
      return form.bodyMap && !waits ? patientOfTriage(value, emergencyVisitId) : '';
    },
    done: 'Triage recorded',
    failed: 'Failed to save triage assessment',
    onDone: mapPatient => (mapPatient ? setMapOf(mapPatient) : finish()),
  });
  const { values, change, field } = draft;
  // The memo matters for `typedAt`: it moves only when the form or the chosen age changes. Made at
  // every render it would always look fresh, and old measurements would pass for new ones.
  const typed = useMemo<BegunTriage>(
    () => ({ form: values, lookedAge, typedAt: serverNow().toISOString() }),
    [values, lookedAge],
  );
  // With nothing unsaved, undefined is handed over instead of the typing, so an untouched or saved
  // form offers nothing to go on with.
  useKeptTyping(begunAs, draft.unsaved ? typed : undefined, draft);
  // Worked out once, from the moment of opening. Typing of 5 minutes ago comes back whole; of 20
  // minutes ago only complaint, notes and body map do, and the category has to be chosen again.
  const [goesOn] = useState(() => begun && goOnWith(begun, fields, serverNow().getTime()));
  // The ref holds the function of the first render, so the effect below can run once without
  // dependencies. Run again, it would write the old typing over what was entered since.
  const restore = useRef(() => goesOn && change(goesOn.form));
  useEffect(() => void restore.current(), []);
  // Stands in for the draft's own submit. The event has to be stopped before the first await, or
  // the browser would already have sent the form. Without a category both questions answer true,
  // and the draft's check then asks for one.
  const submit = async (event?: FormEvent<HTMLFormElement>) => {
    event?.preventDefault();
    // Built only to read the signs in the shape in which they would be sent; the empty time goes
    // nowhere. With nothing entered there is no assessment, hence the default.
    const { triageAssessment = {} } = triageRecordOf(values, fields, '');
    // In the two lowest categories worrying signs count as well; in the others only the grave ones
    // do.
    const isLowest = ['cat4', 'cat5'].includes(values.category);
    const signs = criticalSigns(
      triageAssessment,
      isLowest ? [...GRAVE_SIGNS, ...WORRYING_SIGNS] : GRAVE_SIGNS,
    );
    const critical = [...signs, ...criticalIn(fields, values.texts)];
    if (!(await isCategoryMeant(values.category, critical))) return;
    // Asked second, and only if the category was kept. The draft saves after both have agreed; a
    // refusal leaves the form open as it was.
    if (await isBelowColleague(values.category, emergencyVisitId, visit.data)) draft.submit();
  };
  // The triage is saved by now, so closing the map undrawn still ends in `finish`. The cast holds
  // because `mapOf` is set only where a kind was chosen.
  if (mapOf)
    return (
      <BodyMapModal
        patientId={mapOf}
        patientName={patientName(person)}
        encounter={{ id: emergencyVisitId, type: 'ED' }}
        initialKind={values.bodyMap as MapKind}
        onClose={finish}
      />
    );
  // The spread puts `submit` over the draft's own, so the dialog's button passes both questions.
  // The choice of age appears only once loading has ended without a known age, or it would flash
  // up for patients whose birth date is on record.
  return (
    <FormDialog
      title={<PatientTitle title="Triage" patient={person} allergies={allergies} />}
      size={1080}
      draft={{ ...draft, submit }}
      submit="Save triage"
      onClose={onClose}
    >
      <TextInput
        label="What happened"
        description={told && `At registration: ${told}`}
        size="md"
        mb="sm"
        data-autofocus
        {...field('complaint')}
      />
      <TriageLevels
        label="Triage category"
        levels={categoriesFor(visit.data?.triageTime && visit.data.priority)}
        value={values.category}
        onChange={category => change({ category })}
        error={field('category').error}
        disabled={draft.busy}
      />
      {CATEGORIES_WITH_ACTIONS.includes(values.category) && (
        <div style={{ marginTop: 8 }}>
          <Signs
            label="Done while waiting"
            choices={WAITING_ACTIONS}
            value={values.actions}
            onChange={actions => change({ actions })}
          />
        </div>
      )}
      <section className="em-part" aria-label="Vital signs and findings">
        <h3>
          Vital signs and findings{' '}
          <span className="em-limits" data-guess={ageDays === undefined || undefined}>
            {record.loading ? '' : limitsNote(ageDays)}
          </span>
        </h3>
        {knownAge === undefined && !record.loading && (
          <Select
            aria-label="How old the patient looks"
            placeholder="Choose age"
            data={LOOKED_AGES}
            value={lookedAge}
            onChange={setLookedAge}
            clearable
            maw={220}
            mb="sm"
          />
        )}
        {visit.error !== null && !visit.data && !isLocalId(emergencyVisitId) && (
          <p role="alert">
            Whether somebody has triaged the patient before, and what they found, could not be loaded.
          </p>
        )}
        {begun && goesOn && goesOn.found.length > 0 && (
          <p role="status">
            You had found until {formatDateTime(begun.typedAt)}: {goesOn.found.join(' · ')}. Look again: it is
            too old to be saved as of now.
          </p>
        )}
        {steps.map(step => (
          <div key={step.title} className="em-step">
            <h4>{step.title}</h4>
            <div>
              <MeasureFields
                fields={step.fields}
                texts={values.texts}
                problems={pressure(values.texts)}
                disabled={draft.busy}
                onChange={(key, text) => change({ texts: { ...values.texts, [key]: text } })}
              />
              {before && <Before found={measuredBefore(step.fields, before)} at={before.triageTime} />}
            </div>
            <div className="em-avpu">
              {step.signs === 'disability' && (
                <SegmentChoice
                  label="Consciousness (AVPU)"
                  options={AVPU}
                  value={values.avpu}
                  onChange={avpu => change({ avpu })}
                />
              )}
              {step.signs && (
                <Signs
                  label={`Signs: ${step.title}`}
                  choices={step.choices}
                  value={values[step.signs]}
                  onChange={signs => change({ [step.signs!]: signs })}
                />
              )}
              {!step.signs && <TextInput label="Notes" {...field('notes')} />}
            </div>
          </div>
        ))}
        <SegmentChoice
          label="Draw a body map next"
          options={BODY_MAPS}
          value={values.bodyMap}
          onChange={bodyMap => change({ bodyMap })}
        />
      </section>
      {/* Last: when it comes, no category moves under the pointer. */}
      <PatientFormsBar
        touchpoint="ed.triage"
        patientId={patientId}
        patient={person}
        encounterId={emergencyVisitId}
        encounterType="ED"
      />
    </FormDialog>
  );
}

/**
 * `at` is the time of the triage itself; a value from another moment already carries its own time
 * within its text.
 */
const Before = ({ found, at }: { found: readonly string[]; at?: string }) =>
  found.length > 0 ? (
    <p className="em-before">
      Last triage, {formatDateTime(at)}: {found.join(' · ')}
    </p>
  ) : null;

/** Whoever can't wait must not be sorted among those who can by a slip. */
async function isCategoryMeant(category: string, critical: readonly string[]): Promise<boolean> {
  const level = LEVELS.find(each => each.category === category);
  // Levels 1 and 2 are urgent enough to pass unasked. Level 4 with one critical finding is asked
  // about, and so is level 3.
  if (critical.length === 0 || !level || level.level < 3) return true;
  const word = TRIAGE_LEVELS[level.code]!;
  return askPerson({
    title: `${counted(critical.length, 'finding')} ${critical.length === 1 ? 'is' : 'are'} critical. Keep ${word}?`,
    message: critical.join(', '),
    confirmLabel: `Keep ${level.level} ${word}`,
    cancelLabel: 'Choose another category',
    danger: true,
  });
}

/** A colleague may have found somebody worse while this form was open: the newest level decides who is seen first. */
async function isBelowColleague(category: string, visitId: string, known?: EmergencyVisit): Promise<boolean> {
  const chosen = LEVELS.find(each => each.category === category);
  // Read afresh, because the visit loaded at opening can't show what happened since. If it never
  // loaded, or this reading fails, the answer is true: a lost connection must not hold up a
  // triage.
  const now = known && chosen && (await emergencyService.getById(visitId).catch(() => undefined));
  const theirs = levelOf(now?.priority);
  // The same triage time means that nobody was faster. A smaller number is more urgent: against a
  // colleague's 2, choosing 1 or 2 passes, choosing 4 is asked about.
  if (!now || !theirs || now.triageTime === known.triageTime || chosen.level <= theirs) return true;
  const word = TRIAGE_LEVELS[chosen.code]!;
  return askPerson({
    title: `Change ${theirs} ${TRIAGE_LEVELS[now.priority]} to ${chosen.level} ${word}?`,
    message: `A colleague triaged this patient ${formatDateTime(now.triageTime, 'short')}, after you had opened this form.`,
    confirmLabel: `Change to ${chosen.level} ${word}`,
    cancelLabel: 'Look again',
    danger: true,
  });
}

/** A child's age as it looks stands in the record as an estimate: all others judge by it too. */
async function keepLookedAge(patientId: string, days: string): Promise<void> {
  // Only ages marked as a child's are kept; for others the chosen age serves this form alone.
  if (!patientId || !LOOKED_AGES.some(({ value, isChild }) => value === days && isChild)) return;
  const born = timeNow();
  // `setDate` takes days below 1 and goes back over the month: 10 days before 3 March gives 21
  // February in a year without a leap day.
  born.setDate(born.getDate() - Number(days));
  // The failure is caught here, since the triage is already recorded. Thrown on, it would make the
  // whole save look failed and invite a second one.
  await patientService
    .update(patientId, { dateOfBirth: toIsoDay(born), dateOfBirthEstimated: true })
    .catch(() => Toast.warning('The triage is recorded, but the estimated age could not be kept.'));
}

/**
 * `onChange` gets the whole new choice, not the one sign that was touched.
 */
interface SignsProps {
  label: string;
  choices: readonly string[];
  value: string[];
  onChange: (value: string[]) => void;
}

/**
 * The words of a sign are its key and its stored value at once, so they have to be unique within a
 * group, and rewording one changes what is recorded.
 */
const Signs = ({ label, choices, value, onChange }: SignsProps) => (
  <Chip.Group multiple value={value} onChange={onChange}>
    <fieldset className="em-chips" aria-label={label}>
      {choices.map(sign => (
        <Chip key={sign} value={sign} size="xs" variant="outline">
          {sign}
        </Chip>
      ))}
    </fieldset>
  </Chip.Group>
);
