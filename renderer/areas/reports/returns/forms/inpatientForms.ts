/*
 * Describes four monthly returns on stays in hospital: admissions, inpatient statistics, the ward
 * tally and the hospital as a whole. The first three open with the same tiles, and the ward tables
 * are shared between their cards and pages. Where a page's subtitle already names its table, the
 * section goes without a title, while the card on screen carries one. The fourth is made of fixed
 * figures instead of lists.
 */
import {
  ageGender,
  count,
  counts,
  type FormTable,
  figure,
  type GovernmentFormDefinition,
  graveFigure,
  text,
  topDiagnoses,
} from './formParts';

/**
 * For tiles only: deaths are grave here, while the paper lines write their figures out again,
 * plain and with longer labels such as "Total Deaths".
 */
const inAndOut = [
  figure('Admissions', 'totalAdmissions'),
  figure('Discharges', 'totalDischarges'),
  graveFigure('Deaths', 'totalDeaths'),
];

/**
 * `total` goes by position and skips the ward column: its four entries fall under Admissions,
 * Discharges, Deaths and Avg LOS. The last is '' and prints a dash, because averages of wards
 * can't be added up. The others are read from the answer, not summed from the rows. A column added
 * or moved needs the same change in `total`.
 */
const byWard: FormTable = {
  list: 'admissionsByWard',
  columns: [
    { ...text('Ward', 'ward'), missing: 'Unassigned' },
    count('Admissions', 'admissions'),
    count('Discharges', 'discharges'),
    count('Deaths', 'deaths'),
    { ...count('Avg LOS (days)', 'avgLos'), isDecimal: true },
  ],
  total: ['totalAdmissions', 'totalDischarges', 'totalDeaths', ''],
};

/**
 * The page has no line of figures; the last row of the ward table already gives the totals.
 */
const admissions: GovernmentFormDefinition = {
  id: 'copd-admission',
  label: 'COPD — Internal Admission & Discharge',
  frequency: 'month',
  title: 'COPD — Internal Admission & Discharge',
  tiles: inAndOut,
  cards: [
    [
      { title: 'Summary by Ward', ...byWard },
      {
        title: 'By Admission Type',
        list: 'admissionsByType',
        columns: counts('Type', 'type'),
        beside: true,
      },
      { title: 'By Source', list: 'admissionsBySource', columns: counts('Source', 'source'), beside: true },
    ],
  ],
  pages: [
    {
      subtitle: 'Summary by Ward',
      sections: [
        byWard,
        { title: 'Admissions by Type', list: 'admissionsByType', columns: counts('Type', 'type') },
        { title: 'Admissions by Source', list: 'admissionsBySource', columns: counts('Source', 'source') },
      ],
    },
  ],
};

/**
 * The average stay is read from one field but written two ways: the tile's label says "(days)" and
 * the value is a plain decimal, while on paper the label leaves the unit out and the format is
 * `days`.
 */
const statistics: GovernmentFormDefinition = {
  id: 'nhis-inpatient-monthly',
  label: 'NHIS Inpatient Monthly Statistics',
  frequency: 'month',
  title: 'NHIS Inpatient Monthly Statistics',
  tiles: [...inAndOut, figure('Avg LOS (days)', 'avgLos', 'decimal')],
  tabs: ['Admissions & Demographics', 'Top Diagnoses & Types'],
  cards: [
    [
      {
        title: 'Admissions by Age Group & Gender',
        list: 'byAgeGender',
        columns: ageGender,
        empty: 'No data',
      },
    ],
    [
      { title: 'Top Diagnoses', list: 'topDiagnoses', columns: topDiagnoses(), empty: 'No diagnoses' },
      { title: 'By Admission Type', list: 'byAdmissionType', columns: counts('Type', 'type') },
    ],
  ],
  pages: [
    {
      subtitle: 'Page 1 — Admissions & Demographics',
      sections: [{ list: 'byAgeGender', columns: ageGender }],
      figures: [
        figure('Total Admissions', 'totalAdmissions'),
        figure('Discharges', 'totalDischarges'),
        figure('Deaths', 'totalDeaths'),
        figure('Avg LOS', 'avgLos', 'days'),
      ],
    },
    {
      subtitle: 'Page 2 — Top Diagnoses & Admission Types',
      sections: [
        { title: 'Top Diagnoses', list: 'topDiagnoses', columns: topDiagnoses() },
        { title: 'By Admission Type', list: 'byAdmissionType', columns: counts('Type', 'type') },
      ],
    },
  ],
};

