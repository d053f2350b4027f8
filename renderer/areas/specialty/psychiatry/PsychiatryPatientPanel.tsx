/*
 * Shows a patient's risk assessments and questionnaire scores and, for those who may edit, takes
 * new ones. The catalogue and the patient are loaded together, and the state "open" decides which
 * single form is on screen. A saved questionnaire or assessment reloads the record and tells the
 * parent. A questionnaire may also raise an alarm, which is tied to the risk assessment that was
 * latest at that moment and falls away once a different one is loaded. Risk, Score and Answers
 * draw the stored data and change nothing.
 */
import { Button } from '@mantine/core';
import { useState } from 'react';
import { getSupportFacility } from '#areas/departments/services/departmentCalls';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { ClinicalFormPanel } from '#areas/forms/shared/ClinicalFormPanel';
import { asText, inside } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { TimeChart } from '#ui/charts/TimeChart';
import { Loaded } from '#ui/data/Loaded';
import { mayLeave } from '#ui/dialogs/unsaved';
import { FactList } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import { RISK_ASSESSMENT_LEVELS, SYMPTOM_SEVERITIES } from '../boards/boardWords';
import { warningsOf } from '../services/clinicAnswers';
import { ClinicNotice } from '../shared/ClinicNotice';
import type { SpecialtyPanelProps } from '../shared/clinicTypes';
import { useSpecialtyLoad } from '../shared/useSpecialtyLoad';
import {
  type Course,
  type Instrument,
  type PsychPatient,
  psychCatalogueOf,
  psychPatientOf,
  type RiskAssessment,
} from './psychRecords';
import {
  changeText,
  INSTRUMENT_CODES,
  INSTRUMENT_NAMES,
  type InstrumentCode,
  isReviewLate,
  SELF_HARM_ALERT,
} from './psychRules';
import { Questionnaire } from './Questionnaire';
import { RiskAssessmentForm } from './RiskAssessmentForm';
import { UnassessedRisk } from './UnassessedRisk';
import '../shared/clinic-panel.css';
import './psychiatry.css';

/**
 * One value for what is open, so two forms cannot be open at once. Instrument codes share this
 * type with the two fixed words, so an instrument must not be called "risk" or "examination".
 */
type Open = 'risk' | 'examination' | InstrumentCode;

