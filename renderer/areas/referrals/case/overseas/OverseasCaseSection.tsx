/*
 * Shows an overseas case by its stages, its facts and the steps that can be taken next, and lets
 * the user record one step at a time. `found` holds the loaded case; `step` switches the lower
 * part between the buttons of `NextSteps` and a `StepForm`. The form gets its starting values,
 * checks and payload from the rules module and sends the step itself. After a save the form
 * closes, the case is loaded again and `onChanged` tells the owner, so the new stage and its steps
 * come from the server and are not worked out here.
 */
import { Button, Checkbox, Select, Textarea, TextInput } from '@mantine/core';
import { useState } from 'react';
import { doctorsService } from '#areas/doctor/services/doctorsService';
import { asText, idOf } from '#core/kit/answers';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { useDraft } from '#ui/dialogs/useDraft';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { DateInput } from '#ui/inputs/DateInput';
import { DateTimeInput } from '#ui/inputs/DateTimeInput';
import { NumberField } from '#ui/inputs/NumberField';
import { FactList } from '#ui/page/FactList';
import { InlineForm } from '#ui/record/InlineForm';
import type { OverseasCase, Referral } from '../../services/referral';
import { referralsService } from '../../services/referralsService';
import { useRefreshed } from '../../shared/useRefreshed';
import { OVERSEAS_FUNDING_SOURCES, OVERSEAS_STAGES, OVERSEAS_STEPS, VISA_STATUSES } from '../../vocabulary';
import { CaseSection } from '../CaseSection';
import {
  buildOverseasStepPayload,
  coordinatorOptions,
  DECISION_OPTIONS,
  overseasFormOf,
  overseasSummaryRows,
  returnQuestion,
  validateOverseasStep,
} from './overseasRules';

interface OverseasCaseSectionProps {
  referral: Referral;
  refreshKey?: unknown;
  onChanged: () => void;
}

/** Treatment abroad, from the committee's decision until the patient is back. */
export function OverseasCaseSection({ referral, refreshKey, onChanged }: OverseasCaseSectionProps) {
  const id = idOf(referral);
  // The code of the step whose form is open; `undefined` shows the buttons instead. It also serves
  // as the `key` of the form, so a different step would get a fresh draft.
  const [step, setStep] = useState<string>();
  const isOverseas = referral.pathway === 'overseas';
  const found = useLoaded({
    choice: [id],
    when: isOverseas,
    // A missing case becomes `null`, which hides the section, while `undefined` still means that
    // no answer has come.
    load: async signal => (await referralsService.getOverseas(id, signal)) ?? null,
  });
  useRefreshed(found, refreshKey);
  // Stands below the hooks, which must run in the same order on every render. Only `null` ends
  // here: with `undefined` the frame is drawn and `Loaded` shows the progress or the failure.
  if (!isOverseas || found.data === null) return null;
  return (
    <CaseSection title={`Overseas case${found.data?.stageLabel ? ` · ${found.data.stageLabel}` : ''}`}>
      <Loaded from={found} failed="The overseas case could not be loaded.">
        {known =>
          known && (
            <>
              {known.stage !== 'declined' && <Stages stage={asText(known.stage)} />}
              <FactList facts={overseasSummaryRows(known)} />
              {step ? (
                <StepForm
                  key={step}
                  id={id}
                  step={step}
                  saved={known}
                  onClose={() => setStep(undefined)}
                  onSaved={() => {
                    // The form goes first, since its `saved` case is now out of date; the reload
                    // is not awaited and brings the steps that are open next.
                    setStep(undefined);
                    void found.reload();
                    onChanged();
                  }}
                />
              ) : (
                <NextSteps of={known} onStart={setStep} />
              )}
            </>
          )
        }
      </Loaded>
    </CaseSection>
  );
}

function Stages({ stage }: { stage: string }) {
  // With the stage at place 2, places 0 and 1 are done, 2 is now and the rest come later. An
  // unknown stage gives -1, so no entry is ticked or current and all count as later. The cast lets
  // `indexOf` take a plain string where the codes have a narrower type.
  const place = (OVERSEAS_STAGES.codes as readonly string[]).indexOf(stage);
  return (
    <ol className="rf-stages" aria-label="Stages">
      {OVERSEAS_STAGES.options.map(({ value, label }, index) => (
        <li
          key={value}
          data-state={index === place ? 'now' : index < place ? 'done' : 'later'}
          aria-current={index === place ? 'step' : undefined}
        >
          {index < place && '✓ '}
          {label}
        </li>
      ))}
    </ol>
  );
}

function NextSteps({ of: found, onStart }: { of: OverseasCase; onStart: (step: string) => void }) {
  // The loaded case says which steps are open, and a missing list counts as none. That is why the
  // committee hint depends on it: whoever may decide sees a button, the others see whom they are
  // waiting for.
  const steps = found.availableSteps ?? [];
  return (
    <>
      {found.stage === 'committee' && steps.length === 0 && (
        <p className="rf-hint">Waiting for the medical committee (an Admin of the referring facility).</p>
      )}
      {found.stage === 'returned' && (
        <p className="rf-hint">The patient is back: record the outcome of the referral.</p>
      )}
      {steps.length > 0 && (
        <div className="rf-tools">
          {steps.map(step => (
            <Button key={step} size="xs" variant="default" onClick={() => onStart(step)}>
              {OVERSEAS_STEPS.label(step)}
            </Button>
          ))}
        </div>
      )}
    </>
  );
}

