/*
 * Lets a clinician fill in a chronic care review in five steps that can be opened in any order.
 * The draft belongs to the parent: every input hands back a changed copy through one function,
 * which also works out the next review date until somebody picks one. Values carried over from the
 * last review are marked with their date and lose the mark once they are touched or confirmed.
 * Problems are worked out on each render but mostly held back until the first attempt to save, and
 * saving needs at least one finding and no problem. The table at the end shows each measurement
 * beside its last value and its target.
 */
import { Alert, Button, Chip, Group, Text, UnstyledButton } from '@mantine/core';
import { IconCheck } from '@tabler/icons-react';
import { type ComponentProps, type ReactNode, useRef, useState } from 'react';
import { useWholePatient } from '#areas/patients/shared/useWholePatient';
import { MeasuredBefore } from '#areas/patients/shared/vitals/MeasuredBefore';
import { WeightField } from '#areas/patients/shared/vitals/WeightField';
import { GLUCOSE_FACTOR } from '#core/clinical/chronicCare';
import { contextOf, judgeVital, type VitalContext } from '#core/clinical/vitalLimits';
import { formatDay, today } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { LEAVES_FORM } from '#ui/dialogs/innerForm';
import { useKeptTyping } from '#ui/dialogs/keptTyping';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { NumberField } from '#ui/inputs/NumberField';
import { holdsRefusedEntry } from '#ui/inputs/typedEntry';
import { PageCard } from '#ui/page/PageCard';
import { Row, Rows } from '#ui/page/Rows';
import { bmiBand, bmiOf } from '../shared/bmiBand';
import {
  ClinicChoice,
  ClinicDateInput,
  ClinicGrid,
  ClinicSegmented,
  ClinicTextInput,
} from '../shared/clinicFields';
import type { NcdCatalogue, NcdPatient, PastReview, ReviewNumber } from './ncdRecords';
import {
  ACTIVITY,
  ADHERENCE,
  ALCOHOL,
  CHECK_LABELS,
  CHECK_RESULTS,
  CONDITION_CONTROL,
  COUNSELLING,
  GINA_LEVELS,
  SMOKING,
} from './ncdWords';
import {
  activeConditions,
  type Carried,
  filledSteps,
  GLUCOSE,
  holdsFinding,
  latestWith,
  nextReviewDay,
  problemsOf,
  REVIEW_VITALS,
  type ReviewDraft,
  type ReviewProblem,
  reviewTargets,
} from './reviewRules';
import { SugarField } from './SugarField';

/**
 * The order is shared with measures, contents and the ticks from filledSteps, all of which are
 * looked up by the same index. A step that is added or moved has to change in all of them.
 */
const STEPS = [
  'Measurements',
  'Glucose and airways',
  'Risk factors',
  'Control and adherence',
  'Checks, advice, plan',
];

interface ChronicCareReviewFormProps {
  /** Under which it outlives the end of a session. */
  place: string;
  patientId: string;
  dateOfBirth: string;
  catalogue: NcdCatalogue;
  conditions: NcdPatient['conditions'];
  /**
   * Expected newest first, as the table takes the first one for the last visit.
   */
  reviews: readonly PastReview[];
  /** Checks that are due, to be seen through all steps. */
  due: readonly { check: string; detail: string }[];
  /**
   * The whole draft, controlled by the parent; the form keeps only what concerns its display.
   */
  value: ReviewDraft;
  onChange: (value: ReviewDraft) => void;
  onSave: () => void;
  onCancel: () => void;
  busy: boolean;
  /** Why the last save failed. */
  failed?: ReactNode;
}

/**
 * One row of the measurements table. A row without a target shows a dash in that column.
 */
interface Asked {
  field: ReviewNumber;
  label: string;
  unit: string;
  target?: string;
}