/**
 * Has no total row, unlike `byWard`; the paper gives the sums in a line below. The census is a
 * field of its own and isn't worked out from the movements beside it.
 */
const wardTally: FormTable = {
  list: 'dailyTally',
  columns: [
    { ...text('Ward', 'ward'), missing: 'Unassigned' },
    count('Admissions', 'admissions'),
    count('Discharges', 'discharges'),
    count('Deaths', 'deaths'),
    count('Transfers In', 'transfersIn'),
    count('Transfers Out', 'transfersOut'),
    count('Census', 'census'),
  ],
};

/**
 * Three tabs, three card lists and three pages, in the same order. The tile shows transfers as one
 * number from `totalTransfers`, though the ward rows keep in and out apart; the paper line leaves
 * that number out.
 */
const tally: GovernmentFormDefinition = {
  id: 'inpatient-tally',
  label: 'Inpatient Tally Sheet',
  frequency: 'month',
  title: 'Inpatient Tally Sheet',
  tiles: [...inAndOut, figure('Transfers', 'totalTransfers')],
  tabs: ['Daily Ward Tally', 'Admissions by Source', 'Discharge Disposition'],
  cards: [
    [{ title: 'Daily Ward Tally', ...wardTally, empty: 'No data' }],
    [{ title: 'Admissions by Source', list: 'bySource', columns: counts('Source', 'source') }],
    [
      {
        title: 'Discharge Disposition',
        list: 'byDisposition',
        columns: counts('Disposition', 'disposition'),
      },
    ],
  ],
  pages: [
    {
      subtitle: 'Page 1 — Daily Ward Tally',
      sections: [wardTally],
      figures: [
        figure('Total Admissions', 'totalAdmissions'),
        figure('Total Discharges', 'totalDischarges'),
        figure('Total Deaths', 'totalDeaths'),
      ],
    },
    {
      subtitle: 'Page 2 — Admissions by Source',
      sections: [{ list: 'bySource', columns: counts('Source', 'source') }],
    },
    {
      subtitle: 'Page 3 — Discharge Disposition',
      sections: [{ list: 'byDisposition', columns: counts('Disposition', 'disposition') }],
    },
  ],
};

/**
 * Columns for tables whose rows come from `figures`: each row is read by `label` and `value`, not
 * by fields of the answer.
 */
const metrics = [text('Metric', 'label'), count('Value', 'value')];
const patients = [
  figure('IPD Patients', 'ipdTotal'),
  figure('OPD Visits', 'opdTotal'),
  figure('ED Visits', 'edTotal'),
];

/**
 * Paper has no tiles, so its table takes in the beds, occupancy and average stay as well: ten rows
 * against the card's six. The movements are read from `admissions`, `discharges` and `deaths`, so
 * `inAndOut`, with its `total...` paths, wouldn't fit. Occupancy comes ready from the answer.
 */
const hospital: GovernmentFormDefinition = {
  id: 'hospital-wide-data',
  label: 'Hospital-Wide Data Summary',
  frequency: 'month',
  title: 'Hospital-Wide Data Summary',
  tiles: [
    figure('Total Beds', 'totalBeds'),
    figure('Occupied', 'occupiedBeds'),
    figure('Occupancy %', 'occupancyPercent', 'percent'),
    figure('Avg LOS (days)', 'avgLos', 'decimal'),
  ],
  cards: [
    [
      {
        title: 'Hospital Summary',
        columns: metrics,
        figures: [
          ...patients,
          figure('Admissions (period)', 'admissions'),
          figure('Discharges (period)', 'discharges'),
          figure('Deaths (period)', 'deaths'),
        ],
      },
    ],
  ],
  pages: [
    {
      sections: [
        {
          columns: metrics,
          figures: [
            figure('Total Beds', 'totalBeds'),
            figure('Occupied Beds', 'occupiedBeds'),
            figure('Occupancy %', 'occupancyPercent', 'percent'),
            ...patients,
            figure('Admissions', 'admissions'),
            figure('Discharges', 'discharges'),
            figure('Deaths', 'deaths'),
            figure('Average LOS (days)', 'avgLos', 'decimal'),
          ],
        },
      ],
    },
  ],
};

/** Stays in the wards, and the hospital as a whole. */
export const inpatientForms = { admissions, statistics, tally, hospital };