interface StepFormProps {
  id: string;
  step: string;
  /**
   * The case as last loaded. It fills the form, is what the checks for departure and return look
   * at, and keeps the present coordinator among the choices.
   */
  saved: OverseasCase;
  onClose: () => void;
  onSaved: () => void;
}

function StepForm({ id, step, saved, onClose, onSaved }: StepFormProps) {
  const prompt = usePrompt();
  // Only the `coordinate` step has a field for a doctor, so the other steps do not ask for the
  // list and `doctors.data` stays unset there.
  const doctors = useLoaded({
    when: step === 'coordinate',
    load: signal => doctorsService.getEverybody({}, signal),
  });
  const draft = useDraft({
    first: overseasFormOf(step, saved),
    // Runs check, question and request in that order, so nobody is asked to confirm a form that
    // would be refused anyway. `before` holds the earlier values, from which the payload tells an
    // emptied field from one that never had a value.
    save: async (form, before) => {
      const problem = validateOverseasStep(step, form, saved);
      if (problem) throw new Error(problem);
      // Only a return can raise this question. `undefined` means the days look plausible, and the
      // step is sent without asking.
      const question = step === 'return' ? returnQuestion(form, saved) : undefined;
      // Answering no has to throw: an ordinary return would count as a finished save and close the
      // form through `onSaved`.
      if (question && !(await prompt.confirm({ title: 'Are these days right?', message: question })))
        throw new Error('Nothing was saved.');
      return referralsService.overseasStep(id, step, buildOverseasStepPayload(step, form, before));
    },
    meanwhile: {
      // Goes through the same mapping as `first`, so both sides can be compared field by field. If
      // no case comes back, the one already known stands in and no difference appears.
      read: async () => overseasFormOf(step, (await referralsService.getOverseas(id)) ?? saved),
      parts: [
        {
          label: 'Funding source',
          fields: ['fundingSource'],
          // This field, like the coordinator and the visa below, holds a code or an id, so each
          // needs a `text` that turns it into the label people know from the list.
          text: form => OVERSEAS_FUNDING_SOURCES.label(form.fundingSource),
        },
        {
          label: 'Coordinator',
          fields: ['coordinatorUserId'],
          // The same options as in the select, so the present coordinator is found even when
          // missing from the doctors; an id that matches none gives an empty text.
          text: ({ coordinatorUserId: chosen }) =>
            coordinatorOptions(doctors.data ?? [], saved).find(({ value }) => value === chosen)?.label ?? '',
        },
        { label: 'Visa', fields: ['visaStatus'], text: form => VISA_STATUSES.label(form.visaStatus) },
      ],
    },
    done: `${OVERSEAS_STEPS.label(step)}: saved`,
    failed: 'Could not save this step.',
    onDone: onSaved,
  });
  // Read for the label of the notes, which must agree with `validateOverseasStep`: `defer` and
  // `decline` need a reason, `approve` does not. With no decision chosen yet the label stays
  // "Notes".
  const { decision } = draft.values;
  return (
    <div className="rf-step">
      <InlineForm draft={draft} submit={OVERSEAS_STEPS.label(step)} onClose={onClose}>
        <div className="rf-fields">
          <div className="rf-pair">
            {step === 'decide' && (
              <>
                <Select
                  label="Decision"
                  clearable
                  placeholder="Choose…"
                  data={DECISION_OPTIONS}
                  {...draft.field('decision')}
                />
                <TextInput
                  label="Priority"
                  placeholder="e.g. life-saving, urgent, elective"
                  {...draft.field('priorityCategory')}
                />
              </>
            )}
            {step === 'fund' && (
              <>
                <Select
                  label="Funding source"
                  clearable
                  placeholder="Choose…"
                  data={OVERSEAS_FUNDING_SOURCES.options}
                  {...draft.field('fundingSource')}
                />
                <TextInput label="Currency" placeholder="WST" maxLength={3} {...draft.field('currency')} />
                <NumberField label="Estimated cost" min={0} {...draft.field('estimatedCost')} />
                <NumberField label="Approved cost" min={0} {...draft.field('approvedCost')} />
              </>
            )}
            {step === 'coordinate' && (
              <>
                <Select
                  label="Coordinator"
                  placeholder="—"
                  searchable
                  clearable
                  error={doctors.error !== null && 'The doctors could not be loaded.'}
                  data={coordinatorOptions(doctors.data ?? [], saved)}
                  {...draft.field('coordinatorUserId')}
                  value={draft.values.coordinatorUserId || null}
                />
                <Select
                  label="Visa"
                  placeholder="—"
                  clearable
                  data={VISA_STATUSES.options}
                  {...draft.field('visaStatus')}
                  value={draft.values.visaStatus || null}
                />
                <TextInput label="Escort" {...draft.field('escortName')} />
                <TextInput label="Accommodation" {...draft.field('accommodation')} />
                <DateInput label="Travel date" max="" {...draft.field('travelDate')} />
                <DateInput label="Return date" max="" {...draft.field('returnDate')} />
                <Checkbox label="Passport ready" {...draft.tick('passportReady')} />
              </>
            )}
            {step === 'depart' && <DateTimeInput label="Left on" {...draft.field('departedAt')} />}
            {step === 'return' && <DateTimeInput label="Back on" {...draft.field('returnedAt')} />}
          </div>
          <Textarea
            label={step === 'decide' && decision && decision !== 'approve' ? 'Reason *' : 'Notes'}
            autosize
            minRows={2}
            maxRows={8}
            mb="md"
            {...draft.field('notes')}
          />
        </div>
      </InlineForm>
    </div>
  );
}