/** Who may harm themselves or others, and how depression and anxiety have gone since the first visit. */
export function PsychiatryPatientPanel(props: SpecialtyPanelProps) {
  const { departmentId, enrolment, canEdit, user, onChanged } = props;
  // Spread into the calls that load or save for this patient, and also given to useSpecialtyLoad.
  // It has to be a tuple: TypeScript does not accept a plain array spread into fixed parameters.
  const of = [departmentId, enrolment._id] as const;
  // Both answers are needed before anything can be drawn, so they are fetched side by side and the
  // failure of one fails the whole load. The signal goes to both, so that one abort reaches both
  // requests.
  const record = useSpecialtyLoad(async signal => {
    const [catalogue, patient] = await Promise.all([
      departmentWorkspaceService.psychCatalogue(departmentId, undefined, signal),
      departmentWorkspaceService.psychPatient(...of, undefined, signal),
    ]);
    return { catalogue: psychCatalogueOf(catalogue), patient: psychPatientOf(patient) };
  }, of);
  const [open, setOpen] = useState<Open>();
  /** Of the last questionnaire: it stands until somebody has assessed the risk, here or elsewhere. */
  const [alarm, setAlarm] = useState<{ text: string; assessed: string }>();
  // A mark for the latest assessment as loaded now. It is worked out on each render and compared
  // with the mark kept in the alarm; when a reload brings another assessment the two differ and
  // the notice goes, even if a colleague made that assessment.
  const assessed = lastAssessment(record.data?.patient);
  // What the answer to a saved risk assessment warned of. Unlike the alarm it can be closed by
  // hand, and the next saved assessment replaces it.
  const [warning, setWarning] = useState('');
  // Switching forms would drop what was typed in the open one, so mayLeave is awaited first; if it
  // answers no, the open form stays.
  const choose = async (next: Open | undefined) => {
    if (await mayLeave()) setOpen(next);
  };
  // Does not ask about unsaved input. Questionnaire calls it after a save, or by way of
  // draft.leave when somebody cancels, so a question here would come too late or twice.
  const close = () => setOpen(undefined);
  // Shared by the questionnaire, the risk form and the mental state examination. The reload is not
  // awaited, so a form can close while the old record is still on screen.
  const saved = () => {
    void record.reload();
    onChanged();
  };
  return (
    <div className="cl-stack">
      <ClinicNotice text={alarm?.assessed === assessed ? alarm.text : ''} />
      <ClinicNotice text={warning} onClose={() => setWarning('')} />
      <Loaded from={record} failed="The mental health record could not be loaded.">
        {({ catalogue, patient }) => {
          const { needsRiskAssessment, notedElsewhere, risk, earlierRisks } = patient;
          // The first field decides whenever it is there, even when it is false; notedElsewhere
          // counts only if the first is null or missing. While this is true the Risk card hides
          // its own button, and the way to assess is the one given to UnassessedRisk above.
          const isUnassessed = Boolean(needsRiskAssessment ?? notedElsewhere);
          // Found only when an instrument is open that the catalogue knows; for "risk" and
          // "examination" it stays undefined. While it is set, the score cards offer no button to
          // start another. The code is also the key of Questionnaire, so another instrument starts
          // with empty answers.
          const asked = catalogue.instruments.find(({ code }) => code === open);
          return (
            <div className="cl-stack">
              <UnassessedRisk
                of={patient}
                onAssess={canEdit && open !== 'risk' ? () => void choose('risk') : undefined}
              />
              {asked && (
                <Questionnaire
                  key={asked.code}
                  of={asked}
                  labels={catalogue.answers}
                  save={body => departmentWorkspaceService.addPsychMeasure(...of, body)}
                  onSaved={(answer, isSelfHarm) => {
                    // The alert may stand at the top of the answer or inside its data, so both
                    // places are read.
                    const { alert, data } = inside(answer);
                    // The server's text comes first. Without one, the local self-harm rule still
                    // raises the standard alert, so an answer that lacks the text does not silence
                    // it.
                    const text = asText(alert ?? inside(data).alert) || (isSelfHarm && SELF_HARM_ALERT);
                    // Set only when there is something to say: a later questionnaire without an
                    // alert leaves an earlier alarm standing. The mark stored with it is the one
                    // from before the reload, which is what a new assessment is measured against.
                    if (text) setAlarm({ text, assessed });
                    saved();
                  }}
                  onClose={close}
                />
              )}
              <div className="ps">
                <div className="cl-stack">
                  <PageCard
                    title="Risk"
                    tools={
                      canEdit &&
                      open !== 'risk' &&
                      !isUnassessed && (
                        <Button size="xs" variant="light" onClick={() => void choose('risk')}>
                          + Risk assessment
                        </Button>
                      )
                    }
                  >
                    {risk ? (
                      <Risk of={risk} isLatest />
                    ) : (
                      <p className="ps-line">No risk assessment recorded.</p>
                    )}
                    {earlierRisks.length > 0 && (
                      <details className="ps-more">
                        <summary>Earlier assessments ({earlierRisks.length})</summary>
                        {earlierRisks.map(each => (
                          <Risk key={each._id} of={each} />
                        ))}
                      </details>
                    )}
                    {open === 'risk' && (
                      <RiskAssessmentForm
                        levels={catalogue.riskLevels}
                        save={body => departmentWorkspaceService.addRiskAssessment(...of, body)}
                        onSaved={answer => {
                          // Cleared at once and not left to the change of mark, which comes only
                          // when the reload has finished.
                          setAlarm(undefined);
                          // Several warnings become one line. No warnings give empty text, which
                          // also removes those of the assessment before.
                          setWarning(warningsOf(answer).join(' · '));
                          saved();
                        }}
                        onClose={close}
                      />
                    )}
                  </PageCard>
                  {!getSupportFacility() && (
                    <PageCard title="Mental state examination">
                      {open === 'examination' ? (
                        <ClinicalFormPanel
                          formCode="MENTAL_STATUS_EXAM"
                          patientId={enrolment.patientId}
                          currentUserId={user.id}
                          readOnly={!canEdit}
                          onSave={saved}
                        />
                      ) : (
                        <Button variant="default" onClick={() => void choose('examination')}>
                          Open the mental state examination
                        </Button>
                      )}
                    </PageCard>
                  )}
                </div>
                <div className="cl-stack">
                  {INSTRUMENT_CODES.map(code => (
                    <Score
                      key={code}
                      name={INSTRUMENT_NAMES[code]}
                      instrument={catalogue.instruments.find(each => each.code === code)}
                      course={patient[code]}
                      words={catalogue.answers}
                      onAsk={canEdit && !asked ? () => void choose(code) : undefined}
                    />
                  ))}
                </div>
              </div>
            </div>
          );
        }}
      </Loaded>
    </div>
  );
}