/** Today's values beside the last ones and the targets. Steps can be opened in any order. */
export function ChronicCareReviewForm(props: ChronicCareReviewFormProps) {
  const { catalogue, conditions, reviews, due, value, onChange, onSave, onCancel, busy } = props;
  const patient = useWholePatient({ _id: props.patientId, dateOfBirth: props.dateOfBirth });
  const [step, setStep] = useState(0);
  const form = useRef<HTMLFormElement>(null);
  /** A value that nobody can read stays on its step until it is mended. */
  const goTo = (next: number) => {
    // Only the open step is mounted, so moving on would drop text that never reached the draft.
    if (!form.current || !holdsRefusedEntry(form.current)) setStep(next);
  };
  // Stays true after the first attempt, so from then on the problems update while they are being
  // corrected.
  const [isTried, setIsTried] = useState(false);
  /** The question about the weight stays answered on the other steps. */
  const [answered, setAnswered] = useState('');
  // One entry for each step; it decides between a tick and the number in the navigation.
  const filled = filledSteps(value);
  const guard = useUnsaved(holdsFinding(value));
  // A draft without a finding is not kept, so merely opening the form leaves nothing to be
  // restored.
  useKeptTyping(props.place, holdsFinding(value) ? value : undefined);
  // Worked out afresh from the draft each time, so it cannot lag behind what is typed.
  const problems = problemsOf(value);
  // Decides what is asked at all: HbA1c for diabetics, peak flow for respiratory conditions, and
  // which conditions are assessed by hand.
  const now = activeConditions(conditions, catalogue.conditions);
  const targets = reviewTargets(conditions, catalogue.conditions);
  const context = contextOf(patient);
  // The one way by which the draft changes. The date is worked out from the changed draft and not
  // from the old value, so a new blood pressure counts at once. After somebody has picked a day,
  // isDayChosen keeps later answers from moving it; clearing the day counts as a choice as well.
  const change = (changes: Partial<ReviewDraft>) => {
    const next = { ...value, ...changes };
    onChange(next.isDayChosen ? next : { ...next, nextReviewDate: nextReviewDay(next, targets, context) });
  };
  /** What somebody touches is of today. */
  const answer = (name: Carried | 'asthmaControl' | 'adherence', given: unknown) => {
    // Takes the name out of carried altogether, because the table asks whether the key is there.
    // Asthma control and adherence are not among the carried names, so for them this removes
    // nothing.
    const { [name as Carried]: _, ...carried } = value.carried;
    change({ [name]: given, carried });
  };
  // The attempt is noted first, so that a refused save shows its reasons.
  const save = () => {
    setIsTried(true);
    if (holdsFinding(value) && problems.length === 0) onSave();
  };
  // With 140 it gives "below 140"; without a target it gives undefined, which ends up as a dash.
  const below = (most: number | undefined) => (most ? `below ${most}` : undefined);
  // Rows for the first three steps; the last two have no table. Fasting glucose reads "up to"
  // because its limit still counts as met, while the other targets read "below". Rows for HbA1c
  // and peak flow are left out, not greyed, when the patient has no condition that calls for them.
  const measures: Asked[][] = [
    [
      { field: 'systolicBP', label: 'Systolic', unit: 'mmHg', target: below(targets.systolic) },
      { field: 'diastolicBP', label: 'Diastolic', unit: 'mmHg', target: below(targets.diastolic) },
      { field: 'heartRate', label: 'Heart rate', unit: 'bpm' },
      { field: 'weightKg', label: 'Weight', unit: 'kg' },
      { field: 'heightCm', label: 'Height', unit: 'cm' },
    ],
    [
      {
        field: 'fastingGlucose',
        label: 'Fasting glucose',
        unit: 'mg/dL',
        target: targets.fastingGlucose ? `up to ${targets.fastingGlucose}` : undefined,
      },
      { field: 'randomGlucose', label: 'Random glucose', unit: 'mg/dL' },
      ...(now.isDiabetic
        ? [{ field: 'hba1c' as const, label: 'HbA1c', unit: '%', target: below(targets.hba1c) }]
        : []),
      ...(now.isRespiratory ? [{ field: 'peakFlow' as const, label: 'Peak flow', unit: 'L/min' }] : []),
    ],
    [
      { field: 'waistCircumference', label: 'Waist circumference', unit: 'cm' },
      { field: 'totalCholesterol', label: 'Total cholesterol', unit: 'mmol/L', target: 'below 5' },
    ],
  ];
  // Worked out from today's weight and height as they are typed, and never entered by hand; until
  // it can be worked out its row is missing.
  const bmi = bmiOf(value.weightKg, value.heightCm);
  const band = bmiBand(bmi, props.dateOfBirth);
  // From the newest review that holds a BMI, which need not be the last one.
  const lastBmi = latestWith(reviews, 'bmi');

  const carriedFrom = (name: Carried) => {
    // The day of the review from which the value came; undefined once it counts as today's, and
    // then no note appears. The button gives the same value back through answer, which changes
    // nothing but the mark.
    const at = value.carried[name];
    return (
      at && (
        <Text size="xs" c="dimmed">
          From {formatDay(at)}{' '}
          <Button size="compact-xs" variant="subtle" onClick={() => answer(name, value[name])}>
            Still so today
          </Button>
        </Text>
      )
    );
  };
  // Typed after the smoking words; the calls for alcohol and activity cast theirs to fit, so a
  // wrong vocabulary would not be caught by the compiler.
  const lifestyle = (
    name: 'smoking' | 'alcohol' | 'physicalActivity',
    label: string,
    words: typeof SMOKING,
  ) => (
    <div>
      <ClinicChoice
        label={label}
        options={words.options}
        value={value[name] as never}
        onChange={given => answer(name, given)}
      />
      {carriedFrom(name)}
    </div>
  );

  // Undefined on the last two steps. Before the first attempt to save, only problems that offer
  // another value are shown, since a likely mix-up of units is best settled while the meter is
  // still at hand.
  const table = measures[step] && (
    <MeasureTable
      asked={measures[step]}
      weight={{ patientId: props.patientId, answered, onAnswered: setAnswered }}
      value={value}
      context={context}
      reviews={reviews}
      problems={isTried ? problems : problems.filter(({ instead }) => instead)}
      onChange={(field, given, shown) => {
        // A typed number is of today, so its mark as carried goes.
        const { [field as Carried]: _, ...carried } = value.carried;
        // The confirmation that a low glucose was meant held for the old number; a new one has to
        // be judged again.
        const lowGlucose = value.lowGlucose.filter(each => each !== field);
        // Written on every change, also when shown is undefined, so that words from an earlier
        // reading do not stay beside a new number.
        const meterShows = { ...value.meterShows, [field]: shown };
        change({ [field]: given, carried, lowGlucose, meterShows });
      }}
      onMeant={field => change({ lowGlucose: [...value.lowGlucose, field] })}
    >
      {step === 0 && bmi && (
        <tr>
          <th scope="row">BMI</th>
          <td>{lastBmi?.bmi ?? '—'}</td>
          <td>—</td>
          <td>
            <b>{bmi}</b> {band && <Tag color={band.color}>{band.label}</Tag>}
          </td>
          <td />
        </tr>
      )}
    </MeasureTable>
  );
  // Falls back to the bare code when the catalogue lacks the condition or gives it an empty label,
  // so the question never loses its name.
  const conditionLabel = (code: string) =>
    catalogue.conditions.find(each => each.code === code)?.label || code;
  // The catalogue's own list comes first; the built-in one serves only when that is empty.
  const advice = catalogue.counsellingItems.length > 0 ? catalogue.counsellingItems : COUNSELLING.codes;

  // Earlier measurements, for the two steps on which vital signs and glucose are entered.
  const before = (
    <div className="cr-before">
      <MeasuredBefore patientId={props.patientId} owner={patient} />
    </div>
  );
  // All five are built on each render, but only the one for the open step is mounted. What has to
  // survive a change of step must therefore live in the draft or in the state above. Where a
  // condition or a check has no answer yet, null stands for it, so that the input shows no choice.
  // Each answer is merged into a copy of its group, so the other conditions, checks or advice keep
  // theirs.
  const contents: ReactNode[] = [
    <>
      {before}
      {table}
    </>,
    <>
      {before}
      {table}
      {now.isDiabetic && (
        <p className="cr-hint">
          Control uses HbA1c first; without one it uses the fasting glucose. A random glucose is recorded but
          never decides control.
        </p>
      )}
    </>,
    <>
      <div className="cr-fields">
        <ClinicGrid>
          {lifestyle('smoking', 'Smoking', SMOKING)}
          {lifestyle('alcohol', 'Alcohol', ALCOHOL as never)}
          {lifestyle('physicalActivity', 'Physical activity', ACTIVITY as never)}
        </ClinicGrid>
      </div>
      {table}
      <p className="cr-hint">
        Smoking, alcohol and activity carry over from the last review — change them only if they have.
        Cardiovascular risk is worked out from these together with the conditions on the register, not from
        any one number.
      </p>
    </>,
    <div className="cr-fields" key="control">
      <ClinicGrid>
        {now.isAsthmatic && (
          <ClinicSegmented
            wide
            label="Asthma control (GINA, last 4 weeks)"
            options={GINA_LEVELS.options}
            value={value.asthmaControl as never}
            onChange={given => answer('asthmaControl', given)}
          />
        )}
        {now.assessed.map(code => (
          <ClinicSegmented
            key={code}
            wide
            label={`${conditionLabel(code)} control`}
            options={CONDITION_CONTROL.options}
            value={(value.conditionControl[code] ?? null) as never}
            onChange={given => change({ conditionControl: { ...value.conditionControl, [code]: given } })}
          />
        ))}
        {!now.isAsthmatic && now.assessed.length === 0 && (
          <p className="cr-hint" data-wide>
            This patient's conditions are judged on their numbers, so there is nothing to assess by hand here
            — the blood pressure and glucose you recorded decide control.
          </p>
        )}
        <ClinicSegmented
          wide
          label="Medicine adherence"
          options={ADHERENCE.options}
          value={value.adherence as never}
          onChange={given => answer('adherence', given)}
        />
      </ClinicGrid>
    </div>,
    <div className="cr-fields" key="plan">
      <ClinicGrid>
        {catalogue.complicationChecks.map(code => (
          <ClinicChoice
            key={code}
            label={catalogue.checks.find(each => each.code === code)?.label || CHECK_LABELS.label(code)}
            options={CHECK_RESULTS.options}
            value={(value.complications[code] ?? null) as never}
            onChange={given => change({ complications: { ...value.complications, [code]: given } })}
          />
        ))}
        <div data-wide>
          <h4 className="nc-head">Lifestyle advice given today</h4>
          <Group gap={6} role="group" aria-label="Counselling given">
            {advice.map(item => (
              <Chip
                key={item}
                size="xs"
                checked={value.counselling[item] ?? false}
                onChange={given => change({ counselling: { ...value.counselling, [item]: given } })}
              >
                {COUNSELLING.label(item)}
              </Chip>
            ))}
          </Group>
        </div>
        <ClinicTextInput
          label="Notes, changes to treatment"
          area
          value={value.notes}
          onChange={notes => change({ notes })}
        />
        <ClinicDateInput
          label="Next review"
          min={today()}
          max=""
          value={value.nextReviewDate}
          onChange={day => change({ nextReviewDate: day ?? '', isDayChosen: true })}
        />
      </ClinicGrid>
      <p className="cr-hint">
        The next review date is added to the patient's follow-ups, so a missed one shows up as overdue.
      </p>
    </div>,
  ];

  // The steps are inert during a save, so the draft cannot drift from what was sent. A due check
  // that belongs to the complication checks leads to goTo(4), the last step counted from zero,
  // which people see as step 5; this number has to follow any change in the order of steps. Other
  // checks need a laboratory test and offer no button. The warning appears only after an attempt:
  // red with the problems, or yellow when there is simply nothing to save. Cancel goes through the
  // guard, so findings are not dropped without a question.
  return (
    <form
      ref={form}
      className="nc-frame"
      noValidate
      aria-label="Chronic care review"
      onSubmit={event => {
        // Keeps the browser from sending the form and loading the page anew.
        event.preventDefault();
        // Text that cannot be read is not in the draft, so the review would be saved without it
        // and nobody would notice.
        if (!holdsRefusedEntry(event.currentTarget)) save();
      }}
    >
      <PageCard
        title="Chronic care review"
        flush
        tools={<span className="cr-day">{formatDay(today())}</span>}
      >
        <nav className="cr-steps" aria-label="Review steps">
          {STEPS.map((title, index) => (
            <UnstyledButton
              key={title}
              type="button"
              aria-current={index === step ? 'step' : undefined}
              onClick={() => goTo(index)}
            >
              <span>{filled[index] && index !== step ? <IconCheck size={13} stroke={3} /> : index + 1}</span>
              {title}
            </UnstyledButton>
          ))}
        </nav>
        <div className="cr" inert={busy}>
          <div>{contents[step]}</div>
          <aside>
            <h3>Due today</h3>
            {due.length === 0 && <p>No check is due.</p>}
            <Rows label="Checks that are due" rows={due}>
              {each => (
                <Row key={each.check} title={CHECK_LABELS.label(each.check)} detail={<em>{each.detail}</em>}>
                  {catalogue.complicationChecks.includes(each.check) ? (
                    <Button size="compact-sm" variant="light" onClick={() => goTo(4)}>
                      Step 5
                    </Button>
                  ) : (
                    <small>By laboratory test</small>
                  )}
                </Row>
              )}
            </Rows>
          </aside>
        </div>
        {props.failed}
        {isTried && (problems.length > 0 || !holdsFinding(value)) && (
          <Alert color={problems.length > 0 ? 'red' : 'yellow'} role="alert" m="md">
            {problems.length > 0
              ? problems.map(({ text }) => <div key={text}>{text}</div>)
              : 'Record at least one finding before saving.'}
          </Alert>
        )}
        <footer className="cr-foot">
          <Button
            {...LEAVES_FORM}
            variant="subtle"
            color="gray"
            disabled={busy}
            onClick={() => guard.leave(onCancel)}
          >
            Cancel
          </Button>
          <Button variant="default" disabled={step === 0} onClick={() => goTo(step - 1)}>
            Back
          </Button>
          <Button variant="default" disabled={step === STEPS.length - 1} onClick={() => goTo(step + 1)}>
            Next
          </Button>
          <Button type="submit" loading={busy}>
            Save review
          </Button>
        </footer>
      </PageCard>
    </form>
  );
}

