/*
 * Describes the returns on violence, family support, blood transfusion and maternal care. Family
 * support is yearly, the others monthly. The cards name lists without columns, so the screen
 * follows the fields of the first row, and the columns set here govern the paper alone. The two
 * returns on abuse share their tiles and two paper tables.
 */
import { ageGender, cases, count, counts, figure, type GovernmentFormDefinition, text } from './formParts';

const totalCases = figure('Total Cases', 'totals.totalCases');
const uniquePatients = figure('Unique Patients', 'totals.uniquePatients');
/**
 * The tiles of both abuse returns; their paper lines take only the first two of these figures.
 */
const people = [totalCases, uniquePatients, figure('Male', 'totals.male'), figure('Female', 'totals.female')];
/**
 * For paper only. The cards repeat title and list without the columns, since spreading this
 * constant there would fix the columns on screen too.
 */
const abuseTypes = { title: 'By Abuse Type', list: 'byType', columns: cases('Type', 'type') };
const abuseByAge = { title: 'By Age & Gender', list: 'byAgeGender', columns: ageGender };

/**
 * `label` and `title` differ on purpose of use: files are named after the label, and the slash in
 * "GBV / FSC Monthly" can't stand in a file name. Keep it out of the label.
 */
const violence: GovernmentFormDefinition = {
  id: 'gbv-monthly',
  label: 'GBV FSC Monthly',
  frequency: 'month',
  title: 'GBV / FSC Monthly',
  tiles: people,
  tabs: ['Abuse Types & Demographics', 'Gender Breakdown'],
  cards: [
    [
      { title: 'By Abuse Type', list: 'byType' },
      { title: 'By Age & Gender', list: 'byAgeGender' },
    ],
    [{ title: 'By Gender', list: 'byGender' }],
  ],
  pages: [
    {
      title: 'GBV / FSC Monthly — Abuse Types & Demographics',
      sections: [abuseTypes, abuseByAge],
    },
    {
      title: 'GBV / FSC Monthly — Gender Breakdown',
      sections: [{ title: 'By Gender', list: 'byGender', columns: cases('Gender', 'gender') }],
      figures: [totalCases, uniquePatients],
    },
  ],
};

/**
 * The gender table is on screen only, whereas the monthly return also prints it. The trend reads
 * one row a month, with its number in `cases`.
 */
const familySupport: GovernmentFormDefinition = {
  id: 'fsc-annual',
  label: 'Family Support Centre Annual Report',
  frequency: 'year',
  title: 'Family Support Centre Annual Report',
  tiles: people,
  cards: [
    [
      { title: 'By Abuse Type', list: 'byType', beside: true },
      { title: 'By Age & Gender', list: 'byAgeGender', beside: true },
      { title: 'Monthly Trend', list: 'byMonthTrend', beside: true },
      { title: 'By Gender', list: 'byGender', beside: true },
    ],
  ],
  pages: [
    {
      sections: [
        abuseTypes,
        abuseByAge,
        { title: 'Monthly Trend', list: 'byMonthTrend', columns: cases('Month', 'month') },
      ],
      figures: [totalCases, uniquePatients],
    },
  ],
};

/**
 * Each tab has one card and one page, matched by order. Collection and usage both read `units`,
 * though the paper heads it "Units" in one and "Units Issued" in the other. Screening and
 * crossmatch have number columns only, with no name before them. Of the four tiles, two return on
 * paper, under the last page.
 */
const blood: GovernmentFormDefinition = {
  id: 'blood-transfusion-monthly',
  label: 'Blood Transfusion Service',
  frequency: 'month',
  title: 'Blood Transfusion Service',
  tiles: [
    figure('Units Collected', 'totals.totalCollected'),
    figure('Units Screened', 'totals.totalScreened'),
    figure('Units Issued', 'totals.totalIssued'),
    figure('Crossmatches', 'totals.totalCrossmatched'),
  ],
  tabs: ['Collection', 'Screening', 'Usage', 'Crossmatch'],
  cards: [
    [{ title: 'Collection by Blood Group', list: 'collection' }],
    [{ title: 'Screening Results', list: 'screening' }],
    [{ title: 'Usage by Component', list: 'usage' }],
    [{ title: 'Crossmatch Results', list: 'crossmatch' }],
  ],
  pages: [
    {
      title: 'Blood Transfusion Service — Collection',
      sections: [
        { list: 'collection', columns: [text('Blood Group', 'bloodGroup'), count('Units', 'units')] },
      ],
    },
    {
      title: 'Blood Transfusion Service — Screening',
      sections: [
        { list: 'screening', columns: [count('Screened', 'screened'), count('Reactive', 'reactive')] },
      ],
    },
    {
      title: 'Blood Transfusion Service — Usage',
      sections: [
        { list: 'usage', columns: [text('Component', 'component'), count('Units Issued', 'units')] },
      ],
    },
    {
      title: 'Blood Transfusion Service — Crossmatch',
      sections: [
        { list: 'crossmatch', columns: [count('Total', 'total'), count('Compatible', 'compatible')] },
      ],
      figures: [
        figure('Total Collected', 'totals.totalCollected'),
        figure('Total Issued', 'totals.totalIssued'),
      ],
    },
  ],
};

/**
 * These sums lie under `deliveries`, not `totals`. The same list makes the tiles and the rows of
 * the paper's first table.
 */
const deliveries = [
  figure('Total Births', 'deliveries.totalBirths'),
  figure('Live Births', 'deliveries.liveBirths'),
  figure('Stillbirths', 'deliveries.stillbirths'),
  figure('Caesarean', 'deliveries.caesarean'),
];

/**
 * "Delivery Summary" has no list: its four rows come from `deliveries`, so they stand there even
 * when the answer brings no rows. "Live Births", for one, is a row with that label and the value
 * found at `deliveries.liveBirths`. On screen the tiles do this work, so no card repeats it. A
 * birth weight is named by `weightRange`, or by `range` where that is empty.
 */
const maternal: GovernmentFormDefinition = {
  id: 'maternal-indicators',
  label: 'Maternal Services Indicators',
  frequency: 'month',
  title: 'Maternal Services Indicators',
  tiles: deliveries,
  cards: [
    [
      { title: 'ANC Coverage', list: 'ancCoverage' },
      { title: 'By Birth Weight', list: 'byBirthWeight', beside: true },
      { title: 'By APGAR Score', list: 'byApgar', beside: true },
    ],
  ],
  pages: [
    {
      sections: [
        {
          title: 'Delivery Summary',
          columns: [text('Metric', 'label'), count('Count', 'value')],
          figures: deliveries,
        },
        {
          title: 'ANC Coverage',
          list: 'ancCoverage',
          columns: [count('Total Visits', 'totalVisits'), count('Unique Patients', 'uniquePatients')],
        },
        {
          title: 'By Birth Weight',
          list: 'byBirthWeight',
          columns: [text('Weight Range', 'weightRange', 'range'), count('Count', 'count')],
        },
        { title: 'By APGAR Score', list: 'byApgar', columns: counts('Category', 'category') },
      ],
    },
  ],
};

/** Protection from violence, blood, and mothers. */
export const protectionForms = { violence, familySupport, blood, maternal };
