import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { asNumber, asText, type Fields, inside } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { humanizeKey } from '../shared/clinicHelpers';
import { MonthlyReturn } from '../shared/MonthlyReturn';
import { BY_SEX, type ReturnTable, rowsOf } from '../shared/monthlyReturnRules';
import { CHECK_LABELS, MEDICINE_CLASSES, TREATMENT_TARGETS } from './ncdWords';

const CONDITION_ROWS = {
  onRegister: 'On the register',
  onTreatment: 'On treatment',
  measured: 'Measured in the window',
  controlled: 'At target',
  intensified: 'Uncontrolled — treatment changed',
  uncontrolledUnchanged: 'Uncontrolled — no change made',
};

const controlRate = (condition: unknown): string => {
  const { controlled, measured } = inside(condition);
  const [at, all] = [inside(controlled).total, inside(measured).total].map(asNumber);
  return `Control rate ${all ? `${Math.round((100 * (at ?? 0)) / all)}%` : '—'} of those measured.`;
};

const className = (key: string): string => {
  const words = [MEDICINE_CLASSES, TREATMENT_TARGETS, CHECK_LABELS].find(each => each.has(key));
  return words?.label(key) ?? humanizeKey(key);
};

function tablesOf(report: Fields): ReturnTable[] {
  const { screeningsNotLinked } = inside(report.attendance);
  const { checksDone, checksAbnormal, checksReferred } = inside(report.screening);
  const notLinked = asNumber(screeningsNotLinked) ?? 0;
  const classes = Object.entries(inside(report.medicines)).sort(
    ([, a], [, b]) => (asNumber(b) ?? 0) - (asNumber(a) ?? 0),
  );
  return [
    {
      title: '1) Attendance',
      columns: BY_SEX,
      rows: rowsOf(
        report,
        'attendance',
        {
          onRegister: 'On the register',
          newThisPeriod: 'New this period',
          fromScreening: '— of which came from community screening',
          reviewed: 'Reviewed this period',
        },
        'onRegister',
      ),
      note:
        notLinked > 0
          ? `${notLinked} community screening(s) found something this period and never reached the clinic.`
          : undefined,
    },
    {
      title: '2) Hypertension',
      columns: BY_SEX,
      rows: rowsOf(report, 'hypertension', CONDITION_ROWS, 'controlled'),
      note: controlRate(report.hypertension),
    },
    {
      title: '3) Diabetes',
      columns: BY_SEX,
      rows: rowsOf(report, 'diabetes', CONDITION_ROWS, 'controlled'),
      note: controlRate(report.diabetes),
    },
    {
      title: '4) Cardiovascular risk',
      columns: BY_SEX,
      rows: rowsOf(
        report,
        'risk',
        {
          assessed: 'Risk assessed',
          high: 'High risk',
          notFlagged: 'No high-risk criterion',
          highOnStatin: 'High risk, on a statin',
        },
        'high',
      ),
      note: 'Risk is answered by categorical WHO PEN criteria; a 10-year chart is not loaded, so “no criterion” is not the same as low risk.',
    },
    {
      title: '5) Retention',
      columns: BY_SEX,
      rows: rowsOf(
        report,
        'retention',
        {
          reviewsDue: 'Reviews due',
          attended: 'Attended',
          missed: 'Missed',
          traced: 'Traced',
          returnedToCare: 'Returned to care',
          lostToFollowUp: 'Lost to follow-up',
        },
        'attended',
      ),
    },
    {
      title: '6) Complication screening & counselling',
      columns: BY_SEX,
      rows: [
        ...rowsOf(report, 'screening', { bundleComplete: 'Annual bundle complete' }, 'bundleComplete'),
        { label: 'Lifestyle advice given', cell: 'counselling', counts: report.counselling },
        ...rowsOf(report, 'outcomes', { died: 'Died', transferredOut: 'Transferred out' }),
      ],
      note: `${asText(checksDone) || 0} check(s) done this period, ${asText(checksAbnormal) || 0} abnormal, ${asText(checksReferred) || 0} referred on.`,
    },
    {
      title: '7) Patients by medicine class',
      rows: classes.map(([key, patients]) => ({
        label: className(key),
        cell: `medicines.${key}`,
        counts: patients,
      })),
      empty: 'No medicines recorded on the register.',
    },
  ];
}

interface NcdMonthlyReturnViewProps {
  departmentId: string;
  user: StoredSessionUser;
}

/** A submitted version counts at once; nobody approves it. */
export const NcdMonthlyReturnView = ({ departmentId, user }: NcdMonthlyReturnViewProps) => (
  <MonthlyReturn
    departmentId={departmentId}
    user={user}
    load={departmentWorkspaceService.ncdMonthly}
    submit={departmentWorkspaceService.submitNcdMonthly}
    tables={tablesOf}
    note
    anyTime
    yearsBack={1}
    words={{
      detail:
        'Every figure is counted from the register — nothing on this page is typed in. Counts are patients, not visits.',
      state: ({ version, submittedAt, officer }) => (
        <>
          <b>Version {version}</b> submitted {formatDateTime(submittedAt)} by {officer}
        </>
      ),
      notSubmitted: 'Not submitted',
      changed: ({ version }) => `Changed since version ${version}`,
      form: () => 'Submit the return',
      submit: current => (current ? 'Submit a new version' : 'Submit'),
      gaps: count => `Send it with the ${count} gap(s) listed above.`,
      follows: current =>
        current
          ? `Submitting again records these as the next version; version ${current.version} is kept.`
          : '',
      submitted: answer => {
        const sent = asNumber(inside(answer.surveillance).sent);
        return `Submitted as version ${asText(answer.version)}.${sent ? ` ${sent} indicator(s) sent to surveillance.` : ''}`;
      },
    }}
  />
);
