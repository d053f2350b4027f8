/*
 * Lays out the ENT record as a sheet for paper: who the patient is, the newest examination,
 * audiogram and tympanogram, and lines to sign on. It loads nothing itself; the data, the
 * catalogue and the enrolment come in as props. Each of the three parts has its own sentence for
 * when nothing is recorded, so a gap on paper is stated and not left open. The examination is
 * worded by the shared exam rules, and the charts are the components of the hearing screens.
 */
import type { Ref } from 'react';
import type { Enrolment } from '#areas/departments/services/enrolment';
import { RISK_LEVELS } from '#areas/departments/vocabulary';
import { counted } from '#core/display/counts';
import { asNumber } from '#core/kit/answers';
import { ageOf, formatDay, today } from '#core/kit/dates';
import { patientName } from '#ui/people/patientFacts';
import {
  type EntEar,
  type EntExamCatalogue,
  type EntExamFindings,
  type EntPatientData,
  SIDES,
  type Side,
} from './entRecords';
import { AUDIOGRAM_LEGEND, HEARING_GRADE_LABELS, TYMPANOGRAM_LEGEND } from './entWords';
import { earText, printedSystems } from './examRules';
import { AudiogramChart, AudiogramSummaryLine, TympanogramChart } from './HearingCharts';
import { TympanogramWords } from './HearingTests';
import { describeAudiogram } from './hearingRules';
import './printout.css';

/**
 * The enrolment and the data have to be loaded before this is drawn, while the catalogue and the
 * facility's name may be absent.
 */
interface EntClinicalRecordPrintoutProps {
  enrolment: Enrolment;
  data: EntPatientData;
  /**
   * Handed on to the wording functions as it is, undefined included.
   */
  catalogue?: EntExamCatalogue;
  facilityName?: string;
  /**
   * Points at the sheet inside the hidden wrapper, so whoever holds it gets the content without
   * the wrapper's class and aria-hidden.
   */
  ref?: Ref<HTMLDivElement>;
}

/**
 * The age worked out from the date of birth wins; the recorded age is used where that gives none.
 * The test is for undefined, so an infant of 0 years still gets an age, and an empty text lets the
 * caller leave the age out.
 */
const yearsText = ({ dateOfBirth, age }: Enrolment) => {
  const years = ageOf(dateOfBirth) ?? asNumber(age);
  return years === undefined ? '' : counted(years, 'year');
};

/** The patient's ENT record on paper: the newest examination and hearing tests, with a place for the signature. */
export function EntClinicalRecordPrintout(props: EntClinicalRecordPrintoutProps) {
  const { enrolment, data, catalogue, facilityName, ref } = props;
  // The three are independent: a patient may have an audiogram and no examination, so each is
  // checked where it is printed.
  const { latestExam: exam, latest: audiogram, latestTympanogram: tympanogram } = data;
  const { riskLevel, deptRegNo, mrn, nationalId, gender } = enrolment;
  // The day belongs to the test, not to the printing. Without a test there is no day, and the
  // title stands alone.
  const heading = (title: string, day?: string) => (
    <h2>
      {title}
      {day && ` · ${formatDay(day)}`}
    </h2>
  );
  // Hidden from assistive technology as a whole.
  return (
    <div className="en-paper" aria-hidden="true">
      <div ref={ref}>
        <header>
          <div>
            <h1>ENT Clinical Record</h1>
            <p>{facilityName || 'Ear, Nose & Throat Department'}</p>
          </div>
          <p>Printed {formatDay(today())}</p>
        </header>
        <p className="en-paper-patient">
          <strong>{patientName(enrolment)}</strong>
          {riskLevel && ` · ${RISK_LEVELS.label(riskLevel)} risk`}
          <br />
          Dept no. <b>{deptRegNo || '—'}</b> · MRN <b>{mrn || '—'}</b>
          {nationalId && (
            <>
              {' '}
              · National ID <b>{nationalId}</b>
            </>
          )}
          {[gender, yearsText(enrolment)].some(Boolean) &&
            ` · ${[gender, yearsText(enrolment)].filter(Boolean).join(', ')}`}
        </p>

        {heading('Examination', exam?.examinedOn)}
        {exam ? (
          <>
            <ExamTable of={exam.findings} catalogue={catalogue} />
            {exam.diagnosis && (
              <p>
                <b>Diagnosis:</b> {exam.diagnosis}
              </p>
            )}
            {exam.notes && (
              <p>
                <b>Notes:</b> {exam.notes}
              </p>
            )}
          </>
        ) : (
          <p>No examination recorded.</p>
        )}

        <section data-keep-together>
          {heading('Pure-tone audiogram', audiogram?.testedOn)}
          {audiogram ? (
            <div className="en-paper-test">
              <div>
                <AudiogramChart
                  thresholds={audiogram.thresholds}
                  ariaSummary={describeAudiogram(audiogram)}
                />
                <p className="he-legend">{AUDIOGRAM_LEGEND}</p>
              </div>
              <div>
                <p>
                  Overall (better ear): <b>{HEARING_GRADE_LABELS.label(audiogram.summary.grade) || '—'}</b>
                  {audiogram.masked && ' · masked'}
                </p>
                <AudiogramSummaryLine s={audiogram.summary} />
              </div>
            </div>
          ) : (
            <p>No audiogram recorded.</p>
          )}
        </section>

        <section data-keep-together>
          {heading('Tympanometry', tympanogram?.testedOn)}
          {tympanogram ? (
            <div className="en-paper-test">
              <div>
                <TympanogramChart ears={tympanogram.ears} />
                <p className="he-legend">{TYMPANOGRAM_LEGEND}</p>
              </div>
              <TympanogramWords of={tympanogram} />
            </div>
          ) : (
            <p>No tympanogram recorded.</p>
          )}
        </section>

        <footer data-keep-together>
          <span>Clinician: ____________________________</span>
          <span>Signature / date: ____________________________</span>
        </footer>
      </div>
    </div>
  );
}

/**
 * The ears come first, one row for each side, and then whatever rows printedSystems gives. Its
 * titles serve as row keys and so must differ from one another.
 */
const ExamTable = ({ of, catalogue }: { of: EntExamFindings; catalogue?: EntExamCatalogue }) => (
  <table>
    <tbody>
      {SIDES.map(side => (
        <EntEarPrintRow key={side} side={side} ear={of.ear[side]} cat={catalogue} />
      ))}
      {printedSystems(of, catalogue).map(([title, text]) => (
        <tr key={title}>
          <th scope="row">{title}</th>
          <td>{text}</td>
        </tr>
      ))}
    </tbody>
  </table>
);

interface EntEarPrintRowProps {
  side: Side;
  ear: EntEar;
  cat?: EntExamCatalogue;
}

/**
 * Whatever is not right is printed as left, so this relies on Side having two values.
 */
const EntEarPrintRow = ({ side, ear, cat }: EntEarPrintRowProps) => (
  <tr>
    <th scope="row">{side === 'right' ? 'Right ear' : 'Left ear'}</th>
    <td>{earText(ear, cat)}</td>
  </tr>
);