interface MeasureTableProps {
  asked: readonly Asked[];
  /**
   * Passed straight to the weight field. The answer is held by the form, as this table goes away
   * with its step.
   */
  weight: Pick<ComponentProps<typeof WeightField>, 'patientId' | 'answered' | 'onAnswered'>;
  value: ReviewDraft;
  context: VitalContext;
  reviews: readonly PastReview[];
  /**
   * Already chosen by the caller; the table shows whatever it is given.
   */
  problems: readonly ReviewProblem[];
  /**
   * Null means that the field was emptied. The third value is what the meter showed, and only the
   * glucose field gives it.
   */
  onChange: (field: ReviewNumber, value: number | null, shown?: string) => void;
  /** The low value is no mistake. */
  onMeant: (field: ReviewNumber) => void;
  children?: ReactNode;
}

/**
 * Draws one row for each measurement, with the BMI row as children below them. It holds no state:
 * numbers, marks and confirmations come in as props and go back through the two callbacks.
 */
function MeasureTable(props: MeasureTableProps) {
  const { asked, weight, value, context, reviews, problems, onChange, onMeant, children } = props;
  // Undefined at a first review; the heading then has no date.
  const [latest] = reviews;
  return (
    <table>
      <thead>
        <tr>
          <th />
          <th>Last time{latest && `, ${formatDay(latest.reviewedAt)}`}</th>
          <th>Target</th>
          <th>Today</th>
          <th />
        </tr>
      </thead>
      <tbody>
        {asked.map(({ field, label, unit, target }) => {
          // The newest review that has this very measurement. If the last visit was in June but
          // the height was taken in March, the heading names June and the height carries its own
          // date in March.
          const last = latestWith(reviews, field);
          const problem = problems.find(each => each.field === field);
          const number = value[field];
          // Looks for the key and not its value, so a mark has to be removed and not set to
          // undefined.
          const carried = field in value.carried;
          // Fields without an entry in REVIEW_VITALS are not judged at all; for the others the
          // context tells for what kind of patient the limits hold.
          const judged = REVIEW_VITALS[field] && judgeVital(REVIEW_VITALS[field], number, context);
          // Others are alarmed by it; whoever measures it reads it here.
          const danger = judged?.level === 'critical' && judged.text;
          // Shared by the three kinds of input. The inputs show an empty field as '', while the
          // draft keeps null, so the value is translated on the way in and back on the way out.
          // The glucose field replaces value and onChange after the spread, because it takes the
          // number as it is and gives back a second value.
          const typed = {
            'aria-label': label,
            w: 150,
            unit,
            error: Boolean(problem),
            value: number ?? '',
            onChange: (given: number | '') => onChange(field, given === '' ? null : given),
          };
          // A help for those who think in the other unit: 126 mg/dL reads as 7.0 mmol/L. Nothing
          // appears while the field is empty.
          const inMmol = unit === 'mg/dL' && number && `${(number / GLUCOSE_FACTOR).toFixed(1)} mmol/L`;
          const shown = value.meterShows?.[field];
          // When the meter's own words were entered, this says which number stands for them in the
          // record, and it takes the place of the conversion.
          const beyond = shown && `saved as ${number} ${unit}`;
          // The last cell shows one thing by rank: a problem first, then the note that the value
          // is from the last review, and only then the critical warning joined with the
          // conversion. Where a problem offers another value, two buttons ask which unit was
          // meant. The first puts the offered value in place of the typed one; the second keeps
          // the number and records that it was meant, so it is not asked again until the number
          // changes.
          return (
            <tr key={field}>
              <th scope="row">{label}</th>
              <td>
                {last ? `${last[field]} ${unit}` : '—'}
                {last && last !== latest && <small>{formatDay(last.reviewedAt)}</small>}
              </td>
              <td>{target ?? '—'}</td>
              <td>
                {field === 'weightKg' ? (
                  <WeightField {...weight} {...typed} label={undefined} />
                ) : GLUCOSE.some(each => each === field) ? (
                  <SugarField
                    {...typed}
                    value={number}
                    shown={shown}
                    onChange={(given, word) => onChange(field, given, word)}
                  />
                ) : (
                  <NumberField {...typed} />
                )}
              </td>
              <td data-problem={problem !== undefined || Boolean(danger)}>
                {problem?.text ??
                  (carried ? 'From the last review' : [danger, beyond || inMmol].filter(Boolean).join(' · '))}
                {problem?.instead && (
                  <Group gap={6} mt={4}>
                    <Button size="compact-xs" onClick={() => onChange(field, problem.instead!)}>
                      {number} mmol/L
                    </Button>
                    <Button size="compact-xs" variant="default" onClick={() => onMeant(field)}>
                      {number} mg/dL
                    </Button>
                  </Group>
                )}
              </td>
            </tr>
          );
        })}
        {children}
      </tbody>
    </table>
  );
}
