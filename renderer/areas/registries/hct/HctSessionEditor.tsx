/*
 * Leads through one HIV testing session step by step, from the first answers to completion,
 * referral and linkage to care. The parent owns the record and the open step; this editor shows
 * the form of that step and passes each save up through `onSave`. What is typed and not yet saved
 * is held in `answers`, which serves the live outcome under the tests. `Finish` works from the
 * stored record instead, so its buttons follow what has been saved. Once a session is completed or
 * voided, its forms can just be read.
 */
import { Button, Group, Text } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { useState } from 'react';
import { departmentsService } from '#areas/departments/services/departmentsService';
import type { FormAnswers } from '#areas/forms/services/formDefinition';
import type { FormInputProps } from '#areas/forms/shared/formTypes';
import { RecordForm } from '#areas/forms/shared/RecordForm';
import { CreateReferralButton } from '#areas/referrals/shared/CreateReferralButton';
import { artSite, CLINIC_REFERRALS } from '#areas/specialty/services/referralPresets';
import { specialtyOfDepartment } from '#areas/specialty/vocabulary';
import { asText } from '#core/kit/answers';
import { formatDay, today } from '#core/kit/dates';
import { vocabulary } from '#ui/badges/vocabulary';
import { useLoaded } from '#ui/data/useLoaded';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { SignaturePad } from '#ui/inputs/SignaturePad';
import { PageCard } from '#ui/page/PageCard';
import { Steps } from '#ui/page/Steps';
import { HCT_REPEAT_DAYS, HCT_TESTS, hasOwnAntibodies, hctOutcomeOf } from '../services/hctResult';
import type { HctCatalogue, HctRecord } from '../services/hctService';
import type { HctClient } from '../shared/HctOverlay';
import { CONSENT_FIELDS, HCT_STEPS, type HctStep, hctForm } from './hctForms';

export const HCT_RESULT_LEVELS = vocabulary({
  positive: ['Positive', 'urgent'],
  negative: ['Negative', 'neutral'],
  indeterminate: ['Indeterminate', 'warning'],
});

interface HctSessionEditorProps {
  /** Missing for a session that was begun and not saved yet. */
  record?: HctRecord;
  /** With what a new one begins. */
  first: FormAnswers;
  catalogue: HctCatalogue;
  client: HctClient;
  /**
   * Decides, together with the day of the test, whether antibodies count as the client's own.
   */
  dateOfBirth: string;
  /** Where the client is tested. */
  departmentId: string | undefined;
  busy: boolean;
  /** Asks where something typed here would be lost. */
  mayGo: () => Promise<boolean>;
  /** Which step is open; it stays while a new session becomes a stored one. */
  step: HctStep;
  /**
   * Called straight after a save, but from a click on a step only when `mayGo` has agreed.
   */
  onStep: (step: HctStep) => void;
  /** Reads the record once more. */
  read?: () => Promise<FormAnswers>;
  /**
   * `step` is the label of the step here, not its key.
   */
  onSave: (fields: Record<string, unknown>, step: string) => Promise<unknown>;
  onComplete: () => void;
  onVoid: () => void;
  /**
   * The note may be empty, since the prompt does not require one.
   */
  onLinkage: (note: string) => void;
  /** A referral that was made, and could not be written into the session yet. */
  unnoted?: string | undefined;
  /**
   * Gets the identifier of a new referral, and again that of `unnoted` when writing it down is
   * repeated.
   */
  onReferral: (referralId: string) => void;
  onPrint: () => void;
}

/** A signature that was drawn on the screen; one that was drawn before stays. */
function SignedField({ field, value, disabled, onChange }: FormInputProps) {
  return (
    <SignaturePad
      label={field.label}
      value={asText(value)}
      disabled={disabled}
      onChange={picture => onChange(field.code, picture)}
    />
  );
}
/**
 * Kept outside the component so that the form gets the same object at each render.
 */
const INPUTS = { signed: SignedField };

