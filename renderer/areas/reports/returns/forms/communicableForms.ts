/*
 * Describes the monthly returns on malaria, immunisation, tuberculosis and leprosy. Their cards
 * name only a title and a list, so the screen takes its columns from the first row that comes,
 * while the paper pages spell out theirs. A field the service adds can thus turn up on screen by
 * itself, but reaches paper only through a new column here. The figures are shared constants, read
 * from the `totals` object of each answer.
 */
import {
  ageGender,
  cases,
  count,
  counts,
  diagnosisCodes,
  figure,
  type GovernmentFormDefinition,
  text,
} from './formParts';

/**
 * Used by malaria, tuberculosis and leprosy, on tiles and paper alike; a new label or path changes
 * all three.
 */
const totalCases = figure('Total Cases', 'totals.totalCases');
const uniquePatients = figure('Unique Patients', 'totals.uniquePatients');
/**
 * A tile only for tuberculosis; leprosy has it on paper alone.
 */
const newCases = figure('New Cases', 'totals.newCases');
const male = figure('Male', 'totals.male');
const female = figure('Female', 'totals.female');

/**
 * The visit types are only on screen, and the paper line leaves out the male and female totals
 * that the tiles show. Patients and diagnoses of a species are separate fields, so one needn't
 * equal the other.
 */
const malaria: GovernmentFormDefinition = {
  id: 'malaria-monthly',
  label: 'Malaria Monthly Report',
  frequency: 'month',
  title: 'Malaria Monthly Report',
  tiles: [totalCases, uniquePatients, male, female],
  cards: [
    [
      { title: 'By Malaria Species', list: 'bySpecies' },
      { title: 'By Age & Gender', list: 'byAgeGender', beside: true },
      { title: 'By Visit Type', list: 'byVisitType', beside: true },
    ],
  ],
  pages: [
    {
      sections: [
        {
          title: 'By Malaria Species',
          list: 'bySpecies',
          columns: [
            text('Species', 'species'),
            count('Patients', 'patients'),
            count('Diagnoses', 'diagnoses'),
            count('Male', 'male'),
            count('Female', 'female'),
          ],
        },
        { title: 'By Age & Gender', list: 'byAgeGender', columns: ageGender },
      ],
      figures: [totalCases, uniquePatients],
    },
  ],
};

/**
 * Counts doses and patients apart: someone given two doses in the month can add 2 to the first and
 * 1 to the second.
 */
const doses = [figure('Total Doses', 'totals.totalDoses'), uniquePatients];

/**
 * The vaccine's name comes from `vaccine`, or from `vaccineName` where that is empty: a row with
 * `vaccineName` "BCG" and `doses` 12 prints as BCG, 12. The age and gender rows are read from
 * `count` instead of `doses`.
 */
const immunisation: GovernmentFormDefinition = {
  id: 'immunisation-monthly',
  label: 'Immunisation Monthly Report',
  frequency: 'month',
  title: 'Immunisation Monthly Report',
  tiles: doses,
  cards: [
    [
      { title: 'By Vaccine', list: 'byVaccine' },
      { title: 'By Age Group', list: 'byAgeGroup', beside: true },
      { title: 'By Gender', list: 'byGender', beside: true },
    ],
  ],
  pages: [
    {
      sections: [
        {
          title: 'By Vaccine',
          list: 'byVaccine',
          columns: [text('Vaccine', 'vaccine', 'vaccineName'), count('Doses', 'doses')],
        },
        { title: 'By Age Group', list: 'byAgeGroup', columns: counts('Age Group', 'ageGroup') },
        { title: 'By Gender', list: 'byGender', columns: counts('Gender', 'gender') },
      ],
      figures: doses,
    },
  ],
};

const retreatment = figure('Retreatment', 'totals.retreatmentCases');

/**
 * The two card lists follow the order of the two tabs, and each page has a title of its own, so
 * the form's title isn't used on them. The totals stand under the second page only, without the
 * unique patients. `diagnosisCodes` prefers `diagnosisText` to `diagnosis` and leaves a missing
 * code blank, where `topDiagnoses` would write "N/A".
 */
const tuberculosisNational: GovernmentFormDefinition = {
  id: 'tb-monthly-national',
  label: 'TB Monthly National',
  frequency: 'month',
  title: 'TB Monthly National',
  tiles: [totalCases, uniquePatients, newCases, retreatment],
  tabs: ['Classification & Demographics', 'Treatment & Diagnoses'],
  cards: [
    [
      { title: 'By Type (ICD)', list: 'byType' },
      { title: 'By Age & Gender', list: 'byAgeGender', beside: true },
      { title: 'By Sputum Status', list: 'bySputumStatus', beside: true },
    ],
    [
      { title: 'By Treatment Category', list: 'byTreatmentCategory', beside: true },
      { title: 'Outpatient vs Inpatient', list: 'outpatientVsInpatient', beside: true },
      { title: 'Top Diagnoses', list: 'topDiagnoses' },
    ],
  ],
  pages: [
    {
      title: 'TB Monthly National — Classification & Demographics',
      sections: [
        {
          title: 'By Type (ICD)',
          list: 'byType',
          columns: [text('Type', 'type'), text('ICD Range', 'icdRange'), count('Cases', 'cases')],
        },
        { title: 'By Age & Gender', list: 'byAgeGender', columns: ageGender },
        { title: 'By Sputum Status', list: 'bySputumStatus', columns: cases('Status', 'status') },
      ],
    },
    {
      title: 'TB Monthly National — Treatment & Diagnoses',
      sections: [
        {
          title: 'By Treatment Category',
          list: 'byTreatmentCategory',
          columns: cases('Category', 'category'),
        },
        {
          title: 'Outpatient vs Inpatient',
          list: 'outpatientVsInpatient',
          columns: cases('Setting', 'setting'),
        },
        { title: 'Top Diagnoses', list: 'topDiagnoses', columns: diagnosisCodes },
      ],
      figures: [totalCases, newCases, retreatment],
    },
  ],
};

/**
 * `byType` is also the name of a list in the tuberculosis return, but its rows differ: one
 * `icdCode` here, an `icdRange` there. The columns of one don't fit the other.
 */
const leprosy: GovernmentFormDefinition = {
  id: 'leprosy-monthly',
  label: 'Leprosy Monthly Report',
  frequency: 'month',
  title: 'Leprosy Monthly Report',
  tiles: [totalCases, uniquePatients, male, female],
  cards: [
    [
      { title: 'By Ridley-Jopling Type', list: 'byType' },
      { title: 'By Classification (PB/MB)', list: 'byClassification', beside: true },
      { title: 'By Age & Gender', list: 'byAgeGender', beside: true },
    ],
  ],
  pages: [
    {
      sections: [
        {
          title: 'By Ridley-Jopling Type',
          list: 'byType',
          columns: [text('Type', 'type'), text('ICD Code', 'icdCode'), count('Cases', 'cases')],
        },
        {
          title: 'By Classification (PB/MB)',
          list: 'byClassification',
          columns: cases('Classification', 'classification'),
        },
        { title: 'By Age & Gender', list: 'byAgeGender', columns: ageGender },
      ],
      // The department counts new cases on paper; the screen shows whom they are.
      figures: [totalCases, newCases],
    },
  ],
};

/** Communicable diseases, and the vaccines against them. */
export const communicableForms = { malaria, immunisation, tuberculosisNational, leprosy };
