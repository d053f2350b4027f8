/*
 * Turns the stored rows of departments into figures over a range of days: a report for one
 * department, totals over several such reports, and daily counts for surveillance. Rates travel
 * with their numerator and denominator, so that the totals are formed again from counts and not
 * from rounded percentages. The days passed in decide which day a moment belongs to. Not
 * everything follows that range: active patients, plans, beds and staff are taken as they stand at
 * the call.
 */
import type { Call } from '../../kit/routes';
import type { Fields, Row } from '../../kit/table';
import type { Patient } from '../../sample/patients';
import type { Department } from '../../sample/places';
import { countBeds } from '../beds';
import { invoicesOf, isVoid } from '../billing/invoices';
import { cents, money } from '../billing/money';
import { staffOfDepartment, wardsOfDepartment } from '../departmentFigures';
import { activeIn, type FollowUp, isLate, midnightOf } from '../departmentPatients';
import { enrolmentsOf, type StoredEnrolment, statusNow } from '../enrolments';
import { totalOf } from '../mentalHealth';
import { riskLevelOf } from '../riskFactors';
import { bedsHere } from './beds';
import { countsOf, eachDay, groupsOf, type ReportDays, share } from './days';

/**
 * The value is a percentage with one decimal, so 3 of 8 gives 37.5. It is null when the
 * denominator is 0, which keeps "nobody to count" apart from a true 0.
 */
export interface Indicator {
  value: number | null;
  numerator: number;
  denominator: number;
}
const indicator = (numerator: number, denominator: number): Indicator => ({
  value: share(numerator, denominator),
  numerator,
  denominator,
});
/**
 * Adds the counts before dividing: 1 of 2 and 1 of 8 become 2 of 10, thus 20, where the mean of
 * both percentages would be 31.25. No parts give 0 of 0 and a null value.
 */
const joined = (parts: readonly Indicator[]): Indicator =>
  indicator(
    parts.reduce((sum, { numerator }) => sum + numerator, 0),
    parts.reduce((sum, { denominator }) => sum + denominator, 0),
  );

/** How many were patients of the department at the end of each day; who dies is none any more. */
function patientsByDay(call: Call, own: readonly StoredEnrolment[], days: ReportDays) {
  const patientOf = ({ patientId }: StoredEnrolment) => call.table<Patient>('patients').get(patientId);
  const changes = countsOf(own, ({ enrolledAt }) => days.dayOf(enrolledAt));
  // An enrolment without a closing date ends on the day of death, and failing that on the day it
  // began, where it adds and subtracts one and so leaves the trend unchanged.
  const ended = countsOf(
    own.filter(each => statusNow(each, patientOf(each)) !== 'active'),
    each => days.dayOf(each.closedAt ?? patientOf(each)?.deceasedDate ?? each.enrolledAt),
  );
  // The range starts with whoever was already there. With 5 enrolled and 2 ended before it and 1
  // enrolled on its first day, the first value is 4. Days are compared as year-month-day text,
  // which sorts like dates.
  let count = 0;
  for (const [day, number] of changes) if (day < days.from) count += number;
  for (const [day, number] of ended) if (day < days.from) count -= number;
  return eachDay(days).map(day => {
    count += (changes.get(day) ?? 0) - (ended.get(day) ?? 0);
    return { day, value: count };
  });
}

