/*
 * Takes a new risk assessment: three levels, a set of flags, two dates and two free texts. The
 * draft holds the values and psychRules supplies the starting form, the check and the body to
 * send. Saving may stop halfway to ask about the day of the next review. Once saved, the parent
 * gets the answer first and then closes the form.
 */
import { Alert, Checkbox, TextInput } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { SegmentChoice } from '#ui/clinical/SegmentChoice';
import { useDraft } from '#ui/dialogs/useDraft';
import { askPerson } from '#ui/dialogs/usePrompt';
import { DateInput } from '#ui/inputs/DateInput';
import { InlineForm } from '#ui/record/InlineForm';
import { RISK_ASSESSMENT_LEVELS } from '../boards/boardWords';
import {
  checkRisk,
  lateReviewQuestion,
  newRiskForm,
  RISK_FLAG_NAMES,
  RISK_FLAGS,
  RISK_PART_NAMES,
  RISK_PARTS,
  type RiskForm,
  riskBody,
} from './psychRules';

interface RiskAssessmentFormProps {
  /**
   * The codes on offer, in the order given; their labels come from RISK_ASSESSMENT_LEVELS.
   */
  levels: readonly string[];
  save: (body: object) => Promise<unknown>;
  onSaved: (answer: unknown) => void;
  onClose: () => void;
}

/**
 * Goes in through wrapperProps, so that the mark lands on the element around the input, like the
 * data-wide on the plain blocks, and not on the input itself.
 */
const WIDE = { 'data-wide': true };

/** How likely somebody is to come to harm, or to do it. Each level is chosen; none stands there already. */
export function RiskAssessmentForm({ levels, save, onSaved, onClose }: RiskAssessmentFormProps) {
  const draft = useDraft<RiskForm, unknown>({
    first: newRiskForm(),
    check: checkRisk,
    wrong: 'Judge each of the three risks.',
    // Runs in three steps: see whether the review day raises a question, ask it, then send. The
    // order matters, as nothing may be sent before the person has agreed to that day.
    save: async form => {
      const title = lateReviewQuestion(form);
      // Without a question the first half is already true and no dialog opens. With one, the
      // person's choice decides.
      const isMeant =
        !title ||
        (await askPerson({
          title,
          message: 'By the risk somebody looks again sooner.',
          confirmLabel: 'Save with this day',
          cancelLabel: 'Choose another day',
        }));
      // Declining has to end in an error: a normal return would look like a finished save and lead
      // on to onDone, which closes the form. This way the entries stay and the day can be changed.
      if (!isMeant) throw new Error('Not saved yet: choose the day of the next review.');
      return save(riskBody(form));
    },
    done: false,
    onDone: answer => {
      onSaved(answer);
      onClose();
    },
  });
  // A level not yet chosen is empty text in the draft but null for SegmentChoice, so it is turned
  // one way for value and back again in onChange. The red alert depends on plan or intent alone
  // and follows the ticks at once, whatever levels are chosen.
  const { values, change } = draft;
  return (
    <InlineForm draft={draft} submit="Save risk assessment" onClose={onClose}>
      <div className="ps-form">
        <DateInput label="Date" {...draft.field('assessedOn')} />
        <DateInput
          label="Next review"
          max=""
          description="Blank = by risk (high 1 day, medium 7, low 28)"
          inputWrapperOrder={['label', 'input', 'description', 'error']}
          {...draft.field('nextReviewOn')}
        />
        {RISK_PART_NAMES.map(part => (
          <div key={part} data-wide>
            <SegmentChoice
              label={RISK_PARTS[part]}
              required
              options={levels.map(value => ({ value, label: RISK_ASSESSMENT_LEVELS.label(value) }))}
              value={values[part] || null}
              onChange={level => change({ [part]: level ?? '' })}
              error={draft.field(part).error as string | undefined}
            />
          </div>
        ))}
        <div data-wide className="ps-ticks">
          {RISK_FLAG_NAMES.map(flag => (
            <Checkbox key={flag} label={RISK_FLAGS[flag]} {...draft.tick(flag)} />
          ))}
        </div>
        {(values.suicidePlan || values.suicideIntent) && (
          <Alert data-wide color="red" role="alert" icon={<IconAlertTriangle size={18} />}>
            Ideation with a plan or intent is high risk: do not leave the patient alone; arrange urgent
            psychiatric review.
          </Alert>
        )}
        <TextInput
          wrapperProps={WIDE}
          aria-label="Protective factors"
          placeholder="Protective factors"
          {...draft.field('protectiveFactors')}
        />
        <TextInput
          wrapperProps={WIDE}
          aria-label="Actions taken"
          placeholder="Actions taken (safety plan, family informed, referral…)"
          {...draft.field('actionsTaken')}
        />
      </div>
    </InlineForm>
  );
}