/** Tells one assessment from the next. */
const lastAssessment = (patient: PsychPatient | undefined): string =>
  [patient?.risk?._id, patient?.risk?.assessedOn].join(' ');

/**
 * Draws the latest assessment and the earlier ones alike, but gives the review date only for the
 * latest, since an old date would otherwise show as overdue long after somebody had looked again.
 */
function Risk({ of: risk, isLatest }: { of: RiskAssessment; isLatest?: boolean }) {
  // Lower case, because the level stands in the middle of a line, after "self", "others" or
  // "self-neglect".
  const level = (code: string) => RISK_ASSESSMENT_LEVELS.label(code).toLowerCase();
  const isLate = isReviewLate(risk.nextReviewOn);
  // A flag that is not set leaves an empty value in the list, and the filter takes it out before
  // joining, so no stray separators appear. The late mark is undefined rather than false, because
  // React would write data-late="false" and a style that looks for the attribute would still
  // apply.
  const line = (
    <p className="ps-line">
      <Tag color={RISK_ASSESSMENT_LEVELS.color(risk.overall)}>
        {RISK_ASSESSMENT_LEVELS.label(risk.overall)} risk
      </Tag>{' '}
      {[
        formatDay(risk.assessedOn),
        `self ${level(risk.riskToSelf)}`,
        `others ${level(risk.riskToOthers)}`,
        `self-neglect ${level(risk.selfNeglect)}`,
        risk.suicidalIdeation && 'suicidal ideation',
        // Alone they make a risk high that was judged low.
        risk.suicidePlan && 'suicide plan',
        risk.suicideIntent && 'suicide intent',
        risk.previousAttempt && 'previous attempt',
        risk.accessToMeans && 'access to means',
        risk.safetyPlan && 'safety plan in place',
      ]
        .filter(Boolean)
        .join(' · ')}
      {isLatest && risk.nextReviewOn && (
        <span className="ps-review" data-late={isLate || undefined}>
          Review {formatDay(risk.nextReviewOn)}
          {isLate && ', overdue'}
        </span>
      )}
    </p>
  );
  return (
    <>
      {line}
      {risk.protectiveFactors && <p className="ps-line">Protective factors: {risk.protectiveFactors}</p>}
      {risk.actionsTaken && <p className="ps-line">Actions taken: {risk.actionsTaken}</p>}
    </>
  );
}

interface ScoreProps {
  name: string;
  /**
   * Missing when the catalogue does not list this code. The card then uses the plain name and
   * shows the total without its maximum, and leaves out the answers, the chart and the button.
   */
  instrument?: Instrument;
  course: Course;
  /** What the answers 0 to 3 mean. */
  words: readonly string[];
  /**
   * Left out when the user may not edit or a questionnaire is already open; the button goes with
   * it.
   */
  onAsk?: () => void;
}

