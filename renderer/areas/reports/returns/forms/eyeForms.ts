/*
 * Describes two eye returns, one a quarter and one a year. The quarterly is written out by hand,
 * with fixed columns on paper. The annual is built from one table of sections, which gives it a
 * tab, a card and a page for each row, in the same order.
 */
import { ageGender, count, diagnosisCodes, figure, type GovernmentFormDefinition, text } from './formParts';

const totalCases = figure('Total Cases', 'totals.totalCases');
const uniquePatients = figure('Unique Patients', 'totals.uniquePatients');

/**
 * New and follow-up cases are tiles only; the paper line keeps to total cases and unique patients.
 */
const quarterly: GovernmentFormDefinition = {
  id: 'ophthalmology-quarterly',
  label: 'NHSS Ophthalmology Quarterly Report',
  frequency: 'quarter',
  title: 'NHSS Ophthalmology Quarterly Report',
  tiles: [
    totalCases,
    uniquePatients,
    figure('New Cases', 'totals.newCases'),
    figure('Follow-Up', 'totals.followUpCases'),
  ],
  cards: [
    [
      { title: 'By Category', list: 'byCategoryGroup' },
      { title: 'By Age & Gender', list: 'byAgeGender', beside: true },
      { title: 'Top Diagnoses', list: 'topDiagnoses', beside: true },
    ],
  ],
  pages: [
    {
      sections: [
        {
          title: 'By Category',
          list: 'byCategoryGroup',
          columns: [text('Category', 'category'), text('ICD Range', 'icdRange'), count('Cases', 'cases')],
        },
        { title: 'By Age & Gender', list: 'byAgeGender', columns: ageGender },
        { title: 'Top Diagnoses', list: 'topDiagnoses', columns: diagnosisCodes },
      ],
      figures: [totalCases, uniquePatients],
    },
  ],
};

/** Tab, title of card and page, and where the rows stand. */
const SECTIONS = [
  ['Cataract', 'Cataract Surgeries', 'cataract'],
  ['Glaucoma', 'Glaucoma', 'glaucoma'],
  ['Refractive', 'Refractive Errors', 'refractive'],
  ['Low Vision', 'Low Vision / Blindness', 'lowVision'],
  ['Trauma', 'Eye Trauma', 'trauma'],
  ['Paediatric', 'Paediatric Eye', 'paediatric'],
  ['Surgical', 'Surgical Summary', 'surgical'],
] as const;

/**
 * The second row of `SECTIONS` can't drift from its tab, as all three maps keep the order. The
 * first gives the tab "Cataract", a card "Cataract Surgeries" and a page "Ophthalmic Services
 * Annual — Cataract Surgeries", both reading `cataract`. No columns are set even on paper, so each
 * table takes the fields of its first row.
 */
const annual: GovernmentFormDefinition = {
  id: 'ophthalmology-annual',
  label: 'Ophthalmic Services Annual',
  frequency: 'year',
  title: 'Ophthalmic Services Annual',
  tiles: [
    figure('Total Patients', 'totals.totalPatients'),
    figure('Surgeries', 'totals.totalSurgeries'),
    figure('Cataract Ops', 'totals.cataractSurgeries'),
    figure('Glaucoma Cases', 'totals.glaucomaCases'),
  ],
  tabs: SECTIONS.map(([tab]) => tab),
  cards: SECTIONS.map(([, title, list]) => [{ title, list }]),
  pages: SECTIONS.map(([, title, list]) => ({
    title: `Ophthalmic Services Annual — ${title}`,
    sections: [{ list }],
  })),
};

export const eyeForms = { quarterly, annual };