/** What a department did with its patients in these days, and how many it has now. */
export function departmentReport(call: Call, days: ReportDays, department: Department & Row) {
  const own = enrolmentsOf(call).by('departmentId', department._id);
  const active = activeIn(call, department._id);
  const today = midnightOf(call);
  // What is not yet due before midnightOf stays out of numerator and denominator alike, so an
  // appointment still to come does not lower the adherence.
  const followUps = call
    .table<FollowUp>('enrolment-follow-ups')
    .by('departmentId', department._id)
    .filter(({ dueAt, status }) => days.isIn(dueAt) && dueAt < today && status !== 'cancelled');
  // Not limited to the days asked for: completion is the share among all plans that were not
  // cancelled.
  const plans = call
    .table<{ status: string; departmentId: string }>('enrolment-plans')
    .by('departmentId', department._id)
    .filter(({ status }) => status !== 'cancelled');
  // The invoice date is cut to its ten characters so that isIn compares calendar days and applies
  // no time zone.
  const invoices = invoicesOf(call)
    .by('departmentId', department._id)
    .filter(invoice => !isVoid(invoice) && invoice.status !== 'draft')
    .filter(
      ({ facilityId, invoiceDate }) => facilityId === call.facilityId && days.isIn(invoiceDate.slice(0, 10)),
    );
  // Amounts are added in cents and turned back once at the end, because adding decimal fractions
  // drifts, as 0.1 + 0.2 does.
  const sum = (name: 'totalAmount' | 'paidAmount') =>
    money(invoices.reduce((all, invoice) => all + cents(invoice[name]), 0));
  const wards = new Set(wardsOfDepartment(call, department._id).map(({ _id }) => _id));
  // Beds belong to a department only through its wards; one without wards hands countBeds an empty
  // list.
  const { occupiedBeds, totalBeds: beds } = countBeds(
    call,
    bedsHere(call).filter(({ wardId }) => wards.has(wardId)),
  );
  const staff = staffOfDepartment(call, department._id).length;
  const forms = call
    .table<{ submittedAt: string; current: boolean; status: string; departmentId?: string }>(
      'custom-form-entries',
    )
    .by('departmentId', department._id)
    .filter(each => each.current && each.status !== 'entered_in_error' && days.isIn(each.submittedAt));
  // closedEnrolments goes by the stored status and closing date, while the trend asks statusNow,
  // so the two need not agree. patientsPerStaff has one decimal, 25 patients with 4 staff giving
  // 6.3, and is null without staff.
  return {
    departmentId: department._id,
    name: department.name,
    state: String(department.state ?? 'enabled'),
    activePatients: active.length,
    newEnrolments: own.filter(({ enrolledAt }) => days.isIn(enrolledAt)).length,
    closedEnrolments: own.filter(({ closedAt, status }) => status !== 'active' && days.isIn(closedAt)).length,
    followUpAdherence: indicator(
      followUps.filter(({ status }) => status === 'done').length,
      followUps.length,
    ),
    followUps: { fellDue: followUps.length },
    defaulterRate: indicator(active.filter(row => isLate(call, row, today)).length, active.length),
    treatmentCompletion: indicator(plans.filter(({ status }) => status === 'completed').length, plans.length),
    highRisk: active.filter(({ _id }) => ['high', 'critical'].includes(riskLevelOf(call, _id) ?? '')).length,
    revenueInvoiced: sum('totalAmount'),
    revenuePaid: sum('paidAmount'),
    invoices: invoices.length,
    bedOccupancy: indicator(occupiedBeds, beds),
    beds,
    staff,
    patientsPerStaff: staff > 0 ? Math.round((10 * active.length) / staff) / 10 : null,
    formsCompleted: forms.length,
    trend: patientsByDay(call, own, days),
  };
}

/**
 * Somebody who is a patient of two departments counts once in each, so activePatients adds up
 * enrolments rather than people.
 */
export function departmentTotals(rows: readonly ReturnType<typeof departmentReport>[]): Fields {
  const sum = (
    name: 'activePatients' | 'newEnrolments' | 'highRisk' | 'revenueInvoiced' | 'formsCompleted',
  ) => rows.reduce((all, row) => all + row[name], 0);
  return {
    departments: rows.length,
    activePatients: sum('activePatients'),
    newEnrolments: sum('newEnrolments'),
    followUpAdherence: joined(rows.map(row => row.followUpAdherence)),
    defaulterRate: joined(rows.map(row => row.defaulterRate)),
    treatmentCompletion: joined(rows.map(row => row.treatmentCompletion)),
    highRisk: sum('highRisk'),
    revenueInvoiced: money(rows.reduce((all, row) => all + cents(row.revenueInvoiced), 0)),
    formsCompleted: sum('formsCompleted'),
  };
}

