/*
 * Describes three returns as plain data, without drawing anything itself. A table is declared
 * once, as the name of a list in the answer plus its columns, and then placed both in a screen
 * card and in a section of a printed page, so the two read the same field. Wording that differs
 * between screen and paper is added where the table is used. The objects are shared by reference,
 * so a change to one shows in every place that uses it.
 */
import {
  ageGender,
  codeOrNone,
  count,
  type FormColumn,
  type FormTable,
  figure,
  type GovernmentFormDefinition,
  graveFigure,
  rank,
  text,
  topDiagnoses,
} from './formParts';

/**
 * Puts the caller's column ahead of the four counts, so the TB types and the cancer site groups
 * differ in their first column alone.
 */
const patientsAndDiagnoses = (kind: FormColumn): readonly FormColumn[] => [
  kind,
  count('Patients', 'patients'),
  count('Diagnoses', 'diagnoses'),
  count('Male', 'male'),
  count('Female', 'female'),
];
const casesByAge = { title: 'Cases by Age Group & Gender', list: 'byAgeGender', columns: ageGender };

/**
 * Spread after each form's own total, which gives the order total, unique, new, follow-up in the
 * tiles and on the first page.
 */
const ofCases = [
  figure('Unique Patients', 'uniquePatients'),
  figure('New Cases', 'newCases'),
  figure('Follow-up', 'followUpCases'),
];

/**
 * Has no title or empty text, because card and page each add their own.
 */
const tuberculosisTypes: FormTable = {
  list: 'byType',
  columns: patientsAndDiagnoses(text('TB Type', 'tbType')),
};
const tuberculosisFigures = [figure('Total Cases', 'totalCases'), ...ofCases];
/**
 * Carries its own empty text, so screen and paper say the same here. The page adds no title, since
 * its subtitle already names the table.
 */
const tuberculosisDiagnoses: FormTable = {
  list: 'topDiagnoses',
  columns: topDiagnoses(),
  empty: 'No TB diagnoses recorded',
};

/**
 * Entries of `cards` belong to `tabs` by position: the first inner array is drawn under the first
 * tab.
 */
const tuberculosis: GovernmentFormDefinition = {
  id: 'tb-report',
  label: 'Tuberculosis Report',
  frequency: 'month',
  title: 'Tuberculosis Report',
  tiles: tuberculosisFigures,
  tabs: ['TB Type & Demographics', 'Top Diagnoses'],
  cards: [
    [
      {
        title: 'Cases by TB Type',
        subtitle: 'ICD-10 A15–A19',
        ...tuberculosisTypes,
        empty: 'No TB cases in this period',
      },
      casesByAge,
    ],
    [{ title: 'Top TB Diagnoses', ...tuberculosisDiagnoses }],
  ],
  pages: [
    {
      subtitle: 'Page 1 — TB Type & Age/Gender Breakdown',
      sections: [
        { title: 'Cases by TB Type (ICD-10 A15–A19)', ...tuberculosisTypes, empty: 'No TB cases' },
        casesByAge,
      ],
      figures: tuberculosisFigures,
    },
    { subtitle: 'Page 2 — Top TB Diagnoses', sections: [tuberculosisDiagnoses] },
  ],
};

const cancerSites: FormTable = {
  list: 'bySiteGroup',
  columns: patientsAndDiagnoses(text('Site Group', 'siteGroup')),
};
const cancerFigures = [figure('Total Diagnoses', 'totalDiagnoses'), ...ofCases];
const cancerDiagnoses: FormTable = {
  list: 'topDiagnoses',
  columns: topDiagnoses(),
  empty: 'No cancer diagnoses recorded',
};

const cancer: GovernmentFormDefinition = {
  id: 'cancer-report',
  label: 'Cancer Registry Report',
  frequency: 'month',
  title: 'Cancer Registry Report',
  tiles: cancerFigures,
  tabs: ['Site Group & Demographics', 'Top Diagnoses'],
  cards: [
    [
      {
        title: 'Cases by Site Group',
        subtitle: 'ICD-10 C00–C97 / D00–D48',
        ...cancerSites,
        empty: 'No cancer cases in this period',
      },
      casesByAge,
    ],
    [{ title: 'Top Cancer Diagnoses', ...cancerDiagnoses }],
  ],
  pages: [
    {
      subtitle: 'Page 1 — Cases by Site Group & Age/Gender',
      sections: [
        { title: 'Cases by Site Group (ICD-10)', ...cancerSites, empty: 'No cancer cases' },
        casesByAge,
      ],
      figures: cancerFigures,
    },
    { subtitle: 'Page 2 — Top Cancer Diagnoses', sections: [cancerDiagnoses] },
  ],
};

/**
 * `missing` stands after the spread, so it wins over whatever `text` may set.
 */
const deathsByWard: FormTable = {
  list: 'byWard',
  columns: [
    { ...text('Ward', 'ward'), missing: 'Unknown' },
    count('Count', 'count'),
    count('Male', 'male'),
    count('Female', 'female'),
  ],
};
const deathsByAge = { title: 'Deaths by Age Group', list: 'byAgeGroup', columns: ageGender };
const causes = {
  title: 'Top Causes of Death',
  list: 'topCauses',
  columns: [rank, text('Cause', 'cause'), codeOrNone('ICD Code'), count('Count', 'count')],
};

/**
 * The total is a `graveFigure` among the tiles and a plain `figure` on paper; both read
 * `totalDeaths`.
 */
const deaths: GovernmentFormDefinition = {
  id: 'monthly-deaths',
  label: 'Monthly Deaths Report',
  frequency: 'month',
  title: 'Monthly Deaths Report',
  tiles: [graveFigure('Total Deaths', 'totalDeaths'), figure('Male', 'male'), figure('Female', 'female')],
  tabs: ['Deaths by Ward & Gender', 'Age Groups & Causes'],
  cards: [
    [{ title: 'Deaths by Ward', ...deathsByWard, empty: 'No deaths recorded' }],
    [deathsByAge, { ...causes, empty: 'No data' }],
  ],
  pages: [
    {
      subtitle: 'Page 1 — Deaths by Ward & Gender',
      sections: [deathsByWard],
      figures: [figure('Total Deaths', 'totalDeaths'), figure('Male', 'male'), figure('Female', 'female')],
    },
    { subtitle: 'Page 2 — Age Groups & Causes of Death', sections: [deathsByAge, causes] },
  ],
};

/** Registers of diseases and of deaths. */
export const registerForms = { tuberculosis, cancer, deaths };
