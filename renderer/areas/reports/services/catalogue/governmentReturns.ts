/*
 * Lists the national returns as report definitions of the group 'compliance'. Each call of `line`
 * prepares a row with the columns common to all returns, and reportsOf turns the rows into
 * definitions in the order written here. No department is given for the group as a whole, so a
 * return belongs to one only if its own row says so, as the A&E statistics do. The frequency is
 * stated in each row and does not follow from the id: 'pharmacy-daily-stats' is a monthly return.
 */
import { RETURN_COLUMNS } from './departmentReports';
import { type ReportDefinition, type ReportLine, reportsOf } from './reportDefinition';

/**
 * Fills in the shared columns, so that a row needs only its texts. reportsOf reads the result by
 * position, and the first four places are all plain strings, so the compiler would not notice two
 * of them swapped. What stands in `more` is spread last and overrides the rest: `{ dept:
 * 'emergency' }` sets a department although the group has none. Left out, it adds nothing, and the
 * definition then has no `dept` key at all.
 */
const line = (
  id: string,
  title: string,
  frequency: string,
  desc: string,
  more?: Partial<ReportDefinition>,
): ReportLine => [id, title, frequency, desc, RETURN_COLUMNS, more];

/** The returns to the national health department. */
export const governmentReturns: readonly ReportDefinition[] = reportsOf('compliance', undefined, [
  line('ae-monthly', 'A&E Statistics', 'monthly', 'Attendance, triage and procedures.', {
    dept: 'emergency',
  }),
  line('copd-children', "COPD — Children's OPD Tally", 'monthly', 'Daily tally of children by illness.'),
  line(
    'copd-admission',
    'COPD — Internal Admission & Discharge',
    'monthly',
    'Admissions and discharges on each day.',
  ),
  line('ae-adult', 'A&E Adult OPD Tally', 'monthly', 'Daily tally of adults by illness.'),
  line('tb-report', 'Tuberculosis Report', 'monthly', 'Cases of tuberculosis in the hospital.'),
  line('cancer-report', 'Cancer Registry Report', 'monthly', 'New registrations and treatment.'),
  line('nhis-inpatient-monthly', 'NHIS Inpatient Monthly Statistics', 'monthly', 'Stays, beds and outcomes.'),
  line('inpatient-tally', 'Inpatient Tally Sheet', 'monthly', 'Inpatients by illness, age and sex.'),
  line('hospital-wide-data', 'Hospital-Wide Data Summary', 'monthly', 'Figures of the whole hospital.'),
  line('monthly-deaths', 'Monthly Deaths Report', 'monthly', 'Deaths by cause, age and sex.'),
  line(
    'consultation-clinic',
    'Consultation Clinic Monthly Report',
    'monthly',
    'Visits to the consultation clinics.',
  ),
  line('surv3-gov', 'SURV-3 STI Monthly Report', 'monthly', 'Events by syndrome.'),
  line(
    'pharmacy-daily-stats',
    'Pharmacy Daily Prescription Statistics',
    'monthly',
    'Prescriptions on each day.',
  ),
  line('surv1-tally', 'SURV-1 All Points HIV Testing Tally', 'monthly', 'HIV tests on each day.'),
  line('surv1-monthly', 'SURV-1 Monthly HIV Summary', 'monthly', 'HIV tests by group and result.'),
  line('malaria-monthly', 'Malaria Monthly Report', 'monthly', 'Tests, cases and treatment.'),
  line('immunisation-monthly', 'Immunisation Monthly Report', 'monthly', 'Doses by vaccine and age.'),
  line('tb-monthly-national', 'TB Monthly National', 'monthly', 'Cases for the programme.'),
  line('leprosy-monthly', 'Leprosy Monthly Report', 'monthly', 'Cases for the programme.'),
  line('gbv-monthly', 'GBV FSC Monthly', 'monthly', 'Survivors seen, by age and kind of harm.'),
  line('blood-transfusion-monthly', 'Blood Transfusion Service', 'monthly', 'Collections and transfusions.'),
  line('maternal-indicators', 'Maternal Services Indicators', 'monthly', 'Births, losses and complications.'),
  line(
    'ophthalmology-quarterly',
    'NHSS Ophthalmology Quarterly Report',
    'quarterly',
    'Visits, operations and outcomes.',
  ),
  line('ophthalmology-annual', 'Ophthalmic Services Annual', 'annual', 'A year of eye care.'),
  line('fsc-annual', 'Family Support Centre Annual Report', 'annual', 'A year of the family support centre.'),
]);
