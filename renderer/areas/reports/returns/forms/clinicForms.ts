/*
 * Describes five monthly returns as plain data: which figures head the screen, which tables stand
 * on its cards and which go on paper. Nothing is worked out here; each figure and column only
 * names the field of the answer or row it is read from. Tables that screen and paper share are
 * constants, and a card spreads such a constant to add what only the screen needs, so the paper's
 * copy stays as it was. A change to a shared constant therefore shows in both places.
 */
import {
  ageGender,
  count,
  counts,
  type FormTable,
  figure,
  type GovernmentFormDefinition,
  graveFigure,
  rank,
  text,
  topDiagnoses,
} from './formParts';

/**
 * Serves as the tiles and as the line under the paper tables, so a new figure here appears in
 * both. The paths have no `totals.` before them: this answer keeps its sums at the top level.
 */
const consultationFigures = [
  figure('Total Consultations', 'totalConsultations'),
  figure('New Visits', 'newVisits'),
  figure('Follow-up', 'followUp'),
];
/**
 * `counts` gives two columns, here Department from `department` and Count from `count` of the same
 * row.
 */
const consultationsByDepartment = {
  title: 'Consultations by Department',
  list: 'byDepartment',
  columns: counts('Department', 'department'),
};

/**
 * With no tabs there is one list of cards, and the page, having no title, takes the form's. The
 * diagnoses say "No diagnoses" only on screen; on paper `empty` is left out, so an empty table
 * keeps its bare headings.
 */
const consultations: GovernmentFormDefinition = {
  id: 'consultation-clinic',
  label: 'Consultation Clinic Monthly Report',
  frequency: 'month',
  title: 'Consultation Clinic Monthly Report',
  tiles: consultationFigures,
  cards: [
    [
      { ...consultationsByDepartment, beside: true },
      {
        title: 'Top Diagnoses',
        list: 'topDiagnoses',
        columns: topDiagnoses(),
        empty: 'No diagnoses',
        beside: true,
      },
    ],
  ],
  pages: [
    {
      sections: [
        consultationsByDepartment,
        { title: 'Top Diagnoses', list: 'topDiagnoses', columns: topDiagnoses() },
      ],
      figures: consultationFigures,
    },
  ],
};

/**
 * `total` is a field of its own in the row; nothing here adds male and female, so the three
 * columns agree only if the answer does.
 */
const bySyndrome = {
  title: 'Cases by Syndrome',
  list: 'bySyndrome',
  columns: [
    text('Syndrome', 'syndrome'),
    count('Male', 'male'),
    count('Female', 'female'),
    count('Total', 'total'),
  ],
};
const syndromesByAge = { title: 'Cases by Age Group & Gender', list: 'byAgeGroup', columns: ageGender };
const byTreatment = {
  title: 'Cases by Treatment',
  list: 'byTreatment',
  columns: counts('Treatment', 'treatment'),
};
/**
 * Spelled out rather than taken from `topDiagnoses()`, which would add an ICD code column. `rank`
 * reads no field, as it numbers the rows.
 */
const syndromeDiagnoses = {
  title: 'Top Diagnoses',
  list: 'topDiagnoses',
  columns: [rank, text('Diagnosis', 'diagnosis'), count('Count', 'count')],
};
const syndromeFigures = [
  figure('Total Cases', 'totalCases'),
  figure('Male', 'male'),
  figure('Female', 'female'),
];

/**
 * Tabs and card lists match by position: `cards[0]` belongs to "Syndromes & Demographics",
 * `cards[1]` to "Treatment & Diagnoses". A tab added or moved needs the same done to `cards`. The
 * totals stand under the first page only.
 */
const sexuallyTransmitted: GovernmentFormDefinition = {
  id: 'surv3-gov',
  label: 'SURV-3 STI Monthly Report',
  frequency: 'month',
  title: 'SURV-3 STI Monthly Report',
  tiles: syndromeFigures,
  tabs: ['Syndromes & Demographics', 'Treatment & Diagnoses'],
  cards: [
    [{ ...bySyndrome, empty: 'No STI cases' }, syndromesByAge],
    [byTreatment, { ...syndromeDiagnoses, empty: 'No data' }],
  ],
  pages: [
    {
      subtitle: 'Page 1 — Syndromes & Demographics',
      sections: [bySyndrome, syndromesByAge],
      figures: syndromeFigures,
    },
    { subtitle: 'Page 2 — Treatment & Diagnoses', sections: [byTreatment, syndromeDiagnoses] },
  ],
};

const byPrescriptionType = {
  title: 'By Prescription Type',
  list: 'byType',
  columns: counts('Type', 'type'),
};
const byDepartment = {
  title: 'By Department',
  list: 'byDepartment',
  columns: counts('Department', 'department'),
};

/**
 * The tiles and the paper line read the same three fields but are written twice, because
 * "Controlled Drugs" is grave on the tile and plain on paper.
 */
