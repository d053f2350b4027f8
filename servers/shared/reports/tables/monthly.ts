/*
 * Gives monthly clinic counts and national returns one common row shape: section, item, measure
 * and value. For a clinic, the dates of its patients and records are gathered under item names,
 * cut to the period and counted by month. A return is instead walked field by field, and its
 * numbers become rows while other values serve as labels or drop out.
 */
import { capital } from '#core/kit/words';
import type { Fields } from '../../../kit/table';
import { countsOf, eachDay } from '../days';
import { clinicPatientsOf, clinicRecords, type ReportTable } from './people';

/** What a clinic recorded, month by month: who came into its care, who left it, and what was done. */
const clinicMonths =
  (kind: string, tables: Readonly<Record<string, readonly [table: string, day: string]>>): ReportTable =>
  (call, days) => {
    const monthOf = (moment: unknown) => days.dayOf(moment).slice(0, 7);
    const patients = clinicPatientsOf(call, kind);
    // Holds bare dates under the name that the report shows. The names given in tables are spread
    // last, so one that repeats "New patients" would replace that list.
    const lists: Readonly<Record<string, unknown[]>> = {
      'New patients': patients.map(({ enrolledAt }) => enrolledAt),
      'Left care': patients.map(({ closedAt }) => closedAt),
      ...Object.fromEntries(
        Object.entries(tables).map(([item, [table, day]]) => [
          item,
          clinicRecords(call, kind, table).map(record => record[day]),
        ]),
      ),
    };
    // Dates are cut to the period before they are counted, or a month at its edge would take in
    // days outside it.
    const counts = Object.entries(lists).map(
      ([item, moments]) => [item, countsOf(moments.filter(days.isIn), monthOf)] as const,
    );
    // Months come from the calendar, so empty ones show zeros: three months of the four STI items
    // make 12 rows.
    const months = [...new Set(eachDay(days).map(day => day.slice(0, 7)))].reverse();
    return months.flatMap(month =>
      counts.map(
        ([item, own]): Fields => ({ section: month, item, measure: 'Count', value: own.get(month) ?? 0 }),
      ),
    );
  };

/**
 * Each pair names a table, without the "ehr:" that clinicRecords puts before it, and the field
 * that dates its records. Both are plain strings, so the compiler doesn't notice a misspelt one.
 */
export const monthlyTables: Readonly<Record<string, ReportTable>> = {
  'sti-monthly': clinicMonths('sti', {
    Episodes: ['sti-episodes', 'openedOn'],
    Visits: ['sti-visits', 'visitDate'],
  }),
  'hiv-monthly': clinicMonths('hiv', {
    Visits: ['hiv-visits', 'visitDate'],
    Tests: ['hiv-labs', 'sampleDate'],
  }),
  'oncology-monthly': clinicMonths('oncology', {
    'Tumours registered': ['tumours', 'createdAt'],
    'Courses begun': ['treatment-courses', 'createdAt'],
  }),
};

/**
 * "newCases" and "new_cases" both become "new cases" before capital is applied. A run of capitals
 * stays together, and trim takes off the space that a leading capital gets.
 */
const words = (name: string) =>
  capital(
    name
      .replace(/([A-Z]+)/g, ' $1')
      .replaceAll('_', ' ')
      .trim()
      .toLowerCase(),
  );

/** A national return as rows: each of its figures, with the list and the line in which it stands. */
export function returnRows(answer: Fields): Fields[] {
  const figure = (section: string, item: string, name: string, value: number) => ({
    section,
    item,
    measure: words(name),
    value,
  });
  return Object.entries(answer).flatMap(([name, value]): Fields[] => {
    if (typeof value === 'number') return [figure('Totals', words(name), 'count', value)];
    if (Array.isArray(value))
      return (value as Fields[]).flatMap(line => {
        // The first text in a line labels its figures, so the order of fields matters. Under
        // "newCases", { sex: 'female', under5: 3, over5: 9 } gives two rows for "female", with 3
        // and 9.
        const label = Object.values(line).find(each => typeof each === 'string') ?? '';
        return Object.entries(line).flatMap(([field, each]) =>
          typeof each === 'number' ? [figure(words(name), String(label), field, each)] : [],
        );
      });
    // Null has to be named, as its typeof is "object" too. Lists are objects as well, which is why
    // they are dealt with before this.
    if (typeof value !== 'object' || value === null) return [];
    return Object.entries(value).flatMap(([field, each]) =>
      typeof each === 'number' ? [figure('Totals', words(field), 'count', each)] : [],
    );
  });
}
