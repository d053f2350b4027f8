import { Button, Textarea } from '@mantine/core';
import { type KeyboardEvent, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { allergiesInWords } from '#core/clinical/allergyState';
import { contextOf, limitsNote } from '#core/clinical/vitalLimits';
import { asText } from '#core/kit/answers';
import { ActionError } from '#ui/data/ActionError';
import { Dialog } from '#ui/dialogs/Dialog';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { ChoiceChips } from '#ui/inputs/ChoiceChips';
import { DateInput } from '#ui/inputs/DateInput';
import { TimeInput } from '#ui/inputs/TimeInput';
import { holdsRefusedEntry } from '#ui/inputs/typedEntry';
import { PatientWarningTags } from '#ui/people/PatientWarningTags';
import { patientName } from '#ui/people/patientFacts';
import { patientBirth, patientMrn, patientSex } from '#ui/people/patientIdentity';
import { useAwaitedHead } from '#ui/people/useAwaitedHead';
import { usePatientAllergies } from '../services/usePatientAllergies';
import { PatientPicture } from '../shared/PatientPicture';
import { useWholePatient } from '../shared/useWholePatient';
import type { AddVitalsModalProps } from '../shared/vitals/AddVitalsModal';
import { LogWeightHeightModal } from '../shared/vitals/LogWeightHeightModal';
import { TakeBackDialog } from '../shared/vitals/TakeBackDialog';
import { useLastVitals } from './useLastVitals';
import { useVitalsEntry } from './useVitalsEntry';
import { VitalField } from './VitalField';
import { VitalTabs } from './VitalTabs';
import { type EntryType, judgedText, sugarMeant, VITAL_KINDS } from './vitalsEntryRules';
import './vitals-entry.css';

export function RecordVitalsDialog(props: AddVitalsModalProps) {
  const { onClose } = props;
  // A task knows no more than a name, and a child's values must not be judged by the limits of adults.
  const whole = useWholePatient(props.patient);
  const patient = whole.dateOfBirth ? whole : { ...whole, age: props.patient.age };
  const { draft, change, active, setActive, saved, save, isTouched } = useVitalsEntry({ ...props, patient });
  const { ways, tab } = VITAL_KINDS.find(kind => kind.type === active)!;
  const name = patientName(patient);
  const { allergies } = usePatientAllergies(patient);
  const context = contextOf(patient, draft.date);
  const judged = judgedText(draft, active, context);
  const last = useLastVitals(patient);
  const [isSizing, setIsSizing] = useState(false);
  const [isTakingBack, setIsTakingBack] = useState(false);
  const prompt = usePrompt();
  const [isFelt, setIsFelt] = useState(false);
  const [meantSugar, setMeantSugar] = useState('');
  const panel = useRef<HTMLDivElement>(null);
  /** Who picks a vital wants to type its value. With the arrows one only looks through them. */
  const choose = (type: EntryType, isPicked: boolean) => {
    // Another vital takes the place of this one: a number that nobody can read yet would be lost.
    if (panel.current && holdsRefusedEntry(panel.current)) return;
    flushSync(() => setActive(type));
    if (isPicked) panel.current?.querySelector<HTMLElement>('[data-autofocus]')?.focus();
  };
  /** Whoever confirms a number with Enter goes on to the next one: only the button saves. */
  const goOn = (event: KeyboardEvent) => {
    const isTyped = event.target instanceof HTMLInputElement && event.target.type !== 'radio';
    if (event.key !== 'Enter' || !isTyped || event.defaultPrevented) return;
    event.preventDefault();
    const values = [...(panel.current?.querySelectorAll('.ve-value') ?? [])];
    const at = values.findIndex(each => each.contains(event.target as HTMLElement));
    // The second of the two pressures.
    const second = at < 0 ? null : values[at + 1]?.querySelector('button');
    if (second) return second.focus();
    const next = VITAL_KINDS[VITAL_KINDS.findIndex(kind => kind.type === active) + 1];
    if (next) choose(next.type, true);
  };
  const saveAll = async () => {
    const { systolic, diastolic } = draft;
    // It may have been felt at the wrist; more often the second number went astray.
    const isHalf = systolic !== null && diastolic === null && !isFelt;
    if (isHalf) {
      const isMeant = await prompt.confirm({
        title: `Save ${systolic} without a diastolic pressure?`,
        message: `For ${name} only the systolic pressure was entered.`,
        confirmLabel: `Save ${systolic} alone`,
        cancelLabel: 'Enter the diastolic',
      });
      if (!isMeant) return choose('bp', true);
      setIsFelt(true);
    }
    const { sugar, sugarUnit } = draft;
    const other = sugarMeant(draft);
    const entered = `${sugar.trim()} ${sugarUnit}`;
    if (other && meantSugar !== entered) {
      const isMeant = await prompt.confirm({
        title: `Blood sugar ${entered}, or ${other}?`,
        message: `Insulin and glucose are given to ${name} by this number.`,
        confirmLabel: `It is ${entered}`,
        cancelLabel: 'Correct it',
      });
      if (!isMeant) return choose('sugar', true);
      setMeantSugar(entered);
    }
    await save.run();
  };
  const set = (part: 'ways' | 'notes', value: string) =>
    change({ [part]: { ...draft[part], [active]: value } });

  return (
    <Dialog
      title="Record vital signs"
      className="ve-dialog"
      closeLabel="Back"
      size={860}
      onClose={onClose}
      onSubmit={saveAll}
      unsaved={isTouched}
      busy={save.busy}
      foot={
        <>
          <Button variant="subtle" disabled={save.busy} onClick={() => setIsSizing(true)}>
            Weight & height
          </Button>
          <Button variant="subtle" mr="auto" disabled={save.busy} onClick={() => setIsTakingBack(true)}>
            Take back a reading
          </Button>
          <Button type="submit" loading={save.busy}>
            Save vitals
          </Button>
        </>
      }
    >
      <div className="ve-patient" {...useAwaitedHead(allergies)}>
        <PatientPicture name={name} photo={asText(patient.photo) || asText(patient.avatar)} size={36} />
        <div>
          <b>{name}</b>
          <span>{[patientBirth(patient), patientSex(patient)].join(' · ')}</span>
          <span data-allergies={allergies.kind}>{allergiesInWords(allergies)}</span>
        </div>
        <PatientWarningTags patient={patient} />
        <span>{patientMrn(patient)}</span>
      </div>
      <VitalTabs
        draft={draft}
        context={context}
        last={last.data}
        saved={saved}
        active={active}
        onChoose={choose}
      />
      <div
        ref={panel}
        role="tabpanel"
        id="ve-panel"
        aria-labelledby={`ve-tab-${active}`}
        className="ve-panel"
        onKeyDown={goOn}
      >
        {ways && (
          <ChoiceChips
            label="Measured"
            options={ways}
            value={draft.ways[active] ?? ways[0]!.value}
            onChange={value => set('ways', value)}
          />
        )}
        <VitalField type={active} draft={draft} onChange={change} />
        <output className="ve-judged" data-critical={judged.includes('critical') || undefined}>
          {judged}
          {judged && context.ageDays === undefined && ` · ${limitsNote()}`}
        </output>
      </div>
      <div className="ve-about">
        <Textarea
          label={`Note on ${tab}`}
          autosize
          minRows={1}
          maxRows={4}
          value={draft.notes[active] ?? ''}
          onChange={event => set('notes', event.target.value)}
        />
        <DateInput
          label="Date taken"
          value={draft.date}
          onChange={event => change({ date: event.target.value })}
        />
        <TimeInput
          label="Time taken"
          clock="computer"
          value={draft.time}
          onChange={event => change({ time: event.target.value })}
        />
      </div>
      {Boolean(last.error) && !last.data && (
        <p className="ve-last">What was measured before could not be loaded.</p>
      )}
      <ActionError of={save} mb={0} />
      {isSizing && (
        <LogWeightHeightModal
          patient={patient}
          visitLink={props.visitLink}
          onClose={() => setIsSizing(false)}
        />
      )}
      {isTakingBack && <TakeBackDialog patient={patient} onClose={() => setIsTakingBack(false)} />}
    </Dialog>
  );
}
