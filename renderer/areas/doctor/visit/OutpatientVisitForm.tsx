/*
 * Lays out the consultation of one outpatient and connects its parts to `useVisitForm`, which
 * holds the notes, the words to choose from, the prescriptions and the saving. Edits go to the
 * hook through `change`, and its state comes back as props of the cards. Both save buttons pass
 * through the local `save`, which first looks for a refused entry among the vital signs. Once the
 * visit is recorded its notes, measurements and diagnoses are locked, while the prescriptions stay
 * open for what is still to be sent.
 */
import { Alert, Button, Text, Textarea, UnstyledButton } from '@mantine/core';
import { IconAlertCircle, IconCircleCheck, IconCircleDashed } from '@tabler/icons-react';
import { useRef } from 'react';
import { PatientFormsBar, useFormsBarReady } from '#areas/forms/shared/PatientFormsBar';
import { PatientView } from '#areas/patients/shared/patientParts';
import { MeasuredBefore } from '#areas/patients/shared/vitals/MeasuredBefore';
import { ageDaysOf, limitsNote } from '#core/clinical/vitalLimits';
import { asText, idOf } from '#core/kit/answers';
import { MeasureFields } from '#ui/clinical/MeasureFields';
import { ActionError } from '#ui/data/ActionError';
import { Below } from '#ui/data/Below';
import { holdsRefusedEntry } from '#ui/inputs/typedEntry';
import { PageCard } from '#ui/page/PageCard';
import { PatientBar } from '#ui/people/PatientBar';
import { patientDeath } from '#ui/people/patientIdentity';
import type { OrderPatient } from '../shared/orderTypes';
import { ChipChoice } from './ChipChoice';
import { DiagnosisCard } from './DiagnosisCard';
import { PrescriptionCard } from './PrescriptionCard';
import { ToldAtDesk } from './ToldAtDesk';
import { useVisitForm } from './useVisitForm';
import type { SectionState, VisitSection } from './visitSections';
import '../prescribing/prescribing.css';
import './visit.css';

/** A visit that stays open across several saves. */
export interface OpenVisit {
  id: string;
  /**
   * The type promises nothing about the shape, so whoever uses a draft has to read it with care:
   * fields may be absent.
   */
  draft?: unknown;
  /** The colleague who began it; missing where it is one's own. */
  begunBy?: string;
}

export interface OutpatientVisitFormProps {
  patient: OrderPatient;
  /**
   * Left out for a visit that nobody has begun to save; the forms bar then gets no encounter id.
   */
  openVisit?: OpenVisit;
  /** The appointment from which the doctor has opened the patient. */
  appointmentId?: string;
  /**
   * Told `keptOpen: true` after "Save, keep open", and false once the visit has ended.
   */
  onSaved?: (result: { keptOpen: boolean }) => void;
  onClose: () => void;
}

/**
 * Being a full record of the states, this stops compiling when a state is added without an icon.
 */
const ICONS: Record<SectionState, typeof IconCircleCheck> = {
  done: IconCircleCheck,
  open: IconCircleDashed,
  missing: IconAlertCircle,
};

/**
 * Brings a part of the visit into view and puts the cursor into its first field. If no element has
 * the id, nothing happens.
 */
function goTo(id: string): void {
  // The ids are written out in the markup below, for instance "vitals" becomes `visit-vitals`.
  // Renaming one there without the section's id breaks the jump silently.
  const section = document.getElementById(`visit-${id}`);
  section?.scrollIntoView({ block: 'center' });
  // Focusing normally scrolls by itself, which would undo the centring just asked for; hence
  // `preventScroll`.
  section?.querySelector<HTMLElement>('textarea, input')?.focus({ preventScroll: true });
}

/**
 * The steps are buttons that jump and do not hide anything. The draft text has the role "status",
 * so that screen readers announce it when it changes.
 */
const Sections = ({ of, draft }: { of: readonly VisitSection[]; draft: string }) => (
  <nav className="vs-steps" aria-label="Parts of the visit">
    {of.map(({ id, name, state, open }) => {
      const Icon = ICONS[state];
      return (
        <UnstyledButton key={id} data-state={state} onClick={() => goTo(id)}>
          <Icon size={16} aria-hidden="true" />
          {name} {open && <span>{open}</span>}
        </UnstyledButton>
      );
    })}
    <Text size="xs" c="dimmed" ml="auto" role="status">
      {draft}
    </Text>
  </nav>
);

/**
 * The first word of each pair is the field in the notes, the second its label. `as const` keeps
 * the field names literal, so that `notes[name]` is checked against the notes.
 */
const NOTES = [
  ['subjective', 'Subjective'],
  ['objective', 'Objective'],
  ['assessment', 'Assessment'],
  ['plan', 'Plan'],
] as const;

