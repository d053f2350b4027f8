/*
 * Describes three monthly returns that tally visits, as data for both the screen and the printed
 * pages. Tiles, cards and page sections name fields of the answer by key or by dotted path, and
 * hold no numbers themselves. The emergency form has a `prepare` step, which must run before
 * anything is drawn, because its attendance table needs a row a day and sums. The other two forms
 * are drawn from the answer as it came.
 */
import { dailyAttendance, unplacedVisits } from './attendance';
import {
  ageGender,
  count,
  counts,
  type FormTable,
  figure,
  type GovernmentFormDefinition,
  text,
  topDiagnoses,
} from './formParts';

/**
 * The entries of `total` line up with the columns after the date. The sums cover the rows that
 * found a day, while the last cell is the reported `totalVisits`, so the cells need not add up: in
 * the tests 3, 2 and 1 stand beside 8. The note on the screen card explains such a gap.
 */
const attendance: FormTable = {
  list: 'dailyAttendance',
  columns: [
    text('Date', 'label'),
    count('Male', 'male'),
    count('Female', 'female'),
    count('Other', 'other'),
    count('Total', 'total'),
  ],
  total: ['sums.male', 'sums.female', 'sums.other', 'totalVisits'],
};

/**
 * Tabs, card groups and pages run in the same order, seven of each, so a new table needs an entry
 * in all three. Keep the "Page 3 — " manner of the subtitles: `pageName` strips that prefix to get
 * "Triage Categories" for the page chooser.
 */
const emergency: GovernmentFormDefinition = {
  id: 'ae-monthly',
  label: 'A&E Statistics',
  frequency: 'month',
  title: 'A&E Statistics',
  prepare: dailyAttendance,
  tiles: [
    figure('Total Visits', 'totalVisits'),
    figure('Male', 'sums.male'),
    figure('Female', 'sums.female'),
    figure('Avg Wait (min)', 'avgWaitTime', 'whole'),
  ],
  tabs: ['Daily Attendance', 'Age & Gender', 'Triage', 'Arrival', 'Disposition', 'Status', 'Priority'],
  cards: [
    [{ title: 'Daily Attendance by Gender', ...attendance, note: unplacedVisits }],
    [{ title: 'Attendance by Age Group & Gender', list: 'ageGroupGender', columns: ageGender }],
    [
      {
        title: 'Triage Categories',
        list: 'triageCategories',
        columns: counts('Category', 'category', 'Not Triaged'),
      },
    ],
    [{ title: 'Mode of Arrival', list: 'modeOfArrival', columns: counts('Mode', 'mode', 'Not Recorded') }],
    [
      {
        title: 'Disposition',
        list: 'disposition',
        columns: counts('Disposition', 'disposition', 'Not Recorded'),
      },
    ],
    [{ title: 'Visit Status Summary', list: 'statusSummary', columns: counts('Status', 'status') }],
    [{ title: 'Priority & Wait Times', list: 'prioritySummary', columns: counts('Priority', 'priority') }],
  ],
  pages: [
    { subtitle: 'Page 1 — Daily Attendance by Gender', sections: [attendance] },
    {
      subtitle: 'Page 2 — Attendance by Age Group & Gender',
      sections: [{ list: 'ageGroupGender', columns: ageGender }],
    },
    {
      subtitle: 'Page 3 — Triage Categories',
      sections: [{ list: 'triageCategories', columns: counts('Triage Category', 'category', 'Not Triaged') }],
    },
    {
      subtitle: 'Page 4 — Mode of Arrival',
      sections: [{ list: 'modeOfArrival', columns: counts('Mode of Arrival', 'mode', 'Not Recorded') }],
    },
    {
      subtitle: 'Page 5 — Disposition',
      sections: [{ list: 'disposition', columns: counts('Disposition', 'disposition', 'Not Recorded') }],
    },
    {
      subtitle: 'Page 6 — Visit Status Summary',
      sections: [{ list: 'statusSummary', columns: counts('Status', 'status') }],
    },
    {
      subtitle: 'Page 7 — Priority & Wait Times',
      sections: [{ list: 'prioritySummary', columns: counts('Priority', 'priority') }],
      figures: [figure('Total Visits', 'totalVisits'), figure('Avg Wait (min)', 'avgWaitTime', 'whole')],
    },
  ],
};

/**
 * The screen card of diagnoses says "No diagnoses recorded" when it is empty, whereas the page
 * section sets no such text. The age table reads `ageGroupGender`, not the `byAgeGender` of the
 * disease registers.
 */
const children: GovernmentFormDefinition = {
  id: 'copd-children',
  label: "COPD — Children's OPD Tally",
  frequency: 'month',
  title: "COPD — Children's OPD Tally",
  tiles: [
    figure('Total Visits', 'totalVisits'),
    figure('New Visits', 'newVisits'),
    figure('Follow-up', 'followUpVisits'),
  ],
  tabs: ['Age Group & Gender', 'Top Diagnoses'],
  cards: [
    [
      {
        title: 'Attendance by Age Group & Gender',
        subtitle: 'Children under 15 years',
        list: 'ageGroupGender',
        columns: ageGender,
      },
    ],
    [
      {
        title: 'Top Diagnoses',
        list: 'topDiagnoses',
        columns: topDiagnoses(),
        empty: 'No diagnoses recorded',
      },
    ],
  ],
  pages: [
    {
      subtitle: 'Page 1 — Attendance by Age Group & Gender',
      sections: [{ list: 'ageGroupGender', columns: ageGender }],
      figures: [
        figure('Total Visits', 'totalVisits'),
        figure('New Visits', 'newVisits'),
        figure('Follow-up', 'followUpVisits'),
      ],
    },
    {
      subtitle: 'Page 2 — Top Diagnoses',
      sections: [{ list: 'topDiagnoses', columns: topDiagnoses() }],
    },
  ],
};

/**
 * Has no tabs, so its three tables share one card group, two of them marked `beside`. The single
 * page has neither title nor subtitle, so `pageName` falls back to the form's label. Choosing that
 * page is choosing them all, and the file name ends in "all-pages".
 */
const adults: GovernmentFormDefinition = {
  id: 'ae-adult',
  label: 'A&E Adult OPD Tally',
  frequency: 'month',
  title: 'A&E Adult OPD Tally',
  tiles: [figure('Total Visits', 'totalVisits')],
  cards: [
    [
      {
        title: 'Age Group & Gender',
        subtitle: 'Adults 15 years and above',
        list: 'ageGroupGender',
        columns: ageGender,
      },
      {
        title: 'Top Diagnoses',
        list: 'topDiagnoses',
        columns: topDiagnoses('ICD'),
        empty: 'No diagnoses',
        beside: true,
      },
      {
        title: 'Visit Status',
        list: 'statusSummary',
        columns: counts('Status', 'status', 'Unknown'),
        beside: true,
      },
    ],
  ],
  pages: [
    {
      sections: [
        { list: 'ageGroupGender', columns: ageGender },
        { title: 'Top Diagnoses', list: 'topDiagnoses', columns: topDiagnoses() },
        {
          title: 'Visit Status Summary',
          list: 'statusSummary',
          columns: counts('Status', 'status', 'Unknown'),
        },
      ],
      figures: [figure('Total Visits', 'totalVisits')],
    },
  ],
};

/** Emergency and outpatient visits. */
export const tallyForms = { emergency, children, adults };