const pharmacy: GovernmentFormDefinition = {
  id: 'pharmacy-daily-stats',
  label: 'Pharmacy Daily Prescription Statistics',
  frequency: 'month',
  title: 'Pharmacy Daily Prescription Statistics',
  tiles: [
    figure('Total Prescriptions', 'totalPrescriptions'),
    figure('Items Dispensed', 'totalItemsDispensed'),
    graveFigure('Controlled Drugs', 'controlledDrugs'),
  ],
  cards: [
    [
      { ...byPrescriptionType, beside: true },
      { ...byDepartment, beside: true },
    ],
  ],
  pages: [
    {
      sections: [byPrescriptionType, byDepartment],
      figures: [
        figure('Total Prescriptions', 'totalPrescriptions'),
        figure('Items Dispensed', 'totalItemsDispensed'),
        figure('Controlled Drugs', 'controlledDrugs'),
      ],
    },
  ],
};

/**
 * Has no title, so each use puts its own beside the spread. The tally uses these columns on screen
 * and paper, the monthly summary only on paper.
 */
const byEntryPoint: FormTable = {
  list: 'byEntryPoint',
  columns: [
    text('Entry Point', 'entryPoint'),
    count('Tested', 'tested'),
    count('Positive', 'positive'),
    count('Negative', 'negative'),
  ],
};

/**
 * Sums lie at the top level of this answer, unlike those of the monthly summary below. The
 * positivity rate is read as it comes, not divided from tested and positive.
 */
const hivTally: GovernmentFormDefinition = {
  id: 'surv1-tally',
  label: 'SURV-1 All Points HIV Testing Tally',
  frequency: 'month',
  title: 'SURV-1 All Points HIV Testing Tally',
  tiles: [
    figure('Total Tested', 'totalTested'),
    graveFigure('Total Positive', 'totalPositive'),
    figure('Positivity Rate', 'positivityRate', 'rate'),
  ],
  cards: [
    [
      { title: 'By Entry Point', ...byEntryPoint, empty: 'No HIV testing data' },
      { title: 'By Age Group & Gender', list: 'byAgeGroup', columns: ageGender },
    ],
  ],
  pages: [
    {
      sections: [
        { title: 'By Entry Point', ...byEntryPoint },
        { title: 'By Age Group & Gender', list: 'byAgeGroup', columns: ageGender },
      ],
      figures: [
        figure('Total Tested', 'totalTested'),
        figure('Total Positive', 'totalPositive'),
        figure('Positivity Rate', 'positivityRate', 'rate'),
      ],
    },
  ],
};

/**
 * Same labels as in the tally, but the paths go through `totals`, so the two sets can't stand in
 * for each other.
 */
const hivTotals = [
  figure('Total Tested', 'totals.totalTested'),
  figure('Total Positive', 'totals.totalPositive'),
  figure('Positivity Rate', 'totals.positivityRate', 'rate'),
];

/**
 * The cards give no columns, so the screen shows whatever fields the first row has, while the
 * paper fixes its own. A result is taken from `finalResult` and, where that is empty, from
 * `result`. The age rows are in `byAgeGender` here, but in `byAgeGroup` in the tally.
 */
const hivMonthly: GovernmentFormDefinition = {
  id: 'surv1-monthly',
  label: 'SURV-1 Monthly HIV Summary',
  frequency: 'month',
  title: 'SURV-1 Monthly HIV Summary',
  tiles: hivTotals,
  tabs: ['Trends & Entry Points', 'Demographics & Results'],
  cards: [
    [
      { title: 'Monthly Trend', list: 'monthlyTrend' },
      { title: 'By Entry Point', list: 'byEntryPoint' },
    ],
    [
      { title: 'By Age & Gender', list: 'byAgeGender' },
      { title: 'By Result', list: 'byResult' },
    ],
  ],
  pages: [
    {
      title: 'SURV-1 Monthly HIV Summary — Trends & Entry Points',
      sections: [
        {
          title: 'Monthly Trend',
          list: 'monthlyTrend',
          columns: [
            text('Month', 'month'),
            text('Year', 'year'),
            count('Tested', 'tested'),
            count('Positive', 'positive'),
            count('Negative', 'negative'),
          ],
        },
        { title: 'By Entry Point', ...byEntryPoint },
      ],
    },
    {
      title: 'SURV-1 Monthly HIV Summary — Demographics & Results',
      sections: [
        { title: 'By Age & Gender', list: 'byAgeGender', columns: ageGender },
        {
          title: 'By Result',
          list: 'byResult',
          columns: [text('Result', 'finalResult', 'result'), count('Count', 'count')],
        },
      ],
      figures: hivTotals,
    },
  ],
};

/** Clinics, the pharmacy, sexually transmitted infections and HIV tests. */
export const clinicForms = { consultations, sexuallyTransmitted, pharmacy, hivTally, hivMonthly };
