/*
 * Records a SOFA score for one ICU stay. The answers live in a draft as strings, one for each
 * component, with an empty string for "not chosen yet". The draft's check names the components
 * still open, its save turns the answers into numbers and sends them with the time, and a success
 * goes on to `onSaved`. The total below the questions is worked out from the same draft values, so
 * it follows each choice.
 */
import { SimpleGrid, Text } from '@mantine/core';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { serverNow } from '#core/http/serverTime';
import { idOf } from '#core/kit/answers';
import { ScoreChoice, ScoreTotal } from '#ui/clinical/ScoreChoice';
import { scoreOf } from '#ui/clinical/scores';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { PatientTitle } from '#ui/people/PatientBar';
import {
  type IcuAdmission,
  icuAdmissionsService,
  SOFA_COMPONENTS,
  type SofaScores,
} from '../services/icuAdmissionsService';
import { isChild } from './icuVitals';
import { SOFA_BANDS, SOFA_QUESTIONS } from './sofaWords';
import { bedOfStay, contextOfStay, icuPerson } from './stayFacts';

interface SofaFormProps {
  stay: IcuAdmission;
  onSaved: () => void;
  onClose: () => void;
}

/**
 * Strings, not numbers, so that "nothing chosen" ('') stays distinct from a chosen zero ('0').
 */
type Answers = Record<(typeof SOFA_COMPONENTS)[number], string>;
/**
 * Built from SOFA_COMPONENTS, so a component added there starts out unanswered here too.
 * SOFA_QUESTIONS needs a question for it as well, or the form could never be completed.
 */
const NONE = Object.fromEntries(SOFA_COMPONENTS.map(key => [key, ''])) as Answers;

/** The failure of six organ systems. There is no total before all are judged: a missing one is not a zero. */
export function SofaForm({ stay, onSaved, onClose }: SofaFormProps) {
  // The fallback name replaces the one from icuPerson, so the title is never without one.
  const person = { ...icuPerson(stay), name: stay.patient.name || 'Patient' };
  const { allergies } = usePatientAllergies(person);
  const draft = useDraft({
    first: NONE,
    // The string '0' is truthy and passes as an answer; only '' is reported. With five of six
    // chosen, the result has one entry, and with all chosen it is an empty object.
    check: answers =>
      Object.fromEntries(SOFA_COMPONENTS.filter(key => !answers[key]).map(key => [key, 'Choose one'])),
    save: answers => {
      // Depends on the check above: Number('') is 0, so an unanswered component that got this far
      // would be stored as a healthy organ. '3' becomes 3.
      const componentScores = Object.fromEntries(
        SOFA_COMPONENTS.map(key => [key, Number(answers[key])]),
      ) as SofaScores;
      // The time is taken at the moment of saving, not when the form was opened, and comes from
      // serverNow instead of a plain new Date().
      return icuAdmissionsService.recordSeverityScore(idOf(stay), {
        componentScores,
        recordedAt: serverNow().toISOString(),
      });
    },
    done: 'Severity score recorded.',
    failed: 'Failed to record severity score.',
    onDone: onSaved,
  });
  // An empty answer is handed to ScoreChoice as null, meaning no option is selected, and each
  // choice changes its own key only.
  const { values, change, field } = draft;
  return (
    <FormDialog
      title={<PatientTitle title="Record Severity Score" patient={person} allergies={allergies} />}
      sub={
        isChild(contextOfStay(stay).ageDays) ? (
          <Text span size="sm" c="orange.9">
            SOFA has the limits of adults: judge a child’s blood pressure and creatinine by the age.
          </Text>
        ) : (
          `SOFA · Bed ${bedOfStay(stay)}`
        )
      }
      size={1000}
      draft={draft}
      submit="Save Score"
      onClose={onClose}
    >
      <SimpleGrid cols={3} mb="md">
        {SOFA_QUESTIONS.map(({ key, label, options }) => (
          <ScoreChoice
            key={key}
            label={label}
            options={options}
            value={values[key] || null}
            onChange={value => change({ [key]: value })}
            error={field(key).error as string | undefined}
            disabled={draft.busy}
          />
        ))}
      </SimpleGrid>
      <ScoreTotal label="Total SOFA Score (of 24)" bands={SOFA_BANDS} {...scoreOf(SOFA_QUESTIONS, values)} />
    </FormDialog>
  );
}