/**
 * These codes must match those that sharedCounts gives its events.
 */
export const SHARED_INDICATORS = [
  { code: 'NEW_ENROLMENTS', name: 'New enrolments' },
  { code: 'CANCER_CASES', name: 'Cancer cases' },
  { code: 'DEPRESSION_SCREENS', name: 'Positive depression screens' },
];
const POSITIVE = 10;

/** What was counted of each department on a day and sent to surveillance in the night after it. */
export function sharedCounts(call: Call, days: ReportDays): Fields[] {
  const patients = call.table<Patient>('patients');
  const departments = call.table<Department>('departments');
  const enrolments = enrolmentsOf(call)
    .all()
    .filter(({ facilityId }) => facilityId === call.facilityId);
  // Tumours and measures know only their enrolment. As this map holds the facility's own
  // enrolments, a row of another facility finds nothing here and is dropped by the filter below.
  const byId = new Map(enrolments.map(each => [each._id, each]));
  // Three sources are brought to one shape. Today is left out even when the range includes it,
  // since a day is sent only once it is over.
  const events = [
    ...enrolments.map(each => ({ code: 'NEW_ENROLMENTS', day: days.dayOf(each.enrolledAt), of: each })),
    ...call
      .table<{ enrolmentId: string; createdAt: string }>('tumours')
      .all()
      .map(each => ({
        code: 'CANCER_CASES',
        day: days.dayOf(each.createdAt),
        of: byId.get(each.enrolmentId),
      })),
    ...call
      .table<{ enrolmentId: string; administeredOn: string; instrument: string; answers: number[] }>(
        'psych-measures',
      )
      .all()
      .filter(({ instrument, answers }) => instrument === 'phq9' && totalOf({ answers }) >= POSITIVE)
      .map(each => ({
        code: 'DEPRESSION_SCREENS',
        day: each.administeredOn.slice(0, 10),
        of: byId.get(each.enrolmentId),
      })),
  ].filter(({ day, of }) => of && day >= days.from && day <= days.to && day < days.today);
  // The day must stay first and ten characters long, because the newest day is cut from the key,
  // and no part may contain the separator, because the key is split again below.
  const groups = groupsOf(events, ({ code, day, of }) => `${day}|${of!.departmentId}|${code}`);
  // The last day that has an event, which need not be yesterday.
  const newest = [...groups.keys()]
    .map(key => key.slice(0, 10))
    .sort()
    .at(-1);
  return [...groups]
    .map(([id, own]) => {
      const [eventDate = '', departmentId, indicatorCode] = id.split('|');
      // An event whose patient is not found drops out here but stays in countValue, so the
      // breakdown can add up to less. Somebody with two events counts twice.
      const people = own.flatMap(({ of }) => patients.get(of!.patientId) ?? []);
      // Age on the day of the event, not today, with five years as 1826.25 days. A birth date that
      // cannot be parsed gives NaN, and the comparison is then false.
      const isSmall = ({ dateOfBirth }: Patient) =>
        Date.parse(eventDate) - Date.parse(dateOfBirth) < 5 * 365.25 * 86_400_000;
      const breakdown = {
        female: people.filter(({ gender }) => gender === 'female').length,
        male: people.filter(({ gender }) => gender === 'male').length,
        age_under_5: people.filter(isSmall).length,
      };
      // The surveillance server did not answer in the last night but for one department.
      const isLate = eventDate === newest && indicatorCode !== 'NEW_ENROLMENTS';
      return {
        id,
        eventDate,
        indicatorCode,
        countValue: own.length,
        departmentName: departments.get(departmentId)?.name,
        breakdown: Object.fromEntries(Object.entries(breakdown).filter(([, count]) => count > 0)),
        status: isLate ? 'failed' : 'sent',
      };
    })
    .sort((a, b) => b.eventDate.localeCompare(a.eventDate) || a.id.localeCompare(b.id));
}