/** One consultation of an outpatient: left what one hears and measures, right what one decides. */
export function OutpatientVisitForm(props: OutpatientVisitFormProps) {
  const { patient } = props;
  // Gets all the props, since the appointment and the two callbacks are not used in this component
  // itself.
  const form = useVisitForm(props);
  // `isRecorded` means that the visit itself is saved though something may be left over. It
  // changes the label of the main button and switches off "Save, keep open".
  const { notes, change, words, saving, isRecorded } = form;
  const ageDays = ageDaysOf(patient);
  // An empty answer stands for a living patient. Otherwise both save buttons are off, and the
  // trial alerts and the forms bar are not drawn.
  const isDead = patientDeath(patient) !== '';
  const vitals = useRef<HTMLDivElement>(null);
  const bar = useFormsBarReady();
  /** A weight that can hardly be waits for its answer: the doses of this visit go by it. */
  const save = (keepOpen: boolean) => {
    // The refused entry is looked up in the fields on the page, because the form's state is not
    // asked for it here. While the vital signs are not mounted yet there is nothing to look
    // through, and the save goes ahead.
    if (!vitals.current || !holdsRefusedEntry(vitals.current)) form.save(keepOpen);
  };
  // The lock is made by two `fieldset` elements, which disable the controls inside them at once.
  // The prescriptions stand outside both on purpose of the retry: a medicine that failed can still
  // be signed or sent after the visit is recorded. Moving that card into a `fieldset` would block
  // "Save what is left".
  return (
    <>
      <PatientBar
        patient={patient}
        {...form.known}
        onBack={form.leave}
        backLabel="Back to the chart"
        actions={
          <>
            <Button
              variant="default"
              disabled={saving.busy || isRecorded || isDead || form.rx.checking}
              onClick={() => save(true)}
            >
              Save, keep open
            </Button>
            <Button loading={saving.busy || form.rx.checking} disabled={isDead} onClick={() => save(false)}>
              {isRecorded ? 'Save what is left' : 'Save and end visit'}
            </Button>
          </>
        }
      >
        <Sections of={form.sections} draft={form.draftText} />
      </PatientBar>
      <ActionError of={saving} />
      {props.openVisit?.begunBy && (
        <Alert mb="md">
          {props.openVisit.begunBy} began this visit. Check the notes and medicines that stand here before you
          sign for them.
        </Alert>
      )}
      {isDead && (
        <Alert color="critical" mb="md">
          This patient has died: no visit can be recorded.
        </Alert>
      )}
      {!isDead && (
        <PatientView
          view="trialAlerts"
          patientId={idOf(patient)}
          department={asText(patient.department)}
          encounterType="outpatient"
        />
      )}
      {!isDead && (
        <PatientFormsBar
          touchpoint="opd.consultation"
          also={['opd.triage']}
          patientId={idOf(patient)}
          patient={patient}
          encounterId={props.openVisit?.id}
          encounterType="OPD"
          onReady={bar.onReady}
        />
      )}
      <Below of={isDead ? [] : [bar.ready, words.settled]}>
        <div className="vs-sheet">
          <fieldset disabled={isRecorded}>
            <div id="visit-complaint">
              <PageCard
                title="Complaint"
                tools={<ToldAtDesk patientId={idOf(patient)} reason={form.toldAtDesk} />}
              >
                <Textarea
                  aria-label="Chief complaint"
                  autosize
                  minRows={2}
                  mb="xs"
                  value={notes.complaint}
                  onChange={event => change({ complaint: event.currentTarget.value })}
                />
                <ChipChoice
                  label="Category"
                  options={words.categories}
                  chosen={notes.categories}
                  onChange={categories => change({ categories })}
                />
                <Text size="sm" fw={600} mt="sm" mb={6}>
                  Symptoms
                </Text>
                <ChipChoice
                  label="Symptoms"
                  options={words.symptoms}
                  chosen={notes.symptoms}
                  onChange={symptoms => change({ symptoms })}
                />
              </PageCard>
            </div>
            <div id="visit-vitals" ref={vitals}>
              <PageCard title="Vital signs">
                <MeasureFields {...form.vitals} />
                <MeasuredBefore patientId={idOf(patient)} owner={patient} />
                {ageDays === undefined && (
                  <Text size="xs" c="dimmed">
                    {limitsNote(ageDays)}
                  </Text>
                )}
              </PageCard>
            </div>
            <div id="visit-notes">
              <PageCard title="Notes">
                <div className="vs-notes">
                  {NOTES.map(([name, label]) => (
                    <Textarea
                      key={name}
                      label={label}
                      autosize
                      minRows={2}
                      value={notes[name]}
                      onChange={event => change({ [name]: event.currentTarget.value })}
                    />
                  ))}
                </div>
              </PageCard>
            </div>
          </fieldset>
          <div>
            <fieldset disabled={isRecorded} id="visit-diagnoses">
              <DiagnosisCard notes={notes} change={change} usual={words.diagnoses} />
            </fieldset>
            <div id="visit-prescriptions">
              <PrescriptionCard form={form} patientId={idOf(patient)} />
            </div>
          </div>
        </div>
      </Below>
    </>
  );
}