/**
 * One instrument's card: the last total, the change since the baseline, the answers and the chart.
 * The change and the chart need at least two scores. Remission hides the response tag, so a
 * patient who meets both gets one. The chart leaves out the first band, where the scale begins:
 * bands at 0, 5 and 10 would give lines at 5 and 10.
 */
function Score({ name, instrument, course, words, onAsk }: ScoreProps) {
  const { scores, baseline, latest, changePercent, remission, response } = course;
  // The scores are read as oldest first. The card tests this entry and not its total, so a total
  // of 0 is still shown and only an empty list reads as not yet administered.
  const last = scores.at(-1);
  // Scores kept without single answers are passed over, and the rest turned newest first. If the
  // second of three has none, the third is the newest and the first the one earlier entry. If the
  // last has none, the answers shown belong to an older score than the total above, which is why
  // Answers prints its own date and total.
  const [newest, ...earlier] = scores.filter(({ answers }) => answers.length > 0).toReversed();
  return (
    <PageCard
      title={instrument?.label || name}
      tools={
        onAsk &&
        instrument && (
          <Button size="xs" variant="light" onClick={onAsk}>
            + {name}
          </Button>
        )
      }
    >
      {last ? (
        <p className="ps-line">
          <b>{last.total}</b>
          {instrument && ` / ${instrument.max}`} <SYMPTOM_SEVERITIES.Badge of={last.severity} />{' '}
          {formatDay(last.administeredOn)}
          {scores.length > 1 && (
            <span className="ps-review">
              Baseline {baseline} → {latest}
              {changePercent !== undefined && ` (${changeText(changePercent)})`}{' '}
              {remission ? (
                <Tag color="good">Remission</Tag>
              ) : (
                response && <Tag color="good">Response (≥ 50 %)</Tag>
              )}
            </span>
          )}
        </p>
      ) : (
        <p className="ps-line">Not yet administered.</p>
      )}
      {instrument && newest && <Answers of={newest} instrument={instrument} words={words} />}
      {instrument && earlier.length > 0 && (
        <details className="ps-more">
          <summary>Earlier answers ({earlier.length})</summary>
          {earlier.map((each, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: two of one day have nothing else to tell them apart
            <Answers key={at} of={each} instrument={instrument} words={words} />
          ))}
        </details>
      )}
      {instrument && scores.length > 1 && <PsychScoreChart of={instrument} course={course} />}
    </PageCard>
  );
}

interface AnswersProps {
  of: Course['scores'][number];
  instrument: Instrument;
  words: readonly string[];
}

/**
 * Pairs the questions with the answers by position. An answer of 0 is a valid index and gives the
 * first word; a missing one becomes index -1, finds nothing and shows a dash. With || in place of
 * the inner ?? every 0 would turn into a dash.
 */
const Answers = ({ of: { administeredOn, total, answers }, instrument: { items }, words }: AnswersProps) => (
  <details className="ps-more">
    <summary>
      Answers of {formatDay(administeredOn)}, total {total}
    </summary>
    <FactList
      facts={items.map((item, at) => [`${at + 1}. ${item}`, words[answers[at] ?? -1] ?? '—', true])}
    />
  </details>
);

/** Each total over time, with the lines at which a severity begins. */
const PsychScoreChart = ({ of: { label, max, bands }, course }: { of: Instrument; course: Course }) => (
  <TimeChart
    title={`${label} over time`}
    unit="points"
    height={140}
    range={[0, max]}
    series={[
      {
        key: 'total',
        label: 'Total',
        points: course.scores.map(each => ({ at: each.administeredOn, value: each.total })),
      },
    ]}
    gap={Number.POSITIVE_INFINITY}
    lines={bands.slice(1).map(value => ({ value, color: 'gray.5' }))}
  />
);