/** One session, step by step; each is saved by itself, so that nothing of it has to wait anywhere. */
export function HctSessionEditor(props: HctSessionEditorProps) {
  const { record, first, catalogue, client, busy, step, onStep, read, onSave } = props;
  // Typed values of the open step. They are laid over the stored ones for `Outcome` and are not
  // what gets saved.
  const [answers, setAnswers] = useState<FormAnswers>({});
  const isClosed = record !== undefined && (record.voided || record.status === 'completed');
  // A new session has no record yet, so its form starts from `first`; after the first save the
  // record takes over.
  const stored = record?.answers ?? first;
  // Needs an entry in `HCT_STEPS` for the open step; without one this line throws.
  const { label } = HCT_STEPS.find(({ key }) => key === step)!;
  const go = async (next: string) => {
    if (next !== step && (await props.mayGo())) {
      // Emptied before the step changes: values that were typed and given up would otherwise still
      // cover the stored ones in the outcome.
      setAnswers({});
      onStep(next as HctStep);
    }
  };
  const save = async (changes: Record<string, unknown>) => {
    // A save of the consent step sends all consent fields, not just the changed ones. Each takes
    // the change, else the stored value, else null. On other steps `consent` is false, and
    // spreading it adds nothing.
    const consent =
      step === 'c' &&
      Object.fromEntries(CONSENT_FIELDS.map(name => [name, changes[name] ?? stored[name] ?? null]));
    // An answer that was taken back is sent as such.
    await onSave({ ...consent, ...changes }, label);
  };
  const definition = hctForm(step, catalogue);
  const at = HCT_STEPS.findIndex(({ key }) => key === step);
  // The form is keyed by the step, so going to another one mounts a new form and carries no typed
  // values over. A step is marked done as soon as one of its fields has a stored answer, and none
  // is while the session has no record.
  return (
    <PageCard title={record ? record.serialNo || 'Session' : 'New session'}>
      {record?.voided && (
        <Text size="sm" c="red" mb="sm">
          Voided{record.voidReason && `: ${record.voidReason}`}
        </Text>
      )}
      <Steps
        at={step}
        onAt={next => void go(next)}
        steps={HCT_STEPS.map(each => ({
          id: each.key,
          label: each.label,
          done:
            record !== undefined &&
            hctForm(each.key, catalogue).fields.some(({ code }) => isAnswered(stored[code])),
          content: (
            <>
              {isClosed ? (
                <RecordForm key={step} definition={definition} record={stored} readOnly onSave={save} />
              ) : (
                <RecordForm
                  key={step}
                  definition={definition}
                  record={stored}
                  read={read}
                  inputs={INPUTS}
                  onSave={save}
                  onSaved={() => {
                    // The save has just succeeded, so nobody is asked before moving on. After the
                    // last step there is no next one, and the editor stays where it is.
                    const next = HCT_STEPS[at + 1];
                    if (next) onStep(next.key);
                  }}
                  onValuesChange={setAnswers}
                  done={false}
                  submitLabel={step === 'finish' ? 'Save' : 'Save and go on'}
                  footNote={
                    step === 'd' && (
                      <Outcome answers={{ ...stored, ...answers }} dateOfBirth={props.dateOfBirth} />
                    )
                  }
                />
              )}
              {step === 'finish' && record && <Finish {...props} record={record} isClosed={isClosed} />}
            </>
          ),
        }))}
      />
      {busy && (
        <Text size="sm" c="dimmed" role="status">
          Saving…
        </Text>
      )}
      <Text size="xs" c="dimmed" mt="sm">
        {client.name} · nothing of this session stays on this computer.
      </Text>
    </PageCard>
  );
}

/**
 * Starts in lower case because it follows the result badge, both in the live outcome and in
 * `Finish`.
 */
const PCR_NEEDED = 'needs a PCR: until 18 months the antibodies may be the mother’s.';

/**
 * `false` and 0 count as answers; an empty list does not.
 */
const isAnswered = (value: unknown) =>
  value !== undefined && value !== null && value !== '' && !(Array.isArray(value) && value.length === 0);

/** Tests that react, be it all or some, tell of a small child only that its mother may have HIV. */
function needsPcr(answers: FormAnswers, dateOfBirth: string): boolean {
  // The age that counts is that on the day of the test; today stands in while no date is entered.
  // A child tested at 17 months and opened again at 20 months is still judged as 17 months old.
  const isOwn = hasOwnAntibodies(dateOfBirth, asText(answers.testDate) || today());
  const results = HCT_TESTS.map(name => answers[name]);
  // Both parts are needed: an older client can also be indeterminate, but is then asked to repeat
  // the test instead of having a PCR.
  return !isOwn && hctOutcomeOf(results, isOwn) === 'indeterminate';
}

interface OutcomeProps {
  /**
   * Stored answers with the typed ones on top, so the outcome changes before anything is saved.
   */
  answers: FormAnswers;
  dateOfBirth: string;
}

