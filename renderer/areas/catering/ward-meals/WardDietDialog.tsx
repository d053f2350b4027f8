/*
 * Edits what one patient eats and when they fast, and saves both in one call. dietForm builds the
 * draft from the bed line and from what the nurse came to do, checkDiet guards it, and dietBody
 * turns it into the body for setDiet. The view adds the ward's side: its special diets, its cut
 * offs and whether the statement is signed, which decide the wording and the notices about what
 * catering will hear. A fast that begins later and lets meals resume until then goes through
 * pausedFast before the form gets its draft.
 */
import { Alert, Checkbox, Select, TextInput } from '@mantine/core';
import { usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { useWholePatient } from '#areas/patients/shared/useWholePatient';
import { formatOpsDateShort, formatOpsDay, formatOpsTime } from '#core/display/facilityTime';
import { listOf } from '#core/kit/answers';
import { choiceOf } from '#ui/dialogs/choiceOf';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { ChoiceChips } from '#ui/inputs/ChoiceChips';
import { DateTimeInput } from '#ui/inputs/DateTimeInput';
import { FactList } from '#ui/page/FactList';
import { PatientTitle } from '#ui/people/PatientBar';
import type { WardBedLine, WardMealsView } from '../services/cateringRecords';
import { cateringService } from '../services/cateringService';
import { pausesFast } from '../services/fasting';
import { KitchenHears } from '../shared/KitchenHears';
import { pausedFast, UNHEARD } from '../shared/pausedFast';
import { FASTING_REASONS, mealLabel, mealWord } from '../vocabulary';
import { checkDiet, dietBody, dietForm } from './dietForm';
import type { AttentionItem } from './wardAttention';
import { mealAfterCutoff } from './wardMealRules';

interface WardDietDialogProps {
  line: WardBedLine;
  /** What somebody came for. */
  action?: AttentionItem['action'];
  view: WardMealsView;
  zone: string | undefined;
  reload: { reload: () => Promise<void> };
  onClose: () => void;
}

const DIETS = [
  { value: 'normal', label: 'Normal' },
  { value: 'soft', label: 'Light or soft' },
  { value: 'special', label: 'Special' },
];
/**
 * The first choice makes sense only with an operation ahead, so the form filters it out otherwise,
 * unless it is the value already chosen: a stored choice must stay visible.
 */
const UNTIL = [
  { value: 'after_theatre', label: 'After theatre' },
  { value: 'time', label: 'A set time' },
  { value: 'open', label: 'Until a nurse restarts the diet' },
];

/** What a patient eats, and from when to when they eat nothing. */
export function WardDietDialog({ line, action, view, zone, reload, onClose }: WardDietDialogProps) {
  const { patientId, patientName, bedLabel, allergies, theatre, mrn } = line;
  const { specialDiets, ward, statement } = view;
  // The meal whose orders have closed but which this change still touches, if there is one. It
  // switches the title, the button and the warning together, and it hides the milder notice about
  // a signed statement, so the two are not shown at once.
  const late = mealAfterCutoff(view, zone);
  // The first meal in the view's order that is still open. With breakfast closed and lunch and
  // dinner open this is lunch, which the warning names as not affected; with every meal closed it
  // is undefined and that sentence is dropped.
  const next = view.meals.find(({ cutoffPassed }) => !cutoffPassed);
  // An operation counts as ahead until it has an end time, so a patient who is in theatre right
  // now still counts.
  const isAhead = theatre && !theatre.endedAt;
  const draft = useDraft({
    first: dietForm(line, specialDiets, action),
    // The second argument tells the check whether this ward's view offers any special diets to
    // pick from.
    check: form => checkDiet(form, specialDiets.length > 0),
    // The bed is added to the description only when the label is not empty. The untouched line
    // goes along as the last argument, beside the body that was built from the form.
    save: form =>
      cateringService.setDiet(
        patientId,
        dietBody(form, line),
        `Diet and fasting for ${patientName}${bedLabel && `, bed ${bedLabel}`}`,
        line,
      ),
    // The message must not promise more than happened. A save that still waits to be sent says so
    // first, whatever else it holds. Otherwise the amendments in the answer decide: one made after
    // a cut off is enough to say that catering will confirm, and without any the message is just
    // that the diet is saved.
    done: (saved, waits) => {
      if (waits) return `Diet saved. ${UNHEARD}`;
      return listOf(saved.amendments).some(({ afterCutoff }) => afterCutoff)
        ? 'Sent to catering. You are told when they confirm.'
        : 'Diet saved.';
    },
    reload,
    onDone: onClose,
  });
  const prompt = usePrompt();
  const person = { _id: patientId, name: patientName, mrn, allergies };
  // The bed line holds only a few facts about the patient, so the title asks for the whole record,
  // and the allergies come from their own hook instead of the line.
  const whole = useWholePatient(person);
  const known = usePatientAllergies(person);
  const { diet, fasting, from, until } = draft.values;
  // True when fasting is ticked and the chosen start would interrupt a fast the line already has.
  // The start is then handed to pausedFast, and an empty string is handed over when there is
  // nothing to ask about.
  const isPaused = fasting && pausesFast(line, from);
  // The first sixteen characters of the start are a date, a separator and a time, so slice(11)
  // leaves the time: a start at half past six in the evening gives 18:30. An empty start means
  // now.
  const begins = from ? `${formatOpsDateShort(from)} ${from.slice(11)}` : 'now';
  // Without an operation ahead this is not a text but a falsy value. It serves twice, as the
  // Theatre fact and as the hint under From when the fast lasts until after theatre.
  const booked = isAhead && `Booked ${formatOpsDay(theatre.at, zone)}, ${formatOpsTime(theatre.at, zone)}`;
  return (
    <FormDialog
      // Whoever has too little sugar must not be told to fast unseen.
      title={
        <PatientTitle
          title={late ? 'Diet and fasting, after cut off' : 'Diet and fasting'}
          patient={whole}
          allergies={known.allergies}
        />
      }
      size={600}
      draft={pausedFast(draft, prompt, isPaused ? from : '')}
      submit={late ? 'Send to catering' : 'Save'}
      onClose={onClose}
    >
      <FactList
        facts={[
          ['Bed', [bedLabel, ward.name].filter(Boolean).join(', ')],
          ['Theatre', booked],
        ]}
      />
      <div className="ml-fields">
        <div>
          <div className="ml-label">Diet</div>
          <ChoiceChips
            label="Diet"
            size="sm"
            options={DIETS}
            value={diet}
            onChange={chosen => draft.change({ diet: chosen })}
          />
        </div>
        {diet === 'special' && (
          <Select label="Special diet" data={specialDiets} {...choiceOf(draft, 'specialDiet')} />
        )}
        {diet !== 'normal' && (
          <TextInput
            label="Recommended by (doctor)"
            placeholder="For example, Dr Okuk"
            maxLength={120}
            withAsterisk
            {...draft.field('recommendedBy')}
          />
        )}
        <TextInput
          label="Note for catering"
          placeholder="Optional"
          maxLength={300}
          {...draft.field('note')}
        />
        <Checkbox label="Fasting" {...draft.tick('fasting')} />
        {fasting && (
          <>
            <DateTimeInput
              label="From"
              max=""
              withAsterisk={until === 'after_theatre'}
              description={until === 'after_theatre' ? booked : 'Leave empty to start now.'}
              {...draft.field('from')}
            />
            <Select label="Reason" data={FASTING_REASONS} allowDeselect={false} {...draft.field('reason')} />
            <div>
              <div className="ml-label">Until</div>
              <ChoiceChips
                label="Until"
                size="sm"
                options={UNTIL.filter(({ value }) => value !== 'after_theatre' || isAhead || until === value)}
                value={until}
                onChange={chosen => draft.change({ until: chosen })}
              />
              {until === 'after_theatre' && (
                <p className="ml-quiet">Velto asks the ward to restart the diet when the patient is back.</p>
              )}
            </div>
            {until === 'time' && <DateTimeInput label="Fasting until" max="" {...draft.field('untilTime')} />}
          </>
        )}
        <KitchenHears>
          {fasting && (
            <Alert color="info">
              From {begins}, {bedLabel ? `bed ${bedLabel}` : 'this patient'} is left out of meal counts.
              Catering sees <b>NO MEAL</b> for this bed, and so does the tray label.
              {isPaused && ' Meals come again until then.'}
            </Alert>
          )}
          {late && (
            <Alert color="warning">
              <b>
                {mealLabel(late.meal)} orders closed at {late.cutoffAt}.
              </b>{' '}
              This goes to catering as an amendment for {mealWord(late.meal)}. The Catering Supervisor sees it
              straight away and confirms whether a tray can still be sent.
              {next && ` ${mealLabel(next.meal)} is not affected.`} You are told when catering confirms.
            </Alert>
          )}
          {statement && !late && (
            <Alert color="info">
              Today’s statement is signed, so this change reaches catering as an amendment for the meals still
              to come.
            </Alert>
          )}
        </KitchenHears>
      </div>
    </FormDialog>
  );
}