/** Nobody chooses the result: it follows from the tests. */
function Outcome({ answers, dateOfBirth }: OutcomeProps) {
  const results = HCT_TESTS.map(name => answers[name]);
  const isPcrNeeded = needsPcr(answers, dateOfBirth);
  // Where a PCR is needed, this repeats the call made in `needsPcr` and gives indeterminate again.
  // In all other cases the tests are read as showing the client's own antibodies.
  const outcome = hctOutcomeOf(results, !isPcrNeeded);
  const isInvalid = results.includes('invalid');
  // Comes before the outcome, so that no result is shown while one of the tests is invalid.
  if (isInvalid)
    return (
      <span role="status">
        <IconAlertTriangle size={14} aria-hidden="true" /> An invalid test says nothing: do it again with
        another kit, and write that result in.
      </span>
    );
  // With no test filled in, the hint explains where the result comes from; with at least one, it
  // asks for another.
  if (!outcome)
    return (
      <span role="status">
        {results.some(Boolean) ? 'Another test is needed.' : 'The result follows from the tests.'}
      </span>
    );
  return (
    <span role="status">
      The tests together: <HCT_RESULT_LEVELS.Badge of={outcome} />
      {outcome === 'indeterminate' && (isPcrNeeded ? ` ${PCR_NEEDED}` : ` repeat in ${HCT_REPEAT_DAYS} days`)}
    </span>
  );
}

/**
 * Shows the stored result and the actions that fit it. A voided session keeps just its result and
 * the print button, while a completed one can still be referred, linked to care or voided.
 */
function Finish(props: HctSessionEditorProps & { record: HctRecord; isClosed: boolean }) {
  const { record, client, dateOfBirth, departmentId, busy, isClosed, unnoted } = props;
  const { onComplete, onVoid, onLinkage, onReferral, onPrint } = props;
  const prompt = usePrompt();
  const { finalResult, repeatDue, referralId, linkedAt, linkageNote, voided } = record;
  const isPositive = finalResult === 'positive' && !voided;
  const link = async () => {
    const note = await prompt.ask({
      title: `${client.name} is in care?`,
      message: 'Confirm it once the ART clinic has seen the client.',
      label: 'Note',
      placeholder: 'e.g. seen at the ART clinic today',
      required: false,
      confirmLabel: 'Confirm',
    });
    // Only `undefined` stops the linkage; an empty note confirms it too.
    if (note !== undefined) onLinkage(note);
  };
  // The departments matter just for choosing where a positive client goes for ART, so they are not
  // loaded for other results or once a referral is noted.
  const departments = useLoaded({
    when: isPositive && !referralId,
    load: signal => departmentsService.getForNewWork({}, signal),
  });
  // Until the list is there, the clinic is taken to exist. A loaded list without an HIV care
  // department, even an empty one, leads to `artSite()` instead.
  const hasClinic = departments.data?.some(each => specialtyOfDepartment(each)?.code === 'HIV_CARE') ?? true;
  const forArt = hasClinic ? CLINIC_REFERRALS.hivCare : artSite();
  // Worked out again from the stored answers, because `finalResult` alone does not tell a small
  // child's indeterminate result from that of an older client.
  const isPcrNeeded = finalResult === 'indeterminate' && needsPcr(record.answers, dateOfBirth);
  const again = isPcrNeeded
    ? { label: 'Refer for a PCR', preset: CLINIC_REFERRALS.infantPcr }
    : { label: 'Refer to day care', preset: CLINIC_REFERRALS.dayCare };
  // For a negative result this still yields the day care preset, but the button below is not drawn
  // then.
  const referral = isPositive ? { label: 'Refer for ART', preset: forArt } : again;
  // Noting and creating a referral exclude each other. While `unnoted` is set, the existing
  // referral can be written down again but no second one made; once `referralId` is stored, both
  // buttons are gone.
  return (
    <>
      {finalResult && (
        <Text size="sm" my="sm">
          Result: <HCT_RESULT_LEVELS.Badge of={finalResult} />
          {isPcrNeeded && <> {PCR_NEEDED}</>}
          {repeatDue && <> Repeat on {formatDay(repeatDue)}.</>}
          {referralId && <> Referred.</>}
          {linkedAt && (
            <>
              {' '}
              In care since {formatDay(linkedAt)}
              {linkageNote && `: ${linkageNote}`}.
            </>
          )}
        </Text>
      )}
      <Group gap="xs" mt="sm">
        {!isClosed && (
          <Button disabled={busy} onClick={onComplete}>
            Complete session
          </Button>
        )}
        {unnoted && !referralId && (
          <Button variant="default" disabled={busy} onClick={() => onReferral(unnoted)}>
            Note the referral again
          </Button>
        )}
        {(isPositive || (finalResult === 'indeterminate' && !voided)) && !referralId && !unnoted && (
          <CreateReferralButton
            patient={client}
            preset={{ ...referral.preset, fromDepartmentId: departmentId, isConfidential: true }}
            label={referral.label}
            disabled={busy}
            onCreated={onReferral}
          />
        )}
        {isPositive && !linkedAt && (
          <Button variant="default" disabled={busy} onClick={() => void link()}>
            Confirm linkage to care…
          </Button>
        )}
        <Button variant="default" onClick={onPrint}>
          Print
        </Button>
        {!voided && (
          <Button variant="subtle" color="red" disabled={busy} onClick={onVoid}>
            Void…
          </Button>
        )}
      </Group>
    </>
  );
}
